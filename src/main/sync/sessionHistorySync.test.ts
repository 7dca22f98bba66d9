/*
 * Syncs a helper's conversation twice through a fake gateway: once when the history is ahead of
 * the store, and once when the store has gone on without it.
 */
import { CoworkStore } from '@main/cowork';
import { createTestDatabase } from '@support/database';
import { expect, test } from 'vitest';
import { createSessionHistorySync } from './sessionHistorySync';

const KEY = 'agent:critic:subagent:ab';

test('completes a helper’s conversation, but not over what the user has discussed there', async () => {
  const store = new CoworkStore(createTestDatabase());
  const { id } = store.createSession('Judge', '/code');
  const messages = [{ role: 'user', content: 'Judge it.' }];
  const sync = createSessionHistorySync(store, {
    // Hands out the array itself, so a message pushed later is part of the next answer.
    getGatewayClient: () => ({ request: async () => ({ messages }) }) as never,
    // During an active turn the history would be discarded and nothing synced.
    isSessionActive: () => false,
    emitMessage: () => {},
    emitMessageUpdate: () => {},
    notifySessionsChanged: () => {},
  });
  const texts = async () => {
    await sync.syncSessionHistoryFromGateway(id, KEY);
    return store.getSessionMessages(id).map(({ content }) => content);
  };
  store.addMessage(id, { type: 'user', content: 'Judge it.' });
  messages.push({ role: 'assistant', content: 'Good.' });
  expect(await texts()).toEqual(['Judge it.', 'Good.']);

  // The gateway's history still ends at `Good.`, so replacing the conversation by it would lose
  // these two messages.
  store.addMessage(id, { type: 'user', content: 'And the title?' });
  store.addMessage(id, { type: 'assistant', content: 'Weak.' });
  expect(await texts()).toEqual(['Judge it.', 'Good.', 'And the title?', 'Weak.']);
});
