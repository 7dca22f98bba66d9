/*
 * Keeps a short preview of user and assistant messages for each session, in a list called the
 * rail. A whole rail is stored at once, and later messages pass through `upsertRailItem`, which
 * adds, refreshes or removes a single entry. `updateRailText` takes the same path when just an id
 * and a text are known. A session without a stored rail is skipped, so a few live messages never
 * pass for a loaded rail.
 */
import type { PayloadAction } from '@reduxjs/toolkit';
import { previewRailTurn } from '@shared/cowork/railPreview';
import type { CoworkMessage, CoworkMessageRailItem } from '@shared/cowork/records';
import { plainList, upToDateList } from './plainList';
import type { CoworkState } from './state';

export const messageRailActions = {
  setMessageRailIndex(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; items: CoworkMessageRailItem[] }>,
  ) {
    state.messageRailIndexBySessionId[payload.sessionId] = payload.items;
  },

  setMessageRailIndexLoading(state: CoworkState, { payload }: PayloadAction<{ sessionId: string; loading: boolean }>) {
    state.messageRailIndexLoadingBySessionId[payload.sessionId] = payload.loading;
  },
};

/** Keeps a loaded rail in step with a message that came or changed. */
export function upsertRailItem(state: CoworkState, sessionId: string, message: CoworkMessage): void {
  const items = state.messageRailIndexBySessionId[sessionId];
  if (!items) return;
  const known = plainList(items);
  // The position comes from the plain list but is used on `items`, so the rail must not have been
  // changed earlier in the same action.
  const position = known.findLastIndex(item => item.messageId === message.id);
  if (!belongsOnRail(message)) {
    // A message that no longer qualifies, for example because its text became blank, loses its
    // entry.
    if (position >= 0) items.splice(position, 1);
    return;
  }
  // Counts from one: with five entries, the message at position 2 gets number 3 and a new one gets
  // 6.
  const number = (position >= 0 ? position : items.length) + 1;
  const type = message.type as CoworkMessageRailItem['type'];
  const preview = previewRailTurn(type, message.content, number);
  // A growing answer soon fills its preview. Until its end nothing else of it is shown here.
  if (message.metadata?.isStreaming && known[position]?.preview === preview) return;
  const fields = {
    messageId: message.id,
    type,
    timestamp: message.timestamp,
    preview,
    contentLen: message.content.length,
  };
  // `fields` has no `sequence` or `messageOffset`, so a known entry keeps those it has.
  if (position >= 0) Object.assign(items[position]!, fields);
  else items.push({ ...fields, sequence: null, messageOffset: offsetOf(state, sessionId, message.id) });
}

/** For a message that isn't loaded. */
export function updateRailText(state: CoworkState, sessionId: string, messageId: string, content: string): void {
  const items = state.messageRailIndexBySessionId[sessionId];
  const item = items && plainList(items).findLast(each => each.messageId === messageId);
  // Without metadata the message doesn't count as streaming, so the entry is rewritten even when
  // its preview is the same.
  if (item) upsertRailItem(state, sessionId, { id: messageId, type: item.type, timestamp: item.timestamp, content });
}

function belongsOnRail({ type, content, metadata }: CoworkMessage): boolean {
  return (type === 'user' || type === 'assistant') && !metadata?.isThinking && content.trim() !== '';
}

/** A message that isn't loaded has just come, so it is the last one. */
function offsetOf(state: CoworkState, sessionId: string, messageId: string): number {
  const { currentSession } = state;
  if (currentSession?.id !== sessionId) {
    const last = state.messageRailIndexBySessionId[sessionId]?.at(-1);
    // Without loaded messages, the offset follows the last entry: after 41 comes 42, and an empty
    // rail starts at 0.
    return last ? last.messageOffset + 1 : 0;
  }
  // `addMessage` inserts the message in the same action, so `plainList` would not find it yet.
  const position = upToDateList(currentSession.messages).findLastIndex(({ id }) => id === messageId);
  // A loaded message at position 9 of a window that starts at 40 has offset 49. For one left out
  // of the window, `insertMessage` has already raised the total, so the last offset is the total
  // less one.
  return position < 0 ? Math.max(0, currentSession.totalMessages - 1) : currentSession.messagesOffset + position;
}
