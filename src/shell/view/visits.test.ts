/*
 * Checks that a step back waits for an arrival that the browser's history doesn't show yet. A fake
 * session serves `history` and records the entry that `go` picks, while the test settles
 * `hearPage` by hand through `note`.
 */
import type { CDPSession } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { Visits } from './visits';

test('a page that the browser notes late has its own place in the history', async () => {
  const history = { entries: [{ id: 1 }], currentIndex: 0 };
  const wentTo: number[] = [];
  const send = async (_method: string, params?: { entryId: number }) => {
    if (params) wentTo.push(params.entryId);
    return structuredClone(history);
  };
  let note = () => {};
  const answer = () => new Promise<void>(resolve => (note = resolve));
  const visits = new Visits({ send } as unknown as CDPSession, () => {}, answer);

  const first = visits.arrive('http://a.example/first');
  await Promise.resolve().then(() => note());
  await first;
  const second = visits.arrive('http://a.example/second');
  const back = visits.go(-1);
  // Entry 2 is still missing here. If `go(-1)` didn't wait for the arrival, it would look up
  // `visits[-1]` and return false.
  await new Promise(resolve => setTimeout(resolve, 100));
  history.entries.push({ id: 2 });
  history.currentIndex = 1;
  note();
  await second;
  expect(await back).toBe(true);
  expect(wentTo).toEqual([1]);
});
