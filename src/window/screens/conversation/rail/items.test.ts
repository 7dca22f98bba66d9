/*
 * Checks the functions that turn messages into rail lines, from the session's index, from loaded
 * turns or from a bare message count. Two helpers supply the input: turnsOf runs short strings
 * through the real grouping of turns, and entry makes records of the index. The caching builder is
 * compared with a build from scratch.
 */
import type { CoworkMessage, CoworkMessageRailItem } from '@shared/cowork/records';
import { buildConversationTurns } from '@window/services/cowork/turns/conversationTurns';
import { buildDisplayItems } from '@window/services/cowork/turns/displayItems';
import { expect, test } from 'vitest';
import {
  buildLoadedRailTurnMap,
  buildPlaceholderRailItems,
  buildRailItems,
  buildRailItemsFromIndex,
  buildTurnToRailRange,
  type ConversationRailItem,
  createRailItemsBuilder,
  getRailLabel,
} from './items';
import { getRailLineWidth } from './navigation';

/**
 * Expected as the label of a turn that has no user message.
 */
const NAME = 'Kelvra Vorlo Code';
/** Written as "u1 Hello": type, id and text. */
const turnsOf = (...lines: string[]) => {
  const types = { u: 'user', a: 'assistant', t: 'tool_use' } as const;
  const messages = lines.map((line): CoworkMessage => {
    // The first letter of the id selects the message type; the remaining words become the content.
    const [id, ...words] = line.split(' ');
    return { id: id!, type: types[id![0] as 'u'], content: words.join(' '), timestamp: 0 };
  });
  return buildConversationTurns(buildDisplayItems(messages));
};
/**
 * Takes the offset second, so that it can be passed straight to map. Each entry counts 3
 * characters, hence 9 for a group of three.
 */
const entry = (messageId: string, messageOffset: number): CoworkMessageRailItem => ({
  ...{ messageId, messageOffset, sequence: null, timestamp: 0, contentLen: 3 },
  type: messageId.startsWith('u') ? 'user' : 'assistant',
  preview: `text of ${messageId}`,
});

test('the index has a line for each turn of the session, and knows which are loaded', () => {
  // Offsets are twice the list position, which tells the two apart in the results.
  const entries = ['a0', 'u1', 'a2', 'a4', 'u5', 'u6'].map((id, position) => entry(id, position * 2));
  // The question u1 is not loaded, yet its line still finds turn 0 through the answer a4.
  const loaded = buildLoadedRailTurnMap(turnsOf('a4 the end of a turn', 'u5 short', 'u6 new'));
  const items = buildRailItemsFromIndex(entries, loaded);
  expect(items.map(({ key, turnIndex, absoluteIndex }) => [key, turnIndex, absoluteIndex])).toEqual([
    ['a0', -1, 0],
    ['u1:a2:a4', 0, 2],
    ['u5', 1, 8],
    ['u6', 2, 10],
  ]);
  expect(items[0]).toMatchObject({ label: NAME, summary: 'text of a0', isLoaded: false });
  expect(items[1]).toMatchObject({ label: 'text of u1', summary: 'text of a2 text of a4', contentLen: 9 });
  // Repeating the last item stretches the range of turn 2 to 3 and 4. The line with turnIndex -1
  // gets no range.
  expect([...buildTurnToRailRange([...items, items[3]!])]).toEqual([
    [0, { first: 1, last: 1 }],
    [1, { first: 2, last: 2 }],
    [2, { first: 3, last: 4 }],
  ]);
});

test('what is kept of earlier turns stays true, whatever changes', () => {
  // One builder serves all steps, so each starts from what the step before left behind.
  const build = createRailItemsBuilder();
  const entries = ['u0', 'a1', 'u2', 'a3'].map(entry);
  const turns = turnsOf('u0 one', 'a1 two', 'u2 three', 'a3 four');
  // In order: a first build, a change within the last turn, a change before it, fewer loaded
  // turns, a new question, entries cut from the front, and nothing at all. Just the second step
  // can reuse the kept items.
  const steps: [CoworkMessageRailItem[], typeof turns][] = [
    [entries, turns],
    [entries.with(3, { ...entries[3]!, preview: 'longer' }), turns],
    [entries.with(1, { ...entries[1]!, preview: 'changed' }), turns],
    [entries, turns.slice(1)],
    [
      [...entries, entry('u4', 4)],
      [...turns, ...turnsOf('u4 new')],
    ],
    [entries.slice(2), turns.slice(1)],
    [[], []],
  ];
  for (const [given, loaded] of steps) {
    expect(build(given, loaded)).toEqual(buildRailItemsFromIndex(given, buildLoadedRailTurnMap(loaded)));
  }
});

test('loaded turns make lines of their own, except where nothing was said', () => {
  // Only u1 has a known place. The others fall back to the number of items built before them, 0
  // and 2.
  const positions = new Map([['u1', 7]]);
  const items = buildRailItems(turnsOf('a0 **Before**', 'u1 First', 'a2 one', 'a3 two', 'u4 ```x```'), positions);
  expect(items.map(({ label, summary, absoluteIndex }) => [label, summary, absoluteIndex])).toEqual([
    [NAME, 'Before', 0],
    ['First', 'onetwo', 7],
    ['Turn 3', '', 2],
  ]);
  // A tool call alone has neither a question nor an answer with text, so it gets no line.
  expect(buildRailItems(turnsOf('t0'), positions)).toEqual([]);
});

test('without an index, placeholders stand for what is not loaded', () => {
  // Two messages share a slot: 30 falls into slot 15, while 32 and 33 both fall into 16, where the
  // later one wins.
  const local = [30, 32, 33].map(absoluteIndex => ({ key: `${absoluteIndex}`, absoluteIndex }) as ConversationRailItem);
  const items = buildPlaceholderRailItems(40, local);
  expect(items).toHaveLength(20);
  expect(items.slice(14, 18).map(({ key, label }) => [key, label])).toEqual([
    ['placeholder-14', 'Turn 15'],
    ['30', undefined],
    ['33', undefined],
    ['placeholder-17', 'Turn 18'],
  ]);
  expect(items.at(-1)).toMatchObject({ absoluteIndex: 38, isPlaceholder: true });
  // Three messages are no more than the three loaded items, so the same array comes back.
  expect(buildPlaceholderRailItems(3, local)).toBe(local);
});

test('a label holds the plan too, and is cut', () => {
  expect(getRailLabel('Here it is. <proposed_plan>Add a cache</proposed_plan>', '')).toBe('Here it is. Add a cache');
  expect(getRailLabel('x'.repeat(99), '')).toHaveLength(50);
});

test('lines grow around the pointer, else the current one is long', () => {
  // The current line is 0. While another line is hovered it loses its extra width.
  const widths = (hovered?: number) => [0, 1, 2, 3, 4, 5, 6, 7, 8].map(index => getRailLineWidth(index, 0, hovered));
  expect(widths(5)).toEqual([8, 8, 8, 11, 15, 20, 15, 11, 8]);
  expect(widths()).toEqual([16, 8, 8, 8, 8, 8, 8, 8, 8]);
});
