/*
 * Runs the session functions through a `CoworkStore` on a fresh test database and checks both
 * their results and what stays in the tables. Only `Date` is faked, so the tests decide which
 * session counts as the latest. `addSession` moves the clock on before it inserts, which gives
 * each session made with it a later time than the one before. States that the store itself would
 * not write, such as damaged JSON or a missing agent, are put in with SQL.
 */
import path from 'node:path';
import { createTestDatabase } from '@support/database';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { CoworkStore } from '../coworkStore';

let store: CoworkStore;
let db: ReturnType<typeof createTestDatabase>;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000, toFake: ['Date'] });
  db = createTestDatabase();
  store = new CoworkStore(db);
});
afterEach(() => void vi.useRealTimers());

/**
 * Moves the clock by a full second. It stands still otherwise, and sessions with equal times would
 * have no clear order in the list.
 */
const tick = () => vi.setSystemTime(Date.now() + 1_000);
const titles = (agentId?: string) => store.listSessions(50, 0, agentId).map(session => session.title);

function addSession(title: string, { agentId = 'main', cwd = '/code' } = {}) {
  tick();
  return store.createSession(title, cwd, '', 'local', [], agentId).id;
}

test('gives a session back as it was stored, strange texts included', () => {
  const title = `"50%" O'Neill 😀\n\0end`;
  const created = store.createSession(title, '/code', 'Be brief', 'local', ['pdf'], 'writer', 'a/b', false);
  // `createSession` builds its result without reading the row back, so this comparison keeps it in
  // step with `getSession`.
  expect(store.getSession(created.id)).toEqual(created);
  expect(store.getSession('unknown')).toBeNull();
});

test('settles what a killed run has left open, and nothing else', () => {
  // Only the first two are open. The third is finished and the fourth belongs to no compaction, so
  // both must stay as they are, even in the killed session.
  const metadatas = [
    { isStreaming: true },
    { kind: 'context_compaction', status: 'running' },
    { kind: 'context_compaction', status: 'completed' },
    { toolName: 'x', status: 'running' },
  ];
  const [killed, resting] = ['running', 'idle'].map(status => {
    const id = addSession(status);
    for (const metadata of metadatas) store.addMessage(id, { type: 'system', content: '', metadata });
    store.updateSession(id, { status: status as 'running' });
    return id;
  });
  store.settleInterruptedSessions();
  const left = (id?: string) => store.getSessionMessages(id!).map(({ metadata }) => metadata);
  expect(left(killed)).toEqual([
    { isStreaming: false, isFinal: true },
    { kind: 'context_compaction', status: 'failed' },
    ...metadatas.slice(2),
  ]);
  expect(left(resting)).toEqual(metadatas);
  expect(store.getSession(killed!)?.status).toBe('idle');
});

