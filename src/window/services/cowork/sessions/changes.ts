/*
 * Changes existing sessions by asking the main process first and touching the store only after it
 * has agreed, so a refusal leaves the window as it was. Refusals are logged and returned as false,
 * null or a failure record; a failed fork also shows a toast. Deleting a subagent's session, or
 * patching something other than the model of the open session, leaves the store unchanged even on
 * success.
 */
import type { CoworkSession, OpenClawSessionPatch } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { t } from '@window/services/i18n';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';
import { answerOf, coworkBridge } from '../bridge';
import { refreshContextUsage } from '../context/usage';
import { followUps } from '../followUps';
import { coworkActions, coworkState, setCurrentSessionStreaming } from '../sessionState';

export async function deleteSession(sessionId: string): Promise<boolean> {
  // If the bridge lacks this method, `answerOf` receives undefined. The check below treats a
  // missing answer like a refusal, as do the other functions here that use `answerOf`.
  const answer = await answerOf(coworkBridge().deleteSession?.(sessionId));
  if (!answer?.success) {
    console.error('Failed to delete session:', answer?.error);
    return false;
  }
  // Runs only after the deletion is confirmed, because a session that stays must keep its queued
  // follow-ups.
  forget(sessionId);
  store.dispatch(coworkActions.deleteSession(sessionId));
  return true;
}

export async function deleteSessions(sessionIds: string[]): Promise<boolean> {
  // One answer covers the whole batch, so either all the given sessions are removed from the
  // window or none.
  const answer = await answerOf(coworkBridge().deleteSessions?.(sessionIds));
  if (!answer?.success) {
    console.error('Failed to batch delete sessions:', answer?.error);
    return false;
  }
  for (const sessionId of sessionIds) forget(sessionId);
  store.dispatch(coworkActions.deleteSessions(sessionIds));
  return true;
}

/**
 * Drops what the window holds for a session outside its record. Both ways of deleting need it, or
 * follow-ups and artifacts would stay behind under an id that is gone.
 */
function forget(sessionId: string): void {
  followUps.clearSession(sessionId);
  // Without artifacts there is nothing to clear, and the dispatch is spared.
  if (store.getState().artifact.artifactsBySession[sessionId]) {
    store.dispatch(artifactSlice.actions.clearSessionArtifacts(sessionId));
  }
}

export async function deleteSubagentSession(parentSessionId: string, runId: string): Promise<boolean> {
  const answer = await answerOf(coworkBridge().deleteSubagentSession?.({ parentSessionId, runId }));
  // A successful answer can still say that nothing was deleted, and that false is passed on. An
  // answer without the field counts as deleted.
  if (answer?.success) return answer.deleted ?? true;
  console.error('Failed to delete subagent session:', answer?.error);
  return false;
}

export async function setSessionPinned(
  sessionId: string,
  pinned: boolean,
): Promise<{ success: boolean; pinOrder: number | null }> {
  const answer = await answerOf(coworkBridge().setSessionPinned?.({ sessionId, pinned }));
  if (!answer?.success) {
    console.error('Failed to update session pin:', answer?.error);
    return { success: false, pinOrder: null };
  }
  // An order of 0 is kept, since `??` replaces only null and undefined. The caller gets the same
  // value as the store.
  const pinOrder = answer.pinOrder ?? null;
  store.dispatch(coworkActions.updateSessionPinned({ sessionId, pinned, pinOrder }));
  return { success: true, pinOrder };
}

export async function renameSession(sessionId: string, newTitle: string): Promise<boolean> {
  // " Plan " is sent and stored as "Plan". A blank title is turned down without a request or a log
  // entry.
  const title = newTitle.trim();
  if (!title) return false;
  const answer = await answerOf(coworkBridge().renameSession?.({ sessionId, title }));
  if (!answer?.success) {
    console.error('Failed to rename session:', answer?.error);
    return false;
  }
  store.dispatch(coworkActions.updateSessionTitle({ sessionId, title }));
  return true;
}

/** Copies the session up to the given message and opens the copy. */
export async function forkSession(options: {
  sessionId: string;
  forkedFromMessageId?: string;
  title?: string;
}): Promise<{ session: CoworkSession | null; error?: string }> {
  const { forkSession: fork } = coworkBridge();
  if (!fork) {
    console.warn('[CoworkFork] fork API is unavailable in the renderer bridge');
    return { session: null, error: 'Cowork fork API is unavailable' };
  }
  console.log(`[CoworkFork] requesting a local conversation fork for session ${options.sessionId}`);
  try {
    const answer = await fork(options);
    // A refusal, or an answer without a session, is thrown so that it ends in the same log entry,
    // toast and result as a rejected request.
    if (!answer?.success || !answer.session) throw new Error(answer && !answer.success ? answer.error : undefined);
    const { session } = answer;
    // The copy has to be in the store before the next line, which changes the flag only for the
    // current session. That flag is shared by whichever session is open, so it is cleared
    // explicitly.
    store.dispatch(coworkActions.addSession(session));
    setCurrentSessionStreaming(session.id, false, 'fork_session_created');
    console.log(`[CoworkFork] session ${session.id} was forked from ${options.sessionId}`);
    showToast(t('coworkForkCreated'));
    return { session };
  } catch (failure) {
    // The toast and the caller get this text, while the log keeps the original failure.
    const error = errorText(failure, t('coworkForkFailed'));
    console.error('[CoworkFork] fork failed:', failure);
    showErrorToast(error);
    return { session: null, error };
  }
}

/** Changes what the runtime keeps for a session: its model, its thinking level. */
export async function patchSession(sessionId: string, patch: OpenClawSessionPatch): Promise<CoworkSession | null> {
  const answer = await answerOf(window.desktopBridge.openclaw.session?.patch({ sessionId, patch }));
  if (!answer?.success || !answer.session) {
    console.error('Failed to patch session:', answer && !answer.success ? answer.error : undefined);
    return null;
  }
  const { session } = answer;
  // `in` also matches a model that is present but null or undefined, so removing the model updates
  // the open session too.
  if ('model' in patch && coworkState().currentSessionId === sessionId) {
    // The answer takes precedence over the request. If neither names a model, the empty string is
    // stored.
    const modelOverride = session.modelOverride ?? patch.model ?? '';
    store.dispatch(coworkActions.updateCurrentSessionModelOverride({ sessionId, modelOverride }));
    // Not awaited, so the caller gets the session without waiting for the new usage figures.
    void refreshContextUsage(sessionId);
  }
  return session;
}

export async function updateSessionCodingOptimization(sessionId: string, codingOptimized: boolean): Promise<boolean> {
  // The bridge calls this value `enabled`. The answer is read only for success or an error, so the
  // store receives the value that was requested.
  const answer = await answerOf(coworkBridge().setSessionCodingOptimization?.({ sessionId, enabled: codingOptimized }));
  if (!answer?.success) {
    console.error('Failed to update coding optimization:', answer?.error);
    return false;
  }
  store.dispatch(coworkActions.updateCurrentSessionCodingOptimization({ sessionId, codingOptimized }));
  return true;
}
