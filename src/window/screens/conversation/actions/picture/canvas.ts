/** Draws the finished picture of a conversation: a card with a header and a footer around the content. */

const OUTER = { x: 24, top: 28, bottom: 28 };
const RADIUS = 16;
const INNER_X = 28;
/**
 * The height of the header and of the footer, each. With their dividers they add 2 * (80 + 1) =
 * 162 to the content.
 */
const BAR = 80;
const DIVIDER = 1;
const LOGO = { size: 34, radius: 8, gap: 12 };
const FAMILIES = '-apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, "Helvetica Neue", sans-serif';

const COLOURS = {
  light: {
    background: '#f0f0f0',
    card: '#ffffff',
    shadow: 'rgba(0,0,0,0.08)',
    title: '#1a1a1a',
    date: '#999999',
    divider: '#ebebeb',
    brand: '#1a1a1a',
    tagline: '#888888',
  },
  dark: {
    background: '#111111',
    card: '#1e1e1e',
    shadow: 'rgba(0,0,0,0.5)',
    title: '#eeeeee',
    date: '#888888',
    divider: '#2a2a2a',
    brand: '#e0e0e0',
    tagline: '#888888',
  },
};

const BRAND = 'Kelvra Vorlo Code — 全场景个人助理 Agent';
const TAGLINE = '7×24 小时帮你干活的全场景个人助理，由Kelvra Vorlo 科技开发';

/** The most that the browser draws in one picture, in device pixels. */
const MAX_PIXELS = 65_535;

/**
 * Read at each call, so the picture has the theme now on show. The frame being photographed uses
 * the same card colour, so its pieces blend into the card.
 */
export const exportColours = () => COLOURS[document.documentElement.classList.contains('dark') ? 'dark' : 'light'];

/**
 * Device pixels per page unit. At 2 the limit of 65535 gives 32767 units; less 56 for the outer
 * edges and 162 for the bars, 32549 remain for the content.
 */
const scaleOf = () => window.devicePixelRatio || 1;

/** How high the content may be, in page units. */
export const getMaxContentHeight = () =>
  Math.floor(MAX_PIXELS / scaleOf()) - OUTER.top - OUTER.bottom - 2 * (BAR + DIVIDER);

export interface ExportContent {
  width: number;
  height: number;
  /** Draws the content with its upper left corner at a place. */
  draw(context: CanvasRenderingContext2D, x: number, y: number): Promise<void>;
}

/**
 * Paints from back to front: the background, the card with its shadow, then header, content and
 * footer within the card. All positions are in page units. It rejects if there is no context, the
 * logo does not load or the content cannot be drawn.
 */
