import { COWORK_RAIL_PREVIEW_MAX_LENGTH } from './constants';
import { collapseWhitespace } from './text';

const PLAN_SECTION_LABEL =
  /^(?:#{1,6}\s+)?(?:Summary|Implementation Approach|Key Changes|Validation|Assumptions or Questions)(?:\s*[:：]|\s+|(?=为))\s*/i;

/** The text of a message as one plain line. The order matters: plan tags go before ">" does. */
export function stripCoworkRailPreviewMarkdown(value: string): string {
  const plain = value
    .replace(/<\/?proposed_?plan\b[^>]*>/gi, ' ')
    .replace(/<\/?proposed_?plan\b\s*/gi, ' ')
    .replace(/^#+\s+/gm, '')
    .replace(/```[\s\S]*?```/g, ' ')
    .replace(/`[^`]*`/g, ' ')
    .replace(/[*_~>]/g, '')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1');
  return collapseWhitespace(plain).replace(PLAN_SECTION_LABEL, '').trim();
}

export function getCoworkRailPreview(
  content: string,
  fallback: string,
  maxLength = COWORK_RAIL_PREVIEW_MAX_LENGTH,
): string {
  return stripCoworkRailPreviewMarkdown(content).slice(0, maxLength) || fallback;
}
