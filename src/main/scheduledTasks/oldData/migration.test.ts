/*
 * Runs the moves of old tasks and old runs against a test database, a temporary state directory
 * and a store in memory. The main concern is repetition: a move may be cut off, find no gateway or
 * fail to write one file, and a later call has to finish it without making duplicates. The setup
 * before each test fixes the clock and the time zone, which the conversion of schedules depends
 * on.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { CronRefusal } from '@shared/runtime';
import type { ScheduledTask, ScheduledTaskInput } from '@shared/scheduledTasks/records';
import { createTestDatabase } from '@support/database';
import type Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { migrateScheduledTaskRunsToOpenclaw } from './runMigration';
import { convertDelivery, convertSchedule } from './taskConversion';
import { migrateScheduledTasksToOpenclaw } from './taskMigration';

/**
 * Set anew before each test. The store below reads them at each call, so it can be one object for
 * all tests.
 */
let db: Database.Database;
let kept: Map<string, unknown>;
let openclawStateDir: string;
/**
 * Read while the file loads, before the setup changes it.
 */
const zone = process.env.TZ;

beforeEach(() => {
  db = createTestDatabase();
  kept = new Map();
  openclawStateDir = fs.mkdtempSync(path.join(os.tmpdir(), 'state-'));
  // Berlin has different offsets in winter and summer, so a fixed offset in the conversion would
  // show.
  process.env.TZ = 'Europe/Berlin';
  // Only Date is replaced. Real timers must go on, or vi.waitFor would have to advance them
  // itself. Noon in UTC is 13:00 in Berlin, so a local time of 12:30 that day has already passed.
  vi.useFakeTimers({ now: new Date('2027-01-10T12:00:00Z'), toFake: ['Date'] });
  db.exec(`
    CREATE TABLE scheduled_tasks (id TEXT, name TEXT, description TEXT, enabled INTEGER, schedule_json TEXT,
      prompt TEXT, notify_platforms_json TEXT);
    CREATE TABLE scheduled_task_runs (id TEXT, task_id TEXT, session_id TEXT, status TEXT, started_at TEXT,
      finished_at TEXT, duration_ms INTEGER, error TEXT);`);
});
afterEach(() => {
  vi.useRealTimers();
  // Assigning undefined to an environment variable would store the text "undefined".
  if (zone === undefined) delete process.env.TZ;
  else process.env.TZ = zone;
  fs.rmSync(openclawStateDir, { recursive: true });
});

const store = {
  // Copies on the way in and out, so a change to a value counts only once it is set again.
  get: <Value>(key: string) => structuredClone(kept.get(key)) as Value | undefined,
  set: (key: string, value: unknown) => void kept.set(key, structuredClone(value)),
  getDatabase: () => db,
};
/**
 * Counts finished moves only. Anything else that a move keeps in the store has another value.
 */
const flags = () => [...kept].filter(([, value]) => value === 'true').length;

test.each([
  [
    { type: 'at', datetime: '2027-07-01T09:00:00' },
    { kind: 'at', at: '2027-07-01T09:00:00+02:00' },
  ],
  [
    { type: 'at', datetime: '2027-02-01T09:00:00' },
    { kind: 'at', at: '2027-02-01T09:00:00+01:00' },
  ],
  [
    { type: 'at', datetime: '2027-02-01T09:00:00Z' },
    { kind: 'at', at: '2027-02-01T09:00:00Z' },
  ],
  [{ type: 'at', datetime: '2027-01-10T12:30:00' }, null],
  [{ type: 'at', datetime: 'soon' }, null],
  [
    { type: 'interval', intervalMs: 60_000 },
    { kind: 'every', everyMs: 60_000 },
  ],
  [{ type: 'interval', intervalMs: 0 }, null],
  [
    { type: 'cron', expression: '0 9 * * 1' },
    { kind: 'cron', expr: '0 9 * * 1' },
  ],
  [{ type: 'cron' }, null],
])('the schedule %j becomes %j', (legacy, schedule) => expect(convertSchedule(legacy)).toEqual(schedule));

test('a task announces to its first platform only', () => {
  expect(convertDelivery('["feishu", "qq"]')).toEqual({ mode: 'announce', channel: 'feishu' });
  // The last one is not JSON at all and still must not throw.
  for (const none of ['[]', 'null', 'feishu']) expect(convertDelivery(none)).toEqual({ mode: 'none' });
});

/** Keeps the tasks as the runtime does. */
class Scheduler {
  readonly jobs: ScheduledTask[] = [];
  /**
   * Both checks come before the job is kept, so a refused job leaves no trace in the list.
   */
  addJob = async (input: ScheduledTaskInput) => {
    if (!this.isUp) throw new Error('no gateway');
    if (!('message' in input.payload && input.payload.message)) {
      // The reason is in the cause, while the outer message is only text for people.
      throw new Error('Bitte', { cause: new Error(CronRefusal.EmptyMessage) });
    }
    const job = { ...input, id: `new-${this.jobs.length}` } as ScheduledTask;
    this.jobs.push(job);
    // Never settles, as if the program ended after the runtime had taken the job but before the
    // caller heard of it.
    if (this.endsAfter === this.jobs.length) await new Promise(() => {});
    return job;
  };
  listJobs = async () => this.jobs;
  isUp = true;
  /**
   * No job makes the list 0 long, so with 0 the scheduler always answers.
   */
  endsAfter = 0;
}

