/*
 * Kills the program while it moves old scheduled tasks out of its database, and checks that the
 * next start completes the move without duplicates. The test writes tables in the old layout into
 * the SQLite file of the stopped program, starts it and watches jobs.json grow until the kill.
 * After the second start, the jobs in that file and the runs listed in the window must match the
 * rows written.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;
beforeAll(async () => {
  room = await TaskRoom.open({ env: { TZ: 'Europe/Berlin' } });
});
afterAll(() => room.close());

const COUNT = 30;
/** A day on which the clocks show another offset than today. */
const faraway = () => {
  const year = new Date().getFullYear() + 1;
  const offset = (month: number) => new Date(year, month, 15, 12).getTimezoneOffset();
  // In winter on Berlin time, January has the same offset as today, so 15 July is taken. A time
  // converted with today's offset would then be an hour off.
  return `${year}-${offset(0) === new Date().getTimezoneOffset() ? '07' : '01'}-15T09:00:00`;
};

function writeOldTables(): void {
  const { userData } = room.workbench;
  const file = readdirSync(userData).find(name => name.endsWith('.sqlite'))!;
  const db = new Database(join(userData, file));
  db.exec(`
    DELETE FROM kv WHERE key LIKE 'scheduled_task%';
    CREATE TABLE scheduled_tasks (id TEXT, name TEXT, description TEXT, enabled INTEGER, schedule_json TEXT,
      prompt TEXT, notify_platforms_json TEXT);
    CREATE TABLE scheduled_task_runs (id TEXT, task_id TEXT, session_id TEXT, status TEXT, started_at TEXT,
      finished_at TEXT, duration_ms INTEGER, error TEXT);`);
  const task = db.prepare("INSERT INTO scheduled_tasks VALUES (?, ?, NULL, 1, ?, 'Do it.', NULL)");
  const run = db.prepare("INSERT INTO scheduled_task_runs VALUES (?, ?, NULL, 'success', ?, ?, 1000, NULL)");
  for (let number = 0; number < COUNT; number++) {
    task.run(`old-${number}`, `Task ${number}`, JSON.stringify({ type: 'at', datetime: faraway() }));
    // Number 0 gives 1 March and number 29 gives 30 March, so COUNT can't go beyond 31. The last
    // task has the newest run, which the test expects first.
    const day = String(number + 1).padStart(2, '0');
    run.run(`run-${number}`, `old-${number}`, `2026-03-${day}T09:00:00Z`, `2026-03-${day}T09:00:01Z`);
  }
  db.close();
}

const jobs = (): { name: string; schedule: { at: string } }[] => {
  try {
    return JSON.parse(readFileSync(join(room.stateDir, 'cron/jobs/jobs.json'), 'utf8')).jobs;
  } catch {
    // A file that is missing or half written counts as no jobs, so `until` goes on polling.
    return [];
  }
};

test('the tasks and runs of an earlier version are there once, although the program is killed on the way', async () => {
  await room.workbench.stop();
  writeOldTables();
  // It is killed before its window stands.
  const started = room.workbench.start().catch(() => {});
  // More than 3 jobs show that the move has begun; `moved` below COUNT shows that the kill came
  // before its end.
  await until(() => jobs().length > 3, 'the first tasks', 30_000);
  process.kill(room.workbench.pid, 'SIGKILL');
  await started;
  const moved = jobs().length;
  // The gateway has processes of its own, which can outlast the killed program for a moment.
  await until(() => room.gatewayPids.length === 0, 'the gateway to end');
  await room.workbench.start();
  await room.engineRuns();
  await until(() => room.workbench.log().includes('[MigrateScheduledTasks] Done.'), 'the end');
  const runs = await room.workbench.page.evaluate(async () => {
    const answer = await window.desktopBridge.scheduledTasks.listAllRuns(100);
    return answer.success && answer.ready !== false ? answer.runs.map(({ taskName }) => taskName) : [];
  });
  expect([runs.length, new Set(runs).size, runs[0]]).toEqual([COUNT, COUNT, `Task ${COUNT - 1}`]);
  const names = jobs().map(({ name }) => name);
  expect([names.length, new Set(names).size]).toEqual([COUNT, COUNT]);
  expect(moved).toBeLessThan(COUNT);
  const at = new Date(jobs()[0]!.schedule.at);
  expect(at.toLocaleString('sv-SE', { timeZone: 'Europe/Berlin' }).slice(11)).toBe('09:00:00');
});