describe('the list', () => {
  test('moves a session up when its status changes, not when it is repeated or renamed', () => {
    const old = addSession('old');
    addSession('new');
    // The clock now stands at 4,000, after 2,000 for 'old' and 3,000 for 'new'. If one of the next
    // two updates changed the time, 'old' would move to the top.
    tick();
    store.updateSession(old, { status: 'idle' });
    store.updateSession(old, { title: 'renamed' }, { touchUpdatedAt: false });
    expect(titles()).toEqual(['new', 'renamed']);
    store.updateSession(old, { status: 'running' });
    expect(titles()).toEqual(['renamed', 'new']);

    tick();
    const before = store.getSession(old);
    // An empty update has no column to write, while `touchUpdatedAt` alone is enough to set the
    // time.
    store.updateSession(old, {});
    expect(store.getSession(old)).toEqual(before);
    store.updateSession(old, {}, { touchUpdatedAt: true });
    expect(store.getSession(old)).toEqual({ ...before, updatedAt: Date.now() });
  });

  test('numbers pinned sessions by agent and puts them first', () => {
    const [a, b, c] = [addSession('A'), addSession('B'), addSession('C')];
    const other = addSession('other', { agentId: 'writer' });
    addSession('latest');
    expect([a, b, c].map(id => store.setSessionPinned(id, true))).toEqual([1, 2, 3]);
    // Positions are counted for each agent, so the first pin of 'writer' gets 1 although 'main' is
    // already at 3.
    expect(store.setSessionPinned(other, true)).toBe(1);
    expect(titles('main')).toEqual(['A', 'B', 'C', 'latest']);
    store.setSessionPinned(b, false);
    // The highest position left is the 3 of C, so B comes back with 4. The gap at 2 is not filled.
    expect(store.setSessionPinned(b, true)).toBe(4);
    expect(titles('main')).toEqual(['A', 'C', 'B', 'latest']);
    expect(store.setSessionPinned('unknown', true)).toBeNull();
  });

  test('counts sessions without an agent as those of the main one', () => {
    addSession('blank', { agentId: '  ' });
    // Touches only 'blank', the one session there is so far. It then has NULL as its agent, and
    // 'empty' gets an empty text.
    db.prepare('UPDATE cowork_sessions SET agent_id = NULL').run();
    addSession('empty', { agentId: '' });
    addSession('other', { agentId: 'writer' });
    expect(titles('main')).toEqual(['empty', 'blank']);
    expect(store.countSessions('main')).toBe(2);
  });

  // `%`, `_` and the backslash stand for themselves here. As wildcards, '50%' would also find '500
  // things' and 'a_c' would find 'ABC'. Case makes no difference, and a blank query finds
  // everything, the latest first.
  test.each([
    ['50%', ['now 50% off']],
    ['abc', ['ABC']],
    ['a_c', []],
    ['\\', ['back\\slash']],
    ['   ', ['back\\slash', 'ABC', '500 things', 'now 50% off']],
  ])('finds titles that contain %j', (query, found) => {
    for (const title of ['now 50% off', '500 things', 'ABC', 'back\\slash']) addSession(title);
    expect(store.searchSessions({ query }).map(session => session.title)).toEqual(found);
    expect(store.countSearchSessions({ query })).toBe(found.length);
  });
});

test('names each project directory once, task workspaces as their project', () => {
  addSession('a', { cwd: '/q' });
  addSession('b', { cwd: '/p/.crubelai-tasks/t1' });
  addSession('c', { cwd: ' ' });
  addSession('d', { cwd: '/p' });
  // '/p' comes first through 'd', the latest session. The workspace of 'b' counts as '/p' too, and
  // the blank directory of 'c' is dropped.
  expect(store.listRecentCwds()).toEqual(['/p', '/q'].map(directory => path.resolve(directory)));
  expect(store.listRecentCwds(1)).toHaveLength(1);
});

test('deletes sessions with all that is theirs, or nothing when it fails', () => {
  const [gone, stays] = [addSession('gone'), addSession('stays')];
  for (const id of [gone, stays]) store.addMessage(id, { type: 'user', content: 'hello' });
  const learned = store.createOrReviveUserMemory({ text: 'Likes green tea', source: { sessionId: gone } });
  const told = store.createOrReviveUserMemory({ text: '在杭州工作', isExplicit: true, source: { sessionId: gone } });

  // Sessions are deleted after their messages, so the error comes when the message is already
  // gone. That it is there again afterwards shows the rollback.
  db.exec("CREATE TEMP TRIGGER refuse BEFORE DELETE ON cowork_sessions BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  expect(() => store.deleteSessions([gone])).toThrow('disk full');
  expect(store.countSessionMessages(gone)).toBe(1);
  db.exec('DROP TRIGGER refuse');

  store.deleteSessions([gone, 'unknown', '', gone]);
  expect(titles()).toEqual(['stays']);
  expect(store.countSessionMessages(gone)).toBe(0);
  expect(store.countSessionMessages(stays)).toBe(1);
  const status = new Map(store.listUserMemories().map(memory => [memory.id, memory.status]));
  // Both memories have lost their only source, but just the one that was not stated explicitly
  // becomes stale.
  expect([status.get(learned.memory.id), status.get(told.memory.id)]).toEqual(['stale', 'created']);
});

test('reads a damaged skill list or goal as none', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const id = addSession('damaged');
  addSession('sound');
  db.prepare("UPDATE cowork_sessions SET active_skill_ids = '[', goal_json = '{' WHERE id = ?").run(id);
  expect(store.getSession(id)).toMatchObject({ activeSkillIds: [], goal: null });
  // A damaged row must not keep the list from loading.
  expect(titles()).toEqual(['sound', 'damaged']);
});
