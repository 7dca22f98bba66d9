/*
 * Checks how messages are ordered, paged, changed and replaced, using a CoworkStore on a test
 * database. The clock stands still at a known time, so expected timestamps can be written as plain
 * numbers. Some tests go past the store and use the database directly, either to see the stored
 * sequence numbers or to create rows with a missing sequence or damaged metadata.
 */
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import { createTestDatabase } from '@support/database';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { CoworkStore } from '../coworkStore';

let store: CoworkStore;
let db: ReturnType<typeof createTestDatabase>;
let session: string;

beforeEach(() => {
  // Fakes Date alone, so real timers keep running. The session is created at 1,000,000, which is
  // also the time of messages added without one.
  vi.useFakeTimers({ now: 1_000_000, toFake: ['Date'] });
  db = createTestDatabase();
  store = new CoworkStore(db);
  session = store.createSession('Talk', '/code').id;
});
afterEach(() => void vi.useRealTimers());

const add = (type: 'user' | 'assistant' | 'tool_use' | 'system', content: string, metadata?: CoworkMessageMetadata) =>
  store.addMessage(session, { type, content, metadata });
/**
 * Reads pairs of content and sequence straight from the table, so that the numbering itself can be
 * checked, not just the resulting order.
 */
const layout = () =>
  db.prepare('SELECT content, sequence FROM cowork_messages WHERE session_id = ? ORDER BY sequence').raw().all(session);
const contents = (messages: { content: string }[]) => messages.map(message => message.content);

describe('order', () => {
  test('makes room for a message before another', () => {
    const [, second] = ['one', 'two', 'three'].map(text => add('assistant', text));
    // The new message takes sequence 2 and moves "two" and "three" up by one. An unknown id, as in
    // the next call, puts the message at the end.
    store.insertMessageBeforeId(session, second!.id, { type: 'assistant', content: 'thoughts' });
    store.insertMessageBeforeId(session, 'unknown', { type: 'assistant', content: 'last' });
    expect(layout()).toEqual([
      ['one', 1],
      ['thoughts', 2],
      ['two', 3],
      ['three', 4],
      ['last', 5],
    ]);
  });

  test('puts a message without a sequence behind all others, later ones too', () => {
    add('user', 'one');
    // The row has no sequence, and its time of 5000 is earlier than that of the others. Its last
    // place therefore can't come from the time.
    db.prepare(
      "INSERT INTO cowork_messages (id, session_id, type, content, created_at) VALUES ('h', ?, 'system', 'hidden', 5000)",
    ).run(session);
    add('assistant', 'two');
    expect(contents(store.getSessionMessages(session))).toEqual(['one', 'two', 'hidden']);
    expect(contents(store.getSession(session, 2)!.messages)).toEqual(['two', 'hidden']);
  });

  test('gives the latest page with its place, and any other page', () => {
    for (let index = 0; index < 45; index++) add('assistant', String(index));
    const latest = store.getSession(session)!;
    // The default page holds the last 30 messages, so with 45 it starts at 45 - 30 = 15.
    expect([latest.messagesOffset, latest.totalMessages]).toEqual([15, 45]);
    expect(contents(latest.messages)).toEqual(contents(store.getPagedSessionMessages(session, 30, 15)));
    expect(latest.messages[0]?.content).toBe('15');
    expect(store.getSession(session, 0)).toMatchObject({ messages: [], totalMessages: 45 });
    // The offsets end at 44, so a page from 45 is empty.
    expect(store.getPagedSessionMessages(session, 30, 45)).toEqual([]);
    // A fractional count is rounded down to 2, and NaN below gives no messages.
    expect(contents(store.getRecentConversationMessages(session, 2.5))).toEqual(['43', '44']);
    expect(store.getRecentConversationMessages(session, Number.NaN)).toEqual([]);
  });
});

test('moves the session up in the list only for what the user says', () => {
  // Moves the clock on, so that an unwanted update by the assistant's message would show as
  // 2,000,000.
  vi.setSystemTime(2_000_000);
  add('assistant', 'working');
  expect(store.getSession(session)?.updatedAt).toBe(1_000_000);
  // The time given with the message counts, not the current 2,000,000.
  store.addMessage(session, { type: 'user', content: 'hello' }, 1_500_000);
  expect(store.getSession(session)?.updatedAt).toBe(1_500_000);
});

test('changes only the given parts of the right message', () => {
  const { id } = add('assistant', 'draft', { isStreaming: true });
  // The id exists but belongs to a different session, so nothing may change.
  store.updateMessage('another session', id, { content: 'stray' });
  store.updateMessage(session, id, { content: 'text' });
  expect(store.getSessionMessages(session)[0]).toMatchObject({ content: 'text', metadata: { isStreaming: true } });
  // New metadata replaces the old as a whole, so isStreaming disappears. Leaving metadata out
  // keeps it, as above, and null removes it.
  store.updateMessage(session, id, { metadata: { isFinal: true } });
  expect(store.getSessionMessages(session)[0]?.metadata).toEqual({ isFinal: true });
  store.updateMessage(session, id, { metadata: null });
  expect(store.getSessionMessages(session)[0]?.metadata).toBeUndefined();
  expect(store.deleteMessage('another session', id)).toBe(false);
  expect(store.deleteMessage(session, id)).toBe(true);
});

