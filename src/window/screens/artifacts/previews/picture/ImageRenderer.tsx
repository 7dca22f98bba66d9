/*
 * Shows an image artifact either from the content it carries or from its file on disk. The chosen
 * address is loaded and decoded first, so the view gets a picture whose size is known. When that
 * fails, the file's state decides which message the reader sees.
 */
import { pathToLocalFileSrc } from '@window/services/localFileSrc';
import { useCallback } from 'react';
import { describeReadFailure } from '../frame/failures';
import { PreviewFrame, PreviewMessage } from '../frame/PreviewFrame';
import { useLoaded } from '../frame/useLoaded';
import type { PreviewProps } from '../types';
import { PictureView } from './PictureView';
import { loadPicture } from './pictures';

export default function ImageRenderer({ artifact }: PreviewProps) {
  const { content, contentVersion = 0, filePath, title } = artifact;
  // Carried content wins until the file has a version above 0. From then on the file is read, and
  // version 2 ends its address in `?v=2`.
  const isFile = !!filePath && (!content || contentVersion > 0);
  // The browser would show the picture that it has under this address already.
  const src = isFile ? `${pathToLocalFileSrc(filePath)}?v=${contentVersion}` : content;
  const load = useCallback(
    () =>
      loadPicture(src).catch(async () => {
        // A failed load does not tell why, so the file is asked for afterwards. If it can be
        // found, the general message stays.
        const answer = isFile ? await window.desktopBridge.dialog.statFile(filePath) : undefined;
        throw new Error(answer?.success === false ? describeReadFailure(answer.error) : 'Failed to load image');
      }),
    [src, isFile, filePath],
  );
  const file = useLoaded(load);
  if (!src) return <PreviewMessage>Loading image...</PreviewMessage>;
  return (
    <PreviewFrame artifact={artifact} file={file}>
      {picture => <PictureView picture={picture} title={title} zoom="badge" />}
    </PreviewFrame>
  );
}
