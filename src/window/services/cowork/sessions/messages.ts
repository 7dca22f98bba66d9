import { store } from '@window/state/store';
import { answerOf, coworkBridge } from '../bridge';
import { logDiagnostic } from '../diagnostics';
import { coworkActions, coworkState } from '../sessionState';
import { getMessageWindowAround, getOlderMessageWindow, OLDER_MESSAGES_PAGE_SIZE } from './messageWindow';

/** Loads the page before the first loaded message. Returns false when there is none or the request failed. */
export async function loadMoreMessages(sessionId: string): Promise<boolean> {
  const { getSessionMessages } = coworkBridge();
  const { currentSession: session } = coworkState();
  if (!getSessionMessages || session?.id !== sessionId || session.messagesOffset <= 0) return false;
  const range = getOlderMessageWindow(session.messagesOffset);
  logDiagnostic(
    'info',
    `loading older messages for session ${sessionId}; current view has ${session.messages.length} of ${session.totalMessages} messages from offset ${session.messagesOffset}.`,
  );

  const answer = await answerOf(getSessionMessages({ sessionId, ...range }));
  if (!answer?.success) {
    logDiagnostic(
      'warn',
      `failed to load older messages for session ${sessionId}: ${answer?.error || 'unknown error'}`,
    );
    return false;
  }
  // The session was reloaded meanwhile, so this page would leave a gap.
  if (coworkState().currentSession?.messagesOffset !== session.messagesOffset) return false;
  const { messages, total = session.totalMessages } = answer;
  if (messages.length === 0) {
    logDiagnostic('info', `older message page for session ${sessionId} was empty at offset ${range.offset}.`);
    return false;
  }
  store.dispatch(coworkActions.prependMessages({ sessionId, messages, newOffset: range.offset }));
  logDiagnostic(
    'info',
    `prepended older messages for session ${sessionId}; added ${messages.length} messages from offset ${range.offset}, and the view now has ${coworkState().currentSession?.messages.length ?? 0} of ${total} messages.`,
  );
  return true;
}

/** Replaces the loaded messages by those around the given one. */
export async function loadMessageWindowAroundIndex(
  sessionId: string,
  absoluteIndex: number,
  pageSize = OLDER_MESSAGES_PAGE_SIZE,
): Promise<boolean> {
  const { getSessionMessages } = coworkBridge();
  const { currentSession: session } = coworkState();
  if (!getSessionMessages || session?.id !== sessionId) return false;
  const range = getMessageWindowAround(absoluteIndex, pageSize, session.totalMessages);
  logDiagnostic(
    'info',
    `loading message window for session ${sessionId}; absoluteIndex=${absoluteIndex}, offset=${range.offset}, limit=${range.limit}.`,
  );

  const answer = await answerOf(getSessionMessages({ sessionId, ...range }));
  if (!answer?.success || answer.messages.length === 0) {
    const reason = (answer && !answer.success && answer.error) || 'empty result';
    logDiagnostic(
      answer?.success ? 'info' : 'warn',
      `message window load for session ${sessionId} returned no messages at offset ${range.offset}: ${reason}.`,
    );
    return false;
  }
  const { messages, offset = range.offset, total = session.totalMessages } = answer;
  store.dispatch(coworkActions.setMessageWindow({ sessionId, messages, messagesOffset: offset, totalMessages: total }));
  return true;
}
