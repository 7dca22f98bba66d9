import { PageMark } from './prepareDocument';

interface Edit {
  start: number;
  end: number;
  text: string;
}

/** Where a text lacks the numbers that a program would put there. */
function findEdits(text: string, page: number, total: number): Edit[] {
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

export const supplementDocxPageNumberText = (text: string, page: number, total: number): string =>
  findEdits(text, page, total).reduceRight(
    (edited, edit) => edited.slice(0, edit.start) + edit.text + edited.slice(edit.end),
    text,
  );

/** Fills in the numbers of all pages, and answers how many there are. */
export function supplementDocxPageNumbers(pages: readonly HTMLElement[]): number {
  for (const [index, page] of pages.entries()) {
    fill(page, PageMark.Number, index + 1);
    fill(page, PageMark.Count, pages.length);
    for (const part of page.querySelectorAll('header, footer')) {
      const paragraphs = part.querySelectorAll('p');
      for (const target of paragraphs.length > 0 ? paragraphs : [part]) supplement(target, index + 1, pages.length);
    }
  }
  return pages.length;
}

function fill(page: HTMLElement, mark: string, number: number): void {
  for (const run of page.querySelectorAll(`.${mark}`)) run.textContent = `${number}`;
}

/** Changes nothing but text: there may be a logo beside it. */
function supplement(target: Element, page: number, total: number): void {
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
