import { errorText } from '@shared/errorText';
import { type ChatSendParams, SIDE_QUESTION_PREFIX, SteerRejectReason } from '@shared/runtime';
import { log } from '../log';
import type { Services } from '../services';
import { agentIdOf } from '../sessions/sessions';
import { RunEvents } from './events';
import { Run, StopCause } from './Run';

/** Number of run ids to remember, so that a repeated request does not start a second run. */
const REMEMBERED = 1_000;

/** The active and waiting runs of all sessions. */
export class Runs {
  /** The first run of a session is active, the others wait. */
  private readonly queues = new Map<string, Run[]>();
  private readonly aside = new Set<Run>();
  private readonly byId = new Map<string, Run>();
  /** Sessions that are being changed. Their next run has to wait. */
  private readonly held = new Map<string, Promise<unknown>>();

  constructor(private readonly services: Services) {}

  /** Whether there are no runs at all. */
  get idle(): boolean {
    return this.queues.size === 0 && this.aside.size === 0 && this.held.size === 0;
  }

  isBusy(key: string): boolean {
    return this.queues.has(key);
  }

  /** Adds a user message to the active run. Returns the reason if that is not possible. */
  steer(key: string, id: string, message: string): SteerRejectReason | undefined {
    const run = this.queues.get(key)?.[0];
    if (!run || run.state === 'ended') return SteerRejectReason.NoActiveRun;
    if (run.state === 'waiting') return SteerRejectReason.NotStreaming;
    if (run.state === 'compacting') return SteerRejectReason.Compacting;
    run.steer(id, message);
    return undefined;
  }

  /** Prevents runs of the session during `work`. */
  async hold<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    const working = Promise.resolve(this.held.get(key)).then(work);
    const settled = working.catch(() => {});
    this.held.set(key, settled);
    try {
      return await working;
    } finally {
      if (this.held.get(key) === settled) this.held.delete(key);
    }
  }

  /** Resolves when the message is in the transcript, or at once if the run has to wait. */
  async start(request: ChatSendParams): Promise<string> {
    const id = request.idempotencyKey;
    const known = this.byId.get(id);
    if (known) {
      if (known.state !== 'waiting') await known.begun.promise;
      return id;
    }
    const { sessionKey } = request;
    const run = new Run(id, sessionKey, agentIdOf(sessionKey), request);
    const question = sideQuestionIn(request.message);
    if (question !== undefined) {
      this.remember(run);
      void this.answerAside(run, question);
      return id;
    }
    const waits = this.isBusy(sessionKey) || this.held.has(sessionKey);
    this.enter(run);
    if (!waits) await run.begun.promise;
    return id;
  }

  /** Starts a run after the earlier ones of its session. */
  enter(run: Run): void {
    this.remember(run);
    const queue = this.queues.get(run.sessionKey);
    if (queue) queue.push(run);
    else void this.work(run.sessionKey, [run]);
  }

  async stop(key: string, id?: string, cause: StopCause = StopCause.User): Promise<string[]> {
    const here = [...(this.queues.get(key) ?? []), ...[...this.aside].filter(run => run.sessionKey === key)];
    const meant = here.filter(run => run.state !== 'ended' && (id === undefined || run.id === id));
    for (const run of meant) {
      run.stop(cause);
      if (run.state === 'waiting' && !this.aside.has(run)) this.drop(run, cause);
    }
    await Promise.all(meant.map(run => run.ended.promise));
    return meant.map(run => run.id);
  }

  async stopAll(cause: StopCause): Promise<void> {
    const keys = new Set([...this.queues.keys(), ...[...this.aside].map(run => run.sessionKey)]);
    await Promise.all([...keys].map(key => this.stop(key, undefined, cause)));
  }

  /** Removes a waiting run. It has not written anything yet. */
  private drop(run: Run, cause: StopCause): void {
    const queue = this.queues.get(run.sessionKey)!;
    queue.splice(queue.indexOf(run), 1);
    if (queue.length === 0) this.queues.delete(run.sessionKey);
    run.state = 'ended';
    run.begun.settle();
    run.admitted.settle();
    const events = new RunEvents(this.services.raise, run.id, run.sessionKey);
    events.chat({ state: 'aborted', stopReason: cause });
    events.lifecycle('end');
    run.ended.settle();
  }

  private async answerAside(run: Run, question: string): Promise<void> {
    this.aside.add(run);
    const { answerAside } = await import('./sideQuestion');
    await answerAside(run, question, this.services);
    this.aside.delete(run);
    run.state = 'ended';
    run.ended.settle();
  }

  private async work(key: string, queue: Run[]): Promise<void> {
    this.queues.set(key, queue);
    const [{ executeRun }] = await Promise.all([import('./executeRun'), this.held.get(key)]);
    for (let run = queue[0]; run; run = queue[0]) {
      await run.admitted.promise;
      // The run may have been stopped while it was waiting.
      if (run !== queue[0]) continue;
      await executeRun(run, this.services, this).catch(error => log('run', `a run broke: ${errorText(error)}`));
      run.state = 'ended';
      queue.shift();
      if (queue.length === 0) this.queues.delete(key);
      run.ended.settle();
    }
    this.services.sessions.forgetResting(other => this.isBusy(other) || this.held.has(other));
  }

  private remember(run: Run): void {
    this.byId.set(run.id, run);
    if (this.byId.size <= REMEMBERED) return;
    for (const [id, { state }] of this.byId) {
      if (state === 'ended') return void this.byId.delete(id);
    }
  }
}

/** Returns the question if the message is a side question. */
function sideQuestionIn(message: string): string | undefined {
  const text = message.trim();
  if (!text.startsWith(`${SIDE_QUESTION_PREFIX} `)) return undefined;
  return text.slice(SIDE_QUESTION_PREFIX.length).trim();
}
