/*
 * Checks through the store how the session of a helper is created and refreshed. Each test starts
 * with a new database that holds one agent, whose settings differ from those of the parent, so the
 * expected values show where each field comes from. The second test covers a parent that doesn't
 * exist.
 */
import { createTestDatabase } from '@support/database';
import { beforeEach, expect, test } from 'vitest';
import { CoworkStore } from '../coworkStore';

let store: CoworkStore;

beforeEach(() => {
  store = new CoworkStore(createTestDatabase());
  store.createAgent({ name: 'Scout', skillIds: ['web'], systemPrompt: 'Look around', workingDirectory: '/scout' });
});

/**
 * The blanks around the title are there to check that it is trimmed.
 */
const child = { id: 'child', childSessionKey: 'key', agentId: 'scout', title: ' Find it ' };

test('takes its place from the parent and its skills from its agent, and is refreshed in place', () => {
  const parent = store.createSession('Parent', '/project', '', 'local', [], 'main', 'a/b', false);
  const first = store.upsertSubagentChildSession({ ...child, parentSessionId: parent.id, createdAt: 5 });
  expect(first).toMatchObject({
    title: 'Find it',
    status: 'running',
    cwd: '/project',
    activeSkillIds: ['web'],
    systemPrompt: 'Look around',
    codingOptimized: false,
    modelOverride: '',
    claudeSessionId: 'key',
    parentSessionId: parent.id,
    createdAt: 5,
  });
  // Changed between the two calls to show that a refresh keeps the model and the pin.
  store.updateSession('child', { modelOverride: 'c/d' });
  store.setSessionPinned('child', true);
  // A blank title falls back to the agent's name, and the missing createdAt leaves the 5 from the
  // first call.
  const again = store.upsertSubagentChildSession({ ...child, parentSessionId: parent.id, title: ' ', status: 'error' });
  expect(again).toMatchObject({ title: 'Scout', status: 'error', createdAt: 5, modelOverride: 'c/d', pinOrder: 1 });
});

test('does without a parent', () => {
  // With no parent to ask, the directory comes from the agent and the coding option from the
  // default.
  const session = store.upsertSubagentChildSession({ ...child, parentSessionId: 'gone' });
  expect(session).toMatchObject({ cwd: '/scout', codingOptimized: true, executionMode: 'local' });
});
