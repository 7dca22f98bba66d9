import { type Options, parseAsync, renderDocument } from 'docx-preview';
import { checkInWorker } from '../file/checkInWorker';
import { supplementDocxPageNumbers } from './pageNumbers';
import type { ParsedDocument } from './parsedDocument';
import { PageMark, prepareDocument } from './prepareDocument';
import { repaginateDocx } from './repaginateDocx';
import { waitForDocxLayout } from './waitForDocxLayout';

export interface DrawnDocx {
  /** Holds the pages, and the styles that only they have. */
  container: HTMLElement;
  pageCount: number;
  /** Gives back what the pictures and fonts hold. */
  dispose(): void;
}

/** The styles of one document must not reach the next one, while both are in the frame. */
let count = 0;

/** Draws a document into a frame, behind what is to be seen there, and leaves it in its place at the end. */
export async function drawDocx(bytes: ArrayBuffer, page: Document, signal: AbortSignal): Promise<DrawnDocx> {
  await checkInWorker(bytes, signal);
  const className = `docx-${++count}`;
  const options: Partial<Options> = {
    ...{ className, inWrapper: true, breakPages: true, ignoreLastRenderedPageBreak: false },
    // These are web pages of their own.
    renderAltChunks: false,
  };
  const document: ParsedDocument = await parseAsync(bytes, options);
  signal.throwIfAborted();
  const prepared = prepareDocument(document);
  const nodes = await renderDocument(document, options);

  const container = page.createElement('div');
  // At the top of the view, wherever that is: places are measured from there.
  container.style.cssText = 'position: fixed; top: 0; left: 0; width: max-content; visibility: hidden';
  const drawn: DrawnDocx = { container, pageCount: 0, dispose: () => releaseAddresses(container) };
  try {
    signal.throwIfAborted();
    container.append(...nodes, styleOf(page, className));
    const wrapper = container.querySelector<HTMLElement>(`.${className}-wrapper`)!;
    for (const section of wrapper.children) (section as HTMLElement).style.display = 'none';
    gatherHeadRows(wrapper);
    page.body.append(container);
    await waitForDocxLayout(container);
    signal.throwIfAborted();
    const { pages } = await repaginateDocx(wrapper, { ...prepared, signal });
    drawn.pageCount = supplementDocxPageNumbers(pages);
    numberNotes(pages);
    return drawn;
  } catch (error) {
    container.remove();
    drawn.dispose();
    throw error;
  }
}

function styleOf(page: Document, className: string): HTMLElement {
  const style = page.createElement('style');
  style.textContent = `
    .${className}-wrapper { background: none; padding: 24px; padding-bottom: 8px; min-width: max-content; box-sizing: border-box; }
    .${className}-wrapper > section.${className} { box-shadow: 0 0 0 1px rgb(0 0 0 / 12%); margin-bottom: 16px; flex: none; }
    .${className} a[href] { cursor: pointer; }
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
