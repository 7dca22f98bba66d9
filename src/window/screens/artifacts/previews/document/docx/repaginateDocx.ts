import { createPause } from '../../frame/pause';
import { resolvePageFillRatio } from './fillRatio';
import { PageMark } from './prepareDocument';

const OVERFLOW_TOLERANCE_PX = 2;

interface RepaginationOptions {
  /** Of the program that saved the file. */
  expectedPageCount?: number;
  renderedPageCount: number;
  signal: AbortSignal;
  /** Takes a page that is filled. */
  onPage(page: HTMLElement): void;
}

export interface DocxRepaginationResult {
  pages: HTMLElement[];
  /** Something is larger than its page. */
  lowFidelity: boolean;
}

/** A page that the author ended, whatever its length, and what is needed to part it. */
interface DocxSourceFlow {
  page: HTMLElement;
  /** The looks of the pages that follow, by turns; that of the page itself where there are none. */
  continuations: HTMLElement[];
  articles: { template: HTMLElement; children: Element[] }[];
  notes: Element[];
}

interface DocxPaginationState {
  flow: DocxSourceFlow;
  fillRatio: number;
  pageHeight: number;
  currentPage?: HTMLElement;
  currentArticle?: { element: HTMLElement; template: HTMLElement };
  /** In order, with those of earlier flows. */
  pages: HTMLElement[];
  lowFidelity: boolean;
  finish(page: HTMLElement): void;
}

/**
 * The renderer ends a page only where the author did. This fills pages of the right height with what it has drawn. Only
 * the page that is being filled takes part in the layout, or each step would cost as much as the whole document.
 */
export async function repaginateDocx(
  wrapper: HTMLElement,
  options: RepaginationOptions,
): Promise<DocxRepaginationResult> {
  const { signal, onPage, renderedPageCount, expectedPageCount } = options;
  const pages: HTMLElement[] = [];
  const finish = (page: HTMLElement) => {
    show(page, true);
    onPage(page);
  };
  const fillRatio = resolvePageFillRatio(renderedPageCount, expectedPageCount);
  const pauseAtTimes = createPause();
  const pause = async () => {
    await pauseAtTimes();
    signal.throwIfAborted();
  };
  let lowFidelity = false;
  for (const flow of groupFlows(childrenOf(wrapper, 'SECTION'))) {
    const pageHeight = getPageHeight(flow.page);
    const state: DocxPaginationState = { flow, fillRatio, pageHeight, pages, lowFidelity, finish };
    if (pageHeight === 0 || fitsAsItIs(state)) {
      pages.push(flow.page);
      finish(flow.page);
    } else {
      await paginateSourceFlow(state, pause);
    }
    lowFidelity = state.lowFidelity;
    await pause();
  }
  return { pages, lowFidelity };
}

const childrenOf = (element: Element, tag: string) =>
  [...element.children].filter(child => child.tagName === tag) as HTMLElement[];

const show = (page: HTMLElement, isShown: boolean) => {
  page.style.display = isShown ? '' : 'none';
};

const styleOf = (element: Element) => element.ownerDocument.defaultView!.getComputedStyle(element);
const parseCssPx = (length: string) => Number.parseFloat(length) || 0;
const getPageHeight = (page: HTMLElement) => parseCssPx(styleOf(page).minHeight);

/** Pages that only show how others look belong to the one before them. Their notes are those at the document's end. */
function groupFlows(sources: readonly HTMLElement[]): DocxSourceFlow[] {
  const flows: DocxSourceFlow[] = [];
  for (const page of sources) {
    const last = flows.at(-1);
    if (last && page.querySelector(`.${PageMark.Continuation}`)) {
      last.continuations.push(page);
      const notes = childrenOf(page, 'OL');
      last.notes.push(...notes);
      for (const note of notes) insertNote(last.page, note);
      continue;
    }
    const articles = childrenOf(page, 'ARTICLE').map(article => ({
      template: article.cloneNode(false) as HTMLElement,
      children: [...article.children],
    }));
    flows.push({ page, articles, notes: childrenOf(page, 'OL'), continuations: [] });
  }
  return flows;
}

const insertNote = (page: HTMLElement, note: Node) => page.insertBefore(note, childrenOf(page, 'FOOTER')[0] ?? null);

/** No page has room for more. To lay them all out only to see that would take long. */
const MOST_BLOCKS = 200;

function fitsAsItIs(state: DocxPaginationState): boolean {
  const { page, articles } = state.flow;
  if (articles.some(({ children }) => children.length > MOST_BLOCKS)) return false;
  show(page, true);
  const fits = !isPageOverflowing({ ...state, currentPage: page });
  show(page, false);
  return fits;
}

async function paginateSourceFlow(state: DocxPaginationState, pause: () => Promise<void>): Promise<void> {
  const { articles, notes, page } = state.flow;
  for (const { template, children } of articles) {
    for (const element of children) {
      ensureArticle(state, template);
      appendBlockElement(state, element);
      await pause();
    }
  }
  const last = state.currentPage;
  if (last) {
    for (const note of notes) insertNote(last, note);
    state.finish(last);
  }
  page.remove();
}

function appendBlockElement(state: DocxPaginationState, element: Element): void {
  const article = state.currentArticle!.element;
  article.append(element);
  if (!isPageOverflowing(state)) return;
  element.remove();
  if (element.tagName === 'TABLE' && appendTableRows(state, element)) return;
  if (element.tagName === 'P' && appendParagraphParts(state, element)) return;
  appendOversizedElement(state, element);
}

