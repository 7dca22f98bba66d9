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

/** A heading, list, code block and so on. It does not change once the next block has begun. */
export interface MarkdownBlock {
  nodes: RootContent[];
}

export interface ParsedMarkdown {
  source: string;
  blocks: readonly MarkdownBlock[];
  /** Number of blocks that further text cannot change. */
  closed: number;
  /** Offset in `source` of the first open block. */
  openFrom: number;
}

const NOTHING: ParsedMarkdown = { source: '', blocks: [], closed: 0, openFrom: 0 };

/** Parses a text into blocks. Closed blocks of an earlier, shorter version are reused. */
export function parseMarkdown(source: string, earlier: ParsedMarkdown = NOTHING): ParsedMarkdown {
  if (source === earlier.source) return earlier;
  // Comparing slices is faster here than `startsWith`, which compares letter by letter.
  const hasGrown = source.slice(0, earlier.source.length) === earlier.source;
  const { blocks, closed, openFrom } = hasGrown ? earlier : NOTHING;
  const open = source.slice(openFrom);
  const { children } = parseTree(open);
  const newlyClosed = countClosed(children, open);
  return {
    source,
    blocks: [...blocks.slice(0, closed), ...children.map(node => ({ nodes: [node] }))],
    closed: closed + newlyClosed,
    openFrom: openFrom + startOf(children[newlyClosed], open),
  };
}

/**
 * All blocks but the last are closed. An unfinished formula keeps its lines open too, since each may look like a block
 * until the formula ends.
 */
function countClosed(children: readonly RootContent[], text: string): number {
  const last = Math.max(0, children.length - 1);
  const before = text.slice(0, startOf(children[last], text));
  const passage = /^[\s\S]*\n[ \t]*\n/.exec(before)?.[0].length ?? 0;
  if (!/\$\$|\\\[/.test(before.slice(passage))) return last;
  return children.findIndex(child => startOf(child, text) >= passage);
}

/** References and footnotes need the whole text, as their targets can be anywhere in it. */
export function parseWithReferences(source: string): ParsedMarkdown {
  return { ...NOTHING, source, blocks: [{ nodes: parseTree(source).children }] };
}

export const hasReferences = (source: string) => /^ {0,3}\[[^\]\n]+\]:/m.test(source);

/** The rewritten text has as many lines as the given one, which is how a position in it is found in the other. */
const parseTree = (text: string): Root => fromMarkdown(normalizeDisplayMath(encodeFileUrlsInMarkdown(text)), OPTIONS);

function startOf(node: RootContent | undefined, text: string): number {
  const line = node?.position?.start.line ?? 1;
  let start = 0;
  for (let passed = 1; passed < line; passed += 1) start = text.indexOf('\n', start) + 1;
  return start;
}
