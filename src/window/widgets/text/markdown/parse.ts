import type { Root, RootContent } from 'mdast';
import { fromMarkdown } from 'mdast-util-from-markdown';
import { gfmFromMarkdown } from 'mdast-util-gfm';
import { mathFromMarkdown } from 'mdast-util-math';
import { gfm } from 'micromark-extension-gfm';
import { math } from 'micromark-extension-math';
import { encodeFileUrlsInMarkdown } from '../links/encodeFileUrls';
import { normalizeDisplayMath } from '../math/normalizeDisplayMath';

const OPTIONS = {
  extensions: [gfm(), math({ singleDollarTextMath: false })],
  mdastExtensions: [gfmFromMarkdown(), mathFromMarkdown()],
};

/** Heading, list, code: what is drawn as one piece, and never again once the next block has begun. */
export interface MarkdownBlock {
  nodes: RootContent[];
}

export interface ParsedMarkdown {
  source: string;
  blocks: readonly MarkdownBlock[];
  /** Where the last block begins. Only from there on can more text change anything. */
  openFrom: number;
}

const NOTHING: ParsedMarkdown = { source: '', blocks: [], openFrom: 0 };

/** The blocks of a text. Those that were closed already in an earlier, shorter form of it are taken over as they are. */
export function parseMarkdown(source: string, earlier: ParsedMarkdown = NOTHING): ParsedMarkdown {
  if (source === earlier.source) return earlier;
  // Compared as one piece of memory, where `startsWith` goes through a long text letter by letter.
  const hasGrown = source.slice(0, earlier.source.length) === earlier.source;
  const { blocks, openFrom } = hasGrown ? earlier : NOTHING;
  const open = source.slice(openFrom);
  const { children } = parseTree(open);
  const lastLine = children.at(-1)?.position?.start.line ?? 1;
  return {
    source,
    blocks: [...blocks.slice(0, -1), ...children.map(node => ({ nodes: [node] }))],
    openFrom: openFrom + startOfLine(open, lastLine),
  };
}

/** References and footnotes need the whole text at once: what they point to may stand anywhere. */
export function parseWithReferences(source: string): ParsedMarkdown {
  return { source, blocks: [{ nodes: parseTree(source).children }], openFrom: 0 };
}

export const hasReferences = (source: string) => /^ {0,3}\[[^\]\n]+\]:/m.test(source);

/** The rewritten text has as many lines as the given one, which is how a position in it is found in the other. */
const parseTree = (text: string): Root => fromMarkdown(normalizeDisplayMath(encodeFileUrlsInMarkdown(text)), OPTIONS);

function startOfLine(text: string, line: number): number {
  let start = 0;
  for (let passed = 1; passed < line; passed += 1) start = text.indexOf('\n', start) + 1;
  return start;
}
