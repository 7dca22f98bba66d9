/*
 * Shows an SVG artifact as a picture, with markup taken from the artifact itself or read from its
 * file.
 */
import { useCallback } from 'react';
import { normalizeLocalFilePath } from '../frame/filePaths';
import { PreviewFrame } from '../frame/PreviewFrame';
import { readFile } from '../frame/readFile';
import type { PreviewProps } from '../types';
import { PictureView } from './PictureView';
import { useDrawing } from './useDrawing';

export default function SvgRenderer({ artifact }: PreviewProps) {
  const { content, contentVersion, filePath, title } = artifact;
  // Once a file has a version, carried content is set aside and the empty string sends
  // `makeMarkup` to the disk.
  const inline = filePath && contentVersion ? '' : content;
  const makeMarkup = useCallback(
    async () =>
      inline || !filePath ? inline : new TextDecoder().decode(await readFile(normalizeLocalFilePath(filePath))),
    [inline, filePath],
  );
  // When a file goes from version 1 to 2, `makeMarkup` stays the same function, so the version has
  // to be passed beside it.
  const drawing = useDrawing(makeMarkup, contentVersion);
  return (
    <PreviewFrame artifact={artifact} file={drawing}>
      {picture => <PictureView picture={picture} title={title} isDrawing zoom="badge" />}
    </PreviewFrame>
  );
}
