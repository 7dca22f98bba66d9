/*
 * Deletes sessions through the gateway, a limited number at a time, and repeats failed attempts
 * after a growing delay. A key moves from the queue to the running set and, after a failure, to
 * the timers, which put it back in the queue. Success or the last failed attempt drops it. The
 * queue is worked on whenever a task is added or a slot becomes free.
 */
import type { GatewayClientLike } from '@shared/runtime';

const GATEWAY_SESSION_DELETE_CONCURRENCY = 2;
const GATEWAY_SESSION_DELETE_MAX_ATTEMPTS = 3;
const GATEWAY_SESSION_DELETE_BASE_DELAY_MS = 5_000;
const GATEWAY_SESSION_DELETE_MAX_DELAY_MS = 20_000;
const REQUEST_TIMEOUT_MS = 5_000;

interface GatewaySessionDeleteTask {
  sessionKey: string;
  /**
   * Counts from 1 and includes the attempt that is queued or running.
   */
  attempt: number;
}

interface Access {
  getGatewayClient(): GatewayClientLike | null;
  /** Called with a session that could not be deleted, to try again after the next connection. */
  giveUp(sessionKey: string): void;
}

/** Deletes the runtime's sessions in the background. */
export class GatewaySessionDeletes {
  /** Each key is in at most one of these. */
  private readonly queue = new Map<string, GatewaySessionDeleteTask>();
  private readonly inFlight = new Set<string>();
  private readonly retryTimers = new Map<string, NodeJS.Timeout>();

  constructor(private readonly access: Access) {}

  enqueue(sessionKey: string): void {
    // A key that waits, runs or awaits a retry is not added twice. Once given up it can be
    // enqueued again, starting at attempt 1.
    if (this.queue.has(sessionKey) || this.inFlight.has(sessionKey) || this.retryTimers.has(sessionKey)) return;
    this.add({ sessionKey, attempt: 1 });
  }

  private add(task: GatewaySessionDeleteTask): void {
    this.queue.set(task.sessionKey, task);
    this.work();
  }

  private work(): void {
    // A Map yields its keys in order of insertion, so the oldest task goes first, and deleting the
    // current one while looping is allowed.
    for (const task of this.queue.values()) {
      if (this.inFlight.size >= GATEWAY_SESSION_DELETE_CONCURRENCY) return;
      this.queue.delete(task.sessionKey);
      this.inFlight.add(task.sessionKey);
      void this.run(task);
    }
  }

  private async run(task: GatewaySessionDeleteTask): Promise<void> {
    const deleted = await this.delete(task.sessionKey);
    // The slot must be free before work runs, or the next task would not start.
    this.inFlight.delete(task.sessionKey);
    if (!deleted) this.scheduleRetry(task);
    this.work();
  }

  private scheduleRetry({ sessionKey, attempt }: GatewaySessionDeleteTask): void {
    if (attempt >= GATEWAY_SESSION_DELETE_MAX_ATTEMPTS) {
      console.warn('[SubagentTracker] gateway subagent session cleanup reached the retry limit');
      this.access.giveUp(sessionKey);
      return;
    }
    // Waits 5 seconds after the first failure and 10 after the second; the third gives up.
    const delay = Math.min(
      GATEWAY_SESSION_DELETE_BASE_DELAY_MS * 2 ** (attempt - 1),
      GATEWAY_SESSION_DELETE_MAX_DELAY_MS,
    );
    console.warn('[SubagentTracker] gateway subagent session cleanup failed, retrying later');
    const timer = setTimeout(() => {
      // Removed before add, so that the key stays in one collection at a time.
      this.retryTimers.delete(sessionKey);
      this.add({ sessionKey, attempt: attempt + 1 });
    }, delay);
    // A waiting retry does not keep the process alive.
    this.retryTimers.set(sessionKey, timer.unref());
  }

  private async delete(sessionKey: string): Promise<boolean> {
    const client = this.access.getGatewayClient();
    // A missing connection uses up an attempt like a failed request.
    if (!client) return false;
    try {
      await client.request(
        'sessions.delete',
        { key: sessionKey, deleteTranscript: true },
        { timeoutMs: REQUEST_TIMEOUT_MS },
      );
      return true;
    } catch (error) {
      console.warn('[SubagentTracker] Failed to delete gateway subagent session:', error);
      return false;
    }
  }
}
