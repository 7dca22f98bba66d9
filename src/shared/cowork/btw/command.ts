/*
 * Splits typed input into a side-question command and its question, and reports why a matched
 * command cannot be sent.
 */
import type { ValueOf } from '../../valueOf';
import { normalizeCoworkBtwQuestion } from './question';

export const CoworkBtwCommandValidationError = {
  EmptyQuestion: 'empty_question',
  MultilineUnsupported: 'multiline_unsupported',
} as const;
export type CoworkBtwCommandValidationError = ValueOf<typeof CoworkBtwCommandValidationError>;

export type CoworkBtwCommand =
  { matched: false } | { matched: true; question: string; error?: CoworkBtwCommandValidationError };

/** Reads "/btw question" and "/side question". */
export function parseCoworkBtwCommand(input: string): CoworkBtwCommand {
  // The lookahead leaves the whitespace after the name in the rest, and keeps "/btwx" from
  // matching.
  const command = /^\s*\/(?:btw|side)(?=\s|$)/i.exec(input);
  if (!command) return { matched: false };
  const rawQuestion = input.slice(command[0].length);
  const question = normalizeCoworkBtwQuestion(rawQuestion);
  if (!question) return { matched: true, question, error: CoworkBtwCommandValidationError.EmptyQuestion };
  // Tests the raw text, because trimming hides a line break at the end, as in "/btw foo\n".
  if (/[\r\n]/.test(rawQuestion)) {
    return { matched: true, question, error: CoworkBtwCommandValidationError.MultilineUnsupported };
  }
  return { matched: true, question };
}
