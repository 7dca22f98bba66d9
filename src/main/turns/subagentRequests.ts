/*
 * Connects the window's requests about helper runs to the code that serves them. Histories and
 * lists are read from the runtime, while deleting goes through the router. The two asynchronous
 * requests carry a message for the case that they fail.
 */
import type { MainBridge } from '@main/bridge';
import { cowork } from '@shared/cowork/bridge';
import type { CoworkEngineRouter } from './engineRouter';
import type { OpenClawRuntimeAdapter } from './runtimeAdapter';

const DEFAULT_PAGE = 20;

/** Handles the window's requests about helpers. */
export function registerCoworkSubagentHandlers(
  { answer, handle }: MainBridge,
  runtime: OpenClawRuntimeAdapter,
  router: CoworkEngineRouter,
): void {
  // The field `agentId` contains the id of the run.
  handle(
    cowork.getSubTaskHistory,
    'Failed to fetch subagent history',
    async ({ parentSessionId, agentId: runId = '', sessionKey }) => ({
      messages: await runtime.getSubTaskHistory(parentSessionId, runId, sessionKey),
    }),
  );
  answer(cowork.listSubagentSessions, ({ parentSessionId }) => ({
    success: true,
    runs: runtime.listSubagentRuns(parentSessionId),
  }));
  // `??` replaces only a missing value, so a limit of 0 is passed on as 0. Without either field
  // the first 20 runs are asked for.
  answer(cowork.listSubagentSessionsByAgent, ({ agentId, limit, offset }) => ({
    success: true,
    ...runtime.listSubagentRunsByAgent(agentId, limit ?? DEFAULT_PAGE, offset ?? 0),
  }));
  handle(cowork.deleteSubagentSession, 'Failed to delete subagent session', async ({ parentSessionId, runId }) => ({
    deleted: await router.deleteSubagentSession(parentSessionId, runId),
  }));
}
