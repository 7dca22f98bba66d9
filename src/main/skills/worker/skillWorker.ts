import { Worker } from 'node:worker_threads';
import { getLanguage } from '@main/ground/i18n';
import type { Tasks } from './tasks';
import type { Answer, Order } from './thread';

/** The thread and its libraries need some memory, and skills are rarely installed. */
const IDLE_MS = 30_000;

type Result<Name extends keyof Tasks> = Awaited<ReturnType<Tasks[Name]>>;
type Tell = (news: never) => void;
type WithoutTell<Args extends unknown[]> = Args extends [...infer Others, Tell] ? Others : Args;

interface RunOptions {
  /** The thread is ended after this time. */
  limitMs?: number;
  /** Receives what the task tells before it ends. */
  onNews?(news: never): void;
}

/** A task took longer than its limit. */
export class WorkerTimeout extends Error {}

/** A task has failed. The thread can go on. */
class TaskError extends Error {}

/** A thread for work on many files. Does one task after the other, so ending it never hits a second one. */
export class SkillWorker {
  private thread: Worker | undefined;
  private queue: Promise<unknown> = Promise.resolve();
  private idle: NodeJS.Timeout | undefined;

  constructor(private readonly script: string) {}

  run<Name extends keyof Tasks>(
    task: Name,
    args: WithoutTell<Parameters<Tasks[Name]>>,
    options: RunOptions = {},
  ): Promise<Result<Name>> {
    const turn = this.queue.then(() => this.runNow({ task, args, language: getLanguage() }, options));
    this.queue = turn.catch(() => {});
    return turn as Promise<Result<Name>>;
  }

  async dispose(): Promise<void> {
    clearTimeout(this.idle);
    const { thread } = this;
    this.thread = undefined;
    await thread?.terminate();
  }

  private async runNow(order: Order, { limitMs, onNews }: RunOptions): Promise<unknown> {
    clearTimeout(this.idle);
    this.thread ??= new Worker(this.script);
    const { thread } = this;
    thread.unref();
    let limit: NodeJS.Timeout | undefined;
    const listeners = new AbortController();
    try {
      const answer = await new Promise<Exclude<Answer, { news: unknown }>>((resolve, reject) => {
        listen(thread, listeners.signal, {
          message(message: Answer) {
            if ('news' in message) onNews?.(message.news as never);
            else resolve(message);
          },
          error: reject,
          exit: () => reject(new Error('The work was ended.')),
        });
        if (limitMs) limit = setTimeout(() => reject(new WorkerTimeout()), limitMs);
        thread.postMessage(order);
      });
      if ('error' in answer) throw new TaskError(answer.error);
      return answer.result;
    } catch (error) {
      if (!(error instanceof TaskError)) await this.dispose();
      throw error;
    } finally {
      clearTimeout(limit);
      listeners.abort();
      this.idle = setTimeout(() => void this.dispose(), IDLE_MS).unref();
    }
  }
}

function listen(thread: Worker, signal: AbortSignal, listeners: Record<string, Parameters<Worker['on']>[1]>): void {
  for (const [event, listener] of Object.entries(listeners)) {
    thread.on(event, listener);
    signal.addEventListener('abort', () => thread.off(event, listener));
  }
}
