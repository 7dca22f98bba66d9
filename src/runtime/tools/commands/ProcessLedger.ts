/*
 * Keeps a small JSON file for each running command, holding its process id and start time. After a
 * crash these files remain, and endLeftovers compares them with the processes that run now, kills
 * the groups that still match and deletes the files either way.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { bootedAt, isLeftover, killGroup, listProcesses } from './processes';

interface ProcessRecord {
  pid: number;
  startedAt: number;
}

const ENDING = '.json';

/** Records running processes, so that the next start can end those that a crash left behind. */
export class ProcessLedger {
  private readonly mine = new Set<string>();

  constructor(readonly directory: string) {
    mkdirSync(directory, { recursive: true, mode: 0o700 });
  }

  add(id: string, record: ProcessRecord): void {
    // Noted before the file exists, so that endLeftovers, running meanwhile, can't take it for a
    // leftover.
    this.mine.add(id);
    try {
      writeFileSync(this.fileOf(id), JSON.stringify(record), { mode: 0o600 });
    } catch {
      // Ignored, because the agent may need commands to free space on a full disk.
    }
  }

  remove(id: string): void {
    // Does nothing for ids added elsewhere or removed before. The file may be missing if writing
    // it failed.
    if (this.mine.delete(id)) rmSync(this.fileOf(id), { force: true });
  }

  /** Returns how many there were. */
  async endLeftovers(): Promise<number> {
    const names = (await readdir(this.directory)).filter(name => name.endsWith(ENDING));
    const ids = names.map(name => name.slice(0, -ENDING.length)).filter(id => !this.mine.has(id));
    const rows = ids.length ? await listProcesses() : [];
    let ended = 0;
    for (const id of ids) {
      const record = await readRecord(this.fileOf(id));
      // A process id alone proves nothing, since the system reuses it. An unreadable record kills
      // nothing.
      if (record && isLeftover(record, rows, bootedAt())) {
        killGroup(record.pid);
        ended++;
      }
      await rm(this.fileOf(id), { force: true });
    }
    return ended;
  }

  private fileOf(id: string): string {
    return join(this.directory, id + ENDING);
  }
}

async function readRecord(file: string): Promise<ProcessRecord | undefined> {
  try {
    const { pid, startedAt } = JSON.parse(await readFile(file, 'utf8'));
    // On POSIX, a kill aimed at 0 or -1 reaches the own group or every process the user may
    // signal, so such ids are refused.
    return Number.isInteger(pid) && pid > 1 && Number.isFinite(startedAt) ? { pid, startedAt } : undefined;
  } catch {
    return undefined;
  }
}
