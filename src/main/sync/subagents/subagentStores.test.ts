/*
 * Checks both stores together against a new test database for each test. The small builders make
 * runs of one parent and messages whose content is their id, so the expectations can name rows by
 * id.
 */
import { createTestDatabase } from '@support/database';
import { beforeEach, expect, test } from 'vitest';
import { SubagentMessageStore } from './subagentMessageStore';
import { SubagentRunStore } from './subagentRunStore';

let db: ReturnType<typeof createTestDatabase>;
let runs: SubagentRunStore;
let messages: SubagentMessageStore;

beforeEach(() => {
  db = createTestDatabase();
  runs = new SubagentRunStore(db);
  messages = new SubagentMessageStore(db);
});

/**
 * Fields in the last argument override the defaults, including the parent session.
 */
const run = (id: string, createdAt: number, more = {}) => ({
  id,
  parentSessionId: 'parent',
  status: 'running' as const,
  createdAt,
  ...more,
});
const message = (id: string, sequence: number, metadata?: object) => ({
  id,
  type: 'user' as const,
  content: id,
  metadata: metadata as Record<string, unknown>,
  timestamp: 1,
  sequence,
});

test('follows a run from its start to its end', () => {
  runs.insertSubagentRun(run('r', 5, { agentId: 'scout', task: 'look' }));
  runs.updateSubagentRunSessionKey('r', 'key');
  runs.updateSubagentRunChildSession('r', 'child');
  runs.updateSubagentRunStatus('r', 'done', 9);
  // No end time is given here, so the 9 from the line before must survive the change of status.
  runs.updateSubagentRunStatus('r', 'error');
  expect(runs.getSubagentRun('r')).toEqual({
    ...run('r', 5),
    agentId: 'scout',
    task: 'look',
    label: null,
    sessionKey: 'key',
    childCoworkSessionId: 'child',
    status: 'error',
    endedAt: 9,
  });
  runs.clearChildSessionReference('child');
  runs.markMessagesPersisted('r');
  expect([runs.isMessagesPersisted('r'), runs.isMessagesPersisted('unknown')]).toEqual([true, false]);
  // Inserting the same id again replaces the row, which resets both the persisted mark and the
  // task.
  runs.insertSubagentRun(run('r', 6));
  expect([runs.isMessagesPersisted('r'), runs.getSubagentRun('r')?.task]).toEqual([false, null]);
});

test('lists runs by agent, with their parents while those exist', () => {
  db.exec("INSERT INTO cowork_sessions (id, title, agent_id, updated_at) VALUES ('parent', 'Plan', 'main', 7)");
  // A blank agent id belongs to 'main', as does the missing one in the next run, whose parent
  // session doesn't exist.
  runs.insertSubagentRun(run('blank', 1, { agentId: '  ' }));
  runs.insertSubagentRun(run('none', 2, { parentSessionId: 'gone' }));
  runs.insertSubagentRun(run('scout', 3, { agentId: ' scout ' }));
  expect(runs.listSubagentRunsByAgent('main', 10, 0)).toMatchObject([
    { id: 'none', parentTitle: null, parentAgentId: null, parentUpdatedAt: null },
    { id: 'blank', parentTitle: 'Plan', parentAgentId: 'main', parentUpdatedAt: 7 },
  ]);
  // Of 'none' and 'blank', latest first, an offset of 1 skips 'none'.
  expect(runs.listSubagentRunsByAgent('main', 1, 1).map(({ id }) => id)).toEqual(['blank']);
  expect(['main', 'scout', 'other'].map(agent => runs.countSubagentRunsByAgent(agent))).toEqual([2, 1, 0]);
});

test('stores the conversation of a run once and deletes it with its parent', () => {
  runs.insertSubagentRun(run('r', 1));
  messages.insertMessages('r', [message('b', 2, {}), message('a', 1)]);
  // The id 'a' exists already, so its new sequence 9 is ignored and it still comes first.
  messages.insertMessages('r', [message('a', 9), message('c', 3)]);
  expect(messages.getMessages('r').map(({ id, metadata }) => [id, metadata])).toEqual([
    ['a', null],
    ['b', '{}'],
    ['c', null],
  ]);
  // An object can't be bound as content, so the second insert throws. The first message 'd' must
  // then be rolled back too, leaving three.
  const failing = [message('d', 4), { ...message('e', 5), content: {} as string }];
  expect(() => messages.insertMessages('r', failing)).toThrow();
  expect(messages.getMessages('r')).toHaveLength(3);

  // There is no run 'other' in the table, so deleting by parent session can't reach this message.
  messages.insertMessages('other', [message('o', 1)]);
  messages.deleteByParentSession('parent');
  expect([messages.hasMessages('r'), messages.hasMessages('other')]).toEqual([false, true]);
  messages.deleteByRunIds(['other']);
  expect(messages.hasMessages('other')).toBe(false);
});
