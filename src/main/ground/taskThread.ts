import { Worker } from 'node:worker_threads';
import type { Answer, Order } from './answerTasks';
import { getLanguage } from './i18n';

/** A thread and its libraries need some memory, and most work is rare. */
const IDLE_MS = 30_000;

type Task = (...args: never[]) => unknown;
type Result<T extends Task> = Awaited<ReturnType<T>>;
type Tell = (news: never) => void;
type WithoutTell<Args extends unknown[]> = Args extends [...infer Others, Tell] ? Others : Args;

interface RunOptions {
  /** The thread is ended after this time. */
  limitMs?: number;
  /** Receives what the task tells before it ends. */
  onNews?(news: never): void;
}

/** A task took longer than its limit. */
export class TaskTimeout extends Error {}

/**
 * A thread for work that would hold up the main process. Its script calls `answerTasks`. Does one task after the other,
 * so ending it never hits a second one.
 */
export class TaskThread<Tasks extends Record<string, Task>> {
  private thread: Worker | undefined;
  private queue: Promise<unknown> = Promise.resolve();
  private idle: NodeJS.Timeout | undefined;

  constructor(private readonly script: string) {}

  run<Name extends keyof Tasks & string>(
    task: Name,
    args: WithoutTell<Parameters<Tasks[Name]>>,
    options: RunOptions = {},
  ): Promise<Result<Tasks[Name]>> {
    const turn = this.queue.then(() => this.runNow({ task, args, language: getLanguage() }, options));
    this.queue = turn.catch(() => {});
    return turn as Promise<Result<Tasks[Name]>>;
  }

  async dispose(): Promise<void> {
    clearTimeout(this.idle);
    const { thread } = this;
    this.thread = undefined;
    await thread?.terminate();
  }

  private open(): Worker {
    const thread = new Worker(this.script);
    thread.unref();
    const forget = () => {
      if (this.thread === thread) this.thread = undefined;
    };
    // What a task has left running can break the thread after its answer.
    thread.on('exit', forget).on('error', error => {
      console.warn('[TaskThread] the thread broke:', error);
      forget();
    });
    return thread;
  }

  private async runNow(order: Order, { limitMs, onNews }: RunOptions): Promise<unknown> {
    clearTimeout(this.idle);
    this.thread ??= this.open();
    const { thread } = this;
    let limit: NodeJS.Timeout | undefined;
    const listeners = new AbortController();
    let answer: Exclude<Answer, { news: unknown }>;
    try {
      answer = await new Promise((resolve, reject) => {
        let reason = new Error('The work was ended.');
        listen(thread, listeners.signal, {
          message(message: Answer) {
            if ('news' in message) onNews?.(message.news as never);
            else resolve(message);
          },
          // It can overtake an answer, which is here at the exit.
          error(error) {
            reason = error;
          },
          exit: () => reject(reason),
        });
        if (limitMs) limit = setTimeout(() => reject(new TaskTimeout()), limitMs);
        thread.postMessage(order);
      });
    } catch (error) {
      await this.dispose();
      throw error;
    } finally {
      clearTimeout(limit);
      listeners.abort();
      this.idle = setTimeout(() => void this.dispose(), IDLE_MS).unref();
    }
    // The thread can go on after a task that has failed.
    if ('error' in answer) throw new Error(answer.error);
    return answer.result;
  }
}

function listen(thread: Worker, signal: AbortSignal, listeners: Record<string, Parameters<Worker['on']>[1]>): void {
  for (const [event, listener] of Object.entries(listeners)) {
    thread.on(event, listener);
    signal.addEventListener('abort', () => thread.off(event, listener));
  }
}
