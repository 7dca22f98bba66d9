import { toLoadableSrc } from '@window/services/loadableSrc';

/** A picture that the browser can show, with its own size. */
export interface Picture {
  src: string;
  width: number;
  height: number;
}

/** Fails for what the browser cannot show. */
export async function loadPicture(address: string): Promise<Picture> {
  const src = await toLoadableSrc(address);
  const image = new Image();
  image.src = src;
  await image.decode();
  return { src, width: image.naturalWidth || 300, height: image.naturalHeight || 150 };
}

/**
 * A drawing as a picture: in one it can neither run scripts nor ask the network for anything, and its styles stay inside.
 * The address holds memory until it is revoked.
 */
export async function loadDrawing(markup: string): Promise<Picture> {
  const address = toAddress(markup);
  try {
    return await loadPicture(address);
  } catch {
    URL.revokeObjectURL(address);
  }
  // Written for a page, where neither a namespace is needed nor an entity unknown.
  const svg = new DOMParser().parseFromString(markup, 'text/html').querySelector('svg');
  if (!svg) throw new Error('There is no drawing in this file.');
  const repaired = toAddress(new XMLSerializer().serializeToString(svg));
  try {
    return await loadPicture(repaired);
  } catch (error) {
    URL.revokeObjectURL(repaired);
    throw error;
  }
}

const toAddress = (markup: string) => URL.createObjectURL(new Blob([markup], { type: 'image/svg+xml' }));
