/*
 * Keeps the store's queue of permission requests in step with the main process. Requests enter the
 * queue one at a time or through a reload of the full list, and they leave it when they are
 * answered, dismissed or no longer on that list. The main process decides: nothing is removed on
 * the strength of a failed call.
 */
import type { CoworkPermissionRequest, CoworkPermissionResult } from '@shared/cowork/records';
import { store } from '@window/state/store';
import { answerOf, coworkBridge } from './bridge';
import { logDiagnostic } from './diagnostics';
import { coworkActions, coworkState } from './sessionState';

export function enqueuePermission(sessionId: string, request: CoworkPermissionRequest): void {
  const { toolName, toolInput, requestId, toolUseId = null } = request;
  store.dispatch(coworkActions.enqueuePendingPermission({ sessionId, toolName, toolInput, requestId, toolUseId }));
}

export function dismissPermission(requestId: string): void {
  store.dispatch(coworkActions.dequeuePendingPermission({ requestId }));
}

/** A reloaded window has missed the events of open requests, and may still show one that was answered elsewhere. */
export async function loadOpenPermissions(): Promise<void> {
  const answer = await answerOf(coworkBridge().listPermissions?.());
  // Returns before the queue is touched. Taking a failed answer for an empty list would remove
  // requests that are still waiting.
  if (!answer?.success) {
    logDiagnostic('warn', `failed to load the requests that wait for the user: ${answer?.error || 'unknown error'}`);
    return;
  }
  const waiting = new Set(answer.requests.map(({ request }) => request.requestId));
  for (const { requestId } of coworkState().pendingPermissions)
    if (!waiting.has(requestId)) dismissPermission(requestId);
  for (const { sessionId, request } of answer.requests) enqueuePermission(sessionId, request);
}

/** Keeps the request in the queue if the main process did not receive the answer. */
export async function respondToPermission(requestId: string, result: CoworkPermissionResult): Promise<boolean> {
  const answer = await answerOf(coworkBridge().respondToPermission?.({ requestId, result }));
  if (!answer?.success) {
    console.error('Failed to respond to permission:', answer?.error);
    return false;
  }
  // Comes after the check, so the user can answer again if the call failed.
  dismissPermission(requestId);
  return true;
}
