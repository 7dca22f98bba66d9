import { isRecord } from '@shared/json';
import { enterModelCall } from '../answer/assistantStream';
import { handleAgentCompactionEvent } from '../compaction';
import type { ActiveTurn } from '../run/activeTurn';
import { reopenRecentlyClosedRunForRetry, resolveTurnForEvent, textOf } from '../run/runTurns';
import { resolveSessionIdBySessionKey } from '../sessions/sessionKeys';
import { handleThinkingStream } from '../thinking/thinking';
import type { Turns } from '../turns';
import { isToolShaped } from './eventOrder';
import { handleAgentLifecycleEvent, phaseOf } from './lifecycle';
import { handleAgentToolEvent } from './tool';

type Payload = Record<string, unknown>;

/** What a run does besides writing its answer. */
export function handleAgentEvent(turns: Turns, payload: Payload, seq: unknown): void {
  const runId = textOf(payload.runId);
  const sessionKey = textOf(payload.sessionKey);
  // A run that begins once more is the same run, taken up again after its end.
  const beginsAgain = turns.closedRuns.isRecentlyClosedRunId(runId) && phaseOf(payload) === 'start';
  if (beginsAgain && !reopenRecentlyClosedRunForRetry(turns, sessionKey, runId)) return;
  const turn = resolveTurnForEvent(turns, payload);
  if (turn) {
    if (turns.eventOrder.accepts('agent', runId, seq)) dispatchAgentEvent(turns, turn, payload);
    return;
  }
  const isUnknown = !turns.closedRuns.isRecentlyClosedRunId(runId) && !resolveSessionIdBySessionKey(turns, sessionKey);
  if (isUnknown) turns.eventOrder.enqueuePendingAgentEvent(runId, payload);
}

export function dispatchAgentEvent(turns: Turns, turn: ActiveTurn, payload: Payload): void {
  const { data } = payload;
  const runId = textOf(payload.runId);
  const stream = isToolShaped(payload) ? 'tool' : payload.stream;
  switch (stream) {
    case 'tool':
    case 'tools':
      for (const record of [data].flat()) handleAgentToolEvent(turns, turn, record);
      return;
    case 'thinking':
      enterModelCall(turns, turn, data);
      handleThinkingStream(turns, turn, data);
      break;
    case 'lifecycle':
      // At once: a retry under the same id must not bring the turn back.
      if (runId && phaseOf(payload) === 'error') turns.closedRuns.markTerminated(runId);
      handleAgentLifecycleEvent(turns, turn, data, runId);
      break;
    case 'compaction': {
      const phase = (isRecord(data) && textOf(data.phase)) || 'unknown';
      console.log(
        `[OpenClawRuntime] received a compaction stream event for session ${turn.sessionId}, run ${runId || 'unknown'}, phase ${phase}.`,
      );
      handleAgentCompactionEvent(turns, turn.sessionId, data);
    }
  }
}
