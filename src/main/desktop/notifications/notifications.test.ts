/*
 * Runs the real manager and its real ShownNotifications against a fake system whose screen is a
 * map. The tests change the window, the settings or the refusal, call the manager, and read back
 * the map, the opened targets and the latest tray reminder. The state is built anew before each
 * test. The fake fills its map before anything is awaited, so what is shown can be checked right
 * after the call.
 */
import { defaultNotificationSettings } from '@shared/app/notificationSettings';
import { ASK_USER_QUESTION_TOOL_NAME, SESSION_AGNOSTIC_PERMISSION_SESSION_ID } from '@shared/cowork/constants';
import type { ShellWindow } from '@shell/types';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { t } from '../texts';
import type { TrayReminder } from '../tray';
import { DesktopNotificationManager, type NotificationDeps } from './desktopNotificationManager';

type Notification = Parameters<NotificationDeps['system']['show']>[0];

let screen: Map<string, Notification>;
let window: { visible: boolean; minimised: boolean; focused: boolean };
let settings: typeof defaultNotificationSettings;
/**
 * Holds ids of opened sessions as well as reasons for focusing the window.
 */
let opened: string[];
let reminder: TrayReminder;
let refuse: boolean;
let manager: DesktopNotificationManager;

beforeEach(() => {
  for (const method of ['log', 'debug', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  screen = new Map();
  window = { visible: true, minimised: false, focused: false };
  settings = { ...defaultNotificationSettings };
  opened = [];
  reminder = { count: 0, onClick() {} };
  refuse = false;
  manager = new DesktopNotificationManager({
    system: {
      supported: true,
      async show(notification) {
        if (refuse) throw new Error('No service.');
        screen.set(notification.id, notification);
      },
      close: id => void screen.delete(id),
    },
    icon: undefined,
    // These functions read the variables at each call, so a test can change them after the manager
    // was made.
    getWindow: () => window as ShellWindow,
    getSettings: () => settings,
    // The blank title is trimmed to nothing and so brings up the general one.
    findSession: id => ({ title: id === 'untitled' ? ' ' : `Task ${id}`, isHelper: id === 'helper' }),
    focusMainWindow: reason => void opened.push(reason),
    openSession: id => void opened.push(id),
    updateTrayReminder: changed => {
      reminder = changed;
    },
    showCount() {},
  });
});

const shown = () => [...screen.keys()];
const ask = (requestId: string, sessionId = 'a', toolName = 'exec') =>
  manager.handlePermissionRequest(sessionId, { requestId, toolName });

test.each([
  ['off', false, []],
  ['unfocused', true, []],
  ['unfocused', false, ['complete-a']],
  ['always', true, ['complete-a']],
] as const)('with the mode "%s" and a focused window (%s), a finished task shows %j', (mode, focused, expected) => {
  settings.taskCompletionNotificationMode = mode;
  window.focused = focused;
  manager.handleComplete('a');
  // Runs in every row, yet no expected list contains it: helpers stay silent in all modes.
  manager.handleComplete('helper');
  expect(shown()).toEqual(expected);
  // In the last row nothing is pending, so this also covers completions that are merely shown.
  manager.handleWindowFocused();
  expect(shown()).toEqual([]);
});

test('a finished task is told once until the user has looked', () => {
  manager.handleComplete('a');
  // Empties the fake screen behind the manager's back, so a second notification would be noticed.
  screen.clear();
  manager.handleComplete('a');
  expect(shown()).toEqual([]);
  manager.markSessionViewed('a');
  manager.handleComplete('a');
  manager.handleComplete('untitled');
  expect([...screen.values()].map(({ title }) => title)).toEqual(['Task a', t('taskCompletionNotificationTitle')]);
  screen.get('complete-a')!.onClick();
  expect(opened).toEqual(['a']);
  manager.handleSessionDeleted('untitled');
  // The fake does not remove a notification on a click, hence the first is still there.
  expect(shown()).toEqual(['complete-a']);
});

test('no notification leads to a deleted task, not even one that came while the window had the focus', () => {
  settings.taskCompletionNotificationMode = 'always';
  for (const focused of [false, true]) {
    window.focused = focused;
    manager.handleComplete('a');
    // Told even with the focus, because no session is active.
    ask('1');
    expect(shown()).toEqual(['complete-a', 'permission-a-1']);
    manager.handleSessionDeleted('a');
    expect(shown()).toEqual([]);
  }
});

test('the tray counts the tasks that nobody has seen, and leads to the latest', () => {
  // Gives the three tasks times one second apart. Within the same millisecond the first recorded
  // would count as the latest.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  settings.taskCompletionNotificationMode = 'always';
  for (const id of ['a', 'b', 'c']) {
    manager.handleComplete(id);
    vi.advanceTimersByTime(1_000);
  }
  expect(reminder.count).toBe(3);
  manager.markSessionViewed('c');
  expect(reminder.count).toBe(2);
  reminder.onClick();
  // The newest, "c", has been viewed, which leaves "b" ahead of "a".
  expect(opened).toEqual(['b']);

  manager.handleWindowFocused();
  expect(reminder.count).toBe(0);
  window.focused = true;
  manager.handleComplete('a');
  expect(reminder.count).toBe(0);
});

test('a request is told unless its session is on screen, and goes with its answer', () => {
  manager.setActiveSession('a');
  window.focused = true;
  // Request 1 belongs to the active session and 3 to none, which counts as viewed too; only 2 is
  // for a session out of sight.
  ask('1');
  ask('2', 'b');
  ask('3', SESSION_AGNOSTIC_PERMISSION_SESSION_ID, ASK_USER_QUESTION_TOOL_NAME);
  expect(shown()).toEqual(['permission-b-2']);
  manager.handlePermissionResolved('2');
  expect(shown()).toEqual([]);

  manager.setActiveSession(null);
  ask('3', SESSION_AGNOSTIC_PERMISSION_SESSION_ID, ASK_USER_QUESTION_TOOL_NAME);
  screen.get(`permission-${SESSION_AGNOSTIC_PERMISSION_SESSION_ID}-3`)!.onClick();
  expect(opened).toEqual(['waiting notification']);
});

test('an answer may come before its request, once', () => {
  manager.handlePermissionResolved('1');
  ask('1');
  expect(shown()).toEqual([]);
  // The first attempt used up the remembered answer.
  ask('1');
  expect(shown()).toEqual(['permission-a-1']);
});

test('a request that could not be shown counts as not told, and the 51st notification replaces the first', async () => {
  refuse = true;
  ask('refused');
  // The refusal is handled asynchronously, so its warning is awaited first.
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalledOnce());
  refuse = false;
  // Makes 51 requests, 0 to 50. The limit of 50 closes number 0, so number 1 becomes the oldest;
  // the refused one takes up no place.
  for (let index = 0; index <= 50; index += 1) ask(String(index));
  expect(shown()).toHaveLength(50);
  expect(shown()[0]).toBe('permission-a-1');
});