test('each task is moved once, whenever the program ends or the gateway is away', async () => {
  const add = db.prepare("INSERT INTO scheduled_tasks VALUES (?, ?, NULL, 1, ?, ?, '[]')");
  const daily = '{"type":"cron","expression":"0 9 * * *"}';
  // Two that look the same are still two.
  for (const id of ['a', 'b', 'c']) add.run(id, 'Tea', daily, 'Make tea.');
  // One has an unreadable schedule and the other is refused for its empty prompt. Neither can ever
  // be moved, so they must not keep the move open.
  add.run('d', 'Broken', '{', 'x');
  add.run('e', 'Empty', daily, '');
  const scheduler = new Scheduler();
  scheduler.endsAfter = 2;
  // Not awaited, because this call hangs at the second job and never returns.
  void migrateScheduledTasksToOpenclaw({ store, cronJobService: scheduler });
  await vi.waitFor(() => expect(scheduler.jobs).toHaveLength(2));

  scheduler.endsAfter = 0;
  scheduler.isUp = false;
  await migrateScheduledTasksToOpenclaw({ store, cronJobService: scheduler });
  // Without a gateway nothing is added, and the flag stays unset so that the move is tried again.
  expect([scheduler.jobs.length, flags()]).toEqual([2, 0]);
  scheduler.isUp = true;
  await migrateScheduledTasksToOpenclaw({ store, cronJobService: scheduler });
  // Of three equal tasks two are already there, so just one is added. The flag is set although two
  // tasks could not be moved.
  expect([scheduler.jobs.length, flags()]).toEqual([3, 1]);
  expect(scheduler.jobs[2]).toMatchObject({
    name: 'Tea',
    description: '',
    enabled: true,
    sessionTarget: 'isolated',
    wakeMode: 'next-heartbeat',
    payload: { kind: 'agentTurn', message: 'Make tea.' },
    agentId: 'main',
  });
});

test('runs are copied to the old logs of the runtime, each once, and again if one log could not be written', () => {
  // Task b has runs but no row of its own, so no name. Run 2 has no end and run 4 has no readable
  // time.
  db.exec(`INSERT INTO scheduled_tasks VALUES ('a', 'Tea', NULL, 1, '{}', 'x', NULL);
    INSERT INTO scheduled_task_runs VALUES
      ('2', 'a', NULL, 'running', '2027-01-02T09:00:00Z', NULL, NULL, ''),
      ('1', 'a', 's1', 'success', '2027-01-01T09:00:00Z', '2027-01-01T09:01:00Z', 60000, NULL),
      ('3', 'b', NULL, 'error', '2027-01-03T09:00:00Z', '2027-01-03T09:01:00Z', 1, 'No.'),
      ('4', 'a', NULL, 'error', 'never', NULL, NULL, NULL)`);
  const runs = path.join(openclawStateDir, 'cron/runs');
  const linesOf = (id: string) =>
    fs
      .readFileSync(path.join(runs, `${id}.jsonl`), 'utf8')
      .trim()
      .split('\n');
  // A directory in place of the log makes reading and writing it fail, even for a user with all
  // rights.
  fs.mkdirSync(path.join(runs, 'b.jsonl'), { recursive: true });
  // The program had ended in the middle of this line.
  fs.writeFileSync(path.join(runs, 'a.jsonl'), '{"ts":1,"jobId":"a"}\n{"ts":');
  migrateScheduledTaskRunsToOpenclaw({ store, openclawStateDir });
  // The log of task a is written by now, but the failure for b alone keeps the flag unset.
  expect(flags()).toBe(0);
  fs.rmdirSync(path.join(runs, 'b.jsonl'));
  migrateScheduledTaskRunsToOpenclaw({ store, openclawStateDir });
  expect(flags()).toBe(1);
  // The two old lines are skipped, the torn one included. Two more lines after two passes show
  // that nothing was added twice and that run 4 was left out. Run 2 takes its start as its time.
  expect(
    linesOf('a')
      .slice(2)
      .map(line => JSON.parse(line)),
  ).toEqual([
    {
      ts: Date.parse('2027-01-01T09:01:00Z'),
      jobId: 'a',
      action: 'finished',
      status: 'ok',
      runAtMs: Date.parse('2027-01-01T09:00:00Z'),
      durationMs: 60_000,
      sessionId: 's1',
      summary: 'Tea',
    },
    expect.objectContaining({ status: 'skipped', ts: Date.parse('2027-01-02T09:00:00Z') }),
  ]);
  expect(linesOf('b')).toEqual([expect.stringContaining('"error":"No."')]);
});
