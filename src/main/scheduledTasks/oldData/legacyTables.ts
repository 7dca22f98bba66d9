import type Database from 'better-sqlite3';

/** Set to "true" when nothing is left to move. */
export const MigrationKey = {
  TasksToOpenclaw: 'scheduled_tasks_migrated_to_openclaw_v1',
  RunsToOpenclaw: 'scheduled_task_runs_migrated_to_openclaw_v1',
} as const;

/** Returns no rows if there is no such table. */
export function readLegacyTable<Row>(db: Database.Database, name: string, query: string): Row[] {
  const found = db.prepare("SELECT name FROM sqlite_master WHERE type='table' AND name=?").get(name);
  return found ? (db.prepare(query).all() as Row[]) : [];
}
