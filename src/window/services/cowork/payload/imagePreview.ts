/**
 * Redraws a picture on a white canvas and hands it back as a JPEG data URL whose longer side is at
 * most 1024 pixels. A picture that cannot be decoded, or a canvas without a context, rejects the
 * promise, so the caller decides what a failed preview means.
 */
const IMAGE_ATTACHMENT_PREVIEW_MAX_DIMENSION = 1024;
const IMAGE_ATTACHMENT_PREVIEW_QUALITY = 0.82;

/** A smaller copy of a picture, for the stored conversation. */
export async function createDefaultImagePreviewDataUrl(dataUrl: string): Promise<string> {
  const image = await decode(dataUrl);
  const naturalWidth = image.naturalWidth || image.width;
  const naturalHeight = image.naturalHeight || image.height;
  // Shrinks but never enlarges: 4000 by 2000 gives 0.256 and becomes 1024 by 512, while 300 by 200
  // keeps the scale 1. The last 1 prevents a division by zero for a picture without a size.
  const scale = Math.min(1, IMAGE_ATTACHMENT_PREVIEW_MAX_DIMENSION / Math.max(naturalWidth, naturalHeight, 1));
  const canvas = document.createElement('canvas');
  // A thin strip would round down to nothing: 5000 by 1 has the scale 0.2048, so its height is
  // held at 1.
  canvas.width = Math.max(1, Math.round(naturalWidth * scale));
  canvas.height = Math.max(1, Math.round(naturalHeight * scale));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Failed to create image preview canvas');
  context.fillStyle = 'white'; // JPEG has no transparency: dark lines on nothing would be lost in black
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', IMAGE_ATTACHMENT_PREVIEW_QUALITY);
}

function decode(dataUrl: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('Failed to load image preview'));
    image.src = dataUrl;
  });
}
