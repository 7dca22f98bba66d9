import { collapseWhitespace } from './text';

export const SESSION_TITLE_MAX_CHARS = 50;

export function stripGoalCommandPrefixForDisplay(text: string): string {
  return text.replace(/^\/goal\s+(?:start|set|create)\s+/i, '');
}

/** Counts code points, so that a character outside the basic plane is never split. */
export function buildSessionTitleFromInput(input: unknown, defaultTitle: string): string {
  const text = typeof input === 'string' ? collapseWhitespace(stripGoalCommandPrefixForDisplay(input)) : '';
  return (
    [...text.slice(0, SESSION_TITLE_MAX_CHARS * 2)].slice(0, SESSION_TITLE_MAX_CHARS).join('').trim() || defaultTitle
  );
}
