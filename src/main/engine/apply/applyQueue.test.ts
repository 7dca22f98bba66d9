/*
 * Tests the queue with an apply function that the tests finish by hand. This lets them look at the
 * moments in between: what has started, what still waits, and what a waiting caller learns.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { OpenClawConfigApplyResult } from '../types';
import { ApplyQueue } from './applyQueue';

let finish: Record<string, (result: OpenClawConfigApplyResult | Error) => void>;
let queue: ApplyQueue;
const succeeded = { success: true, changed: false };

beforeEach(() => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  finish = {};
  queue = new ApplyQueue(
    ({ reason }) =>
      new Promise((resolve, reject) => {
        // An entry appears only when the queue starts that apply, so its presence tells that the
        // apply has begun.
        finish[reason] = result => (result instanceof Error ? reject(result) : resolve(result));
      }),
  );
});

const started = (reason: string) => vi.waitFor(() => expect(finish[reason]).toBeDefined());

test('runs one after another, also after a failure, and lets others wait for the last', async () => {
  const first = queue.run({ reason: 'first' });
  const second = queue.run({ reason: 'second' });
  // Both applies are queued by now, so this waits for the second and never hears of the first
  // one's failure.
  const wait = queue.wait('test');
  await started('first');
  expect(finish.second).toBeUndefined();
  finish.first!(new Error('disk full'));
  expect(await first).toEqual({ success: false, changed: false, error: 'disk full' });
  await started('second');
  const lateWait = queue.wait('test');
  finish.second!(succeeded);
  expect(await second).toEqual(succeeded);
  expect(await Promise.all([wait, lateWait])).toEqual([null, null]);
});

test('tells those who wait of a failure, and those who come later nothing', async () => {
  const run = queue.run({ reason: 'only' });
  const wait = queue.wait('test');
  await started('only');
  finish.only!({ success: false, changed: false });
  expect(await wait).toBe('OpenClaw config sync failed.');
  // `run` clears the barrier after its result. Without this await, the next `wait` might still
  // find the failed apply.
  await run;
  expect(await queue.wait('test')).toBeNull();
});
