/*
 * Turns the text and images of chat messages into what a provider's request can carry.
 * `formatContent` chooses between one text and a list of parts and leaves the shape of a part to
 * its caller. For a model that can't see images, a count of them is merged into the text instead.
 */
import { hasText } from '@shared/cowork/text';
import type { ChatImage, ChatMessage } from './types';

const buildImageHint = (images: ChatImage[] = []) => (images.length ? `[images: ${images.length}]` : '');

/** Mentions images to a model that can't see them. */
export function mergeContentWithImageHint(content: string, images?: ChatImage[]): string {
  const hint = buildImageHint(images);
  if (!hint) return content;
  return hasText(content) ? `${content}\n\n${hint}` : hint;
}

export function extractImageData({ dataUrl, type }: ChatImage): { mediaType: string; data: string } | undefined {
  if (!dataUrl) return undefined;
  // `data:image/png;base64,AAAA` gives `image/png` and `AAAA`; the `s` flag lets the data run over
  // line breaks. A string that doesn't match is passed on whole, but only if the image names its
  // type.
  const [, mediaType, data] = /^data:([^;,]+);base64,(.*)$/s.exec(dataUrl) ?? [];
  if (mediaType && data) return { mediaType, data };
  return type ? { mediaType: type, data: dataUrl } : undefined;
}

export const isSystem = ({ role }: ChatMessage) => role === 'system';

export function joinSystemTexts(messages: ChatMessage[], seesImages: boolean): string {
  return messages
    .filter(isSystem)
    .map(({ content, images }) => (seesImages ? content : mergeContentWithImageHint(content, images)))
    .filter(Boolean)
    .join('\n');
}

/** Returns the content as one text or, with images for a model that sees them, as parts. Undefined if it is empty. */
export function formatContent<Part>(
  { content, images = [] }: ChatMessage,
  seesImages: boolean,
  toParts: { text(text: string): Part; image(image: ChatImage): Part | undefined },
): string | Part[] | undefined {
  if (!seesImages || !images.length) {
    const text = seesImages ? content : mergeContentWithImageHint(content, images);
    return hasText(text) ? text : undefined;
  }
  // A picture for which `toParts.image` returns undefined is dropped. The function is passed
  // without its object, so it can't use `this`.
  const pictures = images.map(toParts.image).filter(part => part !== undefined);
  const parts = hasText(content) ? [toParts.text(content), ...pictures] : pictures;
  return parts.length ? parts : undefined;
}