test('gives a message with damaged metadata without it', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { id } = add('assistant', 'text');
  add('assistant', 'next', { model: 'm' });
  const damage = db.prepare('UPDATE cowork_messages SET metadata = ? WHERE id = ?');
  // The first value is valid JSON but no object, the second can't be parsed. Both must read as
  // undefined without affecting the next message.
  for (const metadata of ['null', '{']) {
    damage.run(metadata, id);
    expect(store.getSessionMessages(session).map(message => message.metadata)).toEqual([undefined, { model: 'm' }]);
  }
  expect(warn.mock.calls[0]?.[0]).toMatch(/^\[CoworkStore\] corrupt metadata detected for message/);
  // The damaged row still holds '{' here, and the index must list it all the same.
  expect(store.getSessionMessageRailIndex(session)).toHaveLength(2);
});

describe('replacing the conversation', () => {
  test('keeps tool messages where they are and ends the entries', () => {
    add('user', 'old');
    add('tool_use', 'tool');
    add('assistant', 'old answer');
    store.replaceConversationMessages(session, [
      { role: 'user', text: 'new' },
      { role: 'assistant', text: 'answer', metadata: { isFinal: false, model: 'm' } },
    ]);
    // The tool message keeps its sequence 2 although its neighbours 1 and 3 are gone.
    expect(layout()).toEqual([
      ['tool', 2],
      ['new', 3],
      ['answer', 4],
    ]);
    // The entry's own isFinal overrides the default of true, while isStreaming is filled in.
    expect(store.getSessionMessages(session)[2]?.metadata).toEqual({ isStreaming: false, isFinal: false, model: 'm' });
  });

  // Two times are stored for three equal texts, so the third entry falls back to the clock. In the
  // second case the entry timed 7 also consumes the stored 10, which leaves 20 for the next.
  test.each([
    ['takes over the times that the same words had', undefined, [10, 20, 1_000_000]],
    ['lets an entry keep its own time and uses one up for it', 7, [7, 20, 1_000_000]],
  ])('%s', (_, timestamp, times) => {
    for (const time of [10, 20]) store.addMessage(session, { type: 'user', content: 'yes' }, time);
    const entries = [timestamp, undefined, Number.NaN].map(time => ({
      role: 'user' as const,
      text: 'yes',
      timestamp: time,
    }));
    store.replaceConversationMessages(session, entries);
    expect(store.getSessionMessages(session).map(message => message.timestamp)).toEqual(times);
  });

  test('never moves the session down in the list', () => {
    // A time of 5 lies before the session's 1,000,000 and is ignored; the later 3,000,000 is
    // taken.
    store.replaceConversationMessages(session, [{ role: 'user', text: 'early', timestamp: 5 }]);
    expect(store.getSession(session)?.updatedAt).toBe(1_000_000);
    store.replaceSessionMessages(session, [{ type: 'user', content: 'late', timestamp: 3_000_000 }]);
    expect(store.getSession(session)?.updatedAt).toBe(3_000_000);
  });

  test('leaves everything as it was when it fails', () => {
    add('user', 'precious');
    // The second text is an object, which can't be stored. The failure comes after the old message
    // was deleted and the first entry inserted, so only a rollback can bring "precious" back.
    const entries = [
      { role: 'user' as const, text: 'fine' },
      { role: 'user' as const, text: {} as string },
    ];
    expect(() => store.replaceConversationMessages(session, entries)).toThrow();
    expect(contents(store.getSessionMessages(session))).toEqual(['precious']);
  });
});

test('lists the turns of a session without thoughts, tools and blanks', () => {
  add('user', 'Fix **this**');
  add('assistant', 'hmm', { isThinking: true });
  // The length is 5 + 3,000 = 3,005 characters, while the preview is cut to 180.
  add('assistant', `Done ${'.'.repeat(3_000)}`);
  add('tool_use', 'ls');
  // A text that is nothing but a code block leaves no preview, so its number among the listed
  // turns stands in: "Turn 3".
  add('user', '```\ncode\n```');
  add('assistant', ' \n\t ');
  const rail = store.getSessionMessageRailIndex(session);
  // Offsets count all messages, including those the index skips, so they can be used for paging:
  // the thought at 1 and the tool call at 3 leave gaps.
  expect(rail.map(({ messageOffset, sequence, type }) => [messageOffset, sequence, type])).toEqual([
    [0, 1, 'user'],
    [2, 3, 'assistant'],
    [4, 5, 'user'],
  ]);
  expect(rail.map(item => item.preview.slice(0, 8))).toEqual(['Fix this', 'Done ...', 'Turn 3']);
  expect([rail[1]?.contentLen, rail[1]?.preview.length]).toEqual([3_005, 180]);
});
