import type { ChatSendParams } from '@shared/runtime';
import { log, reasonOf } from '../log';
import type { Services } from '../services';
import { agentIdOf } from '../sessions/sessions';
import { Run, StopCause } from './Run';

/** Run ids that are remembered so that a request sent twice stays one run. */
const REMEMBERED = 1_000;

/** Who works on which session, and who waits behind them. */
export class Runs {
  /** The first of each list is at work, the others wait. */
  private readonly queues = new Map<string, Run[]>();
  private readonly byId = new Map<string, Run>();

  constructor(private readonly services: Services) {}

  isBusy(key: string): boolean {
    return this.queues.has(key);
  }

  active(key: string): Run | undefined {
    return this.queues.get(key)?.[0];
  }

  /** Resolves when the message stands in the transcript, or at once when it has to wait behind another run. */
  async start(request: ChatSendParams): Promise<string> {
    const id = request.idempotencyKey;
    const known = this.byId.get(id);
    if (known) {
      if (known.state !== 'waiting') await known.begun.promise;
      return id;
    }
    const { sessionKey } = request;
    const run = new Run(id, sessionKey, agentIdOf(sessionKey), request, this.services.config.current);
    this.remember(run);
    const queue = this.queues.get(sessionKey);
    if (queue) {
      queue.push(run);
      return id;
    }
    void this.work(sessionKey, [run]);
    await run.begun.promise;
    return id;
  }

  async stop(key: string, id?: string, cause: StopCause = StopCause.User): Promise<string[]> {
    const meant = (this.queues.get(key) ?? []).filter(run => id === undefined || run.id === id);
    for (const run of meant) run.stop(cause);
    await Promise.all(meant.map(run => run.ended.promise));
    return meant.map(run => run.id);
  }

  async stopAll(cause: StopCause): Promise<void> {
    await Promise.all([...this.queues.keys()].map(key => this.stop(key, undefined, cause)));
  }

  private async work(key: string, queue: Run[]): Promise<void> {
    this.queues.set(key, queue);
    const { executeRun } = await import('./executeRun');
    for (let run = queue[0]; run; run = queue[0]) {
      await executeRun(run, this.services).catch(error => log('run', `a run broke: ${reasonOf(error)}`));
      run.state = 'ended';
      queue.shift();
      if (queue.length === 0) this.queues.delete(key);
      run.ended.settle();
    }
    this.services.sessions.forgetResting(other => this.isBusy(other));
  }

  private remember(run: Run): void {
    this.byId.set(run.id, run);
    if (this.byId.size <= REMEMBERED) return;
    for (const [id, { state }] of this.byId) {
      if (state === 'ended') return void this.byId.delete(id);
    }
  }
}
