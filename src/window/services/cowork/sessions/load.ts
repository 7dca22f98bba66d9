import type { DesktopBridge } from '@shared/bridge/table';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { logDiagnostic } from '../diagnostics';
import { coworkActions, coworkState, endOfStored, setCurrentSessionStreaming } from '../sessionState';
import { getPreservedMessageWindow, type MessageWindow, reachesEnd } from './messageWindow';
import { loadSessionMessageRailIndex } from './railIndex';

interface LoadOptions {
  /** Keeps the messages that the user has already loaded in an open session. */
  preserveLoadedRange?: boolean;
}

type MessagePage = Awaited<ReturnType<DesktopBridge['cowork']['getSessionMessages']>>;

let latestOpening = 0;
let latestRefresh = 0;

/**
 * Opens a session with its latest messages and returns the session that is shown afterwards. An older request never
 * replaces a newer one.
 */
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

/** Makes a session that is still loading be dropped when it arrives. */
export function abandonOpening(): void {
  latestOpening += 1;
}

function opening(): () => boolean {
  latestOpening += 1;
  const own = latestOpening;
  return () => own === latestOpening;
}

/** A refresh counts only while its session is still open and no other one is being opened. */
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
  void loadSessionMessageRailIndex(sessionId);
  coworkBridge()
    .markSessionViewed?.(sessionId)
    .catch(error => console.warn('[CoworkService] failed to mark the session as viewed:', error));
  const remote = await coworkBridge().remoteManaged?.(sessionId);
  if (isLatest()) store.dispatch(coworkActions.setRemoteManaged((remote?.success && remote.remoteManaged) || false));
  return shown;
}

/**
 * Gives the received session the messages that were on screen, as they are now. If they cannot be loaded, the session
 * on screen stays.
 */
async function keepLoadedRange(
  previous: CoworkSession,
  received: CoworkSession,
): Promise<{ session: CoworkSession; isNew: boolean }> {
  const { id: sessionId } = received;
  const hadEnd = reachesEnd(previous);
  const range = getPreservedMessageWindow(
    previous.messagesOffset,
    received.messagesOffset,
    received.totalMessages,
    hadEnd ? undefined : endOfStored(previous),
  );
  if (!range || !coworkBridge().getSessionMessages) return { session: received, isNew: true };

  let page: { messages: CoworkMessage[]; offset?: number; total?: number };
  try {
    const answer = await readMessages(sessionId, range, hadEnd);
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
  // If the loaded range did not grow meanwhile but ends after the received one, its last messages were deleted.
  const end = Math.max(offset + messages.length, endOfStored(previous));
  if (isSame && (open.messagesOffset < offset || endOfStored(open) > end)) {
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
  // The turn may have ended while the page was loading.
  const news = isSame ? changesBetween(previous, open) : {};
  return { session: { ...received, ...news, messages, messagesOffset: offset, totalMessages: total }, isNew: true };
}

/**
 * A page up to the end is requested again if messages arrived meanwhile: their events come only once, so the page would
 * lose them.
 */
async function readMessages(
  sessionId: string,
  { offset, limit }: MessageWindow,
  isToEnd: boolean,
): Promise<MessagePage | undefined> {
  const page = await coworkBridge().getSessionMessages?.({ sessionId, offset, limit });
  const isCut = isToEnd && page?.success && page.messages.length === limit && page.total > offset + limit;
  return isCut ? readMessages(sessionId, { offset, limit: page.total - offset }, isToEnd) : page;
}

function changesBetween(before: CoworkSession, after: CoworkSession): Partial<CoworkSession> {
  const changes = Object.entries(after).filter(([name, value]) => value !== before[name as keyof CoworkSession]);
  return Object.fromEntries(changes);
}
