/*
 * Copies the rows of the old SQLite table into the scheduler, one after another, through addJob.
 * Progress is stored before and after each job is added, so a later call can continue where an
 * earlier one broke off. Once a pass ends without an error that may go away, the flag under
 * TasksToOpenclaw is set, and later calls return at once.
 */
import type { SqliteStore } from '@main/storage';
import { recordOf } from '@shared/json';
import { CronRefusal } from '@shared/runtime';
import { PayloadKind } from '@shared/scheduledTasks/enums';
import type { ScheduledTask, ScheduledTaskInput } from '@shared/scheduledTasks/records';
import type { CronJobService } from '../cronJobService';
import { MigrationKey, readLegacyTable } from './legacyTables';
import { type LegacyTaskRow, rowToInput } from './taskConversion';

interface Deps {
  store: Pick<SqliteStore, 'get' | 'set' | 'getDatabase'>;
  cronJobService: Pick<CronJobService, 'addJob' | 'listJobs'>;
}

const LOG = '[MigrateScheduledTasks]';
/** Has the new id of each task that was moved, or null if the program ended before the answer came. */
const MOVED_KEY = 'scheduled_tasks_moved_to_openclaw';

/** Moves the tasks of earlier versions into the runtime's scheduler, each of them once. */
export async function migrateScheduledTasksToOpenclaw({ store, cronJobService }: Deps): Promise<void> {
  if (store.get(MigrationKey.TasksToOpenclaw) === 'true') return;
  let rows: LegacyTaskRow[];
  try {
    rows = readLegacyTable(
      store.getDatabase(),
      'scheduled_tasks',
      'SELECT id, name, description, enabled, schedule_json, prompt, notify_platforms_json FROM scheduled_tasks',
    );
  } catch (error) {
    console.error(`${LOG} Failed to read legacy tasks, skipping migration:`, error);
    return;
  }
  if (rows.length === 0) return store.set(MigrationKey.TasksToOpenclaw, 'true');

  console.log(`${LOG} Migrating ${rows.length} task(s) to OpenClaw gateway...`);
  const known = store.get(MOVED_KEY);
  const moved = recordOf(known) as Record<string, string | null>;
  // Changes the shared object and stores it whole, so findArrived also sees the ids that were
  // noted earlier in the same loop.
  const note = (legacyId: string, id: string | null) => {
    moved[legacyId] = id;
    store.set(MOVED_KEY, moved);
  };
  const count = { succeeded: 0, skipped: 0, gatewayErrors: 0 };
  for (const row of rows) {
    // Passes over rows that have an id. Null and a missing entry both go on: null means that the
    // task was sent before, a missing entry that it was not.
    if (moved[row.id]) continue;
    const input = rowToInput(row);
    if (!input) {
      count.skipped++;
      continue;
    }
    try {
      const arrived = moved[row.id] === null && findArrived(await cronJobService.listJobs(), input, moved);
      // Has to be stored before addJob. If the program ends while it waits, the next call finds
      // null and looks for the job in the list, instead of adding a second one.
      if (!arrived) note(row.id, null);
      const { id } = arrived || (await cronJobService.addJob(input));
      note(row.id, id);
      count.succeeded++;
      console.log(`${LOG} Migrated task: "${row.name}"`);
    } catch (error) {
      // What the scheduler refuses today, it will refuse at the next start too.
      if (isRefused(error)) count.skipped++;
      else count.gatewayErrors++;
      console.error(`${LOG} Failed to migrate task "${row.name}":`, error);
    }
  }
  const { succeeded, skipped, gatewayErrors } = count;
  console.log(`${LOG} Done. succeeded=${succeeded}, skipped=${skipped}, gatewayErrors=${gatewayErrors}`);
  // Skipped rows do not hold the flag back: 5 moved, 2 skipped and 0 errors set it. A single
  // gateway error leaves it unset, and the next call tries the rows without an id again.
  if (gatewayErrors === 0) store.set(MigrationKey.TasksToOpenclaw, 'true');
}

/** Finds the job of a task that was sent without an answer. */
function findArrived(jobs: ScheduledTask[], { name, payload }: ScheduledTaskInput, moved: Record<string, unknown>) {
  // Leaves out jobs that already belong to another row, so two old tasks with the same name and
  // prompt are not matched to one job.
  const ids = new Set(Object.values(moved));
  const messageOf = (of: ScheduledTaskInput['payload']) => of.kind === PayloadKind.AgentTurn && of.message;
  return jobs.find(job => job.name === name && messageOf(job.payload) === messageOf(payload) && !ids.has(job.id));
}

/**
 * Compares the message of the cause, because the outer message may be translated. An error without
 * such a cause counts as a gateway error and is tried again.
 */
const isRefused = (error: unknown) =>
  error instanceof Error &&
  error.cause instanceof Error &&
  (Object.values(CronRefusal) as string[]).includes(error.cause.message);
