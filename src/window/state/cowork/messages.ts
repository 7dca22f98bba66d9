/*
 * Changes the messages of the open session, of which the state holds a window: `messagesOffset`
 * says where it starts and `totalMessages` how long the whole history is. Pages replace or extend
 * the window, and new or streamed messages change it in place. Messages put into the window pass
 * through `withRetainedMediaStatus`, so that media progress reported earlier can reach them.
 * Actions for a session that isn't open leave the window alone, but may still mark it unread or
 * update its rail.
 */
import { type PayloadAction, prepareAutoBatched } from '@reduxjs/toolkit';
import type { CoworkMessage, CoworkMessageMetadata, CoworkSession } from '@shared/cowork/records';
import { reachesEnd } from '@window/services/cowork/sessions/messageWindow';
import { isForkCompactionSummaryMessage } from '@window/services/cowork/turns/messageKinds';
import { mergeMediaDetails, updateMediaStatus, withRetainedMediaStatus } from './mediaStatus';
import { updateRailText, upsertRailItem } from './messageRail';
import { plainList } from './plainList';
import { markSessionUnread } from './readMarks';
import type { MediaStatusDetails } from './records';
import { shareResultText } from './resultText';
import { findSummary } from './sessions';
import type { CoworkState } from './state';

interface ContentUpdate {
  sessionId: string;
  messageId: string;
  /**
   * The whole text so far, not the added piece: the reducer replaces the old text with it.
   */
  content: string;
  metadata?: CoworkMessageMetadata;
}

interface MediaUpdate {
  sessionId: string;
  toolCallId: string;
  details: MediaStatusDetails;
}

export const messageActions = {
  setMessageWindow(
    state: CoworkState,
    {
      payload,
    }: PayloadAction<{ sessionId: string } & Pick<CoworkSession, 'messages' | 'messagesOffset' | 'totalMessages'>>,
  ) {
    const { sessionId, messages, messagesOffset, totalMessages } = payload;
    // The user may have switched sessions while the window was being loaded, and it must not
    // replace the messages of another session.
    if (state.currentSession?.id !== sessionId) return;
    state.currentSession.messages = messages.map(message => withRetainedMediaStatus(state, sessionId, message));
    state.currentSession.messagesOffset = messagesOffset;
    state.currentSession.totalMessages = totalMessages;
  },

  prependMessages(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; messages: CoworkMessage[]; newOffset: number }>,
  ) {
    const session = state.currentSession;
    // An empty page ends here and leaves the offset as it was.
    if (session?.id !== payload.sessionId || payload.messages.length === 0) return;
    // Pages may overlap the window, and a message must not appear twice. The plain list is enough,
    // because this action hasn't changed the messages yet.
    const loaded = new Set(plainList(session.messages).map(message => message.id));
    const older = payload.messages.filter(message => !loaded.has(message.id));
    session.messages.unshift(...older.map(message => withRetainedMediaStatus(state, session.id, message)));
    session.messagesOffset = payload.newOffset;
  },

  /** Newer messages that follow the loaded ones. */
  appendMessages(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; messages: CoworkMessage[]; totalMessages: number }>,
  ) {
    const session = state.currentSession;
    if (session?.id !== payload.sessionId) return;
    const loaded = new Set(plainList(session.messages).map(message => message.id));
    const newer = payload.messages.filter(message => !loaded.has(message.id));
    session.messages.push(...newer.map(message => withRetainedMediaStatus(state, session.id, message)));
    // Taken even when the page brought nothing new, so the total stays current.
    session.totalMessages = payload.totalMessages;
  },

  addMessage(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; message: CoworkMessage; beforeMessageId?: string }>,
  ) {
    const { sessionId, message, beforeMessageId } = payload;
    // Inserting has to come before the rail update, which reads the new entry's offset from the
    // changed window and total.
    if (state.currentSession?.id === sessionId) insertMessage(state, state.currentSession, message, beforeMessageId);
    upsertRailItem(state, sessionId, message);
    const summary = findSummary(state, sessionId);
    // Only the user's own messages change the date of the session in the list; answers don't.
    if (summary && message.type === 'user') summary.updatedAt = message.timestamp;
    markSessionUnread(state, sessionId);
  },

  // These two run for every streamed word. The state changes at once; the screens are drawn once per frame.
  updateMessageContent: {
    prepare: prepareAutoBatched<ContentUpdate>(),
    reducer(state: CoworkState, { payload }: PayloadAction<ContentUpdate>) {
      const { sessionId, messageId, content, metadata } = payload;
      // Comes before the check for the open session, because it is the sessions in the background
      // that become unread. Their streamed text goes no further than this.
      markSessionUnread(state, sessionId);
      if (state.currentSession?.id !== sessionId) return;
      const { messages } = state.currentSession;
      // An unknown id gives position -1, which reads as undefined and leads to the branch for
      // messages that aren't loaded.
      const message = messages[positionOf(messages, messageId)];
      if (!message) {
        updateRailText(state, sessionId, messageId, content);
        return;
      }
      message.content = content;
      // Without new metadata the old one stays, including its `isStreaming` flag.
      if (metadata) {
        // The merge comes first, so that a tool result known from before is also compared with the
        // new text and can share its string.
        message.metadata = shareResultText({ content, metadata: mergeMetadata(message.metadata, metadata) }).metadata;
      }
      upsertRailItem(state, sessionId, message);
    },
  },

  updateToolUseMediaStatus: {
    prepare: prepareAutoBatched<MediaUpdate>(),
    reducer(state: CoworkState, { payload }: PayloadAction<MediaUpdate>) {
      const { sessionId, ...update } = payload;
      updateMediaStatus(state, sessionId, update);
    },
  },
};

