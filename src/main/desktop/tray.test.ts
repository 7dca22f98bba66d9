/*
 * Starts the real tray code on a fake shell and reads back what it would show. Clicks, focus calls
 * and events for the page are written to one shared list, `done`, so the tests can check their
 * order as well. The last test looks at the count badge on its own, for macOS and Windows.
 */
import { setLanguage } from '@main/ground/i18n';
import type { Shell } from '@shell/types';
import { createTestMain } from '@support/main';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createCountBadge } from './notifications/attention';
import { startTray } from './tray';

/**
 * The content of the latest `show` call, or undefined before the first one and after `remove`.
 */
let shown: Parameters<Shell['tray']['show']>[0] | undefined;
let done: string[];

async function openTray() {
  const { main, stop } = await createTestMain();
  onTestFinished(stop);
  Object.assign(main.shell, {
    tray: {
      show(content: typeof shown) {
        shown = content;
      },
      remove() {
        shown = undefined;
      },
    },
  });
  Object.assign(main.shell.app, { quit: () => done.push('quit') });
  // Must be replaced before `startTray`, which reads `ready` at once and shows the icon only when
  // it resolves.
  Object.assign(main.mainWindow, {
    current: {},
    ready: Promise.resolve(),
    focus: () => done.push('window'),
  });
  const tray = startTray(main, {
    icon: 'logo.png',
    sendToPage: channel => done.push(channel),
    openWebConsole: () => done.push('console'),
  });
  // The `ready` callback was queued before this return, so the tray is already shown when the
  // caller's await goes on.
  return { main, stop, ...tray };
}

beforeEach(() => {
  setLanguage('en');
  shown = undefined;
  done = [];
});

const labels = () => shown?.items.map(({ label }) => label ?? '-');
/**
 * A separator has no label, so choosing "-" finds no item and does nothing.
 */
const choose = (label: string) => shown?.items.find(item => item.label === label)?.click?.();

test('the menu leads to the window, a new task, the web console, the settings and the end', async () => {
  const { main } = await openTray();
  expect(shown).toMatchObject({ tooltip: 'Kelvra Vorlo Code' });
  expect(labels()).toEqual(['Open Kelvra Vorlo Code', 'New task', 'Open web console', '-', 'Settings', '-', 'Quit']);
  // Five of the seven entries can be clicked, yet seven events result: "New task" and "Settings"
  // each focus the window first and then send their event.
  for (const label of labels()!) choose(label);
  expect(done).toEqual(['window', 'window', 'app:newTask', 'console', 'window', 'app:openSettings', 'quit']);

  // Without a window the choice ends before the focus call, so not even "window" is recorded.
  Object.assign(main.mainWindow, { current: undefined });
  done = [];
  choose('New task');
  expect(done).toEqual([]);

  // The language is set first, because the change of the configuration makes the tray translate
  // its items again.
  setLanguage('zh');
  main.store.set('app_config', { language: 'zh' });
  expect(labels()).toContain('新建任务');
});

test('tasks that are done come first, until they were seen', async () => {
  const { updateTrayReminder } = await openTray();
  const onClick = () => done.push('latest');
  updateTrayReminder({ count: 3, onClick });
  expect(shown!.tooltip).toBe('Completed tasks: 3');
  expect(labels()!.slice(0, 3)).toEqual(['View completed task', '-', 'Open Kelvra Vorlo Code']);
  shown!.onClick();
  choose('View completed task');
  // A count of 0 drops the reminder although a click handler is given, so the next click opens the
  // window.
  updateTrayReminder({ count: 0, onClick });
  shown!.onClick();
  expect(done).toEqual(['latest', 'latest', 'window']);
  expect(labels()![0]).toBe('Open Kelvra Vorlo Code');
});

test('an icon in the Dock or taskbar counts them too', () => {
  const attention = { badge: vi.fn(), overlay: vi.fn(), flash: vi.fn() };
  // The Dock gets the full number, 101, and an empty text for 0. Windows gets a drawn overlay that
  // ends at "99+" in a smaller font, and null for 0.
  for (const count of [101, 0]) createCountBadge(attention, 'darwin')(count);
  expect(attention.badge.mock.calls).toEqual([['101'], ['']]);
  for (const count of [5, 101, 0]) createCountBadge(attention, 'win32')(count);
  expect(attention.overlay.mock.calls).toEqual([
    [expect.stringMatching(/font-size="18">5</), 'There are completed tasks'],
    [expect.stringMatching(/font-size="12">99\+</), 'There are completed tasks'],
    [null, ''],
  ]);
  expect(attention.flash.mock.calls).toEqual([[true], [true], [false]]);
});
