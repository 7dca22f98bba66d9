/*
 * Runs the sync against a real store on a test database, and gathers in `heard` the texts
 * announced by the current read. All reads share one session and one key, so each expectation
 * depends on the reads before it.
 */
import { CoworkStore } from '@main/cowork';
import { createTestDatabase } from '@support/database';
import { expect, test } from 'vitest';
import { SystemMessageSync } from './systemMessages';

const system = (content: string, timestamp = 1) => ({ role: 'system', content, timestamp });

test('takes over each notice once, also when the window of the history is full', () => {
  const store = new CoworkStore(createTestDatabase());
  const { id } = store.createSession('Test', '/');
  const heard: string[] = [];
  const sync = new SystemMessageSync({ store, emitMessage: (_, { content }) => void heard.push(content) });
  const read = (...history: unknown[]) => {
    heard.length = 0;
    sync.syncSystemMessagesFromHistory(id, 'key', history);
    return [...heard];
  };
  const hello = { role: 'user', content: 'Hello', timestamp: 2 };
  expect(read(system('One'), hello, system('One', 3), system('NO_REPLY'), system('compaction'))).toEqual(['One']);
  expect(read(system('One'), hello)).toEqual([]);
  // The window has moved on by one message.
  expect(read(hello, system('Two'))).toEqual(['Two']);
  // An empty history drops the read position. The next read starts at its first message again, and
  // "Two" stays out only because the store has it.
  expect(read()).toEqual([]);
  expect(read(system('Three'), system('Two'))).toEqual(['Three']);
});
