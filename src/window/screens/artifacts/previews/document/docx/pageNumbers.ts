import type { PageNumbering } from './parsedDocument';
import { PageMark } from './prepareDocument';

interface Edit {
  start: number;
  end: number;
  text: string;
}

/** Where a text lacks the numbers that a program would put there. */
function findEdits(text: string, page: number | string, total: number): Edit[] {
  const whole = /^(\s*)(page(\s*of)?)\s*$/i.exec(text);
  if (whole) {
    const [, before = '', words = '', of] = whole;
    return [
      { start: before.length, end: before.length + words.length, text: `Page ${page}${of ? ` of ${total}` : ''}` },
    ];
  }
  return [...text.matchAll(/(第|共)\s*页/g)].map(match => ({
    start: match.index,
    end: match.index + match[0].length,
    text: match[1] === '第' ? `第 ${page} 页` : `共 ${total} 页`,
  }));
}

export const supplementDocxPageNumberText = (text: string, page: number | string, total: number): string =>
  findEdits(text, page, total).reduceRight(
    (edited, edit) => edited.slice(0, edit.start) + edit.text + edited.slice(edit.end),
    text,
  );

/** Fills in the numbers of all pages, and answers how many there are. */
export function supplementDocxPageNumbers(
  pages: readonly HTMLElement[],
  numberings: readonly PageNumbering[] = [],
): number {
  let section = -1;
  let number = 0;
  for (const page of pages) {
    number++;
    const begun = sectionOf(page);
    // The paragraph that begins a section may go on on the next page, mark and all.
    if (begun > section) {
      section = begun;
      number = numberings[section]?.start ?? number;
    }
    const shown = formatPageNumber(number, numberings[section]?.format);
    fill(page, PageMark.Number, shown);
    fill(page, PageMark.Count, `${pages.length}`);
    for (const part of page.querySelectorAll('header, footer')) {
      const paragraphs = part.querySelectorAll('p');
      for (const target of paragraphs.length > 0 ? paragraphs : [part]) supplement(target, shown, pages.length);
    }
  }
  return pages.length;
}

/** The section that begins on a page, or -1. */
function sectionOf(page: HTMLElement): number {
  const { className = '' } = page.querySelector(`article > [class*="${PageMark.Section}"]`) ?? {};
  const name = className.split(' ').find(name => name.startsWith(PageMark.Section));
  return name ? Number(name.slice(PageMark.Section.length)) : -1;
}

const ROMAN: [string, number][] = [
  ...([
    ['m', 1000],
    ['cm', 900],
    ['d', 500],
    ['cd', 400],
    ['c', 100],
    ['xc', 90],
  ] as [string, number][]),
  ...([
    ['l', 50],
    ['xl', 40],
    ['x', 10],
    ['ix', 9],
    ['v', 5],
    ['iv', 4],
    ['i', 1],
  ] as [string, number][]),
];

export function formatPageNumber(number: number, format?: string | null): string {
  const [, isUpper, kind] = /^(?:(upper)|lower)(Roman|Letter)$/.exec(format ?? '') ?? [];
  // No document has so many, but a file may claim it.
  if (!kind || number < 1 || number > 9_999) return `${number}`;
  const text = kind === 'Roman' ? romanOf(number) : letterOf(number);
  return isUpper ? text.toUpperCase() : text;
}

function romanOf(number: number): string {
  let rest = number;
  let text = '';
  for (const [sign, value] of ROMAN) {
    text += sign.repeat(Math.floor(rest / value));
    rest %= value;
  }
  return text;
}

/** After z come aa, bb and so on. */
const letterOf = (number: number) => String.fromCharCode(97 + ((number - 1) % 26)).repeat(Math.ceil(number / 26));

function fill(page: HTMLElement, mark: string, text: string): void {
  for (const run of page.querySelectorAll(`.${mark}`)) run.textContent = text;
}

/** Changes nothing but text: there may be a logo beside it. */
function supplement(target: Element, page: string, total: number): void {
  const texts: Text[] = [];
  const walker = target.ownerDocument.createTreeWalker(target, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  const whole = texts.map(({ data }) => data).join('');
  for (const { start, end, text } of findEdits(whole, page, total).reverse()) {
    let at = 0;
    let isPlaced = false;
    for (const node of texts) {
      const from = Math.max(0, start - at);
      const to = Math.min(node.length, end - at);
      at += node.length;
      if (from >= to) continue;
      node.replaceData(from, to - from, isPlaced ? '' : text);
      isPlaced = true;
    }
  }
}
