import { execFile } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { uptime } from 'node:os';
import { promisify } from 'node:util';

export interface ProcessRow {
  pid: number;
  group: number;
  /** Ended, but not yet collected by its parent. */
  dead: boolean;
  startedAt: number;
}

export const bootedAt = () => Date.now() - uptime() * 1_000;

/** Ends a command with everything it started. */
export function killGroup(pid: number, signal: NodeJS.Signals = 'SIGKILL'): void {
  if (process.platform === 'win32') {
    execFile('taskkill', ['/pid', String(pid), '/T', '/F'], () => {});
    return;
  }
  try {
    process.kill(-pid, signal);
  } catch {
    // Nothing is left of it.
  }
}

/** Whether anything of a command still runs after its shell has ended. */
export async function groupLives(group: number): Promise<boolean> {
  try {
    process.kill(-group, 0);
  } catch {
    return false;
  }
  return (await listProcesses()).some(row => row.group === group && !row.dead);
}

export async function listProcesses(): Promise<ProcessRow[]> {
  if (process.platform === 'linux') return listFromProc();
  if (process.platform === 'win32') return [];
  const { stdout } = await promisify(execFile)('ps', ['-A', '-o', 'pid=,pgid=,stat=,lstart='], {
    env: { ...process.env, LC_ALL: 'C' },
  });
  return stdout.split('\n').flatMap(line => {
    const [pid, group, state, ...started] = line.trim().split(/\s+/);
    if (!state) return [];
    return [
      { pid: Number(pid), group: Number(group), dead: state.startsWith('Z'), startedAt: Date.parse(started.join(' ')) },
    ];
  });
}

/** The kernel counts start times in hundredths of a second since it booted. */
const TICK_MS = 10;

async function listFromProc(): Promise<ProcessRow[]> {
  const pids = (await readdir('/proc')).filter(name => /^\d+$/.test(name));
  const booted = bootedAt();
  const rows = await Promise.all(
    pids.map(async pid => {
      const stat = await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => '');
      // The name stands in brackets and may hold blanks and brackets itself.
      const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
      if (fields.length < 20) return undefined;
      const startedAt = booted + Number(fields[19]) * TICK_MS;
      return { pid: Number(pid), group: Number(fields[2]), dead: fields[0] === 'Z', startedAt };
    }),
  );
  return rows.filter(row => row !== undefined);
}

/** Clocks are read at different moments, and one of them counts in steps. */
const CLOCK_TOLERANCE_MS = 3_000;

/** Whether the group of a recorded process still is what was started then, not one that got its number later. */
export function isLeftover(record: { pid: number; startedAt: number }, rows: ProcessRow[], booted: number): boolean {
  if (record.startedAt < booted) return false;
  if (!rows.some(row => row.group === record.pid && !row.dead)) return false;
  const leader = rows.find(row => row.pid === record.pid);
  return !leader || Math.abs(leader.startedAt - record.startedAt) < CLOCK_TOLERANCE_MS;
}
