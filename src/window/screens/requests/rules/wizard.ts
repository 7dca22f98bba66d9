/*
 * Keeps the state of a wizard that asks permission questions one after another, and turns it into
 * the final answers. The transitions build a new state and leave the given one as it was. Chosen
 * options are stored under the question's text, while typed text and skips are stored under the
 * step number, so the caller must pass the question that belongs to the current step. Typed text
 * stays apart from the options until collectAnswers merges the two.
 */
import { type Answers, isAnswered, joinMembers, readMembers, toggleMember } from './answers';
import type { PermissionQuestion } from './questions';

/** The answers so far. Each question is one step. */
export interface WizardState {
  step: number;
  answers: Answers;
  /** Typed answers by step, untrimmed. */
  otherInputs: Record<number, string>;
  skipped: Record<number, boolean>;
}

export const FIRST_STEP: WizardState = { step: 0, answers: {}, otherInputs: {}, skipped: {} };

/**
 * Object.entries yields names as strings, so a numeric step is compared as text: without({ 0:
 * true, 1: true }, 1) gives { 0: true }.
 */
const without = <Value>(record: Record<string | number, Value>, key: string | number) =>
  Object.fromEntries(Object.entries(record).filter(([name]) => name !== String(key)));

export function selectOption(state: WizardState, question: PermissionQuestion, label: string): WizardState {
  const { step, answers } = state;
  const skipped = without(state.skipped, step);
  // A single choice also drops the typed text, because collectAnswers would otherwise let that
  // text win over the option just picked.
  if (!question.multiSelect) {
    const chosen = { ...answers, [question.question]: label };
    return { ...state, skipped, answers: chosen, otherInputs: without(state.otherInputs, step) };
  }
  const answer = toggleMember(answers[question.question], label);
  // When the last member is toggled off, the key goes too, so the question doesn't count as
  // answered by an empty value.
  const chosen = answer ? { ...answers, [question.question]: answer } : without(answers, question.question);
  return { ...state, skipped, answers: chosen };
}

/** A typed answer replaces the option of a single choice and is added to those of a multiple choice. */
export function typeOther(state: WizardState, question: PermissionQuestion, text: string): WizardState {
  const { step, answers } = state;
  const otherInputs = { ...state.otherInputs, [step]: text };
  // Blank text is stored as typed but changes neither the options nor a skip.
  if (!text.trim()) return { ...state, otherInputs };
  return {
    ...state,
    otherInputs,
    skipped: without(state.skipped, step),
    answers: question.multiSelect ? answers : without(answers, question.question),
  };
}

export function skipStep(state: WizardState, question: PermissionQuestion, count: number): WizardState {
  const { step } = state;
  // The last step has no successor: with a count of 3, skipping step 2 stays on step 2.
  return {
    step: Math.min(step + 1, count - 1),
    answers: without(state.answers, question.question),
    otherInputs: without(state.otherInputs, step),
    skipped: { ...state.skipped, [step]: true },
  };
}

export const isStepDone = (
  { answers, otherInputs, skipped }: WizardState,
  question: PermissionQuestion,
  step: number,
) => !!skipped[step] || !!otherInputs[step]?.trim() || isAnswered(question, answers);

export function collectAnswers(
  { answers, otherInputs }: WizardState,
  questions: readonly PermissionQuestion[],
): Answers {
  const collected = { ...answers };
  for (const [step, { question, multiSelect }] of questions.entries()) {
    const typed = otherInputs[step]?.trim();
    if (typed) collected[question] = multiSelect ? joinMembers([...readMembers(collected[question]), typed]) : typed;
  }
  return collected;
}
