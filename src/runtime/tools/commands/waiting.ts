import { TOOL_UPDATE_INTERVAL_MS, TOOL_UPDATE_MAX_CHARS } from '@shared/runtime';
import type { ToolContext } from '../types';
import type { Command } from './Command';

export const MAX_WAIT_SECONDS = 600;
/** After the user has added a message, give a quick command time to end. */
const STEERED_MS = 500;

/** Waits until the command has ended, the time is up, or there is news for the run. */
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
  const timers = [setTimeout(wake, seconds * 1_000)];
  const hearSteer = () => timers.push(setTimeout(wake, STEERED_MS));
  context.stopped.addEventListener('abort', wake);
  context.steered.addEventListener('abort', hearSteer);
  try {
    if (context.steered.aborted) hearSteer();
    if (!context.stopped.aborted) await Promise.race([command.ended, called]);
  } finally {
    clearInterval(updates);
    for (const timer of timers) clearTimeout(timer);
    context.stopped.removeEventListener('abort', wake);
    context.steered.removeEventListener('abort', hearSteer);
  }
}
