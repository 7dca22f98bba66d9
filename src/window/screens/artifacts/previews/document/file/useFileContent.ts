/*
 * Turns an artifact into the bytes of its document, from its inline data URL or from its file. The
 * hook builds the load, and useLoaded runs it with the content version.
 */
import type { Artifact } from '@window/services/artifacts';
import { useCallback } from 'react';
import { normalizeLocalFilePath } from '../../frame/filePaths';
import { dataUrlToArrayBuffer, readFile } from '../../frame/readFile';
import { type Loaded, useLoaded } from '../../frame/useLoaded';

/** The bytes of a document, read again whenever its file has changed. */
export function useFileContent({ content, contentVersion, filePath }: Artifact): Loaded<ArrayBuffer> {
  // A versioned file wins over inline content: the blank string sends loadFileContent on to the
  // path.
  const inline = filePath && contentVersion ? '' : content;
  const load = useCallback(() => loadFileContent(inline, filePath), [inline, filePath]);
  return useLoaded(load, contentVersion);
}

export async function loadFileContent(content: string, filePath?: string): Promise<ArrayBuffer> {
  if (content) return dataUrlToArrayBuffer(content);
  if (!filePath) throw new Error('No content available');
  return readFile(normalizeLocalFilePath(filePath));
}
