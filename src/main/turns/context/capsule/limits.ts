import { collapseWhitespace } from '@shared/cowork/text';

export const MAX_TEXT_CHARS = 220;
export const MAX_OBJECTIVE_CHARS = 320;
export const MAX_RECENT_USER_REQUEST_CHARS = 260;
export const MAX_PATH_CHARS = 260;
export const MAX_CAPABILITY_CHARS = 120;

export const MAX_RECENT_USER_REQUESTS = 12;
export const MAX_USER_CONSTRAINTS = 8;
export const MAX_DECISIONS = 12;
export const MAX_COMPLETED_FACTS = 12;
export const MAX_RECENT_ACTIONS = 12;
export const MAX_TOUCHED_FILES = 20;
export const MAX_KEY_SYMBOLS = 16;
export const MAX_VERIFICATION = 10;
export const MAX_NEXT_STEPS = 8;
export const MAX_RECENT_FAILURES = 8;
export const MAX_ACTIVE_CAPABILITIES = 12;
export const MAX_OPEN_QUESTIONS = 8;

/** Puts the text on one line and cuts it without an ellipsis, because the result is merged and cut again later. */
export function clip(text: string, maxChars = MAX_TEXT_CHARS): string {
  return cut(collapseWhitespace(text), maxChars);
}

export function cut(text: string, maxChars: number): string {
  return text.length > maxChars ? text.slice(0, maxChars).trimEnd() : text;
}
