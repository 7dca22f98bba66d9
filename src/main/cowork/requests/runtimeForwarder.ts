import {
  IPC_STRING_MAX_CHARS,
  IPC_UPDATE_CONTENT_MAX_CHARS,
  publishWebConsoleEvent,
  sanitizeCoworkMessageForIpc,
  sanitizePermissionRequestForIpc,
  truncateIpcString,
} from '@main/bridge';
import { COWORK_BTW_EVENT_QUESTION_MAX_CHARS, COWORK_BTW_RESULT_MAX_CHARS } from '@shared/cowork/btw/limits';
import { CoworkIpcChannel } from '@shared/cowork/channels';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkBtwEntry } from '@shared/cowork/records';
import { mediaReferencesBySession, mediaSelectionBySession } from '../media/mediaSelection';
import type { CoworkHandlerDeps } from './deps';

const QUOTA_CHANGED = 'auth:quotaChanged';

type ForwarderDeps = Pick<CoworkHandlerDeps, 'router' | 'permissions' | 'modelRefs' | 'getCoworkStore'>;

/**
 * Brings what happens in the sessions to the windows and the paired browsers, and keeps the session's state here in
 * step. To be bound once, before the first turn: earlier events are lost.
 */
export function bindCoworkRuntimeForwarder({ router, permissions, modelRefs, getCoworkStore }: ForwarderDeps): void {
  function deliver(channel: string, payload?: object): void {
    publishWebConsoleEvent(channel, payload);
    permissions.sendToWindows(channel, payload);
  }

  function endRun(sessionId: string): void {
    mediaSelectionBySession.delete(sessionId);
    mediaReferencesBySession.delete(sessionId);
  }

  router.on('message', (sessionId, message, beforeMessageId) => {
    console.debug(`[CoworkForwarder] forwarding message: sessionId=${sessionId} type=${message.type}`);
    deliver('cowork:stream:message', { sessionId, message: sanitizeCoworkMessageForIpc(message), beforeMessageId });
  });
  router.on('messageUpdate', (sessionId, messageId, content, metadata) => {
    const bounded = truncateIpcString(content, IPC_UPDATE_CONTENT_MAX_CHARS);
    deliver('cowork:stream:messageUpdate', { sessionId, messageId, content: bounded, metadata });
  });
  router.on('sessionStatus', (sessionId, status) => deliver('cowork:stream:sessionStatus', { sessionId, status }));
  router.on('btwResult', (sessionId, result) =>
    deliver(CoworkIpcChannel.StreamBtwResult, { sessionId, result: boundBtwResult(sessionId, result) }),
  );
  router.on('contextUsageUpdate', (sessionId, usage) => deliver('cowork:stream:contextUsage', { sessionId, usage }));
  router.on('goalUpdate', (sessionId, goal) => deliver(CoworkIpcChannel.StreamGoal, { sessionId, goal }));
  router.on('contextMaintenance', (sessionId, active) =>
    deliver('cowork:stream:contextMaintenance', { sessionId, active }),
  );

  router.on('permissionRequest', (sessionId, request) => {
    // These are answered in the conversation that they came up in.
    if (router.getSessionConfirmationMode(sessionId) === 'text') return;
    deliver('cowork:stream:permission', { sessionId, request: sanitizePermissionRequestForIpc(request) });
  });
  router.on('permissionResolved', (_sessionId, requestId) => permissions.dismiss(requestId));
  router.on('sessionStopped', sessionId => permissions.dismissOfSession(sessionId));

  router.on('complete', (sessionId, claudeSessionId) => {
    endRun(sessionId);
    deliver('cowork:stream:complete', { sessionId, claudeSessionId });
    if (usedServerQuota(sessionId)) deliver(QUOTA_CHANGED);
  });
  router.on('error', (sessionId, error) => {
    endRun(sessionId);
    markFailed(sessionId);
    deliver('cowork:stream:error', { sessionId, error });
  });

  function usedServerQuota(sessionId: string): boolean {
    try {
      return modelRefs.shouldRefreshServerQuotaForSession(sessionId);
    } catch {
      return false;
    }
  }

  /** Before anyone hears of it: by the status the request that started the turn knows that the failure was told. */
  function markFailed(sessionId: string): void {
    try {
      getCoworkStore().updateSession(sessionId, { status: CoworkSessionStatus.Error });
    } catch (error) {
      console.warn(`[CoworkRuntime] the failure of session ${sessionId} could not be stored:`, error);
    }
  }
}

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
