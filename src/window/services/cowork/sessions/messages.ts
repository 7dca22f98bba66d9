import type { DesktopBridge } from '@shared/bridge/table';
import type { CoworkSession } from '@shared/cowork/records';
import { store } from '@window/state/store';
import { t } from '../../i18n';
import { showToast } from '../../windowEvents';
import { answerOf, coworkBridge } from '../bridge';
import { logDiagnostic } from '../diagnostics';
import { coworkActions, coworkState, endOfStored } from '../sessionState';
import {
  getMessageWindowAround,
  getOlderMessageWindow,
  MESSAGE_PAGE_SIZE,
  type MessageWindow,
  reachesEnd,
} from './messageWindow';
import { loadSessionMessageRailIndex } from './railIndex';

type MessagePage = Awaited<ReturnType<DesktopBridge['cowork']['getSessionMessages']>>;

const openSession = (sessionId: string): CoworkSession | undefined => {
  const { currentSession: session } = coworkState();
  return session?.id === sessionId ? session : undefined;
};

/** Loads the page before the first loaded message. Returns false when there is none or the request failed. */
export async function loadMoreMessages(sessionId: string): Promise<boolean> {
  const session = openSession(sessionId);
  if (!coworkBridge().getSessionMessages || !session || session.messagesOffset <= 0) return false;
  const range = getOlderMessageWindow(session.messagesOffset);
  logDiagnostic('info', `loading older messages for session ${sessionId}; ${describeView(session)}.`);

  const answer = await readPage(sessionId, range);
  if (!answer?.success) {
    logDiagnostic(
      'warn',
      `failed to load older messages for session ${sessionId}: ${answer?.error || 'unknown error'}`,
    );
    return false;
  }
  // The loaded messages begin elsewhere by now, so this page would leave a gap.
  if (openSession(sessionId)?.messagesOffset !== session.messagesOffset) return false;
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

/** Loads the page after the last loaded message. Returns false when there is none or the request failed. */
export async function loadNewerMessages(sessionId: string): Promise<boolean> {
  const session = openSession(sessionId);
  if (!coworkBridge().getSessionMessages || !session || reachesEnd(session)) return false;
  const offset = endOfStored(session);
  logDiagnostic('info', `loading newer messages for session ${sessionId}; ${describeView(session)}.`);

  const answer = await readPage(sessionId, { offset, limit: MESSAGE_PAGE_SIZE });
  if (!answer?.success) {
    logDiagnostic(
      'warn',
      `failed to load newer messages for session ${sessionId}: ${answer?.error || 'unknown error'}`,
    );
    return false;
  }
  const open = openSession(sessionId);
  if (!open || endOfStored(open) !== offset) return false;
  // An empty page corrects the total: messages may have been deleted, or counted twice.
  const { messages, total = offset + messages.length } = answer;
  store.dispatch(coworkActions.appendMessages({ sessionId, messages, totalMessages: total }));
  return messages.length > 0;
}

/**
 * Replaces the loaded messages by those around the given place. If the message with the given id is not among them, it
 * was deleted meanwhile, and the loaded ones stay.
 */
export async function loadMessageWindowAroundIndex(
  sessionId: string,
  absoluteIndex: number,
  pageSize = MESSAGE_PAGE_SIZE,
  wantedId?: string,
): Promise<boolean> {
  const session = openSession(sessionId);
  if (!coworkBridge().getSessionMessages || !session) return false;
  const range = getMessageWindowAround(absoluteIndex, pageSize, session.totalMessages);
  logDiagnostic(
    'info',
    `loading message window for session ${sessionId}; absoluteIndex=${absoluteIndex}, offset=${range.offset}, limit=${range.limit}.`,
  );

  const answer = await readPage(sessionId, range);
  if (!answer?.success || answer.messages.length === 0) {
    const reason = (answer && !answer.success && answer.error) || 'empty result';
    logDiagnostic(
      answer?.success ? 'info' : 'warn',
      `message window load for session ${sessionId} returned no messages at offset ${range.offset}: ${reason}.`,
    );
    return false;
  }
  const { messages, offset = range.offset, total = session.totalMessages } = answer;
  if (wantedId && !messages.some(({ id }) => id === wantedId)) {
    showToast(t('coworkMessageGone'));
    void loadSessionMessageRailIndex(sessionId);
    return false;
  }
  store.dispatch(coworkActions.setMessageWindow({ sessionId, messages, messagesOffset: offset, totalMessages: total }));
  return true;
}

const LATEST_PAGE_ATTEMPTS = 3;

/** Makes sure that the newest message is loaded. Returns false when it cannot be had. */
export async function loadLatestMessages(sessionId: string): Promise<boolean> {
  // The session may have grown beyond the total that was known.
  for (let attempt = 0; attempt < LATEST_PAGE_ATTEMPTS; attempt += 1) {
    const session = openSession(sessionId);
    if (!session) return false;
    if (reachesEnd(session)) return true;
    if (!(await loadMessageWindowAroundIndex(sessionId, session.totalMessages))) return false;
  }
  return false;
}

/**
 * Requests the page again if messages arrived meanwhile: those that aren't loaded are only counted, and the page may
 * have been read before they were stored.
 */
async function readPage(sessionId: string, range: MessageWindow): Promise<MessagePage | undefined> {
  const known = openSession(sessionId)?.totalMessages;
  const answer = await answerOf(coworkBridge().getSessionMessages?.({ sessionId, ...range }));
  const hasGrown = (openSession(sessionId)?.totalMessages ?? 0) > (known ?? 0);
  return answer?.success && hasGrown ? readPage(sessionId, range) : answer;
}

const describeView = ({ messages, messagesOffset, totalMessages }: CoworkSession) =>
  `current view has ${messages.length} of ${totalMessages} messages from offset ${messagesOffset}`;
