/*
 * Checks the search in earlier conversations and the list of recent ones, using three small
 * conversations in a new database. Only the date is faked and moves on by a second for each
 * conversation, so order and time limits can be tested with exact values. The search terms are
 * tested on their own.
 */
import { createTestDatabase } from '@support/database';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CoworkStore } from '../coworkStore';
import { extractConversationSearchTerms } from './pastConversations';

let store: CoworkStore;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000, toFake: ['Date'] });
  store = new CoworkStore(createTestDatabase());
  for (const [title, question, answer] of [
    ['Deploy', 'How do I deploy with Docker?', 'Build the image first.'],
    ['', '  Write\n a poem  ', 'x'.repeat(300)],
    ['Clusters', 'k8s or docker?', 'Both.'],
  ]) {
    // Gives the conversations the times 2,000, 3,000 and 4,000.
    vi.setSystemTime(Date.now() + 1_000);
    const { id } = store.createSession(title!, '/');
    store.addMessage(id, { type: 'user', content: question! });
    store.addMessage(id, { type: 'assistant', content: answer! });
  }
});
afterEach(() => void vi.useRealTimers());

// The whole query comes first, then its words. A single Latin letter is dropped, but a single
// Chinese character is kept, as it can be a word.
test.each([
  ['Docker, k8s; deploy', ['docker, k8s; deploy', 'docker', 'k8s', 'deploy']],
  ['a', []],
  [' "Tea"、茶 ', ['"tea"、茶', 'tea', '茶']],
])('takes the words to look for from %j', (query, terms) => {
  expect(extractConversationSearchTerms(query)).toEqual(terms);
});

test('finds conversations by their words, the latest first, with question and answer', () => {
  // The answers don't contain the word, so they can only come from the latest messages of each
  // conversation.
  const found = store.conversationSearch({ query: 'docker' });
  expect(found.map(({ title, human, assistant }) => [title, human, assistant])).toEqual([
    ['Clusters', 'k8s or docker?', 'Both.'],
    ['Deploy', 'How do I deploy with Docker?', 'Build the image first.'],
  ]);
  expect(found[0]?.url).toMatch(/\/chat\/[0-9a-f-]{36}$/);
  // A maximum of 0 is raised to 1.
  expect(store.conversationSearch({ query: 'docker', maxResults: 0 })).toHaveLength(1);
  // The limit is exclusive, so the conversation from exactly 4,000 is left out.
  expect(store.conversationSearch({ query: 'docker', before: new Date(4_000).toISOString() })).toHaveLength(1);
  // An unreadable date is ignored, and both questions with a question mark are found.
  expect(store.conversationSearch({ query: '?', after: 'no date' })).toHaveLength(2);
});

test('lists the conversations of the last days, or the oldest', () => {
  expect(store.recentChats({ n: 1 }).map(chat => chat.title)).toEqual(['Clusters']);
  // Oldest first, and the conversation without a title gets a replacement.
  const [first, second] = store.recentChats({ n: 2, sortOrder: 'asc' });
  expect([first?.title, second?.title]).toEqual(['Deploy', 'Untitled']);
  expect([second?.human, second?.assistant]).toEqual(['Write a poem', `${'x'.repeat(279)}…`]);
});
