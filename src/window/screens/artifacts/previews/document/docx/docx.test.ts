/*
 * Checks the steps that turn a parsed Word file into pages: the pure helpers for page numbers and
 * page filling first, then prepareDocument on small hand-made trees. The builders below make those
 * trees, and prepare runs one through and gives back both the answer and the body's elements. Most
 * expectations read the changed tree, because prepareDocument works on the document it is given.
 */
import { expect, test } from 'vitest';
import { resolvePageFillRatio } from './fillRatio';
import { formatPageNumber, supplementDocxPageNumberText } from './pageNumbers';
import type { ParsedDocument, ParsedElement, SectionProps } from './parsedDocument';
import { prepareDocument } from './prepareDocument';

// English words count only when they are the whole text, so "See the next Page" stays, and " page
// " keeps its outer spaces. The Chinese signs are filled in wherever they stand. Texts that
// already have their numbers match neither pattern.
test.each([
  ['第页', '第 3 页'],
  ['第 页 共页', '第 3 页 共 12 页'],
  ['PAGE OF', 'Page 3 of 12'],
  [' page ', ' Page 3 '],
  ['第 5 页', '第 5 页'],
  ['Page 2 of 9', 'Page 2 of 9'],
  ['See the next Page', 'See the next Page'],
])('the page number in %j', (text, expected) => expect(supplementDocxPageNumberText(text, 3, 12)).toBe(expected));

// For 1 page in place of 500 the sum is 0.98 - 0.08 * 499 / 500 = 0.90016. The comparison goes to
// two decimals, so 0.9 fits.
test.each([
  [12, undefined, 0.98],
  [12, 12, 0.98],
  [12, 10, 0.98 + (0.04 * 2) / 12],
  [8, 10, 0.98 - (0.08 * 2) / 10],
  [1, 500, 0.9],
])('%j pages in place of %j', (rendered, expected, ratio) =>
  expect(resolvePageFillRatio(rendered, expected)).toBeCloseTo(ratio),
);

// 28 is two past z: (28 - 1) % 26 = 1 gives "b", and 28 / 26 rounded up repeats it twice. Unknown
// formats and numbers below 1 come out as plain digits.
test.each([
  [14, 'lowerRoman', 'xiv'],
  [1999, 'upperRoman', 'MCMXCIX'],
  [28, 'upperLetter', 'BB'],
  [7, 'numberInDash', '7'],
  [0, 'lowerRoman', '0'],
])('page %j in the format %j', (number, format, text) => expect(formatPageNumber(number, format)).toBe(text));

const run = (...children: ParsedElement[]): ParsedElement => ({ type: 'run', children });
const text = (text: string): ParsedElement => ({ type: 'text', text });
const lineBreak = (kind: string): ParsedElement => ({ type: 'break', break: kind });
const paragraph = (children: ParsedElement[], more: Partial<ParsedElement> = {}): ParsedElement => ({
  ...{ type: 'paragraph', children },
  ...more,
});

function prepare(children: ParsedElement[], props: SectionProps = {}, more: Partial<ParsedDocument> = {}) {
  const document: ParsedDocument = {
    documentPart: { body: { type: 'document', children, props } },
    parts: [],
    ...more,
  };
  const prepared = prepareDocument(document);
  // Read after the preparation, so that elements it added or moved are seen.
  return { prepared, elements: document.documentPart.body.children! };
}

/** One word for each page: its texts, and "…" for one that shows how the next ones look. */
function pagesOf(elements: readonly ParsedElement[]): string[] {
  // Walks the tree in reading order. Only a break of the kind "page" opens a new entry, so a break
  // at the very end leaves an empty one.
  const pages = [''];
  const read = (element: ParsedElement) => {
    if (element.className === 'continuation') pages[pages.length - 1] += '…';
    pages[pages.length - 1] += element.text ?? '';
    if (element.break === 'page') pages.push('');
    element.children?.forEach(read);
  };
  elements.forEach(read);
  return pages;
}

test('pages end where the author ended them, not where a program did', () => {
  const { elements, prepared } = prepare(
    [
      paragraph([run(text('a'), lineBreak('lastRenderedPageBreak'), text('a'))]),
      paragraph([run(text('b'), lineBreak('page'), text('c'), lineBreak('page'))], { sectionProps: {} }),
      paragraph([run(text('d'))], { pageBreakBefore: true }),
      paragraph([run(text('e'))], { sectionProps: {} }),
      paragraph([run(text('f'))], { sectionProps: { type: 'nextPage' } }),
      paragraph([run(text('g'))]),
    ],
    { type: 'continuous' },
    { extendedPropsPart: { props: { pages: 7 } } },
  );
  // The break that a program left between the two a's ends no page. After c come a break, the end
  // of a section and a paragraph with pageBreakBefore, yet only one new page begins. The last
  // section is continuous, so g stays beside f.
  expect(pagesOf(elements)).toEqual(['aab', 'c', 'de', 'fg']);
  expect(prepared).toMatchObject({ expectedPageCount: 7, renderedPageCount: 5 });
});

