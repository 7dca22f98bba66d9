import type { MainBridge } from '@main/bridge';
import type { AskUserAnswer } from '@main/mcp';
import { cowork } from '@shared/cowork/bridge';
import type { CoworkPermissionResult } from '@shared/cowork/records';
import { isRecord } from '@shared/json';
import type { CoworkHandlerDeps } from './deps';

/** Passes the user's answers on to the agent's questions or to the runtime's approvals. */
export function registerPermissionRequests({ handle }: MainBridge, deps: CoworkHandlerDeps): void {
  handle(cowork.listPermissions, 'Failed to list permissions', () => ({ requests: deps.permissions.list() }));

  handle(cowork.respondToPermission, 'Failed to respond to permission', ({ requestId, result }) => {
    // Only one of them knows the id. The other ignores it.
    if (requestId) deps.resolveAskUser(requestId, toAskUserAnswer(result));
    deps.router.respondToPermission(requestId, result);
    deps.permissions.dismiss(requestId);
  });
}

function toAskUserAnswer({ behavior, updatedInput }: CoworkPermissionResult): AskUserAnswer {
  if (behavior !== 'allow') return { behavior: 'deny' };
  const answers = isRecord(updatedInput) ? (updatedInput.answers as AskUserAnswer['answers']) : undefined;
  return { behavior, ...(answers && { answers }) };
}
