import { DefaultAgentProfile } from '../agents/constants';
import { COWORK_RAIL_PREVIEW_MAX_LENGTH, COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH } from './constants';
import type { CoworkMessageRailItem } from './records';
import { collapseWhitespace } from './text';

/** A preview needs only the beginning. Long answers would otherwise take time on every update. */
export const RAIL_PREVIEW_SOURCE_CHARS = 2_000;

const PLAN_SECTION_LABEL =
  /^(?:#{1,6}\s+)?(?:Summary|Implementation Approach|Key Changes|Validation|Assumptions or Questions)(?:\s*[:：]|\s+|(?=为))\s*/i;

/** Applied in this order: plan tags contain ">", which is removed later. Texts without the mark skip the search. */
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

/** Returns the text as one line without Markdown. */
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

/** Returns the label of a turn marker: its text, else its number (from 1) or its speaker. */
export function previewRailTurn(type: CoworkMessageRailItem['type'], content: string, number: number): string {
  const fallback = type === 'user' ? `Turn ${number}` : DefaultAgentProfile.Name;
  return getCoworkRailPreview(
    content.slice(0, RAIL_PREVIEW_SOURCE_CHARS),
    fallback,
    COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH,
  );
}
