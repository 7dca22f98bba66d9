import { readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { runTool } from '../desktop/run';

/** On a busy machine, a browser that ends needs seconds to save its storage. After this time it counts as hanging. */
export const SAVING_MS = 10_000;

/**
 * Waits until no browser from an earlier run uses the profile, else a new one would quit at once. Usually the old one
 * is ending anyway. If not, we may end it, because we hold the user data directory.
 */
export async function freeProfile(profile: string): Promise<void> {
  const pid = holderOf(profile);
  if (!pid || !isRunning(pid)) return;
  const command = await runTool('ps', ['-o', 'args=', '-p', String(pid)]);
  if (!command.ok || !command.output.includes(profile)) return; // the number has gone to another program
  const patience = performance.now() + SAVING_MS;
  while (isRunning(pid)) {
    if (performance.now() > patience) signal(pid, 'SIGKILL');
    await wait(20);
  }
}

/** On Linux and macOS a link names the machine and the process. On Windows the browser always ends with its program. */
function holderOf(profile: string): number | undefined {
  try {
    return Number(/-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))?.[1]);
  } catch {
    return undefined;
  }
}

const isRunning = (pid: number) => signal(pid, 0);

/** Returns false if the process doesn't exist or isn't ours. */
function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    process.kill(pid, name);
    return true;
  } catch {
    return false;
  }
}
