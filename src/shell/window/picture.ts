import type { Rect } from '../types';

/** Cuts a part out of a screenshot. The area is given in CSS pixels, of which the window is `windowWidth` wide. */
export async function cutPicture(picture: Buffer, area: Rect, windowWidth: number): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  const image = sharp(picture);
  const { width, height } = await image.metadata();
  const scale = width / windowWidth;
  const left = Math.min(width - 1, Math.max(0, Math.round(area.x * scale)));
  const top = Math.min(height - 1, Math.max(0, Math.round(area.y * scale)));
  const right = Math.min(width, Math.round((area.x + area.width) * scale));
  const bottom = Math.min(height, Math.round((area.y + area.height) * scale));
  if (right <= left || bottom <= top) throw new Error('This part of the window is not visible.');
  return image
    .extract({ left, top, width: right - left, height: bottom - top })
    .png({ compressionLevel: 2 })
    .toBuffer();
}
