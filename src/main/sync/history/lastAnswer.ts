import type { CoworkMessage } from '@shared/cowork/records';
import { extractGatewayHistoryEntries, type GatewayHistoryEntry } from './gatewayHistory';

export type AnswerChange =
  /** The stored message contains only the beginning of the answer. */
  | { kind: 'complete'; message: CoworkMessage; text: string }
  /** The answer is missing. A notice after it may say how the turn ended. */
  | { kind: 'add'; before?: CoworkMessage; text: string; model?: string };

/**
 * Finds an answer in the runtime's history that is missing in the stored messages (the latest page, oldest first). Only
 * for the same question, or an old answer would appear under a new one.
 */
export function findMissingAnswer(messages: CoworkMessage[], history: unknown[]): AnswerChange | undefined {
  const entries = extractGatewayHistoryEntries(history);
  const askedAt = entries.findLastIndex(({ role }) => role === 'user');
  const question = messages.findLast(({ type }) => type === 'user');
  const answer = entries.slice(askedAt + 1).findLast(({ role }) => role === 'assistant');
  if (!question || !answer || !reachesQuestion(entries, question)) return undefined;

  const turn = messages.slice(messages.indexOf(question) + 1);
  const rows = turn.filter(row => row.type === 'assistant' && !row.metadata?.isThinking && !isNotice(row));
  if (rows.some(({ content }) => content.trim().startsWith(answer.text))) return undefined;
  const last = rows.at(-1);
  if (last && answer.text.startsWith(last.content.trim())) {
    return { kind: 'complete', message: last, text: answer.text };
  }
  const end = turn.at(-1);
  return { kind: 'add', before: end && isNotice(end) ? end : undefined, text: answer.text, model: answer.model };
}

/** Whether the message is a notice of the program about the end of the turn. */
const isNotice = ({ type, metadata }: CoworkMessage) => type === 'system' || metadata?.isTimeout === true;

/** Whether the history contains the question. */
export function reachesQuestion(entries: GatewayHistoryEntry[], question: CoworkMessage): boolean {
  const asked = entries.findLast(({ role }) => role === 'user');
  if (!asked) return false;
  return asked.timestamp ? asked.timestamp >= question.timestamp : asked.text.includes(question.content.trim());
}
