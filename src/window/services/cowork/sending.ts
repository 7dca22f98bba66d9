/*
 * Starts, continues and stops turns over the bridge and mirrors their progress in the store. A
 * continued session is shown as running before the main process has answered, so each way of
 * failing has to take that back. A stop works the other way round and changes the store only once
 * it is confirmed. A refusal comes back as a return value, while a rejected start or continue
 * request is cleaned up after and then thrown on to the caller.
 */
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkContinueRequest, CoworkSession, CoworkStartRequest } from '@shared/cowork/records';
import { store } from '@window/state/store';
import { t } from '../i18n';
import { showErrorToast, showToast } from '../windowEvents';
import { answerOf, coworkBridge } from './bridge';
import { logDiagnostic } from './diagnostics';
import { notifyOpenClawStatus } from './engine';
import { classifyError } from './errors';
import {
  addErrorMessage,
  coworkActions,
  coworkState,
  getSessionStatus,
  setCurrentSessionStreaming,
  setSessionStatus,
} from './sessionState';

const ENGINE_NOT_READY = 'ENGINE_NOT_READY';
const API_MISSING = 'Cowork API not available';

/**
 * The code is checked before the text, so an engine that is not ready gets its own translated
 * message whatever `error` says.
 */
export const refusedText = ({ code, error }: { code?: string; error: string }) =>
  code === ENGINE_NOT_READY ? t('coworkErrorEngineNotReady') : classifyError(error);

/** An error of unknown kind is prefixed with what failed. */
export function refusalText(answer: { code?: string; error: string }): string {
  const text = refusedText(answer);
  // Getting the input back from `classifyError` is the sign of an unknown kind. If "x" comes back
  // as "x", it is wrapped in the general text; a translated text stands by itself.
  return text === answer.error ? t('coworkErrorSessionContinueFailed', { error: text }) : text;
}

/** Starts a task; it becomes the session on screen. */
export async function startSession(
  options: CoworkStartRequest,
): Promise<{ session: CoworkSession | null; error?: string }> {
  const { startSession: start } = coworkBridge();
  if (!start) {
    console.error(API_MISSING);
    return { session: null, error: API_MISSING };
  }
  /** The new session does not exist yet. If the user opens another one meanwhile, the flag belongs to that one. */
  const setStreaming = (streaming: boolean) => {
    if (!coworkState().currentSession) store.dispatch(coworkActions.setStreaming(streaming));
  };

  setStreaming(true);
  // A rejection does not become an `error` field. The flag is cleared first, because the code
  // below no longer runs.
  const answer = await start(options).catch(error => {
    setStreaming(false);
    throw error;
  });
  if (answer.success) {
    store.dispatch(coworkActions.addSession(answer.session));
    const { id, status } = answer.session;
    // This must follow `addSession`, since the flag changes only for the session that the store
    // holds as current. The status decides because the answer may describe a session that is not
    // running, and the flag set above must then go.
    setCurrentSessionStreaming(id, status === CoworkSessionStatus.Running, 'start_session_completed');
    return { session: answer.session };
  }

  setStreaming(false);
  const { error, engineStatus } = answer;
  if (engineStatus) notifyOpenClawStatus(engineStatus);
  if (error) showErrorToast(refusedText(answer));
  console.error('Failed to start session:', error);
  return { session: null, error };
}

/** Sends the next turn. Returns true once the main process has accepted it; the results arrive as events. */
export async function continueSession(options: CoworkContinueRequest): Promise<boolean> {
  const { continueSession: send } = coworkBridge();
  if (!send) {
    console.error(API_MISSING);
    return false;
  }
  const { sessionId } = options;
  // Checked before anything is written to the store, so a blocked send leaves nothing to undo.
  if (coworkState().compactingSessionIds.includes(sessionId)) {
    console.debug(
      `[CoworkService] continue was ignored because manual context compaction is running for session ${sessionId}.`,
    );
    showToast(t('coworkContextCompactingSendBlocked'));
    return false;
  }

  // Has to be read before the status is overwritten below. It is undefined for a session that is
  // neither open nor in the list, and then there is nothing to restore.
  const statusBefore = getSessionStatus(sessionId);
  const restoreStatus = () => {
    // A session that was already running is left alone: writing Running back would change nothing,
    // or would overwrite a newer status set during the wait.
    if (statusBefore && statusBefore !== CoworkSessionStatus.Running) setSessionStatus(sessionId, statusBefore);
  };
  // The flag changes only if this session is open, while the status is set for a session in the
  // background too.
  setCurrentSessionStreaming(sessionId, true, 'continue_session_requested');
  setSessionStatus(sessionId, CoworkSessionStatus.Running);
  // Unlike a refusal, a rejection leaves neither an error status nor a message in the session. The
  // caller gets the error instead.
  const answer = await send(toContinueRequest(options)).catch(error => {
    setCurrentSessionStreaming(sessionId, false, 'continue_session_failed');
    restoreStatus();
    throw error;
  });
  if (answer.success) return true;

  const { error, code, engineStatus } = answer;
  setCurrentSessionStreaming(sessionId, false, 'continue_session_failed');
  if (engineStatus) notifyOpenClawStatus(engineStatus);
  // An engine that is not ready does not count as a failure of the session: one that was Completed
  // becomes Completed again. After any other refusal it shows Error.
  if (code === ENGINE_NOT_READY) restoreStatus();
  else setSessionStatus(sessionId, CoworkSessionStatus.Error);
  // The text is kept in this window only. It becomes a toast if the session is open without its
  // newest messages.
  if (error) addErrorMessage(sessionId, refusalText(answer));
  console.error('Failed to continue session:', error);
  return false;
}

/** Stops the running turn and keeps what it has written so far. */
export async function requestStop(sessionId: string): Promise<boolean> {
  logDiagnostic('info', `stop requested for session ${sessionId}.`);
  const answer = await answerOf(coworkBridge().stopSession?.(sessionId));
  // A missing answer counts as a failure too. The session then keeps its streaming flag and
  // status.
  if (!answer?.success) {
    logDiagnostic('warn', `stop failed for session ${sessionId}: ${answer?.error || 'Unknown error'}.`);
    return false;
  }
  setCurrentSessionStreaming(sessionId, false, 'stop_session_completed');
  setSessionStatus(sessionId, CoworkSessionStatus.Idle);
  logDiagnostic('info', `stop completed for session ${sessionId}.`);
  return true;
}

/** Callers pass records with more fields than a turn may have. */
function toContinueRequest(options: CoworkContinueRequest): CoworkContinueRequest {
  // Only the fields named here reach the main process. A new optional field must be added both
  // here and in the returned object, or it is dropped without a type error.
  const { sessionId, prompt, systemPrompt, codingOptimized } = options;
  const { activeSkillIds, runtimeSkillIds, kitIds, kitReferences, resolvedKitCapabilities } = options;
  const { imageAttachments, mediaSelection, mediaReferences, selectedTextSnippets, browserAnnotations } = options;
  return {
    sessionId,
    prompt,
    systemPrompt,
    codingOptimized,
    activeSkillIds,
    runtimeSkillIds,
    kitIds,
    kitReferences,
    resolvedKitCapabilities,
    imageAttachments,
    mediaSelection,
    mediaReferences,
    selectedTextSnippets,
    browserAnnotations,
  };
}
