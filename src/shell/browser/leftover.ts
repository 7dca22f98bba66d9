import { readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { runTool } from '../desktop/run';

const ENDING_MS = 1_500;

/**
 * Sees to it that no browser of an earlier run holds the profile: a new one would give way to it and end. Such a
 * browser is on its way out as a rule. Who holds the user data directory may end one that is not.
 */
export async function freeProfile(profile: string): Promise<void> {
  const pid = holderOf(profile);
  if (!pid || !isRunning(pid)) return;
  const command = await runTool('ps', ['-o', 'args=', '-p', String(pid)]);
  if (!command.ok || !command.output.includes(profile)) return; // the number has gone to another program
  const patience = performance.now() + ENDING_MS;
  while (isRunning(pid)) {
    if (performance.now() > patience) signal(pid, 'SIGKILL');
    await wait(20);
  }
}

/** Linux and macOS: a link names the machine and the process. On Windows the browser ends with its program. */
function holderOf(profile: string): number | undefined {
  try {
    return Number(/-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))?.[1]);
  } catch {
    return undefined;
  }
}

const isRunning = (pid: number) => signal(pid, 0);

/** False when there is no such process of ours. */
function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    process.kill(pid, name);
    return true;
  } catch {
    return false;
  }
}
