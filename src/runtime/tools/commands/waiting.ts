import { TOOL_UPDATE_INTERVAL_MS, TOOL_UPDATE_MAX_CHARS } from '@shared/runtime';
import type { ToolContext } from '../types';
import type { Command } from './Command';

export const MAX_WAIT_SECONDS = 600;

/** Waits until the command has ended, the time is up, or the run has something else to hear. */
export async function waitFor(command: Command, seconds: number, context: ToolContext): Promise<void> {
  let reported = command.output.total;
  const updates = setInterval(() => {
    if (command.output.total === reported) return;
    reported = command.output.total;
    context.update(command.output.end(TOOL_UPDATE_MAX_CHARS));
  }, TOOL_UPDATE_INTERVAL_MS);
  let wake = () => {};
  const called = new Promise<void>(resolve => {
    wake = resolve;
  });
  const timer = setTimeout(wake, seconds * 1_000);
  const signals = [context.stopped, context.steered];
  for (const signal of signals) signal.addEventListener('abort', wake);
  try {
    if (!signals.some(signal => signal.aborted)) await Promise.race([command.ended, called]);
  } finally {
    clearInterval(updates);
    clearTimeout(timer);
    for (const signal of signals) signal.removeEventListener('abort', wake);
  }
}