export async function composeExportCanvas(
  content: ExportContent,
  title: string,
  createdAt: number,
): Promise<HTMLCanvasElement> {
  const { width, height } = content;
  const cardHeight = height + 2 * (BAR + DIVIDER);
  const whole = { width: width + 2 * OUTER.x, height: cardHeight + OUTER.top + OUTER.bottom };
  const scale = scaleOf();
  const canvas = document.createElement('canvas');
  // A content 808 wide makes 808 + 48 = 856 units, which are 1284 pixels at a scale of 1.5.
  canvas.width = Math.round(whole.width * scale);
  canvas.height = Math.round(whole.height * scale);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Canvas context unavailable');
  // Loaded before anything is drawn, so a missing logo fails at once and not after the slow
  // capture of the content.
  const logo = await loadLogo();
  const colours = exportColours();
  // Comes after the size is set, because resizing a canvas resets its transform.
  context.scale(scale, scale);

  context.fillStyle = colours.background;
  context.fillRect(0, 0, whole.width, whole.height);
  // Saved so that the restore takes the shadow away again; otherwise each text and line drawn
  // later would cast one.
  context.save();
  Object.assign(context, { shadowColor: colours.shadow, shadowBlur: 24, shadowOffsetY: 4, fillStyle: colours.card });
  roundRectPath(context, OUTER.x, OUTER.top, width, cardHeight, RADIUS);
  context.fill();
  context.restore();

  context.save();
  roundRectPath(context, OUTER.x, OUTER.top, width, cardHeight, RADIUS);
  // Holds until the last restore, so nothing drawn from here on passes the rounded edge of the
  // card.
  context.clip();
  context.textBaseline = 'middle';
  const left = OUTER.x + INNER_X;
  const inner = width - 2 * INNER_X;
  const write = (text: string, weight: number, size: number, colour: string, x: number, y: number) => {
    context.font = `${weight} ${size}px ${FAMILIES}`;
    context.fillStyle = colour;
    context.fillText(text, x, y);
  };
  const divide = (y: number) => {
    context.fillStyle = colours.divider;
    context.fillRect(left, y, inner, DIVIDER);
  };

  const headerMiddle = OUTER.top + BAR / 2;
  // Measuring uses the current font, so it must be the one the title is written in.
  context.font = `600 17px ${FAMILIES}`;
  const shown = fitText(title || 'Cowork Session', inner, text => context.measureText(text).width);
  write(shown, 600, 17, colours.title, left, headerMiddle - 6 - 3);
  write(formatExportDate(createdAt), 400, 12, colours.date, left, headerMiddle + 8.5 + 3);
  const contentTop = OUTER.top + BAR + DIVIDER;
  // The line lies in its own unit above the content: the content starts at 28 + 80 + 1 = 109 and
  // the line at 108, so neither covers the other.
  divide(contentTop - DIVIDER);
  await content.draw(context, OUTER.x, contentTop);
  divide(contentTop + height);

  const footerMiddle = contentTop + height + DIVIDER + BAR / 2;
  const textLeft = left + LOGO.size + LOGO.gap;
  // Nested, so that the restore lifts only the clip around the logo and keeps that of the card.
  context.save();
  roundRectPath(context, left, footerMiddle - LOGO.size / 2, LOGO.size, LOGO.size, LOGO.radius);
  context.clip();
  context.drawImage(logo, left, footerMiddle - LOGO.size / 2, LOGO.size, LOGO.size);
  context.restore();
  write(BRAND, 600, 13, colours.brand, textLeft, footerMiddle - 5.5 - 2);
  write(TAGLINE, 400, 11, colours.tagline, textLeft, footerMiddle + 6.5 + 3);
  context.restore();
  return canvas;
}

/** Shortens a text until it fits with an ellipsis. One character always stays. */
export function fitText(text: string, width: number, measure: (text: string) => number): string {
  if (measure(text) <= width) return text;
  // Splits by code points, so an emoji stored as two units is not cut in half. If each character
  // is 1 wide, `abcdefg` in a width of 5 becomes `abcd…`.
  const characters = [...text];
  while (characters.length > 1 && measure(`${characters.join('')}…`) > width) characters.pop();
  return `${characters.join('')}…`;
}

/**
 * Only sets the current path, replacing the one before; the caller fills it or clips to it. Each
 * arcTo also draws the straight edge that leads to its corner, so four calls make the whole
 * outline.
 */
export function roundRectPath(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
): void {
  const [right, bottom] = [x + width, y + height];
  context.beginPath();
  context.moveTo(x + radius, y);
  context.arcTo(right, y, right, bottom, radius);
  context.arcTo(right, bottom, x, bottom, radius);
  context.arcTo(x, bottom, x, y, radius);
  context.arcTo(x, y, right, y, radius);
  context.closePath();
}

const formatExportDate = (time: number) =>
  new Date(time).toLocaleString(undefined, {
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });

async function loadLogo(): Promise<HTMLImageElement> {
  const logo = new Image();
  logo.src = '/logo.png';
  try {
    // Waits until the picture can be drawn, since drawImage paints nothing for one that is still
    // loading.
    await logo.decode();
  } catch {
    throw new Error('Failed to load logo');
  }
  return logo;
}
