import { parentPort } from 'node:worker_threads';
import { errorText } from '@shared/errorText';
import { type Language, setLanguage } from './i18n';

export interface Order {
  task: string;
  args: unknown[];
  language: Language;
}

export type Answer = { news: unknown } | { result: unknown } | { error: string };

/** Runs the tasks that a `TaskThread` asks for. Called by the script of its thread. */
export function answerTasks(tasks: Record<string, (...args: never[]) => unknown>): void {
  const port = parentPort!;
  const answer = (message: Answer) => port.postMessage(message);

  port.on('message', async ({ task, args, language }: Order) => {
    setLanguage(language);
    try {
      const run = tasks[task] as (...args: unknown[]) => unknown;
      answer({ result: await run(...args, (news: unknown) => answer({ news })) });
    } catch (error) {
      answer({ error: errorText(error) });
    }
  });
}
