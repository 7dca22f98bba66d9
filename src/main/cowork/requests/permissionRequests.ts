import type { AskUserAnswer } from '@main/mcp';
import type { CoworkPermissionResult } from '@shared/cowork/records';
import { isRecord } from '@shared/json';
import type { Answering } from './answering';
import type { CoworkHandlerDeps } from './deps';

/** Brings the user's answers to whoever waits: the bridge of the agent's questions, or the runtime's approvals. */
export function registerPermissionRequests(handle: Answering, deps: CoworkHandlerDeps): void {
  handle('cowork:permission:list', 'Failed to list permissions', () => ({ requests: deps.permissions.list() }));

  handle(
    'cowork:permission:respond',
    'Failed to respond to permission',
    ({ requestId, result }: { requestId: string; result: CoworkPermissionResult }) => {
      // Exactly one of them knows the id; the other one ignores it.
      if (requestId) deps.resolveAskUser(requestId, toAskUserAnswer(result));
      deps.router.respondToPermission(requestId, result);
      deps.permissions.dismiss(requestId);
      return {};
    },
  );
}

function toAskUserAnswer({ behavior, updatedInput }: CoworkPermissionResult): AskUserAnswer {
  if (behavior !== 'allow') return { behavior: 'deny' };
  const answers = isRecord(updatedInput) ? (updatedInput.answers as AskUserAnswer['answers']) : undefined;
  return { behavior, ...(answers && { answers }) };
}
