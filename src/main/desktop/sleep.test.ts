/*
 * Drives the sleep requests through a fake power object that can refuse. The test shows that the
 * reported state follows the system, that a string is no substitute for a boolean, and that a
 * stored choice is applied again at the next registration.
 */
import { createTestMain } from '@support/main';
import { expect, onTestFinished, test, vi } from 'vitest';
import { registerSleepRequests } from './sleep';

test('the choice to keep the computer awake lasts, unless the system refuses', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const { main, ask, stop } = await createTestMain();
  onTestFinished(stop);
  let refuses = true;
  const power = {
    preventing: false,
    async preventSuspend(on: boolean) {
      // Throwing before the assignment leaves `preventing` false, so a refused request reads back
      // as off.
      if (refuses) throw new Error('No power manager.');
      power.preventing = on;
    },
  };
  main.shell.power = power;
  Object.assign(main.mainWindow, { ready: Promise.resolve() });
  registerSleepRequests(main);
  const set = (enabled: unknown) => ask('app:setPreventSleep', enabled);
  const isOn = async () => (await ask('app:getPreventSleep')).enabled;
  expect(await set(true)).toEqual({ success: false, error: 'No power manager.' });
  expect(await isOn()).toBe(false);

  refuses = false;
  expect(await set('true')).toMatchObject({ success: false });
  expect(await isOn()).toBe(false);
  expect(await set(true)).toEqual({ success: true });
  expect(await isOn()).toBe(true);

  // Clearing the flag and registering again on the same store plays a new start. The stored `true`
  // is applied only after `ready`, hence the poll.
  power.preventing = false;
  registerSleepRequests(main);
  await expect.poll(isOn).toBe(true);
  await set(false);
  registerSleepRequests(main);
  expect(await isOn()).toBe(false);
});
