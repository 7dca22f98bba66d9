/*
 * Turns the main process's session events into changes of the window's state. Handlers that belong
 * to one session run through a shared SessionEventOrder, which holds them back while the list is
 * being loaded for a session it lacks. Messages, status changes and the end of a turn can start
 * such a load; the other ordered events merely wait if one is under way. Message and media updates
 * keep a session shown as running until a status, completion or error event ends the turn. That
 * end also informs the follow-ups and fetches texts that arrived cut.
 */
import type { EventMember } from '@shared/bridge/define';
import type { cowork } from '@shared/cowork/bridge';
import { CoworkBtwStatus, CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import { normalizeCoworkGoal } from '@shared/cowork/goal';
import { store } from '@window/state/store';
import { t } from '../../i18n';
import { showToast } from '../../windowEvents';
import { handleContextUsageUpdate, scheduleFinalContextUsageRefresh } from '../context/usage';
import { logDiagnostic } from '../diagnostics';
import { classifyError, hasRecentMatchingErrorMessage, isStillRunningError } from '../errors';
import { followUps } from '../followUps';
import { dismissPermission, enqueuePermission } from '../permissions';
import {
  addErrorMessage,
  coworkActions,
  coworkState,
  getSessionStatus,
  isShownRunning,
  listedStatus,
  setCurrentSessionStreaming,
  setSessionStatus,
} from '../sessionState';
import { loadSessions } from '../sessions/list';
import { keepWholeText, noteCutText, readCutTexts } from './cutTexts';
import { SessionEventOrder } from './inOrder';
import { handleSessionsChanged } from './sessionsChanged';

type Members = typeof cowork;
type EventName = Extract<keyof Members, `on${string}`>;
/**
 * Takes the payload type from the bridge's definition, so a handler that expects something else
 * does not compile.
 */
type Payload<Name extends EventName> = Members[Name] extends EventMember<infer Content> ? Content : never;

/**
 * The satisfies clause makes the compiler reject a status without a handler here, which
 * changeStatus relies on for its lookup.
 */
const FOLLOW_UP_HANDLERS = {
  running: 'handleSessionRunning',
  completed: 'handleSessionCompleted',
  error: 'handleSessionError',
  idle: 'handleSessionIdle',
} as const satisfies Record<CoworkSessionStatus, keyof typeof followUps>;

let order = new SessionEventOrder();
const cleanups: (() => void)[] = [];

/** Subscribes to the main process's session events and applies them to the state. */
export function setupStreamListeners(): void {
  // Removes earlier subscriptions first, so that calling this twice does not apply an event twice.
  cleanupStreamListeners();
  // A fresh order has no held sessions, so new events do not queue behind a load that began under
  // the previous subscription.
  order = new SessionEventOrder();
  listen('onStreamMessage', receiveMessage);
  listenInOrder('onStreamMessageUpdate', updateMessage);
  listenInOrder('onMediaStatusPollUpdate', updateMediaStatus);
  listen('onStreamSessionStatus', ofTurns(changeStatus));
  listenInOrder('onStreamContextUsage', ({ usage }) => {
    if (usage) handleContextUsageUpdate(usage, true);
  });
  listenInOrder('onStreamGoal', changeGoal);
  listenInOrder('onStreamBtwResult', settleSideQuestion);
  listenInOrder('onStreamContextMaintenance', changeContextMaintenance);
  listenInOrder('onStreamPermission', ({ sessionId, request }) => enqueuePermission(sessionId, request));
  // A dismissal carries no session id, and the request it answers may still be held back. Running
  // it now and again behind the held events removes the request in both cases.
  listen('onStreamPermissionDismiss', ({ requestId }) => order.foldEverywhere(() => dismissPermission(requestId)));
  listen('onStreamComplete', ofTurns(complete));
  listen('onStreamError', ofTurns(fail));
  listenInOrder('onSessionModelOverrideChanged', change =>
    store.dispatch(coworkActions.updateCurrentSessionModelOverride(change)),
  );
  listen('onSessionsChanged', handleSessionsChanged);
}

export function cleanupStreamListeners(): void {
  // The splice empties the list as it hands out the functions, so a second cleanup finds nothing
  // to undo.
  for (const cleanup of cleanups.splice(0)) cleanup();
}

function listen<Name extends EventName>(name: Name, handle: (payload: Payload<Name>) => void): void {
  const subscribe = window.desktopBridge.cowork[name] as
    | ((callback: (payload: Payload<Name>) => void) => () => void)
    | undefined;
  // An event that the bridge does not offer is skipped, and the others still get their
  // subscription.
  if (subscribe) cleanups.push(subscribe(handle));
}

/**
 * The handler's type asserts a session id that is not checked at run time. Use this only for
 * events that carry one; others need foldEverywhere.
 */
function listenInOrder<Name extends EventName>(
  name: Name,
  handle: (payload: Payload<Name> & { sessionId: string }) => void,
): void {
  listen(name, payload => {
    const ofSession = payload as Payload<Name> & { sessionId: string };
    order.fold(ofSession.sessionId, () => handle(ofSession));
  });
}

/**
 * Loads the list first when it lacks the session, which happens when the turn belongs to an agent that is not shown.
 */
const ofTurns =
  <Event extends { sessionId: string }>(handle: (event: Event) => void) =>
  (event: Event) => {
    // The queue is registered before holdUntil first waits, so the fold below already joins it.
    // Further events of the session during the load find that queue and start no second load.
    if (getSessionStatus(event.sessionId) === undefined) listFirst(event.sessionId);
    order.fold(event.sessionId, () => handle(event));
  };

function receiveMessage(event: Payload<'onStreamMessage'>): void {
  const { sessionId } = event;
  if (listedStatus(sessionId) === undefined) listFirst(sessionId);
  order.fold(sessionId, () => addMessage(event));
}

/** Reloads the list and holds back the session's events until that is done. */
function listFirst(sessionId: string): void {
  // If the load fails, the held events still run, and the failure is logged afterwards.
  order
    .holdUntil(sessionId, loadSessions)
    .catch(error => logDiagnostic('error', `failed to list the new session ${sessionId}.`, error));
}

function addMessage({ sessionId, message, beforeMessageId, isCut }: Payload<'onStreamMessage'>): void {
  // A system message can arrive outside a turn, so it leaves the status alone. Any other new
  // message shows the session as running, even a completed one, unlike an update.
  if (message.type !== CoworkMessageType.System) showRunning(sessionId);
  store.dispatch(coworkActions.addMessage({ sessionId, message, beforeMessageId }));
  // Must follow the dispatch: for a session that is not running, the whole text is read at once,
  // and its offset is found by looking the message up in the store.
  if (isCut) noteCutText(sessionId, message.id);
}

function updateMessage(update: Payload<'onStreamMessageUpdate'>): void {
  const { sessionId, messageId, metadata, isCut } = update;
  // If 5000 characters are shown and a cut update brings 2000, the 5000 stay. Content then differs
  // from the update, so the check at the end does not ask for the text again.
  const content = isCut ? keepWholeText(messageId, update.content) : update.content;
  const isFinal = metadata?.isFinal === true;
  // A final update may come after the turn has ended, so it does not set the session running.
  if (!isFinal) showRunningUnlessCompleted(sessionId);
  if (isFinal && typeof metadata.model === 'string' && metadata.model.trim()) {
    logDiagnostic(
      'debug',
      `received final message metadata for session ${sessionId}, message ${messageId}, model ${metadata.model}`,
    );
  }
  store.dispatch(coworkActions.updateMessageContent({ sessionId, messageId, content, metadata }));
  if (isCut && content === update.content) noteCutText(sessionId, messageId);
}

function updateMediaStatus({ sessionId, toolCallId, details }: Payload<'onMediaStatusPollUpdate'>): void {
  showRunningUnlessCompleted(sessionId);
  store.dispatch(coworkActions.updateToolUseMediaStatus({ sessionId, toolCallId, details }));
}

/** A late event must not mark a completed session as running again. */
function showRunningUnlessCompleted(sessionId: string): void {
  // Only a completed session is protected; one that is idle or in error is shown as running again.
  if (listedStatus(sessionId) !== CoworkSessionStatus.Completed) showRunning(sessionId);
}

function showRunning(sessionId: string): void {
  // This runs for every streamed word, and a dispatch re-renders all screens even if nothing changed.
  if (!isShownRunning(sessionId)) setSessionStatus(sessionId, CoworkSessionStatus.Running);
  // Called even when the status was already running, so the follow-ups hear of each such event.
  followUps.handleSessionRunning(sessionId);
}

function changeStatus({ sessionId, status }: Payload<'onStreamSessionStatus'>): void {
  const previous = listedStatus(sessionId) ?? getSessionStatus(sessionId);
  // Affects the log alone; a repeated status is still applied below.
  if (previous !== status) {
    logDiagnostic(
      'debug',
      `received session status transition: session=${sessionId}; ${previous ?? 'unknown'} -> ${status}.`,
    );
  }
  setSessionStatus(sessionId, status);
  setCurrentSessionStreaming(sessionId, status === CoworkSessionStatus.Running, `stream_status_${status}`);
  followUps[FOLLOW_UP_HANDLERS[status]](sessionId);
  // Comes after the status is set, since the turn is over and its cut texts can now be read in
  // full.
  if (status !== CoworkSessionStatus.Running) readCutTexts(sessionId);
}

function changeGoal({ sessionId, goal: received }: Payload<'onStreamGoal'>): void {
  const goal = normalizeCoworkGoal(received);
  console.debug(
    `[CoworkGoal] stream update received for session ${sessionId}: status=${goal?.status ?? 'none'}, hasGoal=${goal ? 'yes' : 'no'}.`,
  );
  store.dispatch(coworkActions.updateSessionGoal({ sessionId, goal }));
}

function settleSideQuestion({ sessionId, result }: Payload<'onStreamBtwResult'>): void {
  const { runId } = result;
  const entry = coworkState().btwThreadsBySessionId[sessionId]?.entries.find(asked => asked.runId === runId);
  // A result counts only if its own session id agrees with the event's and its run is still
  // pending here. An unknown run or one already settled is logged and dropped.
  if (result.sessionId !== sessionId || entry?.status !== CoworkBtwStatus.Pending) {
    logDiagnostic(
      'debug',
      `[CoworkBtw] ignored result ${runId} without a matching renderer request for session ${sessionId}; resultSession=${result.sessionId}; current=${entry?.runId ?? 'none'}; status=${entry?.status ?? 'none'}`,
    );
    return;
  }
  store.dispatch(coworkActions.settleBtwEntry(result));
  logDiagnostic('debug', `[CoworkBtw] received ${result.status} result for session ${sessionId}; run=${runId}`);
}

function changeContextMaintenance({ sessionId, active }: Payload<'onStreamContextMaintenance'>): void {
  console.log(`[CoworkService] received context maintenance ${active ? 'start' : 'end'} for session ${sessionId}.`);
  store.dispatch(coworkActions.setContextMaintenance({ sessionId, active }));
}

function complete({ sessionId }: Payload<'onStreamComplete'>): void {
  setSessionStatus(sessionId, CoworkSessionStatus.Completed);
  setCurrentSessionStreaming(sessionId, false, 'stream_complete');
  scheduleFinalContextUsageRefresh(sessionId, true);
  followUps.handleSessionCompleted(sessionId);
  readCutTexts(sessionId);
}

function fail({ sessionId, error }: Payload<'onStreamError'>): void {
  // The refused request did not end the turn in progress. The session therefore stays running, a
  // toast replaces the error message, and cut texts wait for the real end.
  if (isStillRunningError(error)) {
    showRunning(sessionId);
    setCurrentSessionStreaming(sessionId, true, 'stream_error_still_running');
    showToast(t('coworkSessionStillRunning'));
    return;
  }
  setSessionStatus(sessionId, CoworkSessionStatus.Error);
  setCurrentSessionStreaming(sessionId, false, 'stream_error');
  // The runtime's answer also says what has become of the goal.
  scheduleFinalContextUsageRefresh(sessionId, true);
  followUps.handleSessionError(sessionId);
  readCutTexts(sessionId);
  // An empty error still ends the turn above but adds no message.
  if (!error) return;

  const text = classifyError(error);
  const { currentSession } = coworkState();
  // The stored message may hold the raw error or its translation, so both are compared. A match
  // stored 4 seconds ago suppresses the new message, one from 15 seconds ago does not. For a
  // session that is not open there are no messages to compare, so the error is passed on.
  const isShown =
    currentSession?.id === sessionId && hasRecentMatchingErrorMessage(currentSession.messages, [error, text]);
  if (!isShown) addErrorMessage(sessionId, text);
}
