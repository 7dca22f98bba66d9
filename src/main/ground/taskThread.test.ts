import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { TaskThread } from './taskThread';

const SCRIPT = `
const { parentPort, threadId } = require('node:worker_threads');
parentPort.on('message', ({ task }) => {
  parentPort.postMessage({ result: threadId });
  if (task === 'leaveWork') setImmediate(() => { throw new Error('late'); });
});`;

test('a thread that breaks after its task is replaced by the next one', async () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'thread-'));
  const script = path.join(folder, 'thread.cjs');
  fs.writeFileSync(script, SCRIPT);
  const thread = new TaskThread<{ leaveWork(): number; work(): number }>(script);
  onTestFinished(async () => {
    await thread.dispose();
    fs.rmSync(folder, { recursive: true });
  });
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const first = await thread.run('leaveWork', []);
  await vi.waitFor(() => expect(warn).toHaveBeenCalled());
  expect(await thread.run('work', [])).not.toBe(first);
});
