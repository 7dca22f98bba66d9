/*
 * Lists the plain texts of each slide, as the last resort for a presentation that could not be
 * drawn. The bytes go through parsePptxSlides inside useLoaded; if even that fails,
 * FileInfoFallback shows the reason.
 */
import type { Artifact } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { useCallback } from 'react';
import { FileInfoFallback } from '../../frame/FileInfoFallback';
import { PreviewWait } from '../../frame/PreviewWait';
import { useLoaded } from '../../frame/useLoaded';
import { describeDocumentFailure } from '../file/describeDocumentFailure';
import { parsePptxSlides } from './parsePptxSlides';
import { SlideCount } from './SlideCount';

export function PptxTextFallback({ artifact, data }: { artifact: Artifact; data: ArrayBuffer }) {
  // Tied to the bytes, so that a rendering with the same buffer does not parse it again.
  const load = useCallback(async () => {
    try {
      return await parsePptxSlides(data);
    } catch (error) {
      throw describeDocumentFailure(error);
    }
  }, [data]);
  const { data: slides, error } = useLoaded(load);
  // Comes before the test for slides: a failed read has none to show and would otherwise look like
  // one that is still running.
  if (error !== null) return <FileInfoFallback artifact={artifact} reason={error} />;
  if (!slides) return <PreviewWait />;
  return (
    <div className="flex h-full flex-col">
      <SlideCount count={slides.length} />
      <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-auto p-4">
        {slides.map(({ index, texts }) => (
          <section key={index} className="rounded-lg border bg-surface-raised px-4 py-3">
            <h3 className="mb-1 text-small text-text-muted">{t('artifactSlideLabel', { n: index })}</h3>
            {texts.map((text, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: plain texts without a state
              <div key={place}>{text}</div>
            ))}
            {texts.length === 0 && <div className="text-text-muted">{t('artifactSlideNoText')}</div>}
          </section>
        ))}
      </div>
    </div>
  );
}
