import { setMaxListeners } from 'node:events';
import type { ChatSendParams } from '@shared/runtime';
import { Signal } from '@shared/signal';
import { Lane } from './Lane';

export const StopCause = {
  User: 'stopped',
  TimeLimit: 'timeout',
  /** The gateway ends. */
  Shutdown: 'interrupted',
} as const;
export type StopCause = (typeof StopCause)[keyof typeof StopCause];

/** What a run has of the one that it helps. */
export interface Helping {
  /** Its session, where the user sees the work. */
  taskKey: string;
  lane: Lane;
}

/** One request to the agent, from the moment it was taken until its last event. */
export class Run {
  state: 'waiting' | 'running' | 'compacting' | 'ended' = 'waiting';
  /** Settles when the user's message stands in the transcript. */
  readonly begun = new Signal();
  readonly ended = new Signal();
  /** Settles when it may begin, as far as the number of helpers matters. */
  readonly admitted = new Signal();
  /** What it does at the moment, in a few words. */
  doing = '';
  /** The way to the provider, which a run shares with its helpers. */
  readonly lane: Lane;
  /** What the user added while the run was going on, not yet seen by the model. */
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
  ) {
    this.lane = helping?.lane ?? new Lane();
    if (!helping) this.admitted.settle();
    // Any number of calls may run side by side, and each listens.
    setMaxListeners(0, this.stopped);
  }

  /** The session in which the user sees this work. */
  get taskKey(): string {
    return this.helping?.taskKey ?? this.sessionKey;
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

  /** The same id twice is one message. */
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
