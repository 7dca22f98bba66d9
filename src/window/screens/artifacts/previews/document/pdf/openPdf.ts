import { GlobalWorkerOptions, getDocument, type PDFDocumentLoadingTask } from 'pdfjs-dist';
import workerAddress from 'pdfjs-dist/build/pdf.worker.min.mjs?url';

GlobalWorkerOptions.workerSrc = workerAddress;

/** These lie beside the page, where the build puts them. */
const addressOf = (folder: string) => new URL(`pdf/${folder}/`, document.baseURI).href;

export function openPdf(bytes: ArrayBuffer): PDFDocumentLoadingTask {
  return getDocument({
    // The worker takes what it is given; a copy stays for the next attempt.
    data: new Uint8Array(bytes.slice(0)),
    ...{ cMapUrl: addressOf('cmaps'), cMapPacked: true, standardFontDataUrl: addressOf('standard_fonts') },
    ...{ wasmUrl: addressOf('wasm'), useSystemFonts: true, disableFontFace: false },
  });
}
