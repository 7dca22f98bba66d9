import type { PDFDocumentProxy, RenderTask } from 'pdfjs-dist';
import { useEffect, useRef, useState } from 'react';

interface PdfPageCanvasProps {
  pdfDoc: PDFDocumentProxy;
  /** From 1. */
  pageNumber: number;
  width: number;
  /** Height over width, until the page is known. */
  ratio: number;
}

export function PdfPageCanvas({ pdfDoc, pageNumber, width, ratio }: PdfPageCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [height, setHeight] = useState(0);
  useEffect(() => {
    const element = canvas.current!;
    let task: RenderTask | undefined;
    let isGone = false;
    const draw = async () => {
      const page = await pdfDoc.getPage(pageNumber);
      const viewport = page.getViewport({ scale: width / page.getViewport({ scale: 1 }).width });
      if (isGone) return;
      const pixelRatio = window.devicePixelRatio || 1;
      element.width = Math.floor(viewport.width * pixelRatio);
      element.height = Math.floor(viewport.height * pixelRatio);
      setHeight(Math.floor(viewport.height));
      task = page.render({ canvas: element, viewport, transform: [pixelRatio, 0, 0, pixelRatio, 0, 0] });
      await task.promise;
    };
    // A page that cannot be drawn stays white, and the others are there.
    draw().catch(() => undefined);
    return () => {
      isGone = true;
      task?.cancel();
      // The browser keeps the memory of a canvas longer than the canvas.
      element.width = 0;
    };
  }, [pdfDoc, pageNumber, width]);
  return (
    <canvas
      ref={canvas}
      className="mx-auto block bg-white"
      style={{ width, height: height || Math.floor(width * ratio) }}
    />
  );
}
