export const PPTX_RENDER_WIDTH = 600;
export const PPTX_THUMBNAIL_WIDTH = 150;
const PPTX_AUTO_FIT_USAGE = 0.86;
const PPTX_MAX_AUTO_FIT_SCALE = 1.7;
/** From here on, there is room for small pictures of the slides beside the large one. */
const WIDE_FROM = 760;

interface SlidePane {
  /** Of the whole preview. */
  frameWidth: number;
  /** What is left for a slide. */
  width: number;
  height: number;
}

export const isWideLayout = (frameWidth: number): boolean => frameWidth >= WIDE_FROM;

/** How large a slide is drawn, where 1 is 600 pixels wide. */
export function getSlideScale({ frameWidth, width, height }: SlidePane, ratio: number, zoomFactor: number): number {
  const availableWidth = Math.max(160, width);
  const fits = [
    (availableWidth * PPTX_AUTO_FIT_USAGE) / PPTX_RENDER_WIDTH,
    (Math.max(120, height) * PPTX_AUTO_FIT_USAGE) / (PPTX_RENDER_WIDTH * ratio),
  ];
  const fit = isWideLayout(frameWidth)
    ? Math.max(1, Math.min(PPTX_MAX_AUTO_FIT_SCALE, ...fits))
    : Math.min(1, availableWidth / PPTX_RENDER_WIDTH);
  return Math.round(fit * zoomFactor * 1000) / 1000;
}
