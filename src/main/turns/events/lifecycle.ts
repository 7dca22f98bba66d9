import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { abortRun } from '../run/abortRun';
import type { ActiveTurn } from '../run/activeTurn';
import { endInAnyCase, failTurn } from '../run/endTurn';
import { describeRunFailure } from '../run/runFailure';
import { showRunning } from '../run/status';
import { syncHistoryInBackground } from '../run/syncHistory';
import { logLifecycleStart } from '../run/timing';
import { completeDeferredChatFinalNow, scheduleLifecycleEndFallback } from '../settlement/completion';
import {
  CHAT_FINAL_COMPLETION_GRACE_MS,
  isWaitingForRecoverableFollowup,
  TOOL_USE_FINAL_LIFECYCLE_END_GRACE_MS,
} from '../settlement/waiting';
import { laterInTurn, type Turns } from '../turns';
import { AgentLifecyclePhase } from './lifecyclePhase';

const LIFECYCLE_ERROR_FALLBACK_DELAY_MS = 2_000;

/** A run begins, ends or breaks. */
export function handleAgentLifecycleEvent(turns: Turns, turn: ActiveTurn, data: unknown, eventRunId: string): void {
  if (!isRecord(data)) return;
  const runId = eventRunId || turn.runId || trimmedText(data.runId);
  switch (trimmedText(data.phase).toLowerCase()) {
    case AgentLifecyclePhase.Start:
      showRunning(turns, turn.sessionId);
      logLifecycleStart(turn, runId);
      break;
    case AgentLifecyclePhase.End:
      handleLifecycleEnd(turns, turn, runId);
      break;
    case AgentLifecyclePhase.Error:
      handleLifecycleError(turns, turn, data, runId);
      break;
  }
}

function handleLifecycleEnd(turns: Turns, turn: ActiveTurn, runId: string): void {
  const { settlement, answer } = turn;
  const mayFollow = answer.call === undefined && isWaitingForRecoverableFollowup(turn);
  if (!mayFollow && settlement.finalCompletionTimer && turn.knownRunIds.has(runId)) {
    endInAnyCase(turns, turn, completeDeferredChatFinalNow(turns, turn, runId));
    return;
  }
  if (mayFollow) {
    scheduleLifecycleEndFallback(turns, turn, runId, TOOL_USE_FINAL_LIFECYCLE_END_GRACE_MS);
    return;
  }
  const graceMs = settlement.sawToolUseFinal ? TOOL_USE_FINAL_LIFECYCLE_END_GRACE_MS : CHAT_FINAL_COMPLETION_GRACE_MS;
  scheduleLifecycleEndFallback(turns, turn, runId, graceMs);
}

/** As a rule the gateway sends a chat error right after, or tries again. Only if neither comes does the turn fail here. */
function handleLifecycleError(turns: Turns, turn: ActiveTurn, data: Record<string, unknown>, runId: string): void {
  laterInTurn(turns, turn, LIFECYCLE_ERROR_FALLBACK_DELAY_MS, 'the lifecycle error fallback', () => {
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
