import { DefaultAgentProfile } from '../agents/constants';
import { COWORK_RAIL_PREVIEW_MAX_LENGTH, COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH } from './constants';
import type { CoworkMessageRailItem } from './records';
import { collapseWhitespace } from './text';

/** What a preview is made from. The rest of a long answer would only cost time, each time that it grows. */
export const RAIL_PREVIEW_SOURCE_CHARS = 2_000;

const PLAN_SECTION_LABEL =
  /^(?:#{1,6}\s+)?(?:Summary|Implementation Approach|Key Changes|Validation|Assumptions or Questions)(?:\s*[:：]|\s+|(?=为))\s*/i;

/** What is taken out, in this order: plan tags go before ">" does. A text without the mark need not be searched. */
const MARKUP: [mark: string, form: RegExp, replacement: string][] = [
  ['<', /<\/?proposed_?plan\b[^>]*>/gi, ' '],
  ['<', /<\/?proposed_?plan\b\s*/gi, ' '],
  ['#', /^#+\s+/gm, ''],
  ['```', /```[\s\S]*?```/g, ' '],
  ['`', /`[^`]*`/g, ' '],
  ['*', /\*/g, ''],
  ['_', /_/g, ''],
  ['~', /~/g, ''],
  ['>', />/g, ''],
  ['[', /\[([^\]]*)\]\([^)]*\)/g, '$1'],
];

/** The text of a message as one plain line. */
export function stripCoworkRailPreviewMarkdown(value: string): string {
  const plain = MARKUP.reduce(
    (text, [mark, form, replacement]) => (text.includes(mark) ? text.replace(form, replacement) : text),
    value,
  );
  return collapseWhitespace(plain).replace(PLAN_SECTION_LABEL, '').trim();
}

export function getCoworkRailPreview(
  content: string,
  fallback: string,
  maxLength = COWORK_RAIL_PREVIEW_MAX_LENGTH,
): string {
  return stripCoworkRailPreviewMarkdown(content).slice(0, maxLength) || fallback;
}

/** What the rail says of a turn. One without any plain words goes by its number, counted from 1, or by its speaker. */
export function previewRailTurn(type: CoworkMessageRailItem['type'], content: string, number: number): string {
  const fallback = type === 'user' ? `Turn ${number}` : DefaultAgentProfile.Name;
  return getCoworkRailPreview(
    content.slice(0, RAIL_PREVIEW_SOURCE_CHARS),
    fallback,
    COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH,
  );
}
