import { normalizeProposedPlanMarkdownWithFlag } from './sections';

const OPEN_TAG_SEARCH_PATTERN = /<proposed_?plan\b[^>]*>/gi;
const CLOSE_TAG_PATTERN = /<\/proposed_?plan\s*>/i;
const OPEN_TAG_PREFIX = '<proposed_plan';

export interface ProposedPlanBlock {
  /** What the agent says around its plan. */
  visibleText: string;
  planText: string | null;
  didNormalizePlanText?: boolean;
  /** Number of times the text mentions the tag before the plan begins. */
  ignoredInlineOpenTagCount?: number;
}

/** Splits an answer into plan and surrounding text. A growing answer may end anywhere, even within the tag. */
export function parseProposedPlanBlock(text: string): ProposedPlanBlock {
  const open = findProposedPlanOpenMatch(text);
  if (!open) {
    const partial = findTrailingOpenTagPrefixIndex(text);
    return { visibleText: partial < 0 ? text : text.slice(0, partial).trimEnd(), planText: null };
  }
  const start = open.index + open.tag.length;
  const before = text.slice(0, open.index).replace(/[ \t]*\n?$/, '');
  const close = CLOSE_TAG_PATTERN.exec(text.slice(start));
  const end = close ? start + close.index : text.length;
  const after = close ? text.slice(end + close[0].length).replace(/^\n/, '') : '';

  const plan = normalizeProposedPlanMarkdownWithFlag(text.slice(start, end));
  return {
    visibleText: [before, after].filter(Boolean).join('\n').trimEnd(),
    planText: plan.text.trim() || null,
    ...(plan.didNormalize && { didNormalizePlanText: true }),
    ...(open.ignoredInlineOpenTagCount && { ignoredInlineOpenTagCount: open.ignoredInlineOpenTagCount }),
  };
}

/** The first tag that opens a block, else the first one at all. */
export function findProposedPlanOpenMatch(text: string) {
  if (!text.includes('<')) return null;
  const matches = [...text.matchAll(OPEN_TAG_SEARCH_PATTERN)].map(({ index, 0: tag }) => ({ index, tag }));
  const position = matches.findIndex(({ index }) => isBlockOpenTagMatch(text, index));
  const chosen = matches[Math.max(0, position)];
  return chosen ? { ...chosen, ignoredInlineOpenTagCount: position > 0 ? position : undefined } : null;
}

/** Nothing stands before it on its line. */
const isBlockOpenTagMatch = (text: string, index: number) =>
  /(?:^|\n)[ \t]*$/.test(text.slice(Math.max(0, index - 40), index));

/** Where an opening tag begins that has not arrived whole; -1 for none. */
export function findTrailingOpenTagPrefixIndex(text: string): number {
  const start = Math.max(0, text.length - OPEN_TAG_PREFIX.length);
  const ending = text.slice(start).toLowerCase();
  for (let index = 0; index <= ending.length - 2; index += 1) {
    if (OPEN_TAG_PREFIX.startsWith(ending.slice(index))) return start + index;
  }
  return -1;
}
