import { toUnicodeBullet, toUnicodeSign } from '../symbolFonts';
import { markTableParts } from './markTableParts';
import type { PageNumbering, ParsedDocument, ParsedElement, SectionProps } from './parsedDocument';

/** Marks on the drawn document, for what can only be filled in once the pages stand. */
export const PageMark = {
  /** The number of the page, and how many there are. */
  Number: 'page-number',
  Count: 'page-count',
  NoteReference: 'note-reference',
  /** Rows that are repeated on each page. */
  HeadRow: 'head-row',
  /** A line whose last words stand at its right end, and the gap before them. */
  TabLine: 'tab-line',
  TabGap: 'tab-gap',
  TabDots: 'tab-dots',
  /** Stands where the browser cannot show a picture. */
  MissingPicture: 'missing-picture',
  /** A page without a text. It shows how the pages look that follow the one before it. */
  Continuation: 'continuation',
  /** Where the pages of a section begin; its number among the sections follows. */
  Section: 'section-',
} as const;

export interface PreparedDocument {
  /** As many pages as the program had that saved the file; nothing when it did not lay out any. */
  expectedPageCount?: number;
  /** How many pages its recorded breaks make. */
  renderedPageCount: number;
  /** How each section numbers its pages. */
  numberings: PageNumbering[];
}

/** Puts into a parsed document what its renderer needs to part the pages where the author did. */
export function prepareDocument(document: ParsedDocument): PreparedDocument {
  const { body } = document.documentPart;
  let recordedBreaks = 0;
  const tabsOfStyles = new Map(document.stylesPart?.styles.map(({ id, paragraphProps }) => [id, paragraphProps?.tabs]));
  const roots = new Set([body, ...document.parts.flatMap(({ rootElement }) => rootElement ?? [])]);
  for (const root of roots) {
    walk(root, element => {
      recordedBreaks += removeRecordedBreaks(element);
      replaceSymbols(element);
      markFields(element);
      if (element.type === 'paragraph') markTabs(element, element.tabs ?? tabsOfStyles.get(element.styleName));
      if (element.type === 'table') markTableParts(element);
      markNoteReferences(element);
      if (element.isHeader !== undefined && element.isHeader !== false) addMark(element, PageMark.HeadRow);
    });
  }
  for (const level of document.numberingPart?.domNumberings ?? []) {
    const bullet = toUnicodeBullet(level.rStyle['font-family'] ?? '', level.levelText ?? '');
    if (bullet === level.levelText) continue;
    level.levelText = bullet;
    delete level.rStyle['font-family'];
  }

  const { pages, sections } = partPages(body, document);
  body.children = pages.flatMap(({ elements, continuations }) => [...elements, ...continuations]);
  return {
    expectedPageCount: recordedBreaks > 0 ? document.extendedPropsPart?.props?.pages : undefined,
    renderedPageCount: pages.length + recordedBreaks,
    numberings: sections.map(({ pageNumber = {} }) => pageNumber),
  };
}

/** Without recursion: documents may be nested as deep as their author likes. */
function walk(root: ParsedElement, visit: (element: ParsedElement) => void): void {
  const waiting = [root];
  for (let element = waiting.pop(); element; element = waiting.pop()) {
    visit(element);
    waiting.push(...(element.children ?? []));
  }
}

/** Where the pages ended on another machine, with its fonts, says little here. */
function removeRecordedBreaks(element: ParsedElement): number {
  const before = element.children?.length ?? 0;
  if (before === 0) return 0;
  element.children = element.children!.filter(child => child.break !== 'lastRenderedPageBreak');
  return before - element.children.length;
}

function replaceSymbols({ children = [] }: ParsedElement): void {
  for (const [index, child] of children.entries()) {
    const sign = child.type === 'symbol' && toUnicodeSign(child.font ?? '', child.char ?? 0);
    if (sign) children[index] = { type: 'text', text: sign };
  }
}

const isTab = ({ type }: ParsedElement) => type === 'tab';

/**
 * The renderer draws every tab as a blank. Lines of a table of contents, and headers that have something at their right
 * end, get gaps that fill the line.
 */
