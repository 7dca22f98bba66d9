import type { CoworkStore } from '@main/cowork';
import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { extractGatewayHistoryEntries } from '../history/gatewayHistory';
import {
  buildCronRunHistoryEntries,
  buildCronRunLocalHistoryEntries,
  cronRunMark,
  findCronRunHistoryLocalMatch,
  getCronRunHistorySessionKey,
  hasCronRunHistoryForSession,
  shouldReplaceLocalConversationWithCronHistory,
} from './runHistory';

type RunStore = Pick<CoworkStore, 'getSessionMessages' | 'replaceConversationMessages' | 'extendConversation'>;

const FINAL = { isStreaming: false, isFinal: true };

/**
 * Brings the history of a job's run into the conversation of its task, and marks the messages that are already there.
 * Returns whether messages were added.
 */
export function importCronRunHistory(store: RunStore, sessionId: string, runKey: string, history: unknown[]): boolean {
  const messages = store.getSessionMessages(sessionId);
  if (hasCronRunHistoryForSession(messages, runKey)) return false;
  const entries = buildCronRunHistoryEntries(history, runKey);
  const local = buildCronRunLocalHistoryEntries(messages);
  const isIncomplete = local.length < entries.length;
  // Everything else would end up before the question.
  const isPlain = local.length === messages.length;
  if (isPlain && isIncomplete && shouldReplaceLocalConversationWithCronHistory(local, entries, runKey)) {
    store.replaceConversationMessages(sessionId, entries);
    return true;
  }

  // Whatever stands before the run's prompt belongs to the user or another run, even if the texts are the same.
  const promptAt = messages.findIndex(({ metadata }) => getCronRunHistorySessionKey(metadata) === runKey);
  const ofRun = buildCronRunLocalHistoryEntries(promptAt < 0 ? [] : messages.slice(promptAt));
  const marked = new Map<string, CoworkMessageMetadata>();
  const added: Omit<CoworkMessage, 'id' | 'timestamp'>[] = promptAt < 0 ? remindersIn(history, runKey) : [];
  const used = new Set<string>();
  for (const entry of entries) {
    const match = findCronRunHistoryLocalMatch(entry, ofRun, used, runKey);
    if (!match) {
      added.push({ type: entry.role, content: entry.text, metadata: { ...FINAL, ...entry.metadata } });
      continue;
    }
    used.add(match.id);
    const { openclawCronRunSessionKey, openclawCronRunEntryIndex } = entry.metadata;
    // What the turn has noted itself is more complete than the history.
    marked.set(match.id, {
      ...entry.metadata,
      ...match.metadata,
      openclawCronRunSessionKey,
      openclawCronRunEntryIndex,
    });
  }
  store.extendConversation(sessionId, marked, added);
  return added.length > 0;
}

const remindersIn = (history: unknown[], runKey: string) =>
  extractGatewayHistoryEntries(history)
    .filter(({ role }) => role === CoworkMessageType.System)
    .map(({ text }) => ({ type: CoworkMessageType.System, content: text, metadata: cronRunMark(runKey) }));
