/*
 * Draws a PDF as a zoomable, scrolling column of canvases. The default component loads the bytes,
 * opens the document and takes the ratio of page one; PdfPages then uses that ratio to guess the
 * height of each page and mounts a canvas just for those near the view. The width of a page comes
 * from the scroller's settled width times the zoom, so a resize or a zoom step leads to new sizes
 * and new drawing.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useCallback, useEffect, useState } from 'react';
import { PreviewFrame } from '../../frame/PreviewFrame';
import { useElementSize } from '../../frame/useElementSize';
import { useLoaded } from '../../frame/useLoaded';
import { useOfficePreviewZoom, useRegisterOfficePreviewZoomControls } from '../../frame/useOfficePreviewZoom';
import type { PreviewProps } from '../../types';
import { describeDocumentFailure } from '../file/describeDocumentFailure';
import { loadFileContent } from '../file/useFileContent';
import { PageCount } from '../PageCount';
import { openPdf } from './openPdf';
import { PdfPageCanvas } from './PdfPageCanvas';

const PDF_PAGE_GAP = 16;
const PADDING = 24;
const LEAST_WIDTH = 120;

interface OpenPdf {
  document: PDFDocumentProxy;
  /** Height over width of its first page; most others have the same. */
  ratio: number;
}

export default function PdfCanvasSubRenderer({ artifact }: PreviewProps) {
  const { content, contentVersion, filePath } = artifact;
  // With both a path and a version, the file is read and the inline content is ignored, so a
  // change in that content alone does not make a new load.
  const inline = filePath && contentVersion ? '' : content;
  const load = useCallback(async (): Promise<OpenPdf> => {
    // Outside the try, so a failed read keeps its own message; errors from opening the PDF are put
    // into words for the user below.
    const bytes = await loadFileContent(inline, filePath);
    try {
      const document = await openPdf(bytes).promise;
      const { width, height } = (await document.getPage(1)).getViewport({ scale: 1 });
      return { document, ratio: height / width };
    } catch (error) {
      throw describeDocumentFailure(error);
    }
  }, [inline, filePath]);
  const file = useLoaded(load, contentVersion);
  const pdf = file.data;
  // The document belongs to this component and is destroyed when another one replaces it or the
  // preview closes, which frees what pdf.js holds for it.
  useEffect(() => () => void pdf?.document.destroy(), [pdf]);
  return (
    <PreviewFrame artifact={artifact} file={file}>
      {pdf => <PdfPages {...pdf} />}
    </PreviewFrame>
  );
}

/** Only the pages near the view are drawn; the others have nothing but their place. */
function PdfPages({ document, ratio }: OpenPdf) {
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const zoom = useOfficePreviewZoom();
  useRegisterOfficePreviewZoomControls(zoom, document.numPages > 0);
  const renderWidth = useSettledWidth(scroller);
  // Zoom applies to the settled width: 800 at a factor of 1.5 gives 1200, while 200 at 0.5 would
  // give 100 and is raised to 120.
  const width = Math.max(LEAST_WIDTH, Math.floor(renderWidth * zoom.zoomFactor));
  const virtualizer = useVirtualizer({
    count: renderWidth > 0 ? document.numPages : 0,
    getScrollElement: () => scroller,
    // A guess until measureElement has the real height. With a width of 800 and a ratio of 1.25 it
    // is 1000 + 16 = 1016. The gap is part of each item, which is why the end padding is reduced
    // by it: 16 + 8 makes 24 again.
    estimateSize: () => Math.floor(width * ratio) + PDF_PAGE_GAP,
    overscan: 2,
    paddingStart: PADDING,
    paddingEnd: PADDING - PDF_PAGE_GAP,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: all pages have another size
  useEffect(() => virtualizer.measure(), [virtualizer, width]);

  useEffect(() => {
    // Not passive, so that the handler is able to prevent the scrolling.
    scroller?.addEventListener('wheel', zoom.handleNativeWheelZoom, { passive: false });
    return () => scroller?.removeEventListener('wheel', zoom.handleNativeWheelZoom);
  }, [scroller, zoom.handleNativeWheelZoom]);

  return (
    <div className="flex h-full flex-col">
      <PageCount count={document.numPages} />
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus no key could scroll it */}
      <div ref={setScroller} tabIndex={0} className="min-h-0 flex-1 overflow-auto bg-surface outline-none">
        <div className="relative min-w-full" style={{ height: virtualizer.getTotalSize(), width: width + 2 * PADDING }}>
          {virtualizer.getVirtualItems().map(({ index, start }) => (
            <div
              key={index}
              ref={virtualizer.measureElement}
              data-index={index}
              className="absolute inset-x-0"
              style={{ top: start, paddingBottom: PDF_PAGE_GAP }}
            >
              <PdfPageCanvas pdfDoc={document} pageNumber={index + 1} width={width} ratio={ratio} />
            </div>
          ))}
        </div>
      </div>
    </div>
  );
}

const SETTLE_MS = 200;
const LEAST_CHANGE = 5;

/** The room for a page. Pages are not drawn again for each step of a change. */
function useSettledWidth(scroller: HTMLElement | null): number {
  // Without an element this is -48, and the effect below leaves such widths alone.
  const width = (useElementSize(scroller)?.width ?? 0) - 2 * PADDING;
  const [settled, setSettled] = useState(0);
  useEffect(() => {
    if (width <= 0) return;
    // Small changes are dropped: from 800 to 804 nothing happens, from 800 to 806 the new width is
    // taken.
    const settle = () => setSettled(last => (Math.abs(last - width) > LEAST_CHANGE ? width : last));
    // Zero means that nothing was measured yet. The first width is taken at once, since no page is
    // shown before it; later ones must hold still for 200 ms, as each change restarts the timer.
    if (settled === 0) {
      settle();
      return;
    }
    const timer = setTimeout(settle, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [width, settled]);
  return settled;
}
