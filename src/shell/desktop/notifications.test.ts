import { startNotificationService } from '@support/notificationService';
import { startSessionBus, type TestBus } from '@support/sessionBus';
import { needPrograms } from '@support/system';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Notifications } from './notifications';
import { SessionBus } from './sessionBus';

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

const show = (id: string, onClick = () => {}) =>
  notifications.show({ id, title: '<b>&', body: '<b>& done', persistent: id === 'waiting', onClick });

test('a click reaches the notification it was made on, once', async () => {
  const { screen, click } = await startNotificationService(desktop, ['actions', 'body-markup']);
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
  const { screen } = await startNotificationService(desktop, []);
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
  const old = await startNotificationService(desktop, []);
  const clicked = vi.fn();
  await show('old', () => clicked('old'));
  old.end();
  await expect.poll(() => show('too early').catch(() => 'refused')).toBe('refused');

  const { click } = await startNotificationService(desktop, []);
  await show('new', () => clicked('new'));
  click(1);
  await expect.poll(() => clicked.mock.calls).toEqual([['new']]);
});

test('without a bus a notification fails at once', async () => {
  const nowhere = new Notifications(new SessionBus('unix:path=/nowhere'), 'Test program', () => 'en');
  await expect(nowhere.show({ id: '1', title: '', body: '', onClick() {} })).rejects.toThrow('ENOENT');
});
