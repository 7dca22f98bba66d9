import type { DesktopBridge } from '@shared/bridge/table';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { logDiagnostic } from '../diagnostics';
import { coworkActions, coworkState, isWindowNotice, setCurrentSessionStreaming } from '../sessionState';
import { getPreservedMessageWindow, type MessageWindow } from './messageWindow';

interface LoadOptions {
  /** Keeps what the user has scrolled up to, if this session is open already. */
  preserveLoadedRange?: boolean;
}

type MessagePage = Awaited<ReturnType<DesktopBridge['cowork']['getSessionMessages']>>;

let latestOpening = 0;
let latestRefresh = 0;

/** Opens a session with its latest messages. Answers what is shown afterwards; only the latest request changes that. */
export async function loadSession(sessionId: string, options: LoadOptions = {}): Promise<CoworkSession | null> {
  try {
    return await load(sessionId, options);
  } finally {
    finishSessionNavigation(sessionId);
  }
}

export function finishSessionNavigation(sessionId: string): void {
  store.dispatch(coworkActions.finishSessionNavigation(sessionId));
}

/** What is being opened is not wanted any more. */
export function abandonOpening(): void {
  latestOpening += 1;
}

function opening(): () => boolean {
  latestOpening += 1;
  const own = latestOpening;
  return () => own === latestOpening;
}

/** News of the session on screen never come between the user and another session, nor bring back one that was left. */
function refreshing(sessionId: string): () => boolean {
  latestRefresh += 1;
  const [own, before] = [latestRefresh, latestOpening];
  return () => own === latestRefresh && before === latestOpening && coworkState().currentSession?.id === sessionId;
}

async function load(sessionId: string, { preserveLoadedRange }: LoadOptions): Promise<CoworkSession | null> {
  const isRefresh = !!preserveLoadedRange && coworkState().currentSession?.id === sessionId;
  const isLatest = isRefresh ? refreshing(sessionId) : opening();

  const answer = await coworkBridge().getSession?.(sessionId);
  if (!answer?.success || !answer.session) {
    console.error('Failed to load session:', answer && !answer.success ? answer.error : undefined);
    return null;
  }
  const received = answer.session;
  const { messages, totalMessages, messagesOffset } = received;
  logDiagnostic(
    'info',
    `received session ${sessionId}; returned ${messages.length} of ${totalMessages} messages from offset ${messagesOffset}.`,
  );
  if (!isLatest()) {
    logDiagnostic('debug', `ignored stale session load result for session ${sessionId}.`);
    return received;
  }

  let shown = received;
  if (isRefresh) {
    const kept = await keepLoadedRange(coworkState().currentSession!, received);
    if (!isLatest()) {
      logDiagnostic('debug', `ignored stale preserved session load result for session ${sessionId}.`);
      return received;
    }
    if (!kept.isNew) return kept.session;
    shown = kept.session;
  }

  store.dispatch(coworkActions.setCurrentSession(shown));
  setCurrentSessionStreaming(sessionId, shown.status === CoworkSessionStatus.Running, 'load_session_completed');
  coworkBridge()
    .markSessionViewed?.(sessionId)
    .catch(error => console.warn('[CoworkService] failed to mark the session as viewed:', error));
  const remote = await coworkBridge().remoteManaged?.(sessionId);
  if (isLatest()) store.dispatch(coworkActions.setRemoteManaged((remote?.success && remote.remoteManaged) || false));
  return shown;
}

/** The received session with as much history as was on screen, or the one on screen when that cannot be had. */
async function keepLoadedRange(
  previous: CoworkSession,
  received: CoworkSession,
): Promise<{ session: CoworkSession; isNew: boolean }> {
  const { id: sessionId } = received;
  const range = getPreservedMessageWindow(previous.messagesOffset, received.messagesOffset, received.totalMessages);
  if (!range || !coworkBridge().getSessionMessages) return { session: received, isNew: true };

  let page: { messages: CoworkMessage[]; offset?: number; total?: number };
  try {
    const answer = await readMessages(sessionId, range);
    if (!answer?.success || answer.messages.length === 0) {
      const reason = (answer && !answer.success && answer.error) || 'empty result';
      logDiagnostic(
        'warn',
        `failed to preserve loaded history for session ${sessionId}: ${reason}; keeping the existing view.`,
      );
      return { session: previous, isNew: false };
    }
    page = answer;
  } catch (error) {
    logDiagnostic(
      'warn',
      `failed to preserve loaded history for session ${sessionId}; keeping the existing view.`,
      error,
    );
    return { session: previous, isNew: false };
  }

  const { messages, offset = range.offset, total = received.totalMessages } = page;
  const open = coworkState().currentSession;
  const isSame = open?.id === sessionId;
  // A window that has not grown since, and still ends later, holds messages that were deleted.
  const end = Math.max(offset + messages.length, endOf(previous));
  if (isSame && (open.messagesOffset < offset || endOf(open) > end)) {
    logDiagnostic(
      'debug',
      `kept a newer in-memory history window for session ${sessionId}; loaded offset=${open.messagesOffset}, count=${open.messages.length}; refresh offset=${offset}, count=${messages.length}.`,
    );
    return { session: open, isNew: false };
  }
  logDiagnostic(
    'debug',
    `preserved loaded history for session ${sessionId}; returned ${messages.length} of ${total} messages from offset ${offset}.`,
  );
  // The turn may have ended while the page was under way.
  const news = isSame ? changesBetween(previous, open) : {};
  return { session: { ...received, ...news, messages, messagesOffset: offset, totalMessages: total }, isNew: true };
}

/** Again if the range has grown meanwhile: the page would lack the newest messages, of which nobody tells twice. */
async function readMessages(sessionId: string, { offset, limit }: MessageWindow): Promise<MessagePage | undefined> {
  const page = await coworkBridge().getSessionMessages?.({ sessionId, offset, limit });
  const isCut = page?.success && page.messages.length === limit && page.total > offset + limit;
  return isCut ? readMessages(sessionId, { offset, limit: page.total - offset }) : page;
}

/** The absolute index behind the last message that the main process knows as well. */
const endOf = ({ messages, messagesOffset }: CoworkSession) =>
  messagesOffset + messages.filter(message => !isWindowNotice(message)).length;

function changesBetween(before: CoworkSession, after: CoworkSession): Partial<CoworkSession> {
  const changes = Object.entries(after).filter(([name, value]) => value !== before[name as keyof CoworkSession]);
  return Object.fromEntries(changes);
}