function markTabs(paragraph: ParsedElement, stops: ParsedElement['tabs'] = []): void {
  const right = stops.find(({ style }) => style === 'right');
  if (!right) return;
  // The entries of a table of contents are links.
  const holders = [paragraph, ...(paragraph.children ?? []).filter(({ type }) => type === 'hyperlink')];
  const holder = holders.find(({ children }) => children?.some(run => run.children?.some(isTab)));
  const count = holder?.children?.flatMap(run => (run.children ?? []).filter(isTab)).length ?? 0;
  const hasCentre = stops.some(({ style }) => style === 'center');
  if (!holder || count !== (hasCentre ? 2 : 1)) return;
  const gap = right.leader === 'dot' ? `${PageMark.TabGap} ${PageMark.TabDots}` : PageMark.TabGap;
  holder.children = holder.children!.flatMap(run => {
    if (!run.children?.some(isTab)) return [run];
    return splitAtTabs(run.children).map(children => ({
      ...run,
      ...(isTab(children[0]!) && { className: gap }),
      children,
    }));
  });
  for (const element of new Set([paragraph, holder])) addMark(element, PageMark.TabLine);
}

function splitAtTabs(children: readonly ParsedElement[]): ParsedElement[][] {
  const parts: ParsedElement[][] = [];
  for (const child of children) {
    const last = parts.at(-1);
    if (!last || isTab(child) || isTab(last[0]!)) parts.push([child]);
    else last.push(child);
  }
  return parts;
}

function markNoteReferences(element: ParsedElement): void {
  if (element.children?.some(({ type }) => type === 'footnoteReference')) addMark(element, PageMark.NoteReference);
}

const addMark = (element: ParsedElement, mark: string) => {
  element.className = [element.className, mark].filter(Boolean).join(' ');
};

/**
 * A field's stored result is the same on every page. The results of page fields get a mark, and an empty one where the
 * program that wrote the file left none.
 */
function markFields(element: ParsedElement): void {
  if (element.type !== 'paragraph') return;
  let instruction: string | undefined;
  let mark: string | undefined;
  let isMarked = false;
  const runs = element.children ?? [];
  for (let index = 0; index < runs.length; index++) {
    const run = runs[index]!;
    for (const { type, charType, text = '' } of run.children ?? []) {
      if (type === 'instruction') instruction = (instruction ?? '') + text;
      if (type !== 'complexField') continue;
      if (charType === 'begin') [instruction, mark, isMarked] = ['', undefined, false];
      if (charType === 'separate' || charType === 'end') mark = markOf(instruction);
      if (charType !== 'end') continue;
      if (mark && !isMarked) {
        runs.splice(index + 1, 0, { type: 'run', className: mark, cssStyle: run.cssStyle, children: [] });
        index++;
      }
      [instruction, mark] = [undefined, undefined];
    }
    // What stands beside a part of a field in one run is never drawn.
    const isResult = mark && run.children?.length && run.children.every(({ type }) => !FIELD_PARTS.includes(type));
    if (!isResult) continue;
    // The first piece of the result gets the number, so the others must go.
    if (isMarked) run.children = [];
    else addMark(run, mark!);
    isMarked = true;
  }
}

const FIELD_PARTS = ['complexField', 'instruction'];

function markOf(instruction = ''): string | undefined {
  const [name] = instruction.trim().toUpperCase().split(/\s/);
  return { PAGE: PageMark.Number, NUMPAGES: PageMark.Count }[name!];
}

interface AuthorPage {
  elements: ParsedElement[];
  /** Show how the pages look on which a long one goes on, where that differs. */
  continuations: ParsedElement[];
}

