/*
 * Runs the logger on a fresh temporary directory and checks the files it leaves: day and level of
 * the lines, clean-up, the size limit and failed writes. initLogger wraps the console methods, so
 * tests start with silent ones and the originals are put back afterwards. Just `Date` is faked,
 * which leaves file access and promises untouched. The last test uses the real clock and a child
 * process, because it has to close the output streams.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { build } from 'esbuild';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getRecentMainLogEntries, initLogger, LOG_MAX_SIZE } from './logger';

const DAY = 24 * 60 * 60 * 1000;
/**
 * Copied before any test runs; otherwise the wrappers of one test would be wrapped again by the
 * next.
 */
const original = { ...console };
let directory: string;

const put = (name: string, ageInDays: number, size = 1) => {
  const file = path.join(directory, name);
  fs.writeFileSync(file, '');
  // Sets the size without writing the content, so a file near the limit of 80 MiB costs little.
  fs.truncateSync(file, size);
  const time = new Date(Date.now() - ageInDays * DAY);
  // The clean-up judges age by the modification time, so the date in the name alone would not make
  // a file old.
  fs.utimesSync(file, time, time);
};
const read = (name: string) => fs.readFileSync(path.join(directory, name), 'utf8');

beforeEach(() => {
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'log-'));
  // One second before midnight UTC, so a step of two seconds reaches the file of the next day.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2025, 2, 7, 23, 59, 59) });
  for (const method of ['log', 'info', 'warn', 'error', 'debug'] as const) console[method] = () => {};
});
afterEach(() => {
  Object.assign(console, original);
  vi.useRealTimers();
  fs.rmSync(directory, { recursive: true });
});

test('lines of all levels go to the file of their UTC day', () => {
  initLogger(directory);
  console.log('a', 1, { b: [2] });
  console.warn('w');
  vi.setSystemTime(Date.UTC(2025, 2, 8, 0, 0, 1));
  console.debug('next day');
  const error = new Error('outer', { cause: new Error('inner') });
  // `inspect` would print this extra field, so its absence shows that errors are rendered by stack
  // and cause alone.
  console.error('failed:', Object.assign(error, { headers: 'secret' }));

  expect(read('main-2025-03-07.log')).toMatch(
    /^\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}\] \[info\] ={60}\n.* started \(\w+ \w+\)\n.*={60}\n.*\[info\] a 1 \{ b: \[ 2 \] \}\n.*\[warn\] w\n$/,
  );
  const nextDay = read('main-2025-03-08.log');
  expect(nextDay).toMatch(
    /\[debug\] next day\n.*\[error\] failed: Error: outer\n {4}at [\s\S]*\[cause\]: Error: inner/,
  );
  expect(nextDay).not.toContain('secret');
});

test('old main logs go at start, and only they', () => {
  put('main-2025-02-28.log', 7.001);
  put('main-2025-03-01.old.log', 6);
  // This name and the next are old enough, but the ending and the capital letter keep them from
  // matching the pattern.
  put('main-2025-02-01.log.bak', 30);
  put('Main-2025-02-01.log', 30);
  initLogger(directory);
  expect(fs.readdirSync(directory).sort()).toEqual([
    'Main-2025-02-01.log',
    'main-2025-02-01.log.bak',
    'main-2025-03-01.old.log',
    'main-2025-03-07.log',
  ]);
  expect(getRecentMainLogEntries().map(entry => entry.archiveName)).toEqual([
    'main-2025-03-01.old.log',
    'main-2025-03-07.log',
  ]);
});

test('what looks like an old log and cannot be removed or examined does not stop the start', () => {
  const folder = path.join(directory, 'main-2025-02-01.log');
  fs.mkdirSync(folder);
  // Dated to 1970, the folder counts as old, but `rmSync` without `recursive` throws on it.
  fs.utimesSync(folder, 0, 0);
  // The link points to itself, so examining it fails and the listing skips it.
  fs.symlinkSync('main-2025-02-02.log', path.join(directory, 'main-2025-02-02.log'));
  initLogger(directory);
  expect(getRecentMainLogEntries().map(entry => entry.archiveName)).toEqual(['main-2025-03-07.log']);
});

test('a full file moves aside', () => {
  put('main-2025-03-07.old.log', 0);
  // One byte below the limit, so the first line no longer fits and the file is renamed over the
  // existing `.old.log`.
  put('main-2025-03-07.log', 0, LOG_MAX_SIZE - 1);
  initLogger(directory);
  expect(fs.statSync(path.join(directory, 'main-2025-03-07.old.log')).size).toBe(LOG_MAX_SIZE - 1);
  expect(read('main-2025-03-07.log')).toContain('started');
});

test('a lost directory does not stop anyone', () => {
  initLogger(directory);
  fs.rmSync(directory, { recursive: true });
  expect(() => console.log('still here')).not.toThrow();
  // The clean-up after the test removes the directory without `force`, so it has to exist again.
  fs.mkdirSync(directory);
});

test('a closed terminal does not end the process', async () => {
  // With the faked date, initLogger below would create a file for March 2025, which would sort
  // before the child's log and be read instead.
  vi.useRealTimers();
  const script = path.join(directory, 'run.mjs');
  const contents = `
    import { initLogger } from './logger';
    initLogger(${JSON.stringify(directory)});
    for (let i = 0; i < 20; i++) {
      console.log('line', i);
      console.error('line', i);
      await new Promise(resolve => setTimeout(resolve, 5));
    }
    console.log('reached the end');`;
  // Bundling turns the TypeScript modules into one script that plain Node can run.
  await build({
    stdin: { contents, resolveDir: import.meta.dirname },
    outfile: script,
    bundle: true,
    platform: 'node',
    format: 'esm',
  });
  const child = spawn(process.execPath, [script]);
  // Closing both pipes after the first output makes later writes of the child fail, as with a
  // closed terminal.
  child.stdout.once('data', () => {
    child.stdout.destroy();
    child.stderr.destroy();
  });
  const [code] = await once(child, 'exit');
  expect(code).toBe(0);
  // Points the logger of this process at the directory, which getRecentMainLogEntries searches.
  initLogger(directory);
  const [log] = getRecentMainLogEntries();
  expect(fs.readFileSync(log!.filePath, 'utf8')).toContain('reached the end');
});
