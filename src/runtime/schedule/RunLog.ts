import {
  closeSync,
  fstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  rmSync,
  statSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';
import { isRecord, parseJson } from '@shared/json';
import { CRON_JOBS_DIR, type CronRunLogEntry } from '@shared/runtime';
import { PRIVATE_DIR, PRIVATE_FILE, replaceFile } from '../sessions/files';

const MAX_BYTES = 2 * 1024 * 1024;
const BLOCK_BYTES = 64 * 1024;
const LINE_FEED = 10;

/** The finished runs of all jobs, in a file for each job. */
export class RunLog {
  private readonly dir: string;

  constructor(stateDir: string) {
    this.dir = join(stateDir, CRON_JOBS_DIR, 'runs');
  }

  /** Returns the entries that had to go to make room, the older half. */
  append(entry: CronRunLogEntry): CronRunLogEntry[] {
    mkdirSync(this.dir, { recursive: true, mode: PRIVATE_DIR });
    const path = this.pathOf(entry.jobId);
    const file = openSync(path, 'a+', PRIVATE_FILE);
    let size: number;
    try {
      size = fstatSync(file).size;
      const last = Buffer.alloc(1);
      const isCut = size > 0 && readSync(file, last, 0, 1, size - 1) === 1 && last[0] !== LINE_FEED;
      // The gateway may have ended in the middle of a line.
      size += writeSync(file, `${isCut ? '\n' : ''}${JSON.stringify(entry)}\n`);
    } finally {
      closeSync(file);
    }
    if (size <= MAX_BYTES) return [];
    const lines = readFileSync(path, 'utf8').split('\n').filter(Boolean);
    const older = lines.splice(0, Math.floor(lines.length / 2));
    replaceFile(path, `${lines.join('\n')}\n`);
    return older.flatMap(line => readEntry(line) ?? []);
  }

  remove(jobId: string): void {
    rmSync(this.pathOf(jobId), { force: true });
  }

  /** Reads no more of the file than is asked for. */
  *newestFirst(jobId: string): Generator<CronRunLogEntry> {
    const path = this.pathOf(jobId);
    let rest: Buffer = Buffer.alloc(0);
    for (let at = statSync(path, { throwIfNoEntry: false })?.size ?? 0; at > 0; ) {
      const length = Math.min(BLOCK_BYTES, at);
      at -= length;
      const bytes = Buffer.concat([readBlock(path, at, length), rest]);
      // The first line may begin in the block before.
      const first = at > 0 ? bytes.indexOf(LINE_FEED) + 1 : 0;
      if (at > 0 && first === 0) {
        rest = bytes;
        continue;
      }
      rest = bytes.subarray(0, first);
      for (let end = bytes.length; end > first; ) {
        const start = Math.max(first, bytes.lastIndexOf(LINE_FEED, end - 2) + 1);
        const entry = readEntry(bytes.toString('utf8', start, end));
        if (entry) yield entry;
        end = start;
      }
    }
  }

  private pathOf(jobId: string): string {
    return join(this.dir, `${jobId}.jsonl`);
  }
}

/** Opens the file for every block, because hundreds of logs can be read side by side. */
function readBlock(path: string, position: number, length: number): Buffer {
  const file = openSync(path, 'r');
  try {
    const block = Buffer.alloc(length);
    readSync(file, block, 0, length, position);
    return block;
  } finally {
    closeSync(file);
  }
}

function readEntry(line: string): CronRunLogEntry | undefined {
  const entry = parseJson(line);
  return isRecord(entry) && Number.isFinite(entry.ts) ? (entry as unknown as CronRunLogEntry) : undefined;
}

/** Merges the logs of several jobs, newest first. */
export function* mergeNewest(logs: readonly Iterator<CronRunLogEntry>[]): Generator<CronRunLogEntry> {
  const heads = logs.flatMap(log => {
    const { value, done } = log.next();
    return done ? [] : [{ log, entry: value as CronRunLogEntry }];
  });
  while (heads.length > 0) {
    const newest = heads.reduce((best, head) => (head.entry.ts > best.entry.ts ? head : best));
    yield newest.entry;
    const { value, done } = newest.log.next();
    if (done) heads.splice(heads.indexOf(newest), 1);
    else newest.entry = value;
  }
}