function appendOversizedElement(state: DocxPaginationState, element: Element): void {
  if (hasMovingContent(state.currentPage!)) startNewPage(state);
  state.currentArticle!.element.append(element);
  noteOverflow(state);
}

const noteOverflow = (state: DocxPaginationState) => {
  state.lowFidelity ||= isPageOverflowing(state);
};

/** A holder on the current page that takes pieces one by one, and goes on in a copy on the next page. */
interface Holder {
  element: Element;
  body: Element;
}

/** Puts pieces into holders, each on a page of its own. Answers false when there is nothing to part. */
function appendPieces(state: DocxPaginationState, pieces: readonly Node[], createHolder: () => Holder): boolean {
  const open = () => {
    const holder = createHolder();
    state.currentArticle!.element.append(holder.element);
    return holder;
  };
  let holder = open();
  for (const piece of pieces) {
    holder.body.appendChild(piece);
    if (!isPageOverflowing(state)) continue;
    holder.body.removeChild(piece);
    if (holder.body.childNodes.length > 0) {
      startNewPage(state);
    } else {
      // On a fresh page the piece would be as much too large.
      holder.element.remove();
      if (hasMovingContent(state.currentPage!)) startNewPage(state);
    }
    holder = open();
    holder.body.appendChild(piece);
    noteOverflow(state);
  }
  if (holder.body.childNodes.length === 0) holder.element.remove();
  return true;
}

function appendParagraphParts(state: DocxPaginationState, paragraph: Element): boolean {
  const pieces = [...paragraph.childNodes];
  if (pieces.length <= 1) return false;
  return appendPieces(state, pieces, () => {
    const element = paragraph.cloneNode(false) as Element;
    return { element, body: element };
  });
}

/** The head of a table is repeated on each page. */
function appendTableRows(state: DocxPaginationState, table: Element): boolean {
  const rows = [...table.querySelectorAll('tr')].filter(row => row.closest('table') === table);
  const headRows = rows.filter(row => row.parentElement!.tagName === 'THEAD');
  const bodyRows = rows.filter(row => !headRows.includes(row));
  if (rows.length <= 1 || bodyRows.length === 0) return false;
  state.lowFidelity ||= !!table.querySelector('[rowspan]');
  const columns = childrenOf(table, 'COLGROUP');
  return appendPieces(state, bodyRows, () => {
    const element = table.cloneNode(false) as Element;
    element.append(...columns.map(group => group.cloneNode(true)));
    const create = (tag: string) => element.appendChild(table.ownerDocument.createElement(tag));
    if (headRows.length > 0) create('thead').append(...headRows.map(row => row.cloneNode(true)));
    return { element, body: create('tbody') };
  });
}

/** Another article has other columns, and follows on the same page. */
function ensureArticle(state: DocxPaginationState, template: HTMLElement): void {
  if (!state.currentPage) startNewPage(state, template);
  else if (state.currentArticle?.template !== template) addArticle(state, template);
}

function addArticle(state: DocxPaginationState, template: HTMLElement): void {
  const page = state.currentPage!;
  const element = template.cloneNode(false) as HTMLElement;
  page.insertBefore(element, childrenOf(page, 'FOOTER')[0] ?? null);
  state.currentArticle = { element, template };
}

function startNewPage(state: DocxPaginationState, template = state.currentArticle!.template): void {
  const { flow, pages, currentPage } = state;
  const { continuations } = flow;
  // The looks alternate with the sides of the paper.
  const source = currentPage ? (continuations[pages.length % 2] ?? flow.page) : flow.page;
  const page = source.cloneNode(false) as HTMLElement;
  page.append(...[...childrenOf(source, 'HEADER'), ...childrenOf(source, 'FOOTER')].map(part => part.cloneNode(true)));
  if (currentPage) state.finish(currentPage);
  show(page, true);
  flow.page.before(page);
  pages.push(page);
  state.currentPage = page;
  addArticle(state, template);
}

const hasMovingContent = (page: HTMLElement) =>
  childrenOf(page, 'ARTICLE').some(article => article.childElementCount > 0);

function isPageOverflowing({ currentPage: page, pageHeight, fillRatio }: DocxPaginationState): boolean {
  const bottom = page ? getMovingContentBottom(page) : 0;
  if (!page || bottom <= 0) return false;
  const footer = childrenOf(page, 'FOOTER')[0];
  const top = page.getBoundingClientRect().top;
  const sheetEnd = top + pageHeight - parseCssPx(styleOf(page).paddingBottom);
  // A page that has grown has pushed its footer down with it.
  const limit = footer ? Math.min(sheetEnd, footer.getBoundingClientRect().top) : sheetEnd;
  return bottom > limit - pageHeight * (1 - fillRatio) + OVERFLOW_TOLERANCE_PX;
}

const getMovingContentBottom = (page: HTMLElement) =>
  Math.max(
    0,
    ...childrenOf(page, 'ARTICLE')
      .filter(({ childElementCount }) => childElementCount > 0)
      .map(getElementChildrenBottom),
  );

const getElementChildrenBottom = (element: Element) =>
  [...element.children].reduce(
    (lowest, child) => Math.max(lowest, child.getBoundingClientRect().bottom + parseCssPx(styleOf(child).marginBottom)),
    element.getBoundingClientRect().top,
  );
