/*
 * Listens to the router's events and publishes them over the bridge, with message texts, side
 * answers and permission requests cut or sanitized first. Permission requests take another path:
 * they go into the waiting list, which is also cleared when a request is resolved or its session
 * stops. The end of a run, whether complete or failed, drops the media choices kept for the
 * session, and a failure is stored as well.
 */
import {
  IPC_MESSAGE_CONTENT_MAX_CHARS,
  IPC_STRING_MAX_CHARS,
  sanitizeCoworkMessageForIpc,
  sanitizePermissionRequestForIpc,
  truncateIpcString,
} from '@main/bridge';
import { auth } from '@shared/accounts/bridge';
import { cowork } from '@shared/cowork/bridge';
import { COWORK_BTW_EVENT_QUESTION_MAX_CHARS, COWORK_BTW_RESULT_MAX_CHARS } from '@shared/cowork/btw/limits';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkBtwEntry } from '@shared/cowork/records';
import { mediaReferencesBySession, mediaSelectionBySession } from '../media/mediaSelection';
import type { CoworkHandlerDeps } from './deps';

type ForwarderDeps = Pick<
  CoworkHandlerDeps,
  'bridge' | 'router' | 'permissions' | 'notifications' | 'modelRefs' | 'getCoworkStore'
>;

/**
 * Sends the events of all sessions to the windows and paired browsers, and updates the stored state. Has to be called
 * before the first turn, because earlier events are lost.
 */
export function bindCoworkRuntimeForwarder({
  bridge,
  router,
  permissions,
  notifications,
  modelRefs,
  getCoworkStore,
}: ForwarderDeps): void {
  const { publish } = bridge;

  // The two maps are shared with the media code and keyed by session, so a choice left here would
  // still be there for the session's next run.
  function endRun(sessionId: string): void {
    mediaSelectionBySession.delete(sessionId);
    mediaReferencesBySession.delete(sessionId);
  }

  router.on('message', (sessionId, message, beforeMessageId) => {
    console.debug(`[CoworkForwarder] forwarding message: sessionId=${sessionId} type=${message.type}`);
    const bounded = sanitizeCoworkMessageForIpc(message);
    // The mark is worked out from the original text, since the bounded copy no longer shows that
    // something was cut.
    publish(cowork.onStreamMessage, { sessionId, message: bounded, beforeMessageId, ...cutMark(message.content) });
  });
  router.on('messageUpdate', (sessionId, messageId, content, metadata) => {
    const bounded = truncateIpcString(content, IPC_MESSAGE_CONTENT_MAX_CHARS);
    publish(cowork.onStreamMessageUpdate, { sessionId, messageId, content: bounded, metadata, ...cutMark(content) });
  });
  router.on('sessionStatus', (sessionId, status) => publish(cowork.onStreamSessionStatus, { sessionId, status }));
  router.on('btwResult', (sessionId, result) =>
    publish(cowork.onStreamBtwResult, { sessionId, result: boundBtwResult(sessionId, result) }),
  );
  router.on('contextUsageUpdate', (sessionId, usage) => publish(cowork.onStreamContextUsage, { sessionId, usage }));
  router.on('goalUpdate', (sessionId, goal) => publish(cowork.onStreamGoal, { sessionId, goal }));
  router.on('contextMaintenance', (sessionId, active) =>
    publish(cowork.onStreamContextMaintenance, { sessionId, active }),
  );

  router.on('permissionRequest', (sessionId, request) => {
    // These requests are answered in the chat.
    if (router.getSessionConfirmationMode(sessionId) === 'text') return;
    permissions.ask(sessionId, sanitizePermissionRequestForIpc(request));
  });
  router.on('permissionResolved', (_sessionId, requestId) => permissions.dismiss(requestId));
  router.on('sessionStopped', sessionId => permissions.dismissOfSession(sessionId));

  router.on('complete', (sessionId, claudeSessionId) => {
    endRun(sessionId);
    notifications.handleComplete(sessionId);
    publish(cowork.onStreamComplete, { sessionId, claudeSessionId });
    // Follows the completion, so looking up the quota can't delay that message.
    if (usedServerQuota(sessionId)) publish(auth.onQuotaChanged);
  });
  router.on('error', (sessionId, error) => {
    endRun(sessionId);
    // Stored before the error is published, so a window that reads the session on hearing of it
    // finds the new status.
    markFailed(sessionId);
    publish(cowork.onStreamError, { sessionId, error });
  });

  // A failed lookup counts as no: the quota isn't announced as changed, and the completion goes on
  // undisturbed.
  function usedServerQuota(sessionId: string): boolean {
    try {
      return modelRefs.shouldRefreshServerQuotaForSession(sessionId);
    } catch {
      return false;
    }
  }

  /** Some errors don't end a turn, which would store the status. */
  function markFailed(sessionId: string): void {
    // A store that fails here must not keep the error from being published, so the problem is only
    // logged.
    try {
      getCoworkStore().updateSession(sessionId, { status: CoworkSessionStatus.Error });
    } catch (error) {
      console.warn(`[CoworkRuntime] the failure of session ${sessionId} could not be stored:`, error);
    }
  }
}

/**
 * Gives false for a text within the limit, and spreading false adds no field. A text of exactly
 * the limit is not marked, one character more is.
 */
const cutMark = ({ length }: string) => length > IPC_MESSAGE_CONTENT_MAX_CHARS && { isCut: true };

/**
 * The session id of the event replaces the one in the result. A missing or empty answer or error
 * stays as it was and is not cut.
 */
function boundBtwResult(sessionId: string, result: CoworkBtwEntry): CoworkBtwEntry {
  const { question, answer, error } = result;
  return {
    ...result,
    sessionId,
    question: truncateIpcString(question, COWORK_BTW_EVENT_QUESTION_MAX_CHARS),
    ...(answer && { answer: truncateIpcString(answer, COWORK_BTW_RESULT_MAX_CHARS) }),
    ...(error && { error: truncateIpcString(error, IPC_STRING_MAX_CHARS) }),
  };
}
