/*
 * Turns the lifecycle events of an agent run into changes of its turn. A start shows the session
 * as running, an end goes to the turn's settlement unless a helper or a plan mode recovery claims
 * it, and an error waits for a better report before it fails the turn. Other phases change
 * nothing.
 */
import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { recoversAfterEnd } from '../planMode/recovery';
import { abortRun } from '../run/abortRun';
import type { ActiveTurn } from '../run/activeTurn';
import { failTurn } from '../run/endTurn';
import { describeRunFailure } from '../run/runFailure';
import { showRunning } from '../run/status';
import { syncHistoryInBackground } from '../run/syncHistory';
import { logLifecycleStart } from '../run/timing';
import { laterInTurn, type Turns } from '../turns';
import { AgentLifecyclePhase } from './lifecyclePhase';

const LIFECYCLE_ERROR_FALLBACK_DELAY_MS = 2_000;

export function handleAgentLifecycleEvent(turns: Turns, turn: ActiveTurn, data: unknown, eventRunId: string): void {
  if (!isRecord(data)) return;
  // `||` also skips an empty ID: the event's own run comes first, then the turn's, then the one in
  // the data.
  const runId = eventRunId || turn.runId || trimmedText(data.runId);
  switch (trimmedText(data.phase).toLowerCase()) {
    case AgentLifecyclePhase.Start:
      showRunning(turns, turn.sessionId);
      logLifecycleStart(turn, runId);
      break;
    case AgentLifecyclePhase.End:
      // Some runtimes announce a helper's end by a run of its own, which does not end the turn.
      if (turns.subagents.tryMarkDoneFromAnnounceRunId(runId)) return;
      // recoversAfterEnd gets the ID as the event gave it, without the fallbacks above; the
      // settlement gets the resolved one.
      if (!recoversAfterEnd(turns, turn, eventRunId)) turn.settlement.runEnded(runId);
      break;
    case AgentLifecyclePhase.Error:
      handleLifecycleError(turns, turn, data, runId);
      break;
  }
}

/** The gateway usually sends a chat error next, or repeats the run. The turn fails here only if neither happens. */
function handleLifecycleError(turns: Turns, turn: ActiveTurn, data: Record<string, unknown>, runId: string): void {
  laterInTurn(turns, turn, LIFECYCLE_ERROR_FALLBACK_DELAY_MS, 'the lifecycle error fallback', () => {
    // The run may have left the turn during the two seconds; its error then no longer concerns the
    // turn.
    if (!turn.knownRunIds.has(runId)) return;
    const { sessionId, sessionKey } = turn;
    const failure = describeRunFailure(turns, sessionId, data.error, data);
    console.warn(
      `[OpenClawRuntime] lifecycle error fallback surfaced an error after waiting for the gateway chat error event in session ${sessionId}:`,
      failure.text,
    );
    abortRun(turns, turn);
    failTurn(turns, sessionId, failure);
    syncHistoryInBackground(turns, sessionId, sessionKey);
  });
}
