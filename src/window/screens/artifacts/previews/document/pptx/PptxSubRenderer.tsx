/*
 * Shows a presentation as pictures of its slides, or through PptxHtmlFallback when drawing them
 * fails. A load reads the bytes, checks them and then draws. A failed read or check rejects the
 * load; failed drawing merely leaves the slides out.
 */
import { useCallback, useEffect } from 'react';
import { PreviewFrame } from '../../frame/PreviewFrame';
import { useLoaded } from '../../frame/useLoaded';
import type { PreviewProps } from '../../types';
import { checkOfficeFile } from '../file/archive';
import { describeDocumentFailure } from '../file/describeDocumentFailure';
import { loadFileContent } from '../file/useFileContent';
import { loadSlides, type Slides } from './loadSlides';
import { PptxHtmlFallback } from './PptxHtmlFallback';
import { SlideDeck } from './SlideDeck';

interface Presentation {
  bytes: ArrayBuffer;
  /** Nothing when they could not be drawn. */
  slides?: Slides;
}

export default function PptxSubRenderer({ artifact }: PreviewProps) {
  const { content, contentVersion, filePath } = artifact;
  const inline = filePath && contentVersion ? '' : content;
  const load = useCallback(
    async (signal: AbortSignal): Promise<Presentation> => {
      const bytes = await loadFileContent(inline, filePath);
      // Must come before loadSlides, as it refuses archives that are damaged or too large to
      // unpack.
      await checkOfficeFile(bytes).catch(error => {
        throw describeDocumentFailure(error);
      });
      const slides = await loadSlides(bytes, signal).catch(error => {
        console.warn('The slides could not be drawn:', error);
        return undefined;
      });
      // The result of an aborted load may never be shown, so its object URLs are given back here.
      // Revoking one twice does no harm.
      if (signal.aborted) release(slides);
      return { bytes, slides };
    },
    [inline, filePath],
  );
  const file = useLoaded(load, contentVersion);
  const slides = file.data?.slides;
  // Frees the pictures of the previous slides once new ones replace them or the preview closes.
  useEffect(() => () => release(slides), [slides]);
  return (
    <PreviewFrame artifact={artifact} file={file}>
      {({ bytes, slides }) =>
        slides ? <SlideDeck {...slides} /> : <PptxHtmlFallback artifact={artifact} data={bytes} />
      }
    </PreviewFrame>
  );
}

function release(slides?: Slides): void {
  for (const address of slides?.addresses ?? []) URL.revokeObjectURL(address);
}
