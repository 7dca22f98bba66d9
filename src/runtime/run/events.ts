import type { AgentEvent, ChatEvent, RaiseEvent, ToolEventData } from '@shared/runtime';

type Stream = 'assistant' | 'thinking';

const SHORTEST_PAUSE_MS = 50;
/** For helpers whose text is not shown while it grows. */
const UNWATCHED_PAUSE_MS = 1_000;
/** Every update contains the whole text, so updates become rarer as it grows. */
const CHARS_PER_MS = 500;

/** Sends the events of a run. Growing text is sent at intervals, and always before any other event. */
export class RunEvents {
  /** The number of the current model call. */
  call = 0;
  showsThinking = true;
  /** False for a helper whose text is not shown while it grows. */
  isWatched = true;
  private waiting?: { stream: Stream; text: () => string };
  private timer?: NodeJS.Timeout;
  private nextAt = 0;

  constructor(
    private readonly raise: RaiseEvent,
    private readonly runId: string,
    private readonly sessionKey: string,
  ) {}

  /** Sends the rest of the previous call first, or clients would mistake it for text of the new one. */
  nextCall(): void {
    this.flush();
    this.call++;
  }

  snapshot(stream: Stream, text: () => string): void {
    if (stream === 'thinking' && !this.showsThinking) return;
    if (this.waiting && this.waiting.stream !== stream) this.flush();
    this.waiting = { stream, text };
    if (this.timer) return;
    const pause = this.nextAt - performance.now();
    if (pause <= 0) this.flush();
    else this.timer = setTimeout(() => this.flush(), pause);
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const { waiting } = this;
    if (!waiting) return;
    this.waiting = undefined;
    const text = waiting.text();
    const pause = this.isWatched ? SHORTEST_PAUSE_MS : UNWATCHED_PAUSE_MS;
    this.nextAt = performance.now() + Math.max(pause, text.length / CHARS_PER_MS);
    this.agent({ stream: waiting.stream, data: { text, call: this.call } });
  }

  tool(data: Omit<ToolEventData, 'call'>): void {
    this.flush();
    this.agent({ stream: 'tool', data: { call: this.call, ...data } });
  }

  lifecycle(phase: 'start' | 'end'): void {
    this.flush();
    this.agent({ stream: 'lifecycle', data: { phase } });
  }

  compaction(data: Extract<AgentEvent, { stream: 'compaction' }>['data']): void {
    this.flush();
    this.agent({ stream: 'compaction', data });
  }

  chat(payload: Omit<ChatEvent, 'runId' | 'sessionKey'>): void {
    this.flush();
    this.raise('chat', { runId: this.runId, sessionKey: this.sessionKey, ...payload });
  }

  private agent(event: { stream: AgentEvent['stream']; data: AgentEvent['data'] }): void {
    this.raise('agent', { runId: this.runId, sessionKey: this.sessionKey, ...event } as AgentEvent);
  }
}
