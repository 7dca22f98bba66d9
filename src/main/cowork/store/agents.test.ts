/*
 * Tests the agent functions through `CoworkStore` on a new test database for each test, which
 * already holds the default agent `main`. Expected lists therefore include `main` even where a
 * test doesn't create it. Several tests also check what agents leave behind in sessions, memories
 * and the permissions of other agents.
 */
import type { CreateAgentRequest } from '@shared/cowork/records';
import { createTestDatabase } from '@support/database';
import { beforeEach, expect, test } from 'vitest';
import { CoworkStore } from './coworkStore';

let store: CoworkStore;
let db: ReturnType<typeof createTestDatabase>;

beforeEach(() => {
  db = createTestDatabase();
  store = new CoworkStore(db);
});

const ids = () => store.listAgents().map(agent => agent.id);

test('begins with the default agent', () => {
  expect(store.listAgents()).toMatchObject([
    { id: 'main', name: 'Kelvra Vorlo Code', isDefault: true, enabled: true, icon: '', source: 'custom', sortOrder: 1 },
  ]);
});

// The second name loses its dashes at both ends. The third has no usable character and gets a
// UUID. The last is cut to 50 characters, which end in a dash, so 49 remain.
test.each([
  ['Code Helper!', /^code-helper$/],
  ['  --A  b--', /^a-b$/],
  ['写作助手', /^[0-9a-f-]{36}$/],
  [`${'long '.repeat(20)}`, /^(long-){9}long$/],
])('derives the id of %j', (name, id) => {
  expect(store.createAgent({ name }).id).toMatch(id);
});

test('gives a second agent of the same id a suffix that still makes a valid one', () => {
  const id = 'a'.repeat(64);
  store.createAgent({ name: 'First', id });
  // The id is cut to 50 characters; with a dash and the 13 digits of the time it has 64 again.
  expect(store.createAgent({ name: 'Second', id }).id).toMatch(/^a{50}-\d{13}$/);
});

// The requests are cast below, because the types would refuse them while data at run time may
// still look like this.
test.each([
  [{ name: 'x', id: '../x' }, 'Invalid agent id "../x": use letters, digits, ".", "_" and "-".'],
  [{ name: 'x', id: '..' }, /^Invalid agent id/],
  [{ name: 5 }, /name/],
  [{}, /name/],
  [{ name: 'x', systemPrompt: {} }, /systemPrompt/],
])('refuses %j and writes nothing', (request, message) => {
  expect(() => store.createAgent(request as unknown as CreateAgentRequest)).toThrow(message);
  expect(ids()).toEqual(['main']);
});

test('normalises what it stores', () => {
  const agent = store.createAgent({ name: ' Me ', icon: '🦊', skillIds: [' pdf ', '', 'pdf', 'xlsx'] });
  // The name keeps its spaces, while the id derived from it is `me`. Skill ids are trimmed, and
  // blanks and duplicates dropped.
  expect(agent).toMatchObject({ name: ' Me ', icon: 'agent-avatar-svg:crubel', skillIds: ['pdf', 'xlsx'] });
  // Cuts the stored JSON short: a damaged list must read as empty and not make the agent
  // unreadable.
  db.exec("UPDATE agents SET skill_ids = '['");
  expect(store.getAgent('me')?.skillIds).toEqual([]);
});

test('numbers pinned agents and keeps the number when pinned again', () => {
  for (const name of ['a', 'b']) store.createAgent({ name });
  expect(store.updateAgent('b', { pinned: true })?.pinOrder).toBe(1);
  expect(store.updateAgent('a', { pinned: true })?.pinOrder).toBe(2);
  // `b` keeps 1 although 2 is taken by now. Only unpinning clears the number.
  expect(store.updateAgent('b', { pinned: true })?.pinOrder).toBe(1);
  expect(store.updateAgent('b', { pinned: false })?.pinOrder).toBeNull();
  expect(store.updateAgent('nobody', { name: 'x' })).toBeNull();
});

test('puts the named agents first and keeps the others in order', () => {
  for (const name of ['a', 'b', 'c']) store.createAgent({ name });
  expect(store.reorderAgents(['nobody'])).toEqual(store.listAgents());
  // The padded and repeated `c` counts once and the unknown id is ignored. `main` and `b` follow
  // in their former order.
  store.reorderAgents([' c', 'nobody', 'c', 'a']);
  expect(ids()).toEqual(['c', 'a', 'main', 'b']);
  expect(store.listAgents().map(agent => agent.sortOrder)).toEqual([1, 2, 3, 4]);
});

test('deletes an agent with its sessions, and clears what an earlier one left', () => {
  store.createAgent({ name: 'a' });
  const session = store.createSession('Talk', '/', '', 'local', [], 'a');
  store.createSession('Other', '/');
  expect([store.deleteAgent('main'), store.deleteAgent('nobody')]).toEqual([false, false]);
  // `c` may call on `a`, so deleting `a` has to remove it from this list as well.
  store.createAgent({ name: 'c', subagentAllowAgentIds: ['main', 'a'] });
  expect(store.deleteAgent('a')).toBe(true);
  expect(store.getAgent('c')?.subagentAllowAgentIds).toEqual(['main']);
  expect([store.getSession(session.id), store.countSessions()]).toEqual([null, 1]);

  // This session names an agent that doesn't exist yet. Creating `b` must not hand it over to the
  // new agent, and the memory that came from it turns stale.
  const left = store.createSession('Left', '/', '', 'local', [], 'b');
  const { memory } = store.createOrReviveUserMemory({ text: 'Likes tea', source: { sessionId: left.id } });
  store.createAgent({ name: 'b' });
  expect(store.getSession(left.id)).toBeNull();
  expect(store.listUserMemories()).toMatchObject([{ id: memory.id, status: 'stale' }]);
});

test('gives agents without a model the default one', () => {
  store.createAgent({ name: 'a', model: 'p/m' });
  store.createAgent({ name: 'b', model: ' ' });
  // A blank default changes nothing. The second call reaches `main` and `b`, whose model is only a
  // space, but not `a`.
  expect([store.backfillEmptyAgentModels(' '), store.backfillEmptyAgentModels(' p/default ')]).toEqual([0, 2]);
  expect(store.listAgents().map(agent => agent.model)).toEqual(['p/default', 'p/m', 'p/default']);
});
