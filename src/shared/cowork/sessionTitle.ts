import { splitAttachmentLines } from './attachments/lines';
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

/** In the user's own words; a prompt that only names files is called after them. */
export function buildSessionTitleFromPrompt(prompt: string, defaultTitle: string): string {
  const { text, attachments } = splitAttachmentLines(prompt);
  const names = attachments.map(({ path }) => path.split(/[\\/]/).findLast(Boolean));
  return buildSessionTitleFromInput(text.trim() ? text : names.join(', '), defaultTitle);
}
