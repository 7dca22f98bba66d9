/*
 * Decides whether two buttons can answer a request and which of them is stressed. isConfirmation
 * has to hold before resolveConfirmModeButtons is called, which throws with fewer than two
 * options. Labels are judged by English and Chinese words.
 */
import type { PermissionQuestion, PermissionQuestionOption } from './questions';

const POSITIVE_CONFIRM_PATTERNS = [
  /\ballow\b/i,
  /\bapprove\b/i,
  /\bconfirm\b/i,
  /\bcontinue\b/i,
  /\byes\b/i,
  /允许/,
  /确认/,
  /继续/,
  /同意/,
  /删除/,
];
const NEGATIVE_CONFIRM_PATTERNS = [
  /\bcancel\b/i,
  /\bdeny\b/i,
  /\breject\b/i,
  /\babort\b/i,
  /\bno\b/i,
  /取消/,
  /拒绝/,
  /不同意/,
  /不允许/,
  /停止/,
];

export const looksPositiveConfirmOption = (label: string) =>
  POSITIVE_CONFIRM_PATTERNS.some(pattern => pattern.test(label));
export const looksNegativeConfirmOption = (label: string) =>
  NEGATIVE_CONFIRM_PATTERNS.some(pattern => pattern.test(label));

/** A question that two buttons answer. */
export function isConfirmation(questions: readonly PermissionQuestion[]): boolean {
  const [question, ...others] = questions;
  return !!question && others.length === 0 && !question.multiSelect && question.options.length === 2;
}

/** Which of the two options is the one to stress. */
export function resolveConfirmModeButtons({ options }: Pick<PermissionQuestion, 'options'>): {
  primary: PermissionQuestionOption;
  secondary: PermissionQuestionOption;
} {
  const [first, second] = options;
  if (!first || !second) throw new Error('Confirm mode requires exactly two options.');
  // For 'No' and 'Yes' the second is primary; two labels that match no pattern leave the first one
  // primary. 不同意 also matches 同意 among the positive patterns, so for 不同意 and 同意 it is refusesFirst
  // that decides.
  const refusesFirst = looksNegativeConfirmOption(first.label) && !looksNegativeConfirmOption(second.label);
  const agreesSecond = !looksPositiveConfirmOption(first.label) && looksPositiveConfirmOption(second.label);
  return refusesFirst || agreesSecond ? { primary: second, secondary: first } : { primary: first, secondary: second };
}
