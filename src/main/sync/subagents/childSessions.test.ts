/*
 * Runs the materializer against a real store on a test database and records its callbacks, so a
 * test can check both the stored session and the events in their order. Each test starts with a
 * fresh store that holds the agent "critic" and one parent session.
 */
import { CoworkStore } from '@main/cowork';
import { createTestDatabase } from '@support/database';
import { beforeEach, expect, test } from 'vitest';
import { type HelperEnding, SubagentSessionMaterializer } from './childSessions';

let store: CoworkStore;
/**
 * Holds one array per callback, the callback's name first and then its arguments. Tests reset it
 * to look at the events of a single step.
 */
let told: unknown[][];
let materializer: SubagentSessionMaterializer;
let parentSessionId: string;

beforeEach(() => {
  store = new CoworkStore(createTestDatabase());
  store.createAgent({ id: 'critic', name: 'Critic' });
  parentSessionId = store.createSession('Parent', '/code').id;
  told = [];
  const tell =
    (name: string) =>
    (...args: unknown[]) =>
      void told.push([name, ...args]);
  materializer = new SubagentSessionMaterializer({
    store,
    rememberSessionKey: tell('key'),
    notifySessionsChanged: tell('changed'),
    emitSessionStatus: tell('status'),
    emitComplete: tell('complete'),
    emitError: tell('error'),
    // Lookups go to the store, while rememberSessionKey is merely recorded. Ending a session by
    // its key therefore works because materialize has stored that key with it.
    resolveSessionIdBySessionKey: key => store.getSessionIdByClaudeSessionId(key),
    // Has to be async, since the materializer calls catch on the returned promise.
    syncSessionHistory: async (...args) => tell('sync')(...args),
  });
});

const KEY = 'agent:critic:subagent:ab';
/**
 * Overrides are spread last, so a test states just the fields it is about.
 */
const params = (more = {}) => ({
  runId: 'run',
  parentSessionId,
  childSessionKey: KEY,
  agentId: 'critic',
  task: 'Judge it.',
  label: null,
  status: 'running' as const,
  createdAt: 5,
  ...more,
});

// The parent has no agent of its own choosing and counts as main: "critic" differs from it, "main"
// does not, and a key that names no agent gets a session too.
test.each([
  ['agent:critic:subagent:ab', true],
  ['agent:main:subagent:ab', false],
  ['subagent:ab', true],
])('decides whether a helper gets a session of its own: %s', (childSessionKey, expected) => {
  expect(materializer.shouldMaterialize(params({ childSessionKey }))).toBe(expected);
});

// 80 characters fit exactly, while 100 are cut to 77 plus three dots, which makes 80 again.
test.each([
  ['its label', { label: ' Verdict ' }, 'Verdict'],
  ['the first line of its task', { task: `\n \r\n ${'x'.repeat(80)}\nmore` }, 'x'.repeat(80)],
  ['a long line, cut', { task: 'x'.repeat(100) }, `${'x'.repeat(77)}...`],
  ['its agent', { task: ' ' }, 'Critic'],
  ['an agent that is gone', { task: null, agentId: 'gone' }, 'gone'],
])('names the session after %s', (_, more, title) => {
  expect(materializer.buildTitle(params(more))).toBe(title);
});

test('creates a session once, beginning with the task', () => {
  materializer.materialize(params(), 'child');
  // The session is still running, so this second call updates its status. The third call has a
  // blank id and does nothing, which leaves two sessions: parent and child.
  materializer.materialize(params({ status: 'error' }), 'child');
  materializer.materialize(params(), ' ');
  expect(store.countSessions()).toBe(2);
  expect(store.getSession('child', 0)).toMatchObject({ agentId: 'critic', status: 'error', cwd: '/code' });
  expect(store.getSessionMessages('child')).toMatchObject([{ type: 'user', content: 'Judge it.', timestamp: 5 }]);
  expect(told.slice(0, 3)).toEqual([
    ['key', 'child', KEY],
    ['changed', 'child'],
    ['sync', 'child', KEY],
  ]);
});

test('leaves a finished session as the user has it when its beginning is heard again', () => {
  materializer.materialize(params(), 'child');
  materializer.finalizePassive(KEY, 'done');
  store.updateSession('child', { title: 'My critic' });
  told = [];
  // Both the stored and the reported status are final here, so the new title survives and the key
  // is the one thing passed on.
  materializer.materialize(params({ status: 'done' }), 'child');
  expect(store.getSession('child', 0)).toMatchObject({ title: 'My critic', status: 'completed' });
  expect(told).toEqual([['key', 'child', KEY]]);
});

test.each<[HelperEnding, string, unknown[] | undefined]>([
  ['done', 'completed', ['complete', 'child', KEY]],
  ['error', 'error', ['error', 'child', 'Subagent session failed.']],
  ['stopped', 'idle', undefined],
])('ends a session that no turn has followed: %s', (ending, status, event) => {
  materializer.materialize(params(), 'child');
  told = [];
  materializer.finalizePassive(KEY, ending);
  expect(store.getSession('child', 0)?.status).toBe(status);
  expect(told[0]).toEqual(['status', 'child', status]);
  expect(told.filter(([name]) => name === 'complete' || name === 'error')).toEqual(event ? [event] : []);
  // A key without a session must not throw.
  materializer.finalizePassive('agent:x:subagent:unknown', ending);
});
