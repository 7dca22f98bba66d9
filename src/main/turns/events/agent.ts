import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import type { ActiveTurn } from '../run/activeTurn';
import { reopenRecentlyClosedRunForRetry, resolveTurnForEvent } from '../run/turnOfEvent';
import { resolveSessionIdBySessionKey } from '../sessions/sessionKeys';
import type { Turns } from '../turns';
import { handleAgentCompactionEvent } from './compaction';
import { isToolShaped } from './eventOrder';
import { handleAgentLifecycleEvent } from './lifecycle';
import { AgentLifecyclePhase, phaseOf } from './lifecyclePhase';
import { handleAgentToolEvent } from './tool';

type Payload = Record<string, unknown>;

/** The steps of a run: its answer as the model writes it, thoughts, tool calls, start and end. */
export function handleAgentEvent(turns: Turns, payload: Payload, seq: unknown): void {
  // Each of these events has the whole answer so far, so none needs to be kept or put in order.
  if (payload.stream === 'assistant') return void resolveTurnForEvent(turns, payload)?.settlement.takeAnswer(payload);
  const runId = trimmedText(payload.runId);
  const sessionKey = trimmedText(payload.sessionKey);
  // The runtime retries a run under the same id after it has ended.
  const beginsAgain = turns.closedRuns.isRecentlyClosedRunId(runId) && phaseOf(payload) === AgentLifecyclePhase.Start;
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
  const runId = trimmedText(payload.runId);
  const stream = isToolShaped(payload) ? 'tool' : payload.stream;
  switch (stream) {
    case 'tool':
    case 'tools':
      for (const record of [data].flat()) handleAgentToolEvent(turns, turn, record);
      return;
    case 'thinking':
      if (isRecord(data)) turn.settlement.takeThinking(data);
      break;
    case 'lifecycle':
      // Marked at once, because a retry under the same id must not reopen the turn.
      if (runId && phaseOf(payload) === AgentLifecyclePhase.Error) turns.closedRuns.markTerminated(runId);
      handleAgentLifecycleEvent(turns, turn, data, runId);
      break;
    case 'compaction': {
      const phase = (isRecord(data) && trimmedText(data.phase)) || 'unknown';
      console.log(
        `[OpenClawRuntime] received a compaction stream event for session ${turn.sessionId}, run ${runId || 'unknown'}, phase ${phase}.`,
      );
      handleAgentCompactionEvent(turns, turn, data);
    }
  }
}
