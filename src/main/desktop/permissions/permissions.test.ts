/*
 * Tests the calendar requests through the bridge of a test program, and the microphone rule by
 * calling it directly. The calendar runs on a fake command that fails until the user has allowed
 * access, so a check, a request and a second check show how the status changes.
 */
import type { Page } from '@shell/types';
import { createTestMain } from '@support/main';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { CalendarPermission, registerPermissionIpcHandlers } from './calendar';
import { registerVoiceInputPermissionHandler } from './microphone';

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
});

/** A system whose user allows the calendar when asked, or never does. */
async function open(platform: NodeJS.Platform, isDevelopment: boolean, allows = true) {
  let allowed = false;
  const run = async (_program: string, args: string[]) => {
    // Only the question about the calendars counts as asking; the harmless name() of a check
    // grants nothing.
    if (platform === 'darwin' && args.at(-1)!.includes('calendars()')) allowed = allows;
    // Contains one of the known refusals, as macOS would report it.
    if (!allowed) throw new Error('execution error: not authorized');
    return '16.0';
  };
  const { main, ask, stop } = await createTestMain();
  onTestFinished(stop);
  registerPermissionIpcHandlers(main, new CalendarPermission(run, platform), isDevelopment);
  return { check: () => ask('permissions:checkCalendar'), request: () => ask('permissions:requestCalendar') };
}

test('macOS asks the user for the calendar', async () => {
  const { check, request } = await open('darwin', false);
  expect(await check()).toEqual({ success: true, status: 'not-determined' });
  expect(await request()).toEqual({ success: true, granted: true, status: 'authorized' });
  const development = await open('darwin', true);
  // A single check is enough here: it finds no permission, asks by itself and checks again.
  expect(await development.check()).toEqual({ success: true, status: 'authorized', autoRequested: true });
  const refused = await open('darwin', false, false);
  expect(await refused.request()).toEqual({ success: true, granted: false, status: 'not-determined' });
});

test.each([
  ['win32', 'not-determined'],
  ['linux', 'not-supported'],
] as const)('%s asks nobody', async (platform, status) => {
  // Development mode is on, yet the results lack autoRequested, because only macOS can ask.
  const { check, request } = await open(platform, true);
  expect(await check()).toEqual({ success: true, status });
  expect(await request()).toEqual({ success: true, granted: false, status });
});

test('only the page of the main window may record, and only sound', async () => {
  const { main, stop } = await createTestMain();
  onTestFinished(stop);
  const own = { url: 'http://own' } as Page;
  // Starts by allowing everything, so the refusals below can only come from the registered rule.
  let mayRecord: (page: Page, mediaTypes: string[]) => boolean = () => true;
  main.shell.microphone.decide = rule => {
    mayRecord = rule;
  };
  // The rule compares page objects, not addresses, so this very object must be the current page.
  Object.assign(main.mainWindow, { current: { page: own } });
  registerVoiceInputPermissionHandler(main);
  expect(mayRecord(own, ['audio'])).toBe(true);
  expect(mayRecord(own, ['video'])).toBe(false);
  expect(mayRecord({ url: 'http://other' } as Page, ['audio'])).toBe(false);
});
