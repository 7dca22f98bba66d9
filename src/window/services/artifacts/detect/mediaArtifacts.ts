/*
 * Builds picture and video artifacts from two inputs: addresses written in text, and the asset
 * list in a tool result's metadata. The text path collects addresses with two patterns and merges
 * them by address. The metadata path goes through one reader, shared by the yes/no check and the
 * parser, so both agree on which assets are usable.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import type { Artifact } from '../artifact';
import { ArtifactTypeValue, getFileName } from '../fileKinds';
import { normalizeArtifactFilePath } from '../paths';

/**
 * The address needs no picture extension here, since the Markdown syntax already marks an image.
 * It ends at whitespace, an angle bracket or a parenthesis.
 */
const REMOTE_MARKDOWN_IMAGE_RE = /!\[([^[\]\n]*)\]\([ \t]*<?(https?:\/\/[^\s<>()]+)/g;
/**
 * The last character of a query may not be punctuation, so "a.png?x=1." at the end of a sentence
 * yields "a.png?x=1". The final lookahead rejects names such as "a.pngx".
 */
const REMOTE_IMAGE_URL_RE =
  /(https?:\/\/[^\s"'`<>()[\]?#]{1,2048}\.(?:png|jpe?g|gif|webp|bmp|avif|svg)(?:\?[^\s"'`<>()[\]]*[^\s"'`<>()[\],.;:!?])?)(?!\w)/gi;

export function parseRemoteImageArtifactsFromText(
  text: string,
  messageId: string,
  sessionId: string,
  idPrefix = 'artifact-remote-image',
): Artifact[] {
  const titleByUrl = new Map<string, string>();
  const found = [
    ...[...text.matchAll(REMOTE_MARKDOWN_IMAGE_RE)].map(([, title = '', url = '']) => ({ url, title: title.trim() })),
    // An address may continue after the extension. Then only the surrounding marks show where it ends.
    ...[...text.replace(REMOTE_MARKDOWN_IMAGE_RE, '').matchAll(REMOTE_IMAGE_URL_RE)].map(([, url = '']) => ({
      url,
      title: '',
    })),
  ];
  // The first entry for an address wins. Markdown images lead the list, so a bare repeat cannot
  // replace their title with an empty one. The Map keeps this order for the numbering below.
  for (const { url, title } of found) if (!titleByUrl.has(url)) titleByUrl.set(url, title);
  return [...titleByUrl].map(([url, title], index) => ({
    id: `${idPrefix}-${messageId}-${index}`,
    messageId,
    sessionId,
    type: ArtifactTypeValue.Image,
    title: title || `Generated image ${index + 1}`,
    content: url,
    fileName: title || `generated-image-${index + 1}`,
    source: 'tool',
    createdAt: Date.now(),
  }));
}

interface MediaAsset {
  type: 'image' | 'video';
  url: string;
  path: string;
  fileName: string;
  /** Its place among all that the result lists. */
  position: number;
}

export const hasToolResultMediaAssets = (message?: CoworkMessage): boolean => readMediaAssets(message).length > 0;

export function parseToolResultMediaArtifacts(message: CoworkMessage | undefined, sessionId: string): Artifact[] {
  if (!message) return [];
  return readMediaAssets(message).map(({ type, url, path, fileName, position }) => {
    const name = fileName || (path && getFileName(path)) || `generated-${type}-${position + 1}`;
    return {
      id: `artifact-media-${message.id}-${position}`,
      messageId: message.id,
      sessionId,
      type,
      title: name,
      fileName: name,
      content: path ? '' : url,
      ...(path && { filePath: path }),
      ...(path && url && { remoteUrl: url }),
      source: 'tool',
      createdAt: message.timestamp || Date.now(),
    };
  });
}

/** A picture can be shown from its address; a video needs a file. */
function readMediaAssets({ metadata }: Partial<CoworkMessage> = {}): MediaAsset[] {
  const details = metadata?.toolResultDetails;
  if (metadata?.isError || !isRecord(details) || !Array.isArray(details.assets)) return [];
  // Positions are counted before unusable entries drop out. If the first asset is unusable, a
  // nameless picture after it that has only an address keeps position 1 and becomes
  // "generated-image-2".
  return details.assets.flatMap((asset: unknown, position) => {
    if (!isRecord(asset) || (asset.type !== 'image' && asset.type !== 'video')) return [];
    const { type } = asset;
    const url = trimmed(asset.url);
    const path =
      normalizeArtifactFilePath(trimmed(asset.filePath)) || normalizeArtifactFilePath(trimmed(asset.localPath));
    if (!path && (type === 'video' || !url)) return [];
    return { type, url, path, fileName: trimmed(asset.filename), position };
  });
}

const trimmed = (value: unknown): string => (hasText(value) ? value.trim() : '');
