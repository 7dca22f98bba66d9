import { startSessionBus, type TestBus } from '@support/sessionBus';
import { needPrograms } from '@support/system';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Notifications } from './notifications';
import { SessionBus } from './sessionBus';

const NAME = 'org.freedesktop.Notifications';
const PATH = '/org/freedesktop/Notifications';

let desktop: TestBus;
let bus: SessionBus;
let notifications: Notifications;

beforeEach(async context => {
  needPrograms(context, 'dbus-daemon');
  desktop = await startSessionBus();
  bus = new SessionBus(desktop.address);
  notifications = new Notifications(bus, 'Test program', () => 'en');
});

afterEach(async () => {
  await bus?.close();
  await desktop?.close();
});

/** A notification service that numbers from 1 and tells what is on screen. */
async function startService(capabilities: string[]) {
  const screen = new Map<number, unknown[]>();
  let last = 0;
  const service = await desktop.serve(NAME, {
    GetCapabilities: () => ['as', capabilities],
    Notify(...notification) {
      last += 1;
      screen.set(last, notification);
      return ['u', last];
    },
    CloseNotification(number) {
      screen.delete(number);
      return [''];
    },
  });
  const click = (number: number) => service.signal(PATH, NAME, 'ActionInvoked', 'us', number, 'default');
  return { screen, click, end: service.end };
}

const show = (id: string, onClick = () => {}) =>
  notifications.show({ id, title: '<b>&', body: '<b>& done', persistent: id === 'waiting', onClick });

test('a click reaches the notification it was made on, once', async () => {
  const { screen, click } = await startService(['actions', 'body-markup']);
  const clicked = vi.fn();
  await show('done', () => clicked('done'));
  await show('waiting', () => clicked('waiting'));
  expect([...screen.values()]).toEqual([
    ['Test program', 0, '', '<b>&', '&lt;b&gt;&amp; done', ['default', 'Open'], {}, -1],
    ['Test program', 0, '', '<b>&', '&lt;b&gt;&amp; done', ['default', 'Open'], {}, 0],
  ]);
  click(2);
  click(2);
  click(7);
  click(1);
  await expect.poll(() => clicked.mock.calls).toEqual([['waiting'], ['done']]);
});

test('a notification goes even if it is closed before the service has numbered it', async () => {
  const { screen } = await startService([]);
  const shown = show('done');
  notifications.close('done');
  await shown;
  await expect.poll(() => screen.size).toBe(0);

  await show('done');
  expect([...screen.values()]).toMatchObject([{ 4: '<b>& done', 5: [] }]);
  await show('done');
  await expect.poll(() => [...screen.keys()]).toEqual([3]);
  await notifications.closeAll();
  expect(screen.size).toBe(0);
});

test('a new service knows nothing of the numbers of the old one', async () => {
  const old = await startService([]);
  const clicked = vi.fn();
  await show('old', () => clicked('old'));
  old.end();
  await expect.poll(() => show('too early').catch(() => 'refused')).toBe('refused');

  const { click } = await startService([]);
  await show('new', () => clicked('new'));
  click(1);
  await expect.poll(() => clicked.mock.calls).toEqual([['new']]);
});

test('without a bus a notification fails at once', async () => {
  const nowhere = new Notifications(new SessionBus('unix:path=/nowhere'), 'Test program', () => 'en');
  await expect(nowhere.show({ id: '1', title: '', body: '', onClick() {} })).rejects.toThrow('ENOENT');
});
