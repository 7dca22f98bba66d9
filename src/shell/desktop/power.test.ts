import { startSessionBus, type TestBus } from '@support/sessionBus';
import { needPrograms } from '@support/system';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Power } from './power';
import { SessionBus } from './sessionBus';

let desktop: TestBus;
let bus: SessionBus;

beforeEach(async context => {
  needPrograms(context, 'dbus-daemon');
  desktop = await startSessionBus();
  bus = new SessionBus(desktop.address);
});

afterEach(async () => {
  await bus?.close();
  await desktop?.close();
});

test.runIf(process.platform === 'linux').each([
  ['org.gnome.SessionManager', 'Uninhibit', ['Test program', 0, 'Tasks are running', 4]],
  ['org.freedesktop.PowerManagement', 'UnInhibit', ['Test program', 'Tasks are running']],
])('%s keeps the computer awake once, until it may sleep', async (name, release, request) => {
  const calls: unknown[] = [];
  await desktop.serve(name, {
    Inhibit(...args) {
      calls.push(args);
      return ['u', 42];
    },
    [release](cookie) {
      calls.push(cookie);
      return [''];
    },
  });
  const power = new Power(bus, 'Test program');
  await Promise.all([power.preventSuspend(true), power.preventSuspend(true)]);
  expect(power.preventing).toBe(true);
  await power.preventSuspend(false);
  await power.preventSuspend(false);
  expect(power.preventing).toBe(false);
  expect(calls).toEqual([request, 42]);
});

test.runIf(process.platform === 'linux')('a system that refuses does not count as kept awake', async () => {
  const power = new Power(bus, 'Test program');
  await expect(power.preventSuspend(true)).rejects.toThrow('org.freedesktop.PowerManagement');
  expect(power.preventing).toBe(false);
});
