/*
 * Runs the link registration of each system against a fake tool runner, so that no system tool is
 * started. Every test gets a fresh temporary folder, in which the Linux and macOS functions leave
 * the file that marks a finished registration. The Windows function has no such file and asks the
 * registry, so the fake answers its queries from the calls it recorded before. The last test
 * covers the command words of a restart.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { wordsOfThisStart } from '@shell/app/ownCommand';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { runTool } from '../run';
import { registerLinuxLinks } from './linux';
import { registerMacLinks } from './macos';
import { registerWindowsLinks } from './windows';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'links-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const own = { id: 'workbench', name: 'Workbench', words: ['/bin/node', "/it's.js"], variables: {} };
const tools = (refuse?: string) => {
  const seen: string[] = [];
  const run = vi.fn<typeof runTool>(async (tool, args) => {
    if (tool === refuse) return { ok: false, reason: 'Refused.' };
    // Finds nothing on the first run, so the keys are added. On the second run the recorded `add`
    // line with the command comes back.
    if (tool === 'reg' && args[0] === 'query')
      return { ok: true, output: seen.filter(line => line.includes(args[1]!)).join('\n') };
    seen.push(args.join(' '));
    return { ok: true, output: '' };
  });
  return run;
};

// The number counts the tool calls of a first run. For Windows that is one query and three adds
// for each of two schemes, so 8.
test.each([
  ['Linux', 1, (run: typeof runTool) => registerLinuxLinks(own, ['one', 'two'], run, folder)],
  ['macOS', 6, (run: typeof runTool) => registerMacLinks(own, ['one', 'two'], run, folder)],
  ['Windows', 8, (run: typeof runTool) => registerWindowsLinks(own, ['one', 'two'], run)],
])('on %s links are registered once', async (_system, steps, register) => {
  const run = tools();
  await register(run);
  expect(run).toHaveBeenCalledTimes(steps);
  // Forgets the calls but not what `seen` recorded. Afterwards Linux and macOS call nothing, which
  // `every` accepts, and Windows only queries.
  run.mockClear();
  await register(run);
  expect(run.mock.calls.every(([, [verb]]) => verb === 'query')).toBe(true);
});

test.each([
  ['xdg-mime', (run: typeof runTool) => registerLinuxLinks(own, ['one'], run, folder)],
  ['codesign', (run: typeof runTool) => registerMacLinks(own, ['one'], run, folder)],
])('where %s fails, the next start tries again', async (tool, register) => {
  await expect(register(tools(tool))).rejects.toThrow('Refused.');
  const run = tools();
  await register(run);
  expect(run).toHaveBeenCalled();
});

// The quote in `/it's.js` is escaped for the shell first, as `'\''`, and the AppleScript string
// then doubles the backslash.
test('a small application of macOS passes its links on as one word', async () => {
  await registerMacLinks(own, ['one'], tools(), folder);
  expect(readFileSync(join(folder, 'shell/links.applescript'), 'utf8')).toContain(
    String.raw`do shell script "'/bin/node' '/it'\\''s.js'" & " " & quoted form of address`,
  );
});

test('a program that starts again leaves out what the last start was for', () => {
  const argv = ['node', '/start.js', 'start', 'vudizizad://auth/callback?code=x', '--auto-launched'];
  expect(wordsOfThisStart({ ...process, execPath: '/bin/node', execArgv: ['--stack'], argv })).toEqual([
    '/bin/node',
    '--stack',
    '/start.js',
    'start',
  ]);
});
