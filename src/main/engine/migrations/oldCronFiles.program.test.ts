/*
 * Runs the cron migration with the runtime found under `vendor/openclaw-runtime/current`, in a
 * fresh temporary state directory for each test. The first test takes one directory through four
 * calls: nothing to do, a failed import, a successful import and nothing left to do. Its steps
 * build on the files the earlier ones left, so their order matters.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { migrateLegacyCronStorageWithDoctor } from './oldCronFiles';

let stateDir: string;
beforeEach(() => {
  stateDir = fs.mkdtempSync(path.join(os.tmpdir(), 'state-'));
});
afterEach(() => fs.rmSync(stateDir, { recursive: true, force: true }));

/**
 * `path.resolve` counts from the working directory, so the default root is found only if the tests
 * are started from the directory that holds `vendor`.
 */
const migrate = (runtimeRoot = path.resolve('vendor/openclaw-runtime/current')) =>
  migrateLegacyCronStorageWithDoctor({ stateDir, runtimeRoot, env: { PATH: process.env.PATH! } });
/**
 * A string is written as it is, which lets a test store broken JSON.
 */
const write = (name: string, content: unknown) => {
  const file = path.join(stateDir, 'cron', name);
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
};

test('the runtime imports old jobs and runs, and their files are moved away once all was taken', async () => {
  expect(await migrate()).toEqual({ status: 'skipped', reason: 'no-legacy-cron-files' });
  // The early return comes before the temporary configuration is written, so a skipped call leaves
  // no trace.
  expect(fs.readdirSync(stateDir)).toEqual([]);

  const schedule = { kind: 'every', everyMs: 60_000 };
  const job = { id: 'tea', name: 'Tea', schedule, payload: { kind: 'agentTurn', message: 'Make tea.' } };
  write('runs/tea.jsonl', { ts: 5, jobId: 'tea', action: 'finished', status: 'ok' });
  // With the JSON cut off, the tool exits with code 1, and the job file has to keep its name for
  // another attempt.
  write('jobs.json', '{"jobs": [');
  expect(await migrate()).toMatchObject({ status: 'failed', code: 1 });
  expect(fs.existsSync(path.join(stateDir, 'cron/jobs.json'))).toBe(true);

  write('jobs.json', { jobs: [job] });
  // Occupies the usual archive name, so the log has to move to a name with a time behind it.
  write('runs/tea.jsonl.migrated', 'taken');
  expect(await migrate()).toEqual({ status: 'migrated', code: 0 });
  // The new store lies one directory deeper than the old `cron/jobs.json`. The run count of 1
  // comes from the single line in `runs/tea.jsonl`.
  const live = JSON.parse(fs.readFileSync(path.join(stateDir, 'cron/jobs/jobs.json'), 'utf8'));
  expect(live.jobs).toMatchObject([{ id: 'tea', state: { runCount: 1 } }]);
  expect(fs.readdirSync(path.join(stateDir, 'cron')).sort()).toEqual(['jobs', 'jobs.json.migrated', 'runs']);
  expect(fs.readdirSync(path.join(stateDir, 'cron/runs')).sort()).toEqual([
    'tea.jsonl.migrated',
    expect.stringMatching(/^tea\.jsonl\.migrated-\d+$/),
  ]);
  expect(await migrate()).toMatchObject({ status: 'skipped' });
});

test('without the tool, the files stay', async () => {
  write('jobs.json', { jobs: [] });
  expect(await migrate(stateDir)).toEqual({ status: 'skipped', reason: 'missing-openclaw-cli' });
});
