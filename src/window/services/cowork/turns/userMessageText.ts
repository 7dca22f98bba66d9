import type { LocalMediaAttachment } from '@shared/cowork/records';
import { stripGoalCommandPrefixForDisplay } from '@shared/cowork/sessionTitle';
import { trimmedText } from '@shared/cowork/text';
import { recordsOf } from '@shared/json';
import { getFileExtension, getFileName, isImageExtension } from '@window/services/artifacts/fileKinds';
import { pathToLocalFileSrc } from '@window/services/localFileSrc';
import {
  CHANNEL_ATTACHMENT_BLOCK,
  CHANNEL_MEDIA_PLACEHOLDER,
  INBOUND_IMAGE,
  MEDIA_ATTACHED,
  MEDIA_ATTACHED_PREFIX,
  MEDIA_INSTRUCTION,
  MEDIA_TAG,
  SYSTEM_TIME_LINE,
} from './textMarkers';

/** The user's own words, then one line of markdown for each picture that came with them. */
export function parseUserMessageForDisplay(content: string, attachments?: readonly LocalMediaAttachment[]): string {
  // The stored list comes from outside this program too, so it and its entries may have any shape.
  const media = recordsOf(attachments);
  if (!content && media.length === 0) return content;
  const images = new ImageLines();
  for (const { localPath, mimeType } of media) {
    const type = trimmedText(mimeType).toLowerCase();
    const isImage = type.startsWith('image/');
    if (!type || isImage) images.add(localPath, isImage);
  }

  let text = stripGoalCommandPrefixForDisplay(content.replace(/\r\n?/g, '\n'));
  text = text
    .replace(CHANNEL_MEDIA_PLACEHOLDER, (_marker, address?: string) => address ?? '')
    .replace(CHANNEL_ATTACHMENT_BLOCK, '');
  if (text.includes(MEDIA_ATTACHED_PREFIX)) {
    text = text
      .replace(MEDIA_ATTACHED, (_marker, path: string, mimeType: string, keptPath?: string) => {
        if (mimeType.trim().startsWith('image/')) images.add(keptPath || path);
        return '';
      })
      .replace(MEDIA_INSTRUCTION, '')
      .replace(MEDIA_TAG, '');
  }
  text = text
    .replace(SYSTEM_TIME_LINE, '')
    .replace(INBOUND_IMAGE, (_marker, path: string) => {
      images.add(path);
      return '';
    })
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  return [text, images.lines.join('\n')].filter(Boolean).join('\n\n');
}

class ImageLines {
  readonly lines: string[] = [];
  private readonly sources = new Set<string>();

  /** Removes duplicates, also when a path is written in different ways. */
  add(path: unknown, allowAnyExtension = false): void {
    const file = trimmedText(path).replace(/^file:\/\//i, '');
    if (!file || !(allowAnyExtension || isImageExtension(getFileExtension(file)))) return;
    const source = pathToLocalFileSrc(file);
    if (this.sources.has(source)) return;
    this.sources.add(source);
    this.lines.push(`![${getFileName(file).replace(/[[\]\\]/g, '')}](${source.replace(/[()]/g, encodeBracket)})`);
  }
}

/** Brackets would end the address in markdown. */
const encodeBracket = (bracket: string) => (bracket === '(' ? '%28' : '%29');
