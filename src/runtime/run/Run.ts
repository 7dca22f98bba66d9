import { setMaxListeners } from 'node:events';
import type { ChatSendParams, RunStatus } from '@shared/runtime';
import { Signal } from '@shared/signal';
import { Lane } from './Lane';

export const StopCause = {
  User: 'stopped',
  TimeLimit: 'timeout',
  /** The gateway is shutting down. */
  Shutdown: 'interrupted',
} as const;
export type StopCause = (typeof StopCause)[keyof typeof StopCause];

/** What a helper's run gets from the run it works for. */
export interface Helping {
  /** The session in which the user sees the work. */
  taskKey: string;
  lane: Lane;
  jobId?: string;
}

/** What a run gets that begins by itself. */
export interface Errand {
  /** Absent for heartbeats. */
  jobId?: string;
  /** Only the model sees it. */
  note: string;
  /** Holds for this run alone. */
  timeoutSeconds?: number;
}

export interface RunOutcome {
  status: RunStatus;
  /** The text of the last answer. */
  answer?: string;
  error?: string;
}

/** One request to the agent, from its arrival to its last event. */
export class Run {
  state: 'waiting' | 'running' | 'compacting' | 'ended' = 'waiting';
  /** Resolved when the user's message is in the transcript. */
  readonly begun = new Signal();
  readonly ended = new Signal();
  /** Resolved when the number of active helpers allows it to begin. */
  readonly admitted = new Signal();
  /** A short description of the current step. */
  doing = '';
  /** Absent until the end, and if the run was stopped before its turn. */
  outcome?: RunOutcome;
  /** Schedules the model requests. Shared with the helpers. */
  readonly lane: Lane;
  /** Messages that the user has added during the run and the model has not seen yet. */
  private steers: string[] = [];
  private readonly steerIds = new Set<string>();
  private steering = new AbortController();
  private readonly stopping = new AbortController();

  constructor(
    readonly id: string,
    readonly sessionKey: string,
    readonly agentId: string,
    readonly request: ChatSendParams,
    readonly helping?: Helping,
    readonly errand?: Errand,
  ) {
    this.lane = helping?.lane ?? new Lane();
    if (!helping) this.admitted.settle();
    // Disable the warning: every parallel tool call adds a listener.
    setMaxListeners(0, this.stopped);
  }

  /** The session in which the user sees the work. */
  get taskKey(): string {
    return this.helping?.taskKey ?? this.sessionKey;
  }

  /** The job that this is a run of, or that it works for. */
  get jobId(): string | undefined {
    return this.helping?.jobId ?? this.errand?.jobId;
  }

  get stopped(): AbortSignal {
    return this.stopping.signal;
  }

  get steered(): AbortSignal {
    return this.steering.signal;
  }

  get hasSteers(): boolean {
    return this.steers.length > 0;
  }

  stop(cause: StopCause): void {
    this.stopping.abort(cause);
  }

  /** Ignores a message that was sent twice. */
  steer(id: string, message: string): void {
    if (this.steerIds.has(id)) return;
    this.steerIds.add(id);
    this.steers.push(message);
    this.steering.abort();
  }

  takeSteers(): string[] {
    const taken = this.steers;
    this.steers = [];
    if (taken.length) this.steering = new AbortController();
    return taken;
  }
}
