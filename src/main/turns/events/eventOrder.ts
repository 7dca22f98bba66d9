import { isRecord } from '@shared/json';
import type { ActiveTurn } from '../run/activeTurn';
import { AgentLifecyclePhase, phaseOf } from './lifecyclePhase';

const EVENTS_PER_RUN = 240;
const RUNS = 400;
const QUEUED_STREAMS = ['tool', 'tools', 'thinking', 'lifecycle', 'compaction'];

type Payload = Record<string, unknown>;

/** Some tool events have no `stream`. They are recognised by their `toolCallId`. */
export const isToolShaped = (payload: Payload) =>
  !payload.stream && isRecord(payload.data) && typeof payload.data.toolCallId === 'string';

/** Drops events that arrive out of order, and keeps the events of runs that have no turn yet. */
export class EventOrder {
  private readonly lastChatSeqByRunId = new Map<string, number>();
  private readonly lastAgentSeqByRunId = new Map<string, number>();
  private readonly pendingAgentEventsByRunId = new Map<string, Payload[]>();

  constructor(private readonly dispatch: (turn: ActiveTurn, payload: Payload) => void) {}

  /** Returns false for an event that was seen before or is older than the last one. */
  accepts(kind: 'chat' | 'agent', runId: string, seq: unknown): boolean {
    if (!runId || typeof seq !== 'number' || !Number.isFinite(seq)) return true;
    const last = kind === 'chat' ? this.lastChatSeqByRunId : this.lastAgentSeqByRunId;
    if ((last.get(runId) ?? Number.NEGATIVE_INFINITY) >= seq) return false;
    last.set(runId, seq);
    return true;
  }

  enqueuePendingAgentEvent(runId: string, payload: Payload): void {
    const isFallback = phaseOf(payload) === AgentLifecyclePhase.Fallback;
    const isQueued = QUEUED_STREAMS.includes(String(payload.stream)) || isToolShaped(payload);
    if (!runId || isFallback || !isQueued) return;
    const known = this.pendingAgentEventsByRunId.get(runId);
    if (!known) console.debug(`[OpenClawRuntime] held back the events of an unknown run ${runId}.`);
    const events = known ?? [];
    events.push(payload);
    if (events.length > EVENTS_PER_RUN) events.shift();
    this.pendingAgentEventsByRunId.set(runId, events);
    if (this.pendingAgentEventsByRunId.size > RUNS) {
      this.pendingAgentEventsByRunId.delete([...this.pendingAgentEventsByRunId.keys()][0]!);
    }
  }

  /** Dispatches the events that were kept until the run had a turn. */
  flushPendingAgentEvents(turn: ActiveTurn, runId: string): void {
    const events = this.pendingAgentEventsByRunId.get(runId) ?? [];
    this.pendingAgentEventsByRunId.delete(runId);
    for (const event of events) this.dispatch(turn, event);
  }

  forgetRun(runId: string): void {
    this.lastChatSeqByRunId.delete(runId);
    this.lastAgentSeqByRunId.delete(runId);
    this.pendingAgentEventsByRunId.delete(runId);
  }
}
