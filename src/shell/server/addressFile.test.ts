/*
 * Lets a worker thread, which tries each file until it can be read, race against `readAddress`,
 * which creates the files, and compares what both got.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { expect, onTestFinished, test } from 'vitest';
import { readAddress } from './addressFile';

/** Another launch, which reads each file as soon as it is there. */
const LAUNCH = `
const { readFileSync } = require('node:fs');
const { parentPort, workerData } = require('node:worker_threads');
parentPort.postMessage('ready');
const read = file => {
  for (;;) try { return readFileSync(file, 'utf8'); } catch {}
};
parentPort.postMessage(workerData.map(read));
`;

test('another launch at the same moment finds the whole address', async () => {
  const root = mkdtempSync(join(tmpdir(), 'address-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const folders = Array.from({ length: 200 }, (_, number) => join(root, String(number)));
  const files = folders.map(folder => join(folder, 'shell/address.json'));
  const launch = new Worker(LAUNCH, { eval: true, workerData: files });
  // Without this wait, all files could be complete before the worker has started, and nothing
  // would be tested.
  await new Promise(resolve => launch.once('message', resolve));
  const read = new Promise<string[]>(resolve => launch.once('message', resolve));
  const addresses = folders.map(readAddress);
  // An empty text stays as it is, so a file that was read too early shows up as a difference and
  // not as a parse error.
  expect((await read).map(text => text && JSON.parse(text))).toEqual(addresses);
});
