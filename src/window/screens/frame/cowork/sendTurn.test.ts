// @vitest-environment happy-dom
import type { CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { expect, test } from 'vitest';
import { continueTask } from './sendTurn';

test('a message goes once, and to the task in which it was written', async () => {
  const bridge = installTestBridge({ 'cowork:session:continue': () => ({ success: true }) });
  const open = { id: 'b', status: 'idle', messages: [], codingOptimized: false } as unknown as CoworkSession;
  store.dispatch(coworkSlice.actions.setCurrentSession(open));
  const sent = [continueTask('a')('one'), continueTask('a')('one'), continueTask('b')('two')];
  expect(await Promise.all(sent)).toEqual([true, false, true]);
  expect(await continueTask('a')('three')).toBe(true);
  const requests = bridge.calls.filter(({ channel }) => channel === 'cowork:session:continue');
  expect(requests.map(({ args }) => args[0])).toMatchObject([
    { sessionId: 'a', prompt: 'one', codingOptimized: true },
    { sessionId: 'b', prompt: 'two', codingOptimized: false },
    { sessionId: 'a', prompt: 'three' },
  ]);
});
