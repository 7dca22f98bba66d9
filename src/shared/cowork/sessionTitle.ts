import { splitAttachmentLines } from './attachments/lines';
import { collapseWhitespace } from './text';

export const SESSION_TITLE_MAX_CHARS = 50;

export function stripGoalCommandPrefixForDisplay(text: string): string {
  return text.replace(/^\/goal\s+(?:start|set|create)\s+/i, '');
}

/** Removes the command in all its forms: it also sets a goal without one of those words. */
export const withoutGoalCommand = (text: string) => stripGoalCommandPrefixForDisplay(text).replace(/^\/goal\s+/i, '');

/** Cuts between code points, so that no emoji is split. */
export function buildSessionTitleFromInput(input: unknown, defaultTitle: string): string {
  const text = typeof input === 'string' ? collapseWhitespace(stripGoalCommandPrefixForDisplay(input)) : '';
  return (
    [...text.slice(0, SESSION_TITLE_MAX_CHARS * 2)].slice(0, SESSION_TITLE_MAX_CHARS).join('').trim() || defaultTitle
  );
}

/** Uses the user's own words. If the prompt only lists files, their names become the title. */
export function buildSessionTitleFromPrompt(prompt: string, defaultTitle: string): string {
  const { text, attachments } = splitAttachmentLines(prompt);
  const names = attachments.map(({ path }) => path.split(/[\\/]/).findLast(Boolean));
  return buildSessionTitleFromInput(text.trim() ? withoutGoalCommand(text) : names.join(', '), defaultTitle);
}
