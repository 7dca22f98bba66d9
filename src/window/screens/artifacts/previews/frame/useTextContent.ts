/*
 * Delivers an artifact's text, from its inline content or from its file, through one loader, so
 * callers see the same loading and error states either way. A notice comes along when the text is
 * only the beginning.
 */
import type { Artifact } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { formatContentSize } from '@window/widgets/text';
import { useCallback } from 'react';
import { describeReadFailure } from './failures';
import { type Loaded, useLoaded } from './useLoaded';

/** More is neither read nor shown. */
const MAX_SOURCE_DISPLAY_CHARS = 2 * 1024 * 1024;

export interface TextContent {
  text: string;
  /** Says so when this is only the beginning. */
  notice?: string;
}

/** The text of a result, from its file where it has one. */
export function useTextContent({ content, contentVersion, filePath }: Artifact): Loaded<TextContent> {
  // A file with a content version wins over the inline text. With version 3 inline is empty and
  // the file is read; without a version, inline text is shown if there is any.
  const isNewer = filePath && contentVersion;
  const inline = isNewer ? '' : content;
  const load = useCallback(async () => (inline || !filePath ? cut(inline) : readText(filePath)), [inline, filePath]);
  // From version 3 to 4 load stays the same function, so the version has to be passed to trigger
  // another read.
  return useLoaded(load, contentVersion);
}

async function readText(filePath: string): Promise<TextContent> {
  const answer = await window.desktopBridge.dialog.readTextFile(filePath);
  if (!answer?.success) throw new Error(describeReadFailure(answer?.error));
  return answer.truncated ? { text: answer.content, notice: beginningOf(answer.readBytes) } : cut(answer.content);
}

const cut = (text: string): TextContent =>
  text.length > MAX_SOURCE_DISPLAY_CHARS
    ? { text: text.slice(0, MAX_SOURCE_DISPLAY_CHARS), notice: beginningOf(MAX_SOURCE_DISPLAY_CHARS) }
    : { text };

const beginningOf = (size: number) => t('artifactSourceTruncated', { size: formatContentSize(size) });
