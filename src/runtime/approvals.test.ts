/*
 * Checks who may run a shell command, first by the bare rule and then through whole tool runs. A
 * run test starts an `exec` call without awaiting it, waits for the request event, answers it
 * through `run.approvals` and only then awaits the call. Every test gets a new run whose policy
 * asks each time, so remembered answers and counted events do not carry over.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startToolRun, type ToolRunInTest } from '@support/toolRun';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ruleFor } from './approvals';

// The session's "full" outweighs even "always", but another value such as "other" changes nothing.
// `security` is looked at before `ask`, so "allowlist" forbids although `ask` is "off".
test.each([
  [{}, undefined, 'run'],
  [{ security: 'full', ask: 'off' }, undefined, 'run'],
  [{ security: 'full', ask: 'on-miss' }, undefined, 'ask'],
  [{ security: 'full', ask: 'always' }, 'full', 'run'],
  [{ security: 'allowlist', ask: 'off' }, undefined, 'forbid'],
  [{ security: 'deny' }, 'other', 'forbid'],
] as const)('%o with the session at %s: %s', (policy, execSecurity, expected) => {
  expect(ruleFor(policy, execSecurity)).toBe(expected);
});

let run: ToolRunInTest;
/**
 * The policy is read before each command, so a test can replace it halfway.
 */
const setPolicy = (agents: object) => {
  mkdirSync(join(run.home, '.openclaw'), { recursive: true });
  writeFileSync(join(run.home, '.openclaw/exec-approvals.json'), JSON.stringify({ version: 1, agents }));
};
const requests = () => run.events.filter(({ event }) => event === 'exec.approval.requested');
/**
 * `count` is the total since the run began, repeats included. Polling is needed because the policy
 * is read from disk before the request is raised.
 */
const asked = async (count: number): Promise<string> => {
  await expect.poll(() => requests().length).toBe(count);
  return requests()[count - 1]!.payload.id;
};
beforeEach(async () => {
  run = await startToolRun();
  setPolicy({ main: { security: 'full', ask: 'always' } });
});
afterEach(() => run.end());

test('runs a command only when it was allowed', async () => {
  const denied = run.call('exec', { command: 'touch made' });
  const id = await asked(1);
  expect(requests()[0]!.payload.request).toEqual({
    sessionKey: 'agent:main:test',
    agentId: 'main',
    command: 'touch made',
    cwd: run.cwd,
    host: 'gateway',
    security: 'full',
    ask: 'always',
    blocking: true,
  });
  // An unknown id must leave the real request open, which the next line then settles.
  expect(run.approvals.resolve('another', 'allow-once')).toBe(false);
  expect(run.approvals.resolve(id, 'deny')).toBe(true);
  expect((await denied).text).toContain('did not allow');
  expect(run.events.at(-1)).toEqual({ event: 'exec.approval.resolved', payload: { id } });
  expect(existsSync(join(run.cwd, 'made'))).toBe(false);

  const allowed = run.call('exec', { command: 'touch made' });
  const missed = await asked(2);
  run.approvals.repeat();
  // Repeating raises a third event with the id of the second, since it is still the same question.
  expect(await asked(3)).toBe(missed);
  run.approvals.resolve(missed, 'allow-once');
  await allowed;
  expect(existsSync(join(run.cwd, 'made'))).toBe(true);
});

test('remembers the exact text for the agent, nothing more', async () => {
  const first = run.call('exec', { command: 'echo a' });
  run.approvals.resolve(await asked(1), 'allow-always');
  await first;
  // Raises no request, so the next question is the second.
  expect((await run.call('exec', { command: 'echo a' })).text).toBe('a');
  const other = run.call('exec', { command: 'echo a; echo b' });
  run.approvals.resolve(await asked(2), 'deny');
  await other;
  // "other" has no policy of its own and falls back to that of "main", so it is asked too.
  const foreign = run.call('exec', { command: 'echo a' }, { agentId: 'other' });
  run.approvals.resolve(await asked(3), 'deny');
  expect(await foreign).toMatchObject({ isError: true });
});

test('withdraws the question when the run is stopped, and refuses where nothing may run', async () => {
  const waiting = run.call('exec', { command: 'echo a' });
  const id = await asked(1);
  run.stop.abort();
  expect(await waiting).toMatchObject({ isError: true, text: 'Stopped before it began.' });
  expect(run.events.at(-1)!.payload).toEqual({ id });

  setPolicy({ main: { security: 'deny' }, free: { security: 'full' } });
  // A fresh signal, because the one of the run is aborted by now.
  const context = { stopped: new AbortController().signal };
  expect((await run.call('exec', { command: 'echo a' }, context)).text).toContain('not allowed for this agent');
  expect((await run.call('exec', { command: 'echo a' }, { ...context, agentId: 'free' })).text).toBe('a');
});
