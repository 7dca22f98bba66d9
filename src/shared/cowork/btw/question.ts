/*
 * Builds the text that a side question is sent with. A draft is joined with its excerpts, and
 * earlier answered turns can be put before a question as JSON, within a character budget. Those
 * turns go through the same joining as a new draft, so one made of excerpts alone still has a
 * question to show.
 */
import { buildSelectedTextPromptSection, normalizeCoworkSelectedTextSnippets } from '../attachments/selectedText';
import { CoworkBtwStatus } from '../enums';
import type { CoworkBtwEntry, CoworkSelectedTextSnippet } from '../records';
import { collapseWhitespace, stripNullChars, truncateText } from '../text';
import { COWORK_BTW_CONTEXT_MAX_CHARS } from './limits';

const EARLIER_QUESTION_MAX_CHARS = 2_000;
const EARLIER_ANSWER_MAX_CHARS = 6_000;
const EXCERPTS_ONLY_QUESTION = 'Analyze the selected text excerpt and answer it directly if it contains a question.';
const CONTEXT_START =
  'Continue this temporary side chat using the previous side-chat turns as context. Answer only the current question. Previous side-chat turns, oldest to newest: ';
const CURRENT_QUESTION = ' Current question: ';

export const normalizeCoworkBtwQuestion = (value: string) => stripNullChars(value).trim();

/**
 * Also folds line breaks inside the text, where the function above only trims the ends.
 */
export const normalizeCoworkBtwSelectedTextQuestion = (value: string) => collapseWhitespace(stripNullChars(value));

/** Joins the draft and the excerpts it refers to. Empty when there is neither. */
export function buildCoworkBtwComposerQuestion(
  draft: string,
  selectedTextSnippets: CoworkSelectedTextSnippet[] = [],
): string {
  const question = normalizeCoworkBtwQuestion(draft);
  const section = buildSelectedTextPromptSection(selectedTextSnippets);
  if (!section) return question;
  return `${question || EXCERPTS_ONLY_QUESTION}\n\n${section}`;
}

export function resolveCoworkBtwSelectedTextSnippets(
  currentSnippets: CoworkSelectedTextSnippet[],
  incomingSnippets: CoworkSelectedTextSnippet[],
  shouldAppend: boolean,
) {
  // Normalizes after joining, so that old and new snippets are treated as one list.
  return normalizeCoworkSelectedTextSnippets(
    shouldAppend ? [...currentSnippets, ...incomingSnippets] : incomingSnippets,
  );
}

/**
 * Returns the question with as many of the latest answered questions before it as fit. The result is a single line,
 * because the runtime takes it as the argument of a chat command.
 */
export function buildCoworkBtwContextualQuestion(entries: CoworkBtwEntry[], question: string): string {
  const current = normalizeCoworkBtwSelectedTextQuestion(question);
  // A question that fills the budget alone is returned whole, not cut, so the result can be longer
  // than the limit.
  if (!current || current.length >= COWORK_BTW_CONTEXT_MAX_CHARS) return current;

  const withTurns = (turns: string[]) =>
    `${CONTEXT_START}[${turns.join(',')}]${CURRENT_QUESTION}${JSON.stringify(current)}`;
  let turns: string[] = [];
  // Expects the entries oldest first. Walking back gives the latest turns the first claim on the
  // budget, and putting each one in front restores their order.
  for (const entry of entries.toReversed()) {
    const turn = earlierTurn(entry);
    if (!turn) continue;
    // Measures the finished text, since quoting can lengthen the question. It stops instead of
    // skipping, so that no older turn is kept when a newer answered one did not fit.
    if (withTurns([turn, ...turns]).length > COWORK_BTW_CONTEXT_MAX_CHARS) break;
    turns = [turn, ...turns];
  }
  return turns.length > 0 ? withTurns(turns) : current;
}

export function createCoworkBtwRunId(): string {
  // Six base-36 digits make a clash between ids of the same millisecond unlikely.
  const random = Array.from({ length: 6 }, () => Math.floor(Math.random() * 36).toString(36)).join('');
  return `btw-${Date.now()}-${random}`;
}

function earlierTurn(entry: CoworkBtwEntry): string | undefined {
  if (entry.status !== CoworkBtwStatus.Answered || !entry.answer) return undefined;
  // Whitespace is collapsed after joining, because the excerpts follow the draft after a blank
  // line, and before cutting, so that the limit counts only text that is kept.
  const question = truncateText(
    normalizeCoworkBtwSelectedTextQuestion(buildCoworkBtwComposerQuestion(entry.question, entry.selectedTextSnippets)),
    EARLIER_QUESTION_MAX_CHARS,
  );
  const answer = truncateText(normalizeCoworkBtwSelectedTextQuestion(entry.answer), EARLIER_ANSWER_MAX_CHARS);
  return question && answer ? JSON.stringify({ question, answer }) : undefined;
}
