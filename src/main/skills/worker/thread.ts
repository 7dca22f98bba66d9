/*
 * Receives orders in a worker thread, runs the named task and posts its news, then one result or
 * error.
 */
import { parentPort } from 'node:worker_threads';
import { type Language, setLanguage } from '@main/ground/i18n';
import { errorText } from '@shared/errorText';
import { tasks } from './tasks';

export interface Order {
  task: keyof typeof tasks;
  args: unknown[];
  language: Language;
}

export type Answer = { news: unknown } | { result: unknown } | { error: string };

const port = parentPort!;
const answer = (message: Answer) => port.postMessage(message);

port.on('message', async ({ task, args, language }: Order) => {
  // Modules here have their own state, so the language must come with the order.
  setLanguage(language);
  try {
    const run = tasks[task] as (...args: unknown[]) => unknown;
    // The news callback follows the task's own arguments; `await` lets the catch see rejections
    // too.
    answer({ result: await run(...args, (news: unknown) => answer({ news })) });
  } catch (error) {
    answer({ error: errorText(error) });
  }
});
