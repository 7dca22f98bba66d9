/*
 * Sends the auto-launch requests to a test main and checks the answers, the stored choice and what
 * reaches the system. The system is played by a fake login item: `item` is the state it reports,
 * which a test may change before it asks, and `written` collects the changes it accepts. The
 * platform is passed in, so the rules of each system can be tested on any machine.
 */
import { createTestMain } from '@support/main';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { formatAutoLaunchStatusForLog, isAutoLaunched, registerLoginItemRequests } from './loginItem';

let item: { openAtLogin: boolean; status?: string; executableWillLaunchAtLogin?: boolean };
let written: unknown[];

beforeEach(() => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  item = { openAtLogin: false };
  written = [];
});

async function open(platform: NodeJS.Platform) {
  const { main, ask, stop } = await createTestMain();
  onTestFinished(stop);
  main.shell.loginItem = {
    wasOpenedAtLogin: false,
    read: async () => item,
    async write(change) {
      // On Linux only the first change succeeds, which lets a test see a later one fail.
      if (platform === 'linux' && written.length) throw new Error('Read-only file system.');
      written.push(change);
      item.openAtLogin = change.openAtLogin;
      // Windows is judged by this field alone, so without it a successful change would be answered
      // as a failure.
      if (platform === 'win32') item.executableWillLaunchAtLogin = change.openAtLogin;
    },
  };
  registerLoginItemRequests(main, platform);
  return { main, set: (enabled: unknown) => ask('app:setAutoLaunch', enabled), get: () => ask('app:getAutoLaunch') };
}

test('only what the system confirms counts as chosen', async () => {
  const { main, set, get } = await open('linux');
  expect(await set('true')).toEqual({ success: false, error: 'Invalid parameter: enabled must be boolean' });
  expect(await set(true)).toEqual({ success: true, enabled: true });
  expect(main.store.get('auto_launch_enabled')).toBe(true);
  expect(await set(false)).toEqual({ success: false, error: 'Read-only file system.' });
  // The failed change must leave the earlier choice in place, in the store as well as in the
  // system.
  expect(main.store.get('auto_launch_enabled')).toBe(true);
  expect(await get()).toEqual({ success: true, enabled: true });
  expect(written).toEqual([{ openAtLogin: true, args: [] }]);
});

test('macOS may ask the user first', async () => {
  const { main, set } = await open('darwin');
  // The write still sets `openAtLogin` to true, but the status goes before it, so the item doesn't
  // count as enabled.
  item.status = 'requires-approval';
  expect(await set(true)).toEqual({ success: false, enabled: false, errorCode: 'requires_approval' });
  expect(main.store.get('auto_launch_enabled')).toBeUndefined();
});

test('Windows gives the start at login an argument, by which it is known', async () => {
  const { set } = await open('win32');
  expect(await set(true)).toEqual({ success: true, enabled: true });
  expect(written).toEqual([{ openAtLogin: true, args: ['--auto-launched'] }]);
  const { shell } = (await open('win32')).main;
  expect(isAutoLaunched(shell, ['node', '--auto-launched'], 'win32')).toBe(true);
  // macOS ignores the argument and asks the shell, which says here that the program was not opened
  // at login.
  expect(isAutoLaunched(shell, ['node', '--auto-launched'], 'darwin')).toBe(false);
});

test('the log names each entry', () => {
  const entry = { name: 'a', path: '', scope: 'user', enabled: false };
  expect(formatAutoLaunchStatusForLog({ openAtLogin: true })).toBe(
    'status=unknown, openAtLogin=true, executableWillLaunchAtLogin=unknown',
  );
  const launchItems = [
    { ...entry, args: [] },
    { ...entry, args: ['x', 'y'] },
  ];
  expect(formatAutoLaunchStatusForLog({ openAtLogin: true, launchItems })).toMatch(
    /launchItems=a:disabled:\(no-args\),a:disabled:x y$/,
  );
});
