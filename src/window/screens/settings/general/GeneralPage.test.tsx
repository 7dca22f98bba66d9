// @vitest-environment happy-dom
import type { CoworkTempDirUsage, CoworkTempStoragePreview } from '@shared/cowork/records';
import { findButton, openSettings, pressButton } from '@support/settingsDialog';
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/**
 * Answers to what the page reads when it opens. Tests spread this first and put their own channels
 * after it, so that theirs win.
 */
const system = {
  'app:getAutoLaunch': () => ({ success: true, enabled: true }),
  'app:getPreventSleep': () => ({ success: true, enabled: false }),
  'web-console:getStatus': () => ({ running: false, clients: 0 }),
};
/**
 * Looks at the rendered switch, not at what the bridge was told.
 */
const isOn = (name: string) => findButton(name).getAttribute('aria-checked') === 'true';

// The page logs changes and warns of failures that these tests cause on purpose.
beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
});

test('a switch shows what the system has made of it, and why', async () => {
  await openSettings('general', {
    ...system,
    'app:setAutoLaunch': () => ({ success: false, enabled: true, errorCode: 'update_failed' }),
    'app:setPreventSleep': () => ({ success: false, error: 'no such service' }),
  });
  // The refusal comes with enabled: true, so the switch stays on. It has no error text, so the
  // message stands alone.
  expect(isOn('Start at login')).toBe(true);
  await pressButton('Start at login');
  expect(isOn('Start at login')).toBe(true);
  expect(document.querySelector('[role="alert"]')?.textContent).toBe('Start at login could not be changed');
  await pressButton('Keep the computer awake');
  // This answer has no enabled, so the switch keeps its former state, and the error text follows
  // the message.
  expect(isOn('Keep the computer awake')).toBe(false);
  expect(document.querySelector('[role="alert"]')?.textContent).toContain(': no such service');
});

test('a press on a switch that brings the user back to the window counts, however slow the system is', async () => {
  // Does nothing until the promise below is made, which puts its resolve function here.
  let answerLate = (_answer: object) => {};
  const get = vi.fn<() => unknown>(system['app:getPreventSleep']);
  await openSettings('general', {
    ...system,
    'app:getPreventSleep': get,
    'app:setPreventSleep': (enabled: boolean) => ({ success: true, enabled }),
  });
  // Swapped after the page has opened, so that the first read is answered and the one on focus
  // hangs.
  get.mockReturnValue(new Promise<object>(resolve => (answerLate = resolve)));
  await act(async () => void dispatchEvent(new Event('focus')));
  await pressButton('Keep the computer awake');
  // The hanging read began at turn 0, and the press has moved the count to 2, so its false is
  // dropped.
  await act(async () => answerLate({ success: true, enabled: false }));
  expect(isOn('Keep the computer awake')).toBe(true);
});

test('only chosen folders are cleaned, and none where a task runs', async () => {
  const dir = (name: string, fields: Partial<CoworkTempDirUsage> = {}): CoworkTempDirUsage => ({
    cwd: `/${name}`,
    tempDir: `/${name}/.temp`,
    totalBytes: 2048,
    totalFiles: 2,
    cleanableBytes: 2048,
    cleanableFiles: 2,
    isActive: false,
    truncated: false,
    ...fields,
  });
  const dirs = [dir('a'), dir('b'), dir('busy', { isActive: true, cleanableBytes: 0, cleanableFiles: 0 })];
  // The sums of the three folders: 3 × 2048 = 6144 bytes in all, 2 × 2048 = 4096 of them
  // cleanable.
  const usage: CoworkTempStoragePreview = {
    dirs,
    bytes: 6144,
    files: 6,
    cleanableBytes: 4096,
    cleanableFiles: 4,
    truncated: false,
  };
  // Looked up at each call, so that a later assignment changes what the next try gets.
  let answer: object = { success: false, error: 'locked' };
  const { calls } = await openSettings('general', {
    ...system,
    'cowork:tempStorage:usage': () => ({ success: true, ...usage }),
    'cowork:tempStorage:clean': () => answer,
  });
  await pressButton('Clean up…');
  expect(findButton('/busy/.temp').disabled).toBe(true);
  // Both idle folders start out ticked, so this press takes the tick away from b.
  await pressButton('/b/.temp');
  await pressButton('Delete');
  expect(document.querySelector('[role="alert"]')?.textContent).toBe('The temporary files could not be cleaned up');
  answer = { success: true, deletedFiles: 2, freedBytes: 2048 };
  await pressButton('Delete');
  // The second try sends the same choice: a failure leaves the dialog open with its ticks.
  expect(calls.findLast(({ channel }) => channel === 'cowork:tempStorage:clean')?.args).toEqual([{ cwds: ['/a'] }]);
  expect(findButton('Delete')).toBeUndefined();
  expect(document.body.textContent).toContain('Files deleted: 2, 2.0 KB freed');
});
