import type { CoworkStore } from '@main/cowork';
import { CoworkMessageType } from '@shared/cowork/enums';
import { isSilentReplyText } from '@shared/cowork/internalTraffic';
import type { CoworkMessage } from '@shared/cowork/records';
import { isRecord } from '@shared/json';
import { extractGatewayHistoryEntries, extractGatewayMessageText } from '../history/gatewayHistory';
import type { ConversationEntry } from '../history/reconciliation';
import {
  buildCronRunHistoryEntries,
  buildCronRunLocalHistoryEntries,
  cronRunMark,
  findCronRunHistoryLocalMatch,
  hasCronRunHistoryForSession,
  shouldReplaceLocalConversationWithCronHistory,
} from './runHistory';

type RunStore = Pick<
  CoworkStore,
  | 'getSession'
  | 'getSessionMessagesFrom'
  | 'countSessionMessages'
  | 'replaceConversationMessages'
  | 'extendConversation'
>;

/** A run of a scheduled job in the conversation of its task. */
export interface ShownRun {
  sessionId: string;
  sessionKey: string;
  /** The run's first message. Absent if the run was not shown while it was at work. */
  promptId?: string;
  /** Why it failed, if the conversation has to say it. */
  failure?: string;
}

const FINAL = { isStreaming: false, isFinal: true };

/**
 * Adds what the conversation lacks of a run, and marks the messages that are already there. Returns whether messages
 * were added.
 */
export function importCronRunHistory(
  store: RunStore,
  { sessionId, sessionKey: runKey, promptId, failure }: ShownRun,
  history: unknown[],
): boolean {
  // What stands before the prompt belongs to the user or another run, even if the texts are the same.
  const messages = promptId ? store.getSessionMessagesFrom(sessionId, promptId) : [];
  const latest = promptId ? messages : (store.getSession(sessionId)?.messages ?? []);
  if (hasCronRunHistoryForSession(latest, runKey) || (!promptId && isSilent(history))) return false;
  const entries = buildCronRunHistoryEntries(history, runKey);
  const local = buildCronRunLocalHistoryEntries(messages);
  const isIncomplete = local.length < entries.length;
  // Everything else would end up before the question.
  const isPlain = !failure && local.length === store.countSessionMessages(sessionId);
  if (promptId && isPlain && isIncomplete && shouldReplaceLocalConversationWithCronHistory(local, entries, runKey)) {
    store.replaceConversationMessages(sessionId, entries);
    return true;
  }

  const changed = new Map<string, Partial<CoworkMessage>>();
  const [prompt] = messages;
  // Marked in any case, because the history of a run that could not begin is empty.
  if (prompt) changed.set(prompt.id, { metadata: { ...prompt.metadata, openclawCronRunEntryIndex: 0 } });
  const added: Omit<CoworkMessage, 'id' | 'timestamp'>[] = promptId ? [] : remindersIn(history, runKey);
  const used = new Set<string>();
  let isCompleted = false;
  for (const entry of entries) {
    const same = findCronRunHistoryLocalMatch(entry, local, used, runKey);
    const match = same ?? local.find(candidate => !used.has(candidate.id) && isBeginningOf(entry, candidate));
    if (!match) {
      added.push({ type: entry.role, content: entry.text, metadata: { ...FINAL, ...entry.metadata } });
      continue;
    }
    used.add(match.id);
    isCompleted ||= !same;
    const { openclawCronRunSessionKey, openclawCronRunEntryIndex } = entry.metadata;
    changed.set(match.id, {
      ...(!same && { content: entry.text }),
      // What the turn has noted itself is more complete than the history.
      metadata: { ...entry.metadata, ...match.metadata, openclawCronRunSessionKey, openclawCronRunEntryIndex },
    });
  }
  const isToldOf = messages.some(({ content }) => content === failure);
  if (failure && !isToldOf)
    added.push({ type: CoworkMessageType.System, content: failure, metadata: { error: failure } });
  store.extendConversation(sessionId, changed, added);
  return isCompleted || added.length > 0;
}

/** The end of an answer is missing if its run was stopped or the link was lost. */
const isBeginningOf = (entry: ConversationEntry, { role, text, metadata }: ConversationEntry) =>
  role === 'assistant' && entry.role === role && !metadata?.isThinking && entry.text.startsWith(text);

const remindersIn = (history: unknown[], runKey: string) =>
  extractGatewayHistoryEntries(history)
    .filter(({ role }) => role === CoworkMessageType.System)
    .map(({ text }) => ({ type: CoworkMessageType.System, content: text, metadata: cronRunMark(runKey) }));

/** Whether the agent had nothing to tell. */
const isSilent = (history: unknown[]) =>
  isSilentReplyText(
    extractGatewayMessageText(history.findLast(message => isRecord(message) && message.role === 'assistant')),
  );
