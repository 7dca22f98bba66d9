/*
 * Follows the notification of a finished task on a session bus of its own, from its appearance
 * through the click to its removal. The program gets the address of that bus in its environment,
 * and what it shows lands in `screen`, a map from number to notification.
 */
import { startNotificationService } from '@support/notificationService';
import { startSessionBus } from '@support/sessionBus';
import { needPrograms } from '@support/system';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { expect, onTestFinished, test } from 'vitest';

test('a click on the notification of a finished task opens it, and none outlives the program', async context => {
  needPrograms(context, 'dbus-daemon');
  const desktop = await startSessionBus();
  onTestFinished(() => desktop.close());
  const { screen, click } = await startNotificationService(desktop, ['actions']);
  const room = await TaskRoom.open({ env: { DBUS_SESSION_BUS_ADDRESS: desktop.address } });
  onTestFinished(() => room.close());
  const { page } = room.workbench;
  await page.evaluate(async () => {
    const { store } = window.desktopBridge;
    await store.set('privacy_agreed', true);
    const settings = (await store.get('app_config')) as object;
    // Without a screen, the window always has the focus.
    await store.set('app_config', { ...settings, notificationSettings: { taskCompletionNotificationMode: 'always' } });
  });
  // The settings went straight into the store, so the page starts again with them.
  await page.reload();

  room.model.play('The answer is 42.');
  await room.start('What is the answer?');
  const [number, notification] = await until(() => [...screen][0], 'the notification');
  // Fields 3 to 5 are the title, the body and the actions, the last as a key followed by its
  // label.
  expect(notification.slice(3, 6)).toEqual(['What is the answer?', 'Click to see the result', ['default', 'Open']]);
  click(number);
  await page.locator('main ::-p-text(The answer is 42.)').setTimeout(15_000).wait();

  room.model.play('It still is.');
  await room.start('And now?');
  await until(() => [...screen.values()].some(([, , , title]) => title === 'And now?'), 'another notification');
  await room.workbench.stop();
  // Nobody clicked the second notification, so an empty map shows that it went away with the
  // program.
  expect(screen.size).toBe(0);
});
