/*
 * Parses HTML with parse5 and writes it as simple Markdown, together with the page's title.
 * `pageText` chooses which part of the tree to write; `textOf` and `elementText` call each other
 * down that part and surround blocks with generous line breaks, which `tidy` reduces at the end.
 * The base URL and the set of tags to skip travel along in `Writing`, so the recursion keeps no
 * state of its own.
 */
import { parse, type DefaultTreeAdapterTypes as Tree } from 'parse5';

type Node = Tree.ChildNode;

const NO_CONTENT = new Set(['script', 'style', 'noscript', 'template', 'svg', 'iframe', 'head', 'button', 'select']);
const AROUND_CONTENT = new Set(['nav', 'header', 'footer', 'aside', 'form']);
const BLOCKS = new Set(
  'p div section article main header footer aside nav form ul ol dl dt dd table tr blockquote figure hr pre li'.split(
    ' ',
  ),
);
/** If the main part is shorter, scripts probably fill it in later. */
const MIN_MAIN_CHARS = 200;

const isElement = (node: Node): node is Tree.Element => 'tagName' in node;
const attributeOf = (node: Tree.Element, name: string) => node.attrs.find(attribute => attribute.name === name)?.value;

export interface PageText {
  title: string;
  text: string;
}

/** Converts a web page to Markdown: only its main part or all readable text. */
export function pageText(html: string, url: string, { mainOnly }: { mainOnly: boolean }): PageText {
  const document = parse(html);
  const elements = [...elementsOf(document.childNodes)];
  // A frameset page has no body, so the whole document takes its place.
  const body = elements.find(element => element.tagName === 'body') ?? document;
  // The first title in document order wins, so one inside an svg drawing further down doesn't
  // replace the page's own.
  const titleElement = elements.find(element => element.tagName === 'title');
  const title = titleElement ? squeeze(rawText(titleElement.childNodes)).trim() : '';

  const write = (nodes: Node[], skipped: Set<string>) => tidy(textOf(nodes, { url, skipped }));
  if (!mainOnly) return { title, text: write(body.childNodes, NO_CONTENT) };
  // Only `NO_CONTENT` is skipped here, so a header inside an article stays. Of several articles
  // just the longest is returned; without any, the result is empty and falls below the minimum.
  const longest = [...mainsOf(document.childNodes)]
    .map(main => write(main.childNodes, NO_CONTENT))
    .reduce((a, b) => (b.length > a.length ? b : a), '');
  if (longest.length >= MIN_MAIN_CHARS) return { title, text: longest };
  return { title, text: write(body.childNodes, new Set([...NO_CONTENT, ...AROUND_CONTENT])) };
}

function* elementsOf(nodes: Node[]): Generator<Tree.Element> {
  for (const node of nodes) {
    if (!isElement(node)) continue;
    yield node;
    yield* elementsOf(node.childNodes);
  }
}

/** Yields the elements marked as main content, without nested ones. */
function* mainsOf(nodes: Node[]): Generator<Tree.Element> {
  for (const node of nodes) {
    if (!isElement(node)) continue;
    const isMain = ['main', 'article'].includes(node.tagName) || attributeOf(node, 'role') === 'main';
    if (isMain) yield node;
    else yield* mainsOf(node.childNodes);
  }
}

interface Writing {
  url: string;
  skipped: Set<string>;
}

function textOf(nodes: Node[], writing: Writing): string {
  // Text nodes have a `value`; comments and the doctype don't, and so vanish.
  return nodes
    .map(node => (isElement(node) ? elementText(node, writing) : 'value' in node ? squeeze(node.value) : ''))
    .join('');
}

function elementText(element: Tree.Element, writing: Writing): string {
  const { tagName, childNodes } = element;
  // `hidden` without a value is parsed as an empty string, hence the comparison with undefined
  // rather than a truth test.
  if (writing.skipped.has(tagName) || attributeOf(element, 'hidden') !== undefined) return '';
  if (tagName === 'br') return '\n';
  if (tagName === 'pre') return `\n\n\`\`\`\n${rawText(childNodes).replace(/^\n|\s+$/g, '')}\n\`\`\`\n\n`;
  if (tagName === 'img') return attributeOf(element, 'alt') ? `[image: ${squeeze(attributeOf(element, 'alt')!)}]` : '';

  const text = textOf(childNodes, writing);
  if (/^h[1-6]$/.test(tagName)) return `\n\n${'#'.repeat(Number(tagName[1]))} ${squeeze(text).trim()}\n\n`;
  if (tagName === 'a') return linkText(text, attributeOf(element, 'href'), writing.url);
  if (tagName === 'code') return `\`${text}\``;
  if (tagName === 'li') return `\n- ${text.trim()}`;
  if (tagName === 'td' || tagName === 'th') return `${squeeze(text).trim()} | `;
  // Each cell ends in " | ", so a row arrives as "1 | 2 | ", is trimmed to "1 | 2 |" and loses its
  // last bar: "1 | 2".
  if (tagName === 'tr') return `\n${text.trim().replace(/ \|$/, '')}`;
  return BLOCKS.has(tagName) ? `\n\n${text}\n\n` : text;
}

function linkText(text: string, href: string | undefined, base: string): string {
  const words = squeeze(text).trim();
  if (!words || !href || href.startsWith('#') || !URL.canParse(href, base)) return text;
  const target = new URL(href, base);
  return /^https?:$/.test(target.protocol) ? `[${words}](${target.href})` : text;
}

const rawText = (nodes: Node[]): string =>
  nodes.map(node => (isElement(node) ? rawText(node.childNodes) : 'value' in node ? node.value : '')).join('');

const squeeze = (text: string) => text.replace(/\s+/g, ' ');

/** Leaves a single blank line between blocks. Code stays unchanged. */
function tidy(text: string): string {
  // Code blocks are swapped for numbered marks between NUL characters, so that the blank rules
  // can't touch them, and put back last. Runs of blanks shrink first, so the next step needs to
  // look for just one blank on either side of a line break.
  const codes: string[] = [];
  return text
    .replace(/```\n[\s\S]*?\n```/g, code => `\0${codes.push(code) - 1}\0`)
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
    .replace(/\0(\d+)\0/g, (_, index) => codes[index]!);
}
