/*
 * Tests the pure functions behind the tree: sorting, indicators, building the nodes, and keeping
 * previews in step with sessions. Several checks use toBe on objects, because returning the same
 * reference for no change is part of what these functions promise.
 */
import type { CoworkSessionSummary } from '@shared/cowork/records';
import type { AgentSummary } from '@window/state/agentSlice';
import { expect, test } from 'vitest';
import { keepAgents, NO_LISTS, toAgentNodes } from './agentLists';
import { sortAgentSidebarAgents, sortAgentSidebarTasks } from './order';
import { followSessions, removeAgentSidebarTaskPreviews } from './previews';
import { deriveAgentSidebarIndicator } from './taskNode';

/**
 * An unpinned, idle session of the main agent; both times are 1, so sessions tie unless a test
 * sets them apart.
 */
const session = (id: string, fields: Partial<CoworkSessionSummary> = {}): CoworkSessionSummary => ({
  id,
  title: id,
  status: 'idle',
  pinned: false,
  pinOrder: null,
  agentId: 'main',
  parentSessionId: null,
  forkedAt: null,
  forkMode: 'none',
  goal: null,
  createdAt: 1,
  updatedAt: 1,
  ...fields,
});
/**
 * The cast allows a partial agent, with just the fields that sorting and filtering read.
 */
const agent = (id: string, fields: Partial<AgentSummary> = {}) =>
  ({ id, enabled: true, pinned: false, pinOrder: null, sortOrder: null, ...fields }) as AgentSummary;
const idsOf = (list: readonly { id: string }[]) => list.map(({ id }) => id).join(' ');

test('pinned tasks stand as they were pinned, the others by age', () => {
  const tasks = [
    session('old', { updatedAt: 5 }),
    session('made late', { updatedAt: 5, createdAt: 3 }),
    session('never changed', { updatedAt: 0, createdAt: 7 }),
    session('second pin', { pinned: true, pinOrder: 2, updatedAt: 9 }),
    session('first pin', { pinned: true, pinOrder: 1, updatedAt: 3 }),
    session('pin without place', { pinned: true, updatedAt: 8 }),
  ];
  // The pin without a place counts as 8, its updatedAt, after places 1 and 2. Of the rest, the one
  // with updatedAt 0 counts as 7 by its createdAt, and the two at 5 are told apart by createdAt, 3
  // before 1.
  expect(idsOf(sortAgentSidebarTasks(tasks))).toBe(
    'first pin second pin pin without place never changed made late old',
  );
});

test('agents without a place follow the others of their group', () => {
  const agents = [
    agent('a'),
    agent('b'),
    agent('third', { sortOrder: 3 }),
    agent('pinned 5', { pinned: true, pinOrder: 1, sortOrder: 5 }),
    agent('pinned 2', { pinned: true, pinOrder: 2 }),
  ];
  // The sortOrder 5 outweighs pinOrder 1, so that agent follows the one with place 2.
  expect(idsOf(sortAgentSidebarAgents(agents))).toBe('pinned 2 pinned 5 third a b');
});

// The first row is both unread and waiting, and shows that waiting wins; the second shows that
// running wins over unread.
test.each([
  ['completed', true, 'pending_permission'],
  ['running', false, 'running'],
  ['completed', false, 'completed_unread'],
  ['error', false, 'failed_unread'],
] as const)('an unread task that is %s (asks the user: %s) shows %s', (status, asks, indicator) => {
  const marks = { unread: new Set(['s']), waitingForUser: new Set(asks ? ['s'] : []) };
  expect(deriveAgentSidebarIndicator({ id: 's', status }, marks)).toBe(indicator);
});

test('an agent shows its latest tasks, and whether there are more', () => {
  // All eight sessions tie, so they keep their order and the first six, 0 to 5, are shown.
  const lists = { ...NO_LISTS, taskPreviewsByAgentId: { main: Array.from({ length: 8 }, (_, i) => session(`${i}`)) } };
  const marks = { currentSessionId: '1', unread: new Set<string>(), waitingForUser: new Set<string>() };
  const agents = [agent('main'), agent('off', { enabled: false })];
  const [node, ...others] = toAgentNodes(agents, lists, marks);
  expect(others).toEqual([]);
  expect(node).toMatchObject({ canExpandTasks: true, canCollapseTasks: false });
  // Session 1 is the current one, hence the second place.
  expect(node!.tasks.map(({ isSelected }) => isSelected)).toEqual([false, true, false, false, false, false]);

  // The limit is now 6 + 10 = 16, so all eight fit and nothing is left to expand.
  const wide = { ...lists, expandedTaskListAgentIds: ['main'] };
  expect(toAgentNodes(agents, wide, marks)[0]).toMatchObject({ canExpandTasks: false, tasks: { length: 8 } });
  expect(keepAgents(wide, () => true)).toBe(wide);
  expect(keepAgents(wide, id => id !== 'main')).toEqual(NO_LISTS);
});

test('previews follow what the window hears of sessions', () => {
  const previews = { main: [session('a'), session('b')], other: [] };
  expect(removeAgentSidebarTaskPreviews(previews, ['unknown'])).toBe(previews);
  // Session a is a new object with equal fields, and the other belongs to an agent without a
  // loaded list, so neither counts as a change.
  expect(followSessions(previews, [session('a'), session('closed', { agentId: 'closed' })])).toBe(previews);

  // A blank agent id means the main agent, so the new session joins its list; b leaves that list
  // for the other one.
  const followed = followSessions(previews, [
    session('new', { agentId: ' ' }),
    session('a', { title: 'named' }),
    session('b', { agentId: 'other' }),
  ]);
  // Sorted here because followSessions appends changed sessions and leaves the order to
  // toAgentNodes.
  expect(followed.main!.map(({ title }) => title).sort()).toEqual(['named', 'new']);
  expect(idsOf(followed.other!)).toBe('b');
});
