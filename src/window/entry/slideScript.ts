import { drawSlides } from '@window/screens/artifacts/previews/document/pptx/drawSlides';
import { fixPptxData } from '@window/screens/artifacts/previews/document/pptx/fixPptxData';

interface SlideRendererOptions {
  /** Of each slide, in pixels. */
  width: number;
  /** All slides, one below the other. */
  mode: 'list';
}

// Built as one script for pages outside the window that show a presentation.
const slideRenderer = {
  create(container: HTMLElement, { width }: SlideRendererOptions) {
    const addresses: string[] = [];
    return {
      async render(bytes: ArrayBuffer): Promise<void> {
        for (const drawing of await drawSlides(await fixPptxData(bytes))) {
          const image = document.createElement('img');
          image.src = URL.createObjectURL(new Blob([drawing], { type: 'image/svg+xml' }));
          image.width = width;
          addresses.push(image.src);
          container.append(image);
        }
      },
      destroy(): void {
        for (const address of addresses) URL.revokeObjectURL(address);
        container.replaceChildren();
      },
    };
  },
};

Object.assign(window, { slideRenderer });
