/*
 * Runs the import of a scheduled run's history against a real store on a test database. Each test
 * first writes what the conversation already shows, then imports the gateway's version of the run
 * and compares the rows that result. A row pairs a message's text with its place, such as `2.1`
 * for entry 1 of run 2, so one comparison covers order, ownership and missing marks. Store and
 * session are made anew before each test, and the helpers write to whichever pair is current.
 */
import { CoworkStore } from '@main/cowork/store/coworkStore';
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import { createTestDatabase } from '@support/database';
import { beforeEach, describe, expect, test } from 'vitest';
import { cronRunMark } from './runHistory';
import { importCronRunHistory } from './runHistorySync';

/**
 * Only the last character of a key shows up in a place, so the run numbers here have to stay
 * single digits.
 */
const KEY = 'agent:main:cron:tea:run:2';
const EARLIER = 'agent:main:cron:tea:run:1';
/**
 * Only the text after the fixed opening is stored, as a system message: here `Water`.
 */
const REMINDER = 'A scheduled reminder has been triggered. The reminder content is:\n\nWater';

let store: CoworkStore;
let session: string;

beforeEach(() => {
  store = new CoworkStore(createTestDatabase());
  session = store.createSession('Tea', '').id;
});

const say = (type: 'user' | 'assistant' | 'tool_use' | 'system', content: string, metadata?: CoworkMessageMetadata) =>
  store.addMessage(session, { type, content, metadata });
const answer = (content: string) => ({ role: 'assistant', content, usage: { input: 5, cacheRead: 4 }, model: 'm' });
const history = [
  { role: 'user', content: 'Make tea.', timestamp: 1_000 },
  answer('I look.'),
  { role: 'toolResult', content: 'hot' },
  answer('Done.'),
];
/**
 * Without a prompt id the run counts as one that was not shown while it was at work, and no local
 * message is matched with it.
 */
const bringIn = (promptId?: string, messages: unknown[] = history) =>
  importCronRunHistory(store, { sessionId: session, sessionKey: KEY, promptId }, messages);
const rows = () => store.getSessionMessages(session).map(({ content, metadata }) => [content, placeOf(metadata)]);
/** Number of the run, and place in its history. */
const placeOf = ({ openclawCronRunSessionKey: key, openclawCronRunEntryIndex: index }: CoworkMessageMetadata = {}) =>
  key ? `${String(key).at(-1)}.${index ?? ''}` : '';

describe('the history of a run', () => {
  test('completes a conversation without tools, in order', () => {
    // The mark names the run but has no index yet. It doesn't count as imported history, or the
    // import would stop at once.
    const { id } = say('user', 'Make tea.', cronRunMark(KEY));
    say('assistant', 'Done.');
    expect(bringIn(id)).toBe(true);
    expect(rows()).toEqual([
      ['Make tea.', '2.0'],
      ['I look.', '2.1'],
      ['Done.', '2.2'],
    ]);
    // The conversation has been replaced in between, so the prompt's id is read again. A second
    // import finds the run complete and adds nothing.
    expect(bringIn(store.getSessionMessages(session)[0]!.id)).toBe(false);
  });

  test('marks its own messages, not those with the same text before, and adds what is missing', () => {
    say('user', 'Make tea.', { ...cronRunMark(EARLIER), openclawCronRunEntryIndex: 0 });
    say('user', 'Again?');
    say('assistant', 'Done.');
    // The search for matches starts at this prompt. The `Done.` above it has the same text but
    // stays unmarked.
    const { id } = say('user', 'Make tea.', cronRunMark(KEY));
    say('tool_use', 'Using tool: exec');
    say('assistant', 'Done.', { usage: { inputTokens: 5, cacheReadTokens: 4 } });
    expect(bringIn(id)).toBe(true);
    expect(rows()).toEqual([
      ['Make tea.', '1.0'],
      ['Again?', ''],
      ['Done.', ''],
      ['Make tea.', '2.0'],
      ['Using tool: exec', ''],
      ['Done.', '2.2'],
      ['I look.', '2.1'],
    ]);
    // Row 5 is the run's own `Done.`. It had no model, so that comes from the history.
    const done = store.getSessionMessages(session)[5];
    expect(done?.metadata).toMatchObject({ model: 'm', usage: { inputTokens: 5, cacheReadTokens: 4 } });
  });

  test('completes an answer whose end nobody heard', () => {
    const { id } = say('user', 'Make tea.', cronRunMark(KEY));
    say('assistant', 'I lo');
    say('system', 'The connection was lost.');
    expect(bringIn(id)).toBe(true);
    expect(rows()).toEqual([
      ['Make tea.', '2.0'],
      ['I look.', '2.1'],
      ['The connection was lost.', ''],
      ['Done.', '2.2'],
    ]);
  });

  test('brings everything along if nobody heard of the run, also a reminder that comes every day', () => {
    // The same texts under the key of an earlier run must not keep today's from being added.
    for (const text of ['Water', 'Done.']) say(text === 'Water' ? 'system' : 'assistant', text, cronRunMark(EARLIER));
    bringIn(undefined, [{ role: 'user', content: REMINDER }, answer('Done.')]);
    // The session already carries this run's key, so the second import returns before it adds
    // anything.
    expect(bringIn(undefined, [...history, answer('NO_REPLY')])).toBe(false);
    // The reminder comes first and has no index, hence `2.`. The answer is the only numbered entry
    // and gets 0.
    expect(rows().slice(2)).toEqual([
      ['Water', '2.'],
      ['Done.', '2.0'],
    ]);
  });

  test('comes in as a whole or not at all', () => {
    say('tool_use', 'Using tool: exec');
    const add = store.extendConversation;
    // A spread copies own properties only, so this works as long as the store holds its methods
    // that way.
    const broken = { ...store, extendConversation: failAfter(1, add) } as CoworkStore;
    expect(() => importCronRunHistory(broken, { sessionId: session, sessionKey: KEY }, history)).toThrow('full');
    // The second of three messages is refused, and the first must be gone too: just the tool
    // message remains. The next try adds all three, which makes four rows.
    expect(rows()).toHaveLength(1);
    expect(bringIn()).toBe(true);
    expect(rows()).toHaveLength(4);
  });
});

/** A database that refuses the message after `count` others. */
function failAfter(count: number, extend: CoworkStore['extendConversation']): CoworkStore['extendConversation'] {
  return (id, marked, added) => {
    const refused = {
      ...added[count]!,
      // Throws when the store reads the metadata, that is in the middle of writing. The getter
      // stands after the spread so that it replaces the copied value.
      get metadata(): undefined {
        throw new Error('full');
      },
    };
    // `with` returns a copy and throws a RangeError if `count` is not an index of the list.
    extend(id, marked, added.with(count, refused));
  };
}