/** The pages that the author wanted. Long ones are parted later. */
function partPages(body: ParsedElement & { props?: SectionProps }, document: ParsedDocument) {
  const breaksBefore = takeBreaksBefore(document);
  const elements = (body.children ?? []).flatMap(splitAtBreaks);
  const sections = [...elements.flatMap(({ sectionProps }) => sectionProps ?? []), body.props ?? {}];
  inheritHeaders(sections);
  const hasSides = document.settingsPart?.settings?.evenAndOddHeaders;
  const pages: AuthorPage[] = [];
  let section = 0;
  let current: ParsedElement[] = [];
  let isFirstOfSection = true;

  const endPage = () => {
    if (current.length === 0) return;
    const props = sections[section]!;
    const isOther = hasSides || (props.titlePage && isFirstOfSection);
    // One for the left and one for the right side.
    pages.push({ elements: current, continuations: isOther ? [continuationOf(props), continuationOf(props)] : [] });
    current = [];
    isFirstOfSection = false;
  };

  for (const element of elements) {
    if (element.pageBreakBefore || breaksBefore.has(element.styleName)) endPage();
    element.pageBreakBefore = false;
    if (current.length === 0 && isFirstOfSection) addMark(element, `${PageMark.Section}${section}`);
    current.push(element);
    const next = element.sectionProps && sections[section + 1];
    if (endsPage(element) || (next && !['continuous', 'nextColumn'].includes(next.type ?? ''))) endPage();
    if (!next) continue;
    section++;
    isFirstOfSection = true;
  }
  endPage();

  for (const [index, { elements, continuations }] of pages.entries()) {
    if (index < pages.length - 1 || continuations.length > 0) endWithBreak(elements);
  }
  return { pages, sections };
}

/**
 * A section that names no header has that of the one before it, which the renderer does not know. Nor does it leave first
 * and left pages empty where they have none of their own.
 */
function inheritHeaders(sections: readonly SectionProps[]): void {
  for (const key of ['headerRefs', 'footerRefs'] as const) {
    let inherited = [
      { type: 'first', id: '' },
      { type: 'even', id: '' },
    ];
    for (const props of sections) {
      const own = props[key] ?? [];
      inherited = [...own, ...inherited.filter(({ type }) => own.every(reference => reference.type !== type))];
      props[key] = inherited;
    }
  }
}

/** The styles that begin a page. The renderer must not know: before such a paragraph it would leave a page empty. */
function takeBreaksBefore({ stylesPart }: ParsedDocument): Set<string | undefined> {
  const styles = stylesPart?.styles.filter(style => style.paragraphProps?.pageBreakBefore) ?? [];
  for (const style of styles) style.paragraphProps!.pageBreakBefore = false;
  return new Set(styles.map(({ id }) => id));
}

function endWithBreak(elements: ParsedElement[]): void {
  const last = elements.at(-1)!;
  if (endsPage(last)) return;
  if (last.type === 'paragraph') last.children = [...(last.children ?? []), pageBreak()];
  else elements.push({ type: 'paragraph', cssStyle: { display: 'none' }, children: [pageBreak()] });
}

const pageBreak = (): ParsedElement => ({ type: 'run', children: [{ type: 'break', break: 'page' }] });

const continuationOf = (sectionProps: SectionProps): ParsedElement => ({
  ...{ type: 'paragraph', className: PageMark.Continuation, sectionProps },
  children: [pageBreak()],
});

const isPageBreak = (element: ParsedElement) => element.type === 'break' && element.break === 'page';

const endsPage = ({ type, children }: ParsedElement) =>
  type === 'paragraph' && !!children?.at(-1)?.children?.some(isPageBreak);

/** The renderer sees only the first break of a paragraph, and loses the end of a section behind it. */
function splitAtBreaks(element: ParsedElement): ParsedElement[] {
  const runs = element.children ?? [];
  if (element.type !== 'paragraph' || !runs.some(run => run.children?.some(isPageBreak))) return [element];
  const parts: ParsedElement[][] = [[]];
  for (const run of runs) {
    let rest = run.children ?? [];
    for (let at = rest.findIndex(isPageBreak); at >= 0; at = rest.findIndex(isPageBreak)) {
      parts.at(-1)!.push({ ...run, children: rest.slice(0, at + 1) });
      parts.push([]);
      rest = rest.slice(at + 1);
    }
    if (rest.length > 0 || !run.children?.length) parts.at(-1)!.push({ ...run, children: rest });
  }
  if (parts.at(-1)!.every(run => !run.children?.length)) parts.pop();
  return parts.map((children, index) => ({
    ...element,
    children,
    pageBreakBefore: index === 0 && element.pageBreakBefore,
    sectionProps: index === parts.length - 1 ? element.sectionProps : undefined,
  }));
}
