/*
 * Checks in a real page that the microphone opens only while the program's rule agrees, and that
 * asking for a camera as well fails.
 */
import { startTestShell, type TestShell } from '@support/shell';
import { afterAll, beforeAll, expect, test } from 'vitest';

let started: TestShell;
beforeAll(async () => {
  // The browser offers artificial devices, so the result doesn't depend on the machine's hardware.
  started = await startTestShell(undefined, ['--use-fake-device-for-media-stream']);
});
afterAll(() => started.close());

test('a page records sound only if the program allows it, and never pictures', async () => {
  const { page } = await started.open();
  const record = (constraints: string) =>
    page.run(`navigator.mediaDevices.getUserMedia(${constraints}).then(({ active }) => active, ({ name }) => name)`);
  expect(await record('{ audio: true }')).toBe('NotAllowedError');

  let allowed = true;
  // The rule reads `allowed` at each request, so changing the variable later is enough to withdraw
  // the permission.
  started.shell.microphone.decide((asking, mediaTypes) => allowed && asking === page && mediaTypes.includes('audio'));
  expect(await record('{ audio: true }')).toBe(true);
  expect(await record('{ audio: true, video: true }')).toBe('NotAllowedError');
  allowed = false;
  expect(await record('{ audio: true }')).toBe('NotAllowedError');
});
