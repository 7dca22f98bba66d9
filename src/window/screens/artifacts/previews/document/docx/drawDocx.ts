import { type Options, parseAsync, renderDocument } from 'docx-preview';
import { checkOfficeFile } from '../file/archive';
import { nameMissingPictures } from './missingPictures';
import { supplementDocxPageNumbers } from './pageNumbers';
import type { ParsedDocument } from './parsedDocument';
import { PageMark, prepareDocument } from './prepareDocument';
import { repaginateDocx } from './repaginateDocx';
import { restoreSkippedElements } from './skippedElements';
import { waitForDocxLayout } from './waitForDocxLayout';

export interface DrawnDocx {
  /** Holds the pages, and the styles that only they have. Not to be seen at first. */
  container: HTMLElement;
  /** Gives back what the pictures and fonts hold. */
  dispose(): void;
}

interface DocxPlace {
  /** The page to draw into, beside what is there. */
  frame: Promise<Document>;
  signal: AbortSignal;
  /** Called once there is something to see. Further pages may follow. */
  onShow(drawn: DrawnDocx): void;
  /** Shows the first page before the last one is there. */
  isEarly: boolean;
}

/** The styles of one document must not reach the next one, while both are in the frame. */
let count = 0;

/** Draws a document, and answers how many pages it has. */
export async function drawDocx(bytes: ArrayBuffer, { frame, signal, onShow, isEarly }: DocxPlace): Promise<number> {
  const className = `docx-${++count}`;
  const { styles, source, numberings, ...prepared } = await renderSource(bytes, className);
  signal.throwIfAborted();
  const page = await frame;
  const container = page.createElement('div');
  container.style.display = 'none';
  const workshop = page.createElement('div');
  // At the top of the view, wherever that is: places are measured from there.
  workshop.style.cssText = 'position: fixed; top: 0; left: 0; width: max-content; visibility: hidden';
  const drawn: DrawnDocx = { container, dispose: () => releaseAddresses(container) };
  let isShown = false;
  const showOnce = () => {
    if (!isShown) onShow(drawn);
    isShown = true;
  };
  try {
    signal.throwIfAborted();
    const finished = source.cloneNode(false) as HTMLElement;
    container.append(...styles, styleOf(page, className), finished);
    workshop.append(source);
    page.body.append(container, workshop);
    await waitForDocxLayout(workshop);
    nameMissingPictures(workshop);
    signal.throwIfAborted();
    const { pages, lowFidelity } = await repaginateDocx(source, {
      ...prepared,
      signal,
      onPage(filled) {
        skipOutOfView(filled, className);
        finished.append(filled);
        if (isEarly) showOnce();
      },
    });
    if (lowFidelity) console.info('The document has parts that are larger than their pages.');
    numberNotes(pages);
    const pageCount = supplementDocxPageNumbers(pages, numberings);
    showOnce();
    return pageCount;
  } catch (error) {
    releaseAddresses(workshop);
    if (!isShown) {
      container.remove();
      drawn.dispose();
    }
    throw error;
  } finally {
    workshop.remove();
  }
}

/** The document with a page for each that its author has ended, however long, not to be seen yet. */
async function renderSource(bytes: ArrayBuffer, className: string) {
  await checkOfficeFile(bytes);
  const options: Partial<Options> & { keepOrigin: boolean } = {
    ...{ className, inWrapper: true, breakPages: true, ignoreLastRenderedPageBreak: false },
    // These are web pages of their own.
    renderAltChunks: false,
    // For the elements that its parser skips.
    keepOrigin: true,
  };
  const document: ParsedDocument = await parseAsync(bytes, options);
  restoreSkippedElements(document);
  const prepared = prepareDocument(document);
  const nodes = await renderDocument(document, options);
  const source = nodes.pop() as HTMLElement;
  for (const section of source.children) (section as HTMLElement).style.display = 'none';
  gatherHeadRows(source);
  return { ...prepared, styles: nodes, source };
}

/** Numbered lists go on from page to page, and the browser would count anew in each that it may skip. */
function skipOutOfView(filled: HTMLElement, className: string): void {
  if (!filled.querySelector(`[class*="${className}-num-"]`)) filled.style.contentVisibility = 'auto';
}

function styleOf(page: Document, className: string): HTMLElement {
  const style = page.createElement('style');
  style.textContent = `
    .${className}-wrapper { background: none; padding: 24px; padding-bottom: 8px; min-width: max-content; box-sizing: border-box; }
    .${className}-wrapper > section.${className} { box-shadow: 0 0 0 1px rgb(0 0 0 / 12%); margin-bottom: 16px; flex: none; }
    .${className} a[href] { cursor: pointer; }
    .${className} .${PageMark.TabLine} { display: flex; flex: auto; align-items: baseline; }
    .${className} .${PageMark.TabGap} { flex: 1 1 1em; overflow: hidden; margin: 0 2px; }
    .${className} .${PageMark.TabDots} { border-bottom: 1px dotted; }
    .${className} .${PageMark.MissingPicture} { display: inline-flex; align-items: center; justify-content: center; box-sizing: border-box; min-width: 3em; min-height: 1.5em; overflow: hidden; border: 1px dashed #999; color: #666; font-size: 12px; line-height: 1.3; text-align: center; }
    .${className} img { max-width: none; }`;
  return style;
}

/** The renderer leaves the first rows among the others. */
function gatherHeadRows(wrapper: HTMLElement): void {
  for (const row of wrapper.querySelectorAll(`table > .${PageMark.HeadRow}`)) {
    const before = row.previousElementSibling;
    if (before?.tagName === 'THEAD') before.append(row);
    else if (before?.tagName !== 'TR') {
      const head = row.ownerDocument.createElement('thead');
      row.before(head);
      head.append(row);
    }
  }
}

/** The renderer begins anew on each page of the author. */
function numberNotes(pages: readonly HTMLElement[]): void {
  const references = pages.flatMap(page => [...page.querySelectorAll(`.${PageMark.NoteReference} sup`)]);
  for (const [index, reference] of references.entries()) reference.textContent = `${index + 1}`;
  let first = 1;
  for (const page of pages) {
    const notes = [...page.children].find((child): child is HTMLOListElement => child.tagName === 'OL');
    if (!notes) continue;
    notes.start = first;
    first += notes.childElementCount;
  }
}

function releaseAddresses(container: HTMLElement): void {
  for (const [address] of container.innerHTML.matchAll(/blob:[^"')&]+/g)) URL.revokeObjectURL(address);
}
