/*
 * Tests the tray icon and the notifications against real desktop programs, on a screen and a
 * session bus of their own. The setup brings these up before the workbench, which needs their
 * addresses in its environment. The tests read the notifications through dunstctl and the icon
 * through the panel. If a needed program is missing, the setup ends early, so the room and the
 * panel stay unset and there is nothing to stop.
 */
import { execFileSync, spawn } from 'node:child_process';
import { startPanel } from '@support/panel';
import { startScreen } from '@support/screen';
import { startSessionBus } from '@support/sessionBus';
import { missingPrograms, needPrograms } from '@support/system';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { afterAll, beforeAll, beforeEach, test } from 'vitest';

const PROGRAMS = ['dbus-daemon', 'Xvfb', 'openbox', 'dunst', 'dunstctl'];

let room: TaskRoom;
let panel: Awaited<ReturnType<typeof startPanel>>;
let env: Record<string, string>;
/**
 * Run from first to last, so whatever depends on the others has to stand ahead of them.
 */
const stops: (() => unknown)[] = [];

/** A small desktop: a screen, a window manager, a panel and a service for notifications. */
beforeAll(async () => {
  if (missingPrograms(...PROGRAMS).length) return;
  const desktop = await startSessionBus();
  const screen = await startScreen();
  env = { ...screen.env, DBUS_SESSION_BUS_ADDRESS: desktop.address };
  panel = await startPanel(desktop);
  const programs = ['openbox', 'dunst'].map(name => spawn(name, { env: { ...process.env, ...env }, stdio: 'ignore' }));
  // Registered before the room opens, so that afterAll still ends these if the opening fails.
  stops.push(
    ...programs.map(program => () => program.kill()),
    screen.stop,
    () => panel.end(),
    () => desktop.close(),
  );
  room = await TaskRoom.open({ env });
  // Put at the front, because the room has to close while its screen and its bus are still there.
  stops.unshift(() => room.close());
  const { page } = room.workbench;
  await room.workbench.agreeToPrivacy();
  await page.waitForSelector('textarea');
});
afterAll(async () => {
  for (const stop of stops) await stop();
});
beforeEach(context => needPrograms(context, ...PROGRAMS));

const notifications = (...args: string[]) =>
  execFileSync('dunstctl', args, { env: { ...process.env, ...env }, encoding: 'utf8' }).trim();
const showsNotifications = (count: number) =>
  until(() => notifications('count', 'displayed') === `${count}`, `${count} notifications`);
const showsTooltip = (text: string) => until(async () => (await panel.icon()).tooltip === text, text);

test('tasks that end while the window is closed are told, counted and found', async () => {
  const { page } = room.workbench;
  await page.evaluate(() => window.desktopBridge.window.close());
  for (const name of ['one', 'two', 'three']) {
    room.model.play(`This is answer ${name}.`);
    await room.ended(await room.start(`Task ${name}`));
  }
  await showsTooltip('Completed tasks: 3');
  await showsNotifications(3);

  // The first from above is the oldest.
  notifications('action', '0');
  // Acting on one notification brings up its task, and the checks below want the other two
  // notifications and the count in the tooltip gone as well.
  await page.locator('main ::-p-text(This is answer one.)').setTimeout(15_000).wait();
  await showsTooltip('Kelvra Vorlo Code');
  await showsNotifications(0);
});

const QUESTIONS = [{ question: 'Which colour?', options: [{ label: 'Red' }, { label: 'Blue' }] }];

test.each([
  ['a question', { tool: 'AskUserQuestion', input: { questions: QUESTIONS } }, 'Blue'],
  ['an approval', { tool: 'exec', input: { command: 'rm kept.txt' } }, 'Deny'],
])('the notification of %s goes with the answer in the window', async (_, call, answer) => {
  const { page } = room.workbench;
  // Matters for the second case, whose command has to wait for an approval.
  room.askBeforeCommands();
  room.model.play(call, 'Painted.');
  await page.evaluate(() => window.desktopBridge.window.minimize());
  const id = await room.start('Paint the door');
  await showsNotifications(1);
  await (await panel.icon()).click();
  await userOf(() => page).answer(answer);
  await room.ended(id);
  await showsNotifications(0);
});
