import { GATEWAY_CLIENT_DISCONNECTED, RunStatus } from '@shared/runtime';
import { lookForHelpers } from '../events/helperEvents';
import { catchUpWithMissedEvents } from '../history/toolBackfill';
import { jobRunBreaksOff } from '../jobs/jobRuns';
import { endAbortedTurn } from '../run/abortedTurn';
import { abortRun } from '../run/abortRun';
import type { ActiveTurn } from '../run/activeTurn';
import { endInAnyCase, failTurn } from '../run/endTurn';
import { describeOwnFailure } from '../run/runFailure';
import { syncHistoryInBackground } from '../run/syncHistory';
import { failAllPendingBtwRuns } from '../sideQuestions/pending';
import { isCurrentTurn, type Turns } from '../turns';

/** Fails all running turns, because their gateway is gone. */
export function linkLost(turns: Turns, reason: string): void {
  for (const turn of [...turns.activeTurns.values()]) {
    if (turn.isJobRun) {
      jobRunBreaksOff(turns, turn.sessionId);
      continue;
    }
    // Only the link may be lost, and then the gateway is still working on the run.
    abortRun(turns, turn);
    failTurn(turns, turn.sessionId, describeOwnFailure(turns, reason));
  }
  // Helpers end with the run that started them.
  for (const sessionKey of turns.subagents.runningKeys) {
    turns.subagents.tryMarkTerminalFromSessionKey(sessionKey, 'error');
  }
}

/** Forgets what was learned through the link. Turns and session keys stay. */
export function linkStopped(turns: Turns): void {
  turns.rpcHealth.reset();
  failAllPendingBtwRuns(turns);
  turns.turnHistory.dispose();
  turns.contextWindows.listsInFlight.clear();
  turns.closedRuns.clear();
  turns.heartbeats.clear();
  for (const { runId, ...owner } of turns.unheardAborts.values()) {
    turns.closedRuns.rememberRecentlyClosedRunId(runId, owner);
  }
  turns.throttle.forgetUpdates();
  for (const memory of turns.sessions.values()) {
    memory.modelPatch = undefined;
    memory.stoppedAt = undefined;
    memory.goalSnapshot = undefined;
    memory.contextUsageInFlight = undefined;
  }
}

/** Looks for runs that ended while the link was down. The gateway does not repeat their last events. */
export function linkResumed(turns: Turns): void {
  for (const turn of turns.activeTurns.values()) void endIfRunIsOver(turns, turn);
  void lookForHelpers(turns);
}

interface ListedSession {
  key?: string;
  hasActiveRun?: boolean;
  status?: string;
}

async function endIfRunIsOver(turns: Turns, turn: ActiveTurn): Promise<void> {
  const client = turns.link.getGatewayClient();
  const answer = await client
    ?.request<{ sessions?: ListedSession[] } | null>('sessions.list', { search: turn.sessionKey, limit: 5 })
    .catch(error => console.warn('[OpenClawRuntime] a run could not be looked for after a lost link:', error));
  const row = answer?.sessions?.find(({ key }) => key === turn.sessionKey);
  if (!isCurrentTurn(turns, turn)) return;
  if (row?.hasActiveRun !== false) {
    await catchUpWithMissedEvents(turns, turn).catch(error =>
      console.warn('[OpenClawRuntime] what a turn has missed could not be read:', error),
    );
    return;
  }
  console.warn(`[OpenClawRuntime] run ${turn.runId} ended while the link was down.`);
  switch (row.status) {
    // The event with the reason is lost.
    case RunStatus.Failed:
      failTurn(turns, turn.sessionId, describeOwnFailure(turns, GATEWAY_CLIENT_DISCONNECTED));
      return syncHistoryInBackground(turns, turn.sessionId, turn.sessionKey);
    case RunStatus.Timeout:
      return endAbortedTurn(turns, turn);
  }
  endInAnyCase(turns, turn, turn.settlement.completeFromHistory());
}
