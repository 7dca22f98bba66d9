import { execFile } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { uptime } from 'node:os';
import { promisify } from 'node:util';

export interface ProcessRow {
  pid: number;
  group: number;
  /** Ended, but the parent has not collected it yet. */
  dead: boolean;
  startedAt: number;
}

export const bootedAt = () => Date.now() - uptime() * 1_000;

/** Ends a command and all its processes. */
export function killGroup(pid: number, signal: NodeJS.Signals = 'SIGKILL'): void {
  if (process.platform === 'win32') {
    execFile('taskkill', ['/pid', String(pid), '/T', '/F'], () => {});
    return;
  }
  try {
    process.kill(-pid, signal);
  } catch {
    // Already ended.
  }
}

/** Whether processes of the group are still running. */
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

/** The kernel measures start times in hundredths of a second since boot. */
const TICK_MS = 10;

async function listFromProc(): Promise<ProcessRow[]> {
  const pids = (await readdir('/proc')).filter(name => /^\d+$/.test(name));
  const booted = bootedAt();
  const rows = await Promise.all(
    pids.map(async pid => {
      const stat = await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => '');
      // The name is in brackets, and can contain blanks and brackets.
      const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
      if (fields.length < 20) return undefined;
      const startedAt = booted + Number(fields[19]) * TICK_MS;
      return { pid: Number(pid), group: Number(fields[2]), dead: fields[0] === 'Z', startedAt };
    }),
  );
  return rows.filter(row => row !== undefined);
}

/** Allows for rounding, and for reading the clocks at different moments. */
const CLOCK_TOLERANCE_MS = 3_000;

/** Whether the process is the recorded one, and not a new one with the same id. */
export function isLeftover(record: { pid: number; startedAt: number }, rows: ProcessRow[], booted: number): boolean {
  if (record.startedAt < booted) return false;
  if (!rows.some(row => row.group === record.pid && !row.dead)) return false;
  const leader = rows.find(row => row.pid === record.pid);
  return !leader || Math.abs(leader.startedAt - record.startedAt) < CLOCK_TOLERANCE_MS;
}