function insertMessage(
  state: CoworkState,
  session: CoworkSession,
  message: CoworkMessage,
  beforeMessageId?: string,
): void {
  const { messages } = session;
  // A message that is already in the window is neither inserted nor counted again.
  if (positionOf(messages, message.id) >= 0) return;
  // An unknown `beforeMessageId` also gives -1, and the message is then treated like one without a
  // given place.
  const before = beforeMessageId ? positionOf(messages, beforeMessageId) : -1;
  // Appended to a stretch that ends earlier, the message would hide the gap between them.
  if (before >= 0 || reachesEnd(session)) {
    // A known neighbour fixes the place even if the window ends before the history does.
    const place = before < 0 ? endOf(messages) : before;
    messages.splice(place, 0, withRetainedMediaStatus(state, session.id, message));
  }
  // Counts the message even when it was left out of the window: the total goes from 80 to 81 while
  // the loaded messages stay the same.
  session.totalMessages += 1;
  if (message.type === 'user') session.updatedAt = message.timestamp;
}

/** The hidden summary of a forked session stays last, as it is stored. */
function endOf(messages: CoworkMessage[]): number {
  // With five messages of which the last is such a summary, the place is 4, just before it. An
  // empty list gives 0.
  const last = plainList(messages).at(-1);
  return last && isForkCompactionSummaryMessage(last) ? messages.length - 1 : messages.length;
}

/** Searches from the end, where the streamed message is. */
function positionOf(messages: CoworkMessage[], messageId: string): number {
  // The index is also used on the draft, so callers must ask before they insert or remove messages
  // in the same action.
  return plainList(messages).findLastIndex(({ id }) => id === messageId);
}

function mergeMetadata(old: CoworkMessageMetadata = {}, given: CoworkMessageMetadata): CoworkMessageMetadata {
  // Given fields win, even one that is explicitly undefined; fields that aren't given keep their
  // old value.
  const merged = { ...old, ...given };
  // The spread alone would replace the old details as a whole and lose fields that the new ones
  // don't repeat.
  if (given.toolResultDetails) {
    merged.toolResultDetails = mergeMediaDetails(
      old.toolResultDetails as MediaStatusDetails,
      given.toolResultDetails as MediaStatusDetails,
    );
  }
  return merged;
}
