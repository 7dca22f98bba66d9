/*
 * Shows a Word document as pages inside the document of a frame, with their count above. The frame
 * reports its page, which settles a promise that drawDocx waits for, and onShow hands the drawn
 * container back as state. Layout hooks then reveal, zoom and centre it, in that order. A former
 * drawing stays while a new version loads or fails; waiting and failure fill the place only when
 * nothing is drawn.
 */
import { t } from '@window/services/i18n';
import { classNames } from '@window/widgets';
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { DocumentFrame } from '../../frame/DocumentFrame';
import { FileInfoFallback } from '../../frame/FileInfoFallback';
import { PreviewNotice } from '../../frame/PreviewFrame';
import { PreviewWait } from '../../frame/PreviewWait';
import { useElementSize } from '../../frame/useElementSize';
import { useLoaded } from '../../frame/useLoaded';
import { useOfficePreviewZoom, useRegisterOfficePreviewZoomControls } from '../../frame/useOfficePreviewZoom';
import type { PreviewProps } from '../../types';
import { describeDocumentFailure } from '../file/describeDocumentFailure';
import { loadFileContent } from '../file/useFileContent';
import { PageCount } from '../PageCount';
import { type DrawnDocx, drawDocx } from './drawDocx';

/** Narrower panes show their pages smaller. */
const DOCX_BASE_WIDTH = 816;
const PADDING = 24;

export default function DocxSubRenderer({ artifact }: PreviewProps) {
  const { content, contentVersion, filePath, fileName, title } = artifact;
  const [page, setPage] = useState<Document | null>(null);
  const frame = useArrival(page);
  const [place, setPlace] = useState<HTMLElement | null>(null);
  const [drawn, setDrawn] = useState<DrawnDocx | null>(null);
  // Lets the loader see the latest drawing without depending on it. As a dependency, each shown
  // document would make a new loader.
  const drawnNow = useRef(drawn);
  drawnNow.current = drawn;
  const inline = filePath && contentVersion ? '' : content;
  const load = useCallback(
    async (signal: AbortSignal) => {
      const bytes = await loadFileContent(inline, filePath);
      const isEarly = !drawnNow.current;
      return drawDocx(bytes, { frame, signal, isEarly, onShow: setDrawn }).catch(error => {
        // A load that was called off must not clear the drawing or be described as a failure of
        // the document.
        if (signal.aborted) throw error;
        // Half a document is none.
        if (isEarly) setDrawn(null);
        throw describeDocumentFailure(error);
      });
    },
    [frame, inline, filePath],
  );
  const { data: pageCount, error } = useLoaded(load, contentVersion);
  const zoom = useOfficePreviewZoom();
  useRegisterOfficePreviewZoomControls(zoom, !!drawn);
  // Effects run in the order of these calls. The container has to be visible before its width can
  // be measured for the zoom, and zoomed before the middle is known.
  useShown(drawn, page);
  const width = useElementSize(place)?.width;
  useZoomed(drawn, page, zoom.zoomFactor, width);
  useCentred(drawn, page, pageCount, width);

  useEffect(() => {
    page?.addEventListener('wheel', zoom.handleNativeWheelZoom, { passive: false });
    return () => page?.removeEventListener('wheel', zoom.handleNativeWheelZoom);
  }, [page, zoom.handleNativeWheelZoom]);

  // The frame is hidden but mounted while nothing is drawn, since drawing needs its page and
  // zooming needs its width.
  return (
    <div className="relative flex h-full flex-col">
      {drawn && error !== null && <PreviewNotice>{t('artifactPreviewKept')}</PreviewNotice>}
      {drawn && <PageCount count={pageCount} />}
      <div ref={setPlace} className={classNames('min-h-0 flex-1 bg-surface', !drawn && 'invisible')}>
        <DocumentFrame title={fileName || title} onPage={setPage} />
      </div>
      {!drawn && (
        <div className="absolute inset-0">
          {error === null ? <PreviewWait /> : <FileInfoFallback artifact={artifact} reason={error} />}
        </div>
      )}
    </div>
  );
}

/** The page of the frame for those who have something else to do until it is there. */
function useArrival(page: Document | null): Promise<Document> {
  // Made once, so the promise keeps its identity and the loader does not change with each render.
  // The promise runs its function at once, so resolve is set before it is returned.
  const [arrival] = useState(() => {
    let resolve: (page: Document) => void = () => undefined;
    const promise = new Promise<Document>(done => {
      resolve = done;
    });
    return { promise, resolve };
  });
  useEffect(() => {
    if (page) arrival.resolve(page);
  }, [page, arrival]);
  return arrival.promise;
}

/** Brings a finished document to the front. One that takes another's place is read on where that one was. */
function useShown(drawn: DrawnDocx | null, page: Document | null): void {
  const scrollTop = useRef(0);
  useLayoutEffect(() => {
    if (!drawn || !page) return;
    drawn.container.style.display = '';
    page.documentElement.scrollTop = scrollTop.current;
    // The position is read before the container goes, because a shorter page would cut it down.
    return () => {
      scrollTop.current = page.documentElement.scrollTop;
      drawn.container.remove();
      drawn.dispose();
    };
  }, [drawn, page]);
}

function useZoomed(drawn: DrawnDocx | null, page: Document | null, zoomFactor: number, width = 0): void {
  useLayoutEffect(() => {
    if (!drawn || !page || !width) return;
    // A width of 456 gives (456 - 48) / 816 = 0.5. From 864 on the result is 1, so pages are not
    // enlarged to fill the pane.
    const fit = Math.min(1, (width - 2 * PADDING) / DOCX_BASE_WIDTH);
    const { style } = drawn.container;
    // A new container has no zoom yet, which counts as 0 here. The target then stands for the
    // former zoom, and the position that useShown restored stays as it is.
    const before = Number(style.zoom) || fit * zoomFactor;
    const view = page.documentElement;
    const { scrollTop, scrollLeft, scrollWidth, clientWidth } = view;
    style.zoom = `${fit * zoomFactor}`;
    view.scrollTop = (scrollTop * fit * zoomFactor) / before;
    // Keeps the middle of the view in place. With a view of 400 at 100, and a content that grows
    // from 1000 to 1500, it moves to 300 * 1.5 - 200 = 250.
    view.scrollLeft = ((scrollLeft + clientWidth / 2) * view.scrollWidth) / scrollWidth - clientWidth / 2;
  }, [drawn, page, zoomFactor, width]);
}

/** Beside pages that lie on their side, the others are in the middle. */
function useCentred(drawn: DrawnDocx | null, page: Document | null, pageCount: number | null, width = 0): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a wide page may come late, and the view may be resized
  useLayoutEffect(() => {
    const view = page?.documentElement;
    if (view) view.scrollLeft = (view.scrollWidth - view.clientWidth) / 2;
  }, [drawn, page, pageCount, width]);
}