test('a long first page goes on with the header of the others', () => {
  const { elements, prepared } = prepare([paragraph([run(text('a'))]), { type: 'table' }], { titlePage: true });
  // The table has no text and so does not show up here. Each sample page is followed by a break,
  // hence the empty last entry.
  expect(pagesOf(elements)).toEqual(['a', '…', '…', '']);
  expect(prepared.expectedPageCount).toBeUndefined();
});

test('a section has the headers of the one before it, but for its own', () => {
  const of = (type: string, id: string) => ({ type, id });
  const first: SectionProps = { headerRefs: [of('default', 'a'), of('first', 'b')] };
  const second: SectionProps = { headerRefs: [of('default', 'c')] };
  // The first section ends at the paragraph that carries it, while the second is the body's own.
  // Its object is read afterwards, so inherited references must have been written into it.
  prepare([paragraph([], { sectionProps: first }), paragraph([])], second);
  const idOf = (section: SectionProps, kind: string) => section.headerRefs!.find(({ type }) => type === kind)!.id;
  // "c" is the section's own and "b" is inherited. Neither section has an even header, and that
  // kind gets an entry with an empty id, not none.
  expect(['default', 'first', 'even'].map(kind => idOf(second, kind))).toEqual(['c', 'b', '']);
});

test('page fields are marked, with or without a result', () => {
  const field = (part: string): ParsedElement => ({ type: 'complexField', charType: part });
  const instruction = (text: string): ParsedElement => ({ type: 'instruction', text });
  const { elements } = prepare([
    paragraph([
      ...[run(field('begin')), run(instruction(' PAGE ')), run(field('separate')), run(text('1')), run(text('2'))],
      ...[run(field('end')), run(text(' of ')), run(field('begin'), instruction('NUMPAGES'), field('end'))],
      ...[run(field('begin'), instruction('DATE'), field('separate')), run(text('today')), run(field('end'))],
    ]),
  ]);
  const seen = elements[0]!.children!.map(({ className, children = [] }) => [
    className,
    children.find(({ type }) => type === 'text')?.text,
  ]);
  // The result "12" was spread over two runs, but only the first is marked and the second has lost
  // its text. Each marked run is later filled with the whole number, so two marks would show it
  // twice. A field without a result is marked too, and a date keeps its words.
  expect(seen.filter(([mark, word]) => mark || word)).toEqual([
    ['page-number', '1'],
    [undefined, ' of '],
    ['page-count', undefined],
    [undefined, 'today'],
  ]);
});

test('rows and columns of a table are named for its style, unless the file does so', () => {
  const tableOf = (className: string, ...rows: ParsedElement[]) => ({ type: 'table', className, children: rows });
  const row = (...spans: (number | undefined)[]): ParsedElement => ({
    type: 'row',
    children: spans.map(span => ({ type: 'cell', span })),
  });
  const own = { ...row(1), className: 'first-row' };
  const tables = [
    tableOf('first-row last-col', row(undefined, 2, undefined), row(1, 1, 1, 1), row(1)),
    tableOf('first-col no-vband', row(1, 1)),
    tableOf('first-row', own, row(1)),
  ];
  prepare(tables);
  const namesOf = ({ children }: ParsedElement) =>
    children!.map(({ className, children }) => [className, ...children!.map(cell => cell.className)]);
  // In the first table, counting starts after the head row, so the second row is odd. Its cell
  // with a span of 2 starts at column 1 and is even. A last cell is "last-col" even when it is
  // alone in its row. In the third table one name from the file is enough to leave all the rest
  // unnamed.
  expect(tables.map(namesOf)).toEqual([
    [
      ['first-row', 'odd-col', 'even-col', 'last-col'],
      ['odd-row', 'odd-col', 'even-col', 'odd-col', 'last-col'],
      ['even-row', 'last-col'],
    ],
    [['odd-row', 'first-col', undefined]],
    [
      ['first-row', undefined],
      [undefined, undefined],
    ],
  ]);
});

test('the last words of a line stand at its right end where the file says so', () => {
  const tab: ParsedElement = { type: 'tab' };
  // One run goes in, so more than one name coming out means that it was split at its tabs.
  const marks = (tabs: ParsedElement['tabs'], ...children: ParsedElement[]) =>
    prepare([paragraph([run(...children)], { tabs })]).elements[0]!.children!.map(({ className }) => className);
  const toRight = { style: 'right', leader: 'dot' };
  expect(marks([toRight], text('Contents'), tab, text('3'))).toEqual([undefined, 'tab-gap tab-dots', undefined]);
  expect(marks([{ style: 'center' }, { style: 'right' }], tab, tab, text('3'))).toEqual([
    'tab-gap',
    'tab-gap',
    undefined,
  ]);
  // A left tab needs no gap that grows, so the run stays whole.
  expect(marks([{ style: 'left' }], text('a'), tab, text('b'))).toEqual([undefined]);
});
