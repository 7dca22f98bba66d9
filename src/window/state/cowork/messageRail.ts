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
  const position = plainList(items).findLastIndex(item => item.messageId === message.id);
  if (!belongsOnRail(message)) {
    if (position >= 0) items.splice(position, 1);
    return;
  }
  const number = (position >= 0 ? position : items.length) + 1;
  const type = message.type as CoworkMessageRailItem['type'];
  const fields = {
    messageId: message.id,
    type,
    timestamp: message.timestamp,
    preview: previewRailTurn(type, message.content, number),
    contentLen: message.content.length,
  };
  if (position >= 0) Object.assign(items[position]!, fields);
  else items.push({ ...fields, sequence: null, messageOffset: offsetOf(state, sessionId, message.id) ?? items.length });
}

function belongsOnRail({ type, content, metadata }: CoworkMessage): boolean {
  return (type === 'user' || type === 'assistant') && !metadata?.isThinking && content.trim() !== '';
}

function offsetOf({ currentSession }: CoworkState, sessionId: string, messageId: string): number | undefined {
  if (currentSession?.id !== sessionId) return undefined;
  const position = upToDateList(currentSession.messages).findLastIndex(({ id }) => id === messageId);
  return position < 0 ? undefined : currentSession.messagesOffset + position;
}
