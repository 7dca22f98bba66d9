/*
 * Tests what surrounds the single tools: the guard against repeated calls, the choice of tools on
 * offer and the handling of errors. Each test starts its own run with the configuration it needs.
 */
import { startToolRun, type ToolRunInTest } from '@support/toolRun';
import { afterEach, expect, test } from 'vitest';

let run: ToolRunInTest;
afterEach(() => run.end());

test('notes and then refuses the same call with the same result, in a row only', async () => {
  run = await startToolRun({ config: { tools: { loopDetection: { warnAt: 2, refuseAt: 3 } } } });
  const list = () => run.call('read', { path: '.' });
  expect((await list()).text).not.toContain('in a row');
  expect((await list()).text).toContain('same result 2 times in a row');
  // With these limits, the first call passes, the second is noted, and the third and fourth are
  // refused.
  expect(await list()).toMatchObject({ isError: true });
  expect((await list()).text).toContain('Do something else');

  // Each `touch` puts another call in between and changes the listing, so the count starts afresh.
  await run.call('exec', { command: 'touch new' });
  expect((await list()).text).toContain('new');
  await run.call('exec', { command: 'touch newer' });
  expect((await list()).text).not.toContain('in a row');
});

test('offers what the configuration leaves, and the goal only while there is one', async () => {
  const settled: string[] = [];
  run = await startToolRun({
    config: { tools: { deny: ['exec', 'process'], web: { fetch: { enabled: false } } } },
    helpingAgents: undefined,
    goal: { objective: 'all tests pass', settle: (outcome, note) => void settled.push(`${outcome}: ${note}`) },
  });
  // The comparison is exact, so a new tool or another order has to be entered here too.
  expect(run.tools.map(tool => tool.name)).toEqual([
    'read',
    'write',
    'edit',
    'glob',
    'grep',
    'browser',
    'TodoWrite',
    'goal',
  ]);
  await run.call('goal', { action: 'complete', note: 'all tests pass' });
  expect(settled).toEqual(['complete: all tests pass']);
});

test('turns what a tool throws into its result', async () => {
  run = await startToolRun();
  const result = await run.call('read', { path: 'a\0b' });
  // The error comes back as a result that begins with the tool's name, so the call itself does not
  // reject.
  expect(result).toMatchObject({ isError: true, text: 'read failed: The path holds a NUL character.' });
  expect(await run.call('exec', { command: 'echo a\0b' })).toMatchObject({ isError: true });
});
