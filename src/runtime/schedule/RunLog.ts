import {
  closeSync,
  existsSync,
  fstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  rmSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';
import { isRecord, parseJson } from '@shared/json';
import { CRON_JOBS_DIR, type CronRunLogEntry } from '@shared/runtime';
import { isMissing, PRIVATE_DIR, PRIVATE_FILE, replaceFile } from '../sessions/files';

const MAX_BYTES = 2 * 1024 * 1024;
const BLOCK_BYTES = 16 * 1024;
const LINE_FEED = 10;
const SUFFIX = '.jsonl';

/** The finished runs of all jobs, in a file for each job. */
export class RunLog {
  private readonly dir: string;
  private readonly counts = new Map<string, number>();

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

  /** Adds runs that another log has recorded. Returns how many the job has now. */
  merge(jobId: string, lines: string): number {
    const entries = [...this.newestFirst(jobId)];
    const known = new Set(entries.map(identityOf));
    const times = new Set(entries.map(({ ts }) => ts));
    for (const entry of lines.split('\n').flatMap(line => readEntry(line) ?? [])) {
      if (known.has(identityOf(entry))) continue;
      while (times.has(entry.ts)) entry.ts++;
      times.add(entry.ts);
      entries.push({ ...entry, jobId });
    }
    entries.sort((a, b) => a.ts - b.ts);
    let text = textOf(entries);
    while (Buffer.byteLength(text) > MAX_BYTES) {
      entries.splice(0, Math.ceil(entries.length / 2));
      text = textOf(entries);
    }
    mkdirSync(this.dir, { recursive: true, mode: PRIVATE_DIR });
    replaceFile(this.pathOf(jobId), text);
    return entries.length;
  }

  /** Includes jobs of earlier versions, of which only the runs are left. */
  get jobIds(): string[] {
    if (!existsSync(this.dir)) return [];
    return readdirSync(this.dir).flatMap(name => (name.endsWith(SUFFIX) ? name.slice(0, -SUFFIX.length) : []));
  }

  /** Only for logs that nothing is added to any more. */
  countOf(jobId: string): number {
    const known = this.counts.get(jobId);
    if (known !== undefined) return known;
    const count = [...this.newestFirst(jobId)].length;
    this.counts.set(jobId, count);
    return count;
  }

  remove(jobId: string): void {
    rmSync(this.pathOf(jobId), { force: true });
  }

  /** Reads no more of the file than is asked for. */
  *newestFirst(jobId: string): Generator<CronRunLogEntry> {
    const path = this.pathOf(jobId);
    let rest: Buffer = Buffer.alloc(0);
    for (let at: number | undefined; at !== 0; ) {
      const block = readBlockBefore(path, at);
      if (!block) return;
      at = block.start;
      const bytes = rest.length > 0 ? Buffer.concat([block.bytes, rest]) : block.bytes;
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
    return join(this.dir, jobId + SUFFIX);
  }
}

/**
 * Reads the block that ends at a position, or the last one. Opens the file for each, because hundreds of logs can be
 * read side by side. Returns undefined if there is no such file.
 */
function readBlockBefore(path: string, end?: number): { start: number; bytes: Buffer } | undefined {
  let file: number;
  try {
    file = openSync(path, 'r');
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
  try {
    const last = end ?? fstatSync(file).size;
    const start = Math.max(0, last - BLOCK_BYTES);
    const bytes = Buffer.allocUnsafe(last - start);
    return { start, bytes: bytes.subarray(0, readSync(file, bytes, 0, bytes.length, start)) };
  } finally {
    closeSync(file);
  }
}

function readEntry(line: string): CronRunLogEntry | undefined {
  const entry = parseJson(line);
  return isRecord(entry) && Number.isFinite(entry.ts) ? (entry as unknown as CronRunLogEntry) : undefined;
}

const textOf = (entries: readonly CronRunLogEntry[]) => entries.map(entry => `${JSON.stringify(entry)}\n`).join('');

/** Two runs may have ended in the same millisecond. */
const identityOf = ({ ts, runAtMs = ts, durationMs, sessionId }: CronRunLogEntry) =>
  [runAtMs, durationMs, sessionId].join();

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
