/*
 * Turns code into HTML strings, one for each line, by parsing it with the language's parser and
 * wrapping each classed piece of text in a span. Text is escaped on its way in, with or without a
 * class.
 */
import type { Language } from '@codemirror/language';
import { classHighlighter, highlightCode } from '@lezer/highlight';

export { resolveLanguage } from './codeLanguages';

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };
const escapeMarkup = (text: string) => text.replace(/[&<>]/g, char => ENTITIES[char]!);

/** Returns coloured markup for each line, or nothing while the language is unknown or not loaded. */
export function colourCode(code: string, language: Language | undefined): string[] | undefined {
  if (!language) return undefined;
  const lines = [''];
  const add = (markup: string) => {
    lines[lines.length - 1] += markup;
  };
  highlightCode(
    code,
    language.parser.parse(code),
    classHighlighter,
    (text, classes) => {
      add(classes ? `<span class="${classes}">${escapeMarkup(text)}</span>` : escapeMarkup(text));
    },
    () => {
      // The break stays at the end of its line, so "a\nb" gives "a\n" and "b", and the joined
      // lines keep the layout of the code.
      add('\n');
      lines.push('');
    },
  );
  return lines;
}
