import type { DesktopBridge } from '@shared/bridge/table';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { logDiagnostic } from '../diagnostics';
import { coworkActions, coworkState, isWindowNotice, setCurrentSessionStreaming } from '../sessionState';
import { getPreservedMessageWindow, type MessageWindow } from './messageWindow';

interface LoadOptions {
  /** Keeps the older messages that the user has already loaded in an open session. */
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
  coworkBridge()
    .markSessionViewed?.(sessionId)
    .catch(error => console.warn('[CoworkService] failed to mark the session as viewed:', error));
  const remote = await coworkBridge().remoteManaged?.(sessionId);
  if (isLatest()) store.dispatch(coworkActions.setRemoteManaged((remote?.success && remote.remoteManaged) || false));
  return shown;
}

/**
 * Completes the received session with the older messages that were on screen. If they cannot be loaded, the session on
 * screen stays.
 */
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
  // If the loaded range did not grow meanwhile but ends after the received one, its last messages were deleted.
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
  // The turn may have ended while the page was loading.
  const news = isSame ? changesBetween(previous, open) : {};
  return { session: { ...received, ...news, messages, messagesOffset: offset, totalMessages: total }, isNew: true };
}

/** Requests the page again if messages arrived meanwhile: their events come only once, so the page would lose them. */
async function readMessages(sessionId: string, { offset, limit }: MessageWindow): Promise<MessagePage | undefined> {
  const page = await coworkBridge().getSessionMessages?.({ sessionId, offset, limit });
  const isCut = page?.success && page.messages.length === limit && page.total > offset + limit;
  return isCut ? readMessages(sessionId, { offset, limit: page.total - offset }) : page;
}

/** Index after the last message that the main process also has; notices of this window are not counted. */
const endOf = ({ messages, messagesOffset }: CoworkSession) =>
  messagesOffset + messages.filter(message => !isWindowNotice(message)).length;

function changesBetween(before: CoworkSession, after: CoworkSession): Partial<CoworkSession> {
  const changes = Object.entries(after).filter(([name, value]) => value !== before[name as keyof CoworkSession]);
  return Object.fromEntries(changes);
}
