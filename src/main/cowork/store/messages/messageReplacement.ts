/*
 * Rewrites or extends a session's messages in one transaction, so readers never find a
 * half-replaced conversation. Replacement deletes the rows of the given types and inserts the new
 * messages with fresh ids behind whatever is left. Times come from the message itself, then from
 * an earlier message with the same role and text, and finally from the clock.
 */
import { randomUUID } from 'node:crypto';
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import type { StoreContext } from '../context';
import { addMessage, DISPLAY_ORDER, insertMessage, type NewMessage, nextSequence, updateMessage } from './messages';

export interface ConversationEntry {
  role: 'user' | 'assistant';
  text: string;
  timestamp?: number;
  metadata?: CoworkMessageMetadata;
}

type TimedMessage = NewMessage & { timestamp?: number };

/**
 * Replaces the conversation by the runtime's history. Entries without a time keep the time that the same text had
 * before, so that repeated syncs don't change it.
 */
export function replaceConversationMessages(
  store: StoreContext,
  sessionId: string,
  entries: ConversationEntry[],
): void {
  store.inTransaction(() => {
    // Must run before replaceMessages, which deletes the rows that these times come from.
    const takeEarlierTime = collectEarlierTimes(store, sessionId);
    const messages = entries.map(({ role, text, timestamp, metadata }) => {
      // Takes a time even if the entry has its own, to keep repeated texts aligned. With "yes"
      // stored at 10 and 20 and a first entry timed 7, the second entry gets 20, not 10.
      const earlier = takeEarlierTime(role, text);
      return {
        type: role,
        content: text,
        metadata: { isStreaming: false, isFinal: true, ...metadata },
        timestamp: isTime(timestamp) ? timestamp : earlier,
      };
    });
    replaceMessages(store, sessionId, ['user', 'assistant'], messages);
  });
}

/** Replaces all messages except system messages. */
export function replaceSessionMessages(store: StoreContext, sessionId: string, messages: TimedMessage[]): void {
  store.inTransaction(() =>
    replaceMessages(store, sessionId, ['user', 'assistant', 'tool_use', 'tool_result'], messages),
  );
}

/** Changes messages and adds others behind them: everything, or nothing after a failure. */
export function extendConversation(
  store: StoreContext,
  sessionId: string,
  changed: ReadonlyMap<string, Partial<NewMessage>>,
  added: NewMessage[],
): void {
  store.inTransaction(() => {
    for (const [id, changes] of changed) updateMessage(store, sessionId, id, changes);
    for (const message of added) addMessage(store, sessionId, message);
  });
}

function replaceMessages(store: StoreContext, sessionId: string, types: string[], messages: TimedMessage[]): void {
  const now = Date.now();
  // json_each turns one bound JSON array into rows, so the statement stays the same for any number
  // of types.
  store.run('DELETE FROM cowork_messages WHERE session_id = ? AND type IN (SELECT value FROM json_each(?))', [
    sessionId,
    JSON.stringify(types),
  ]);
  // Read after the deletion: if a tool message with sequence 2 is all that is left, the new
  // messages start at 3.
  let sequence = nextSequence(store, sessionId);
  // Stays 0 without user messages, and the update below then changes nothing.
  let newestUserTime = 0;
  for (const message of messages) {
    const time = isTime(message.timestamp) ? message.timestamp : now;
    insertMessage(store, sessionId, randomUUID(), message, time, sequence++);
    if (message.type === 'user') newestUserTime = Math.max(newestUserTime, time);
  }
  // Channel sessions are synced repeatedly. That may move a session up in the list, but never down.
  store.run('UPDATE cowork_sessions SET updated_at = ? WHERE id = ? AND COALESCE(updated_at, 0) < ?', [
    newestUserTime,
    sessionId,
    newestUserTime,
  ]);
}

/**
 * Builds a queue of times per role and text, in display order. The returned function removes the
 * first one left and gives undefined once the queue is empty.
 */
function collectEarlierTimes(store: StoreContext, sessionId: string) {
  const times = new Map<string, number[]>();
  const keyOf = (type: string, content: string) => `${type}:${content}`;
  const rows = store.getAll<{ type: string; content: string; created_at: number }>(
    `SELECT type, content, created_at FROM cowork_messages
     WHERE session_id = ? AND type IN ('user', 'assistant') ORDER BY ${DISPLAY_ORDER}`,
    [sessionId],
  );
  for (const { type, content, created_at } of rows) {
    if (!isTime(created_at)) continue;
    const key = keyOf(type, content);
    const earlier = times.get(key);
    if (earlier) earlier.push(created_at);
    else times.set(key, [created_at]);
  }
  return (type: string, content: string) => times.get(keyOf(type, content))?.shift();
}

function isTime(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0;
}
