/*
 * Turns the rows of the old run table into lines of JSON, with one file for each task. Rows are
 * grouped by task, converted, compared with what the file already has and then written together.
 * The flag in the store is set only when no group has failed, so a later call repeats the work,
 * and the comparison by time keeps it from adding the same run again.
 */
import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import type { SqliteStore } from '@main/storage';
import { isRecord, parseJson } from '@shared/json';
import { type CronRunLogEntry, CronStatus, OLD_CRON_RUNS_DIR } from '@shared/runtime';
import { MigrationKey, readLegacyTable } from './legacyTables';

interface Deps {
  store: Pick<SqliteStore, 'get' | 'set' | 'getDatabase'>;
  /**
   * The run files go into a directory below this one.
   */
  openclawStateDir: string;
}

/** A row of the table `scheduled_task_runs`. */
interface LegacyRunRow {
  /**
   * Not carried over. In the files a run is known by its time.
   */
  id: string;
  /**
   * Becomes both the name of the file and the jobId of each entry.
   */
  task_id: string;
  session_id: string | null;
  status: string;
  /**
   * Text or milliseconds, since both can be turned into a date.
   */
  started_at: string | number;
  finished_at: string | number | null;
  duration_ms: number | null;
  error: string | null;
}

const LOG = '[MigrateRunHistory]';

/** Copies the runs of earlier versions into the old run files of the runtime, which imports them when it starts. */
export function migrateScheduledTaskRunsToOpenclaw({ store, openclawStateDir }: Deps): void {
  // The flag is the text "true", not a boolean.
  if (store.get(MigrationKey.RunsToOpenclaw) === 'true') return;
  const db = store.getDatabase();
  let rows: LegacyRunRow[];
  try {
    rows = readLegacyTable(
      db,
      'scheduled_task_runs',
      `SELECT id, task_id, session_id, status, started_at, finished_at, duration_ms, error
       FROM scheduled_task_runs ORDER BY started_at ASC`,
    );
  } catch (error) {
    console.error(`${LOG} Failed to read legacy runs:`, error);
    // The flag stays unset, so the next call reads the table again.
    return;
  }
  if (rows.length === 0) {
    // Also reached when the table doesn't exist, and then there is nothing to do later either.
    store.set(MigrationKey.RunsToOpenclaw, 'true');
    return;
  }

  console.log(`${LOG} Migrating ${rows.length} run(s) to OpenClaw cron/runs/...`);
  const names = readNames(db);
  // The rows come sorted by start, and each group keeps that order.
  const runsByTask = new Map<string, LegacyRunRow[]>();
  for (const row of rows) {
    const runs = runsByTask.get(row.task_id);
    if (runs) runs.push(row);
    else runsByTask.set(row.task_id, [row]);
  }
  const count = { succeeded: 0, skipped: 0, failed: 0 };
  for (const [taskId, runs] of runsByTask) {
    // Caught for each task, so one bad file doesn't hold up the others.
    try {
      // An id with a path in it could lead anywhere.
      if (path.basename(taskId) !== taskId) throw new Error('the id is no file name');
      const added = appendRuns(
        path.join(openclawStateDir, OLD_CRON_RUNS_DIR, `${taskId}.jsonl`),
        runs,
        names.get(taskId),
      );
      count.succeeded += added;
      // Covers runs that the file already had and those without a readable time. Of 3 runs with 2
      // added, 1 is skipped.
      count.skipped += runs.length - added;
    } catch (error) {
      // An error leaves appendRuns before anything is counted, so the whole group counts as
      // failed.
      count.failed += runs.length;
      console.error(`${LOG} Failed to write runs for task ${taskId}:`, error);
    }
  }
  console.log(`${LOG} Done. succeeded=${count.succeeded}, skipped=${count.skipped}`);
  // Skipped runs don't prevent this, as another try would skip them again.
  if (count.failed === 0) store.set(MigrationKey.RunsToOpenclaw, 'true');
}

function readNames(db: ReturnType<SqliteStore['getDatabase']>): Map<string, string> {
  try {
    const tasks = readLegacyTable<{ id: string; name: string }>(
      db,
      'scheduled_tasks',
      'SELECT id, name FROM scheduled_tasks',
    );
    return new Map(tasks.filter(({ id, name }) => id && name).map(({ id, name }) => [id, name]));
  } catch {
    // The names only serve as summaries, so the runs are moved without them if they can't be read.
    return new Map();
  }
}

/** Adds the runs that the file lacks. Returns their number. */
function appendRuns(file: string, rows: LegacyRunRow[], taskName?: string): number {
  // A line that was cut off stays as it is. Joining all lines anew puts the next entry on its own
  // line instead of at the end of the torn one.
  const present = fs.existsSync(file) ? fs.readFileSync(file, 'utf8').split('\n').filter(Boolean) : [];
  // An unreadable line gives undefined, which equals no entry's time.
  const times = new Set(present.map(parseJson).map(entry => (isRecord(entry) ? entry.ts : undefined)));
  // The set holds just the times from the file, so two new runs with the same time are both added.
  const added = rows.flatMap(row => toEntry(row, taskName) ?? []).filter(({ ts }) => !times.has(ts));
  if (added.length === 0) return 0;
  const lines = [...present, ...added.map(entry => JSON.stringify(entry))];
  atomicWriteFile(file, `${lines.join('\n')}\n`, 0o600);
  return added.length;
}

/** Returns undefined for a run without a readable time. */
function toEntry(row: LegacyRunRow, taskName?: string): CronRunLogEntry | undefined {
  // The end stands in for a missing start, and below the start for a missing end. A run needs only
  // one of them.
  const startedAt = readTime(row.started_at) ?? readTime(row.finished_at);
  if (startedAt === undefined) return undefined;
  return {
    ts: readTime(row.finished_at) ?? startedAt,
    jobId: row.task_id,
    action: 'finished',
    status: toGatewayStatus(row.status),
    runAtMs: startedAt,
    ...(typeof row.duration_ms === 'number' && { durationMs: row.duration_ms }),
    ...(row.error && { error: row.error }),
    ...(row.session_id && { sessionId: row.session_id }),
    ...(taskName && { summary: taskName }),
  };
}

function readTime(value: string | number | null): number | undefined {
  // Without the check for null, new Date(null) would give 0, a valid time in 1970.
  const time = value === null || value === '' ? Number.NaN : new Date(value).getTime();
  return Number.isFinite(time) ? time : undefined;
}

const STATUSES: Readonly<Record<string, CronStatus>> = { success: CronStatus.Ok, error: CronStatus.Error };

/**
 * Any other status, such as "running" for a run that never ended, becomes skipped.
 */
const toGatewayStatus = (status: string) => STATUSES[status] ?? CronStatus.Skipped;
