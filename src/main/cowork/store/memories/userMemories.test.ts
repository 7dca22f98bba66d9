/*
 * Checks the memory functions, mostly through a CoworkStore on a test database that is set up
 * again before each test. The cases cover merging, deletion, limits on input values, listing and
 * partial updates. Screening and similarity are also called directly, with texts chosen close to
 * the edges of their patterns.
 */
import { createTestDatabase } from '@support/database';
import { beforeEach, describe, expect, test } from 'vitest';
import { CoworkStore } from '../coworkStore';
import { shouldAutoDeleteMemoryText } from './screening';
import { choosePreferredMemoryText, normalizeMemorySemanticKey, scoreMemorySimilarity } from './similarity';

let store: CoworkStore;

beforeEach(() => {
  store = new CoworkStore(createTestDatabase());
});

const remember = (text: string, isExplicit?: boolean) => store.createOrReviveUserMemory({ text, isExplicit });

describe('the same fact', () => {
  // The third column is the wording that survives. "Prefers tea." stays because the scores 12 and
  // 11 are too close to decide and it is the longer text. In the other pairs the stored text loses
  // 12 points for speaking of the user.
  test.each([
    ['Prefers tea.', 'prefers  TEA', 'Prefers tea.'],
    ['用户喜欢喝绿茶', '我喜欢喝绿茶', '我喜欢喝绿茶'],
    ['The user works with TypeScript', 'Works with TypeScript every day', 'Works with TypeScript every day'],
  ])('is stored once: %j and %j', (first, second, text) => {
    const { memory } = remember(first, true);
    // The second call doesn't say that it is explicit, yet the memory must remain so.
    expect(remember(second)).toMatchObject({
      created: false,
      updated: true,
      memory: { id: memory.id, text, isExplicit: true },
    });
  });

  test('is stored anew when it was deleted', () => {
    const { memory } = remember('Prefers tea');
    expect([store.deleteUserMemory(memory.id), store.deleteUserMemory('unknown')]).toEqual([true, false]);
    expect(remember('Prefers tea').created).toBe(true);
    // Deletion keeps the row, so the total is 2: the deleted memory and the new one.
    expect(store.getUserMemoryStats()).toEqual({
      total: 2,
      created: 1,
      stale: 0,
      deleted: 1,
      explicit: 0,
      implicit: 2,
    });
  });
});

test('takes only sound values', () => {
  expect(() => remember('  ')).toThrow('Memory text is required');
  // The ellipsis counts towards the limit: 359 + 1 = 360 characters.
  expect(remember('y'.repeat(400)).memory.text).toBe(`${'y'.repeat(359)}…`);
  const confidence = (value: unknown, text: string) =>
    store.createOrReviveUserMemory({ text, confidence: value as number }).memory.confidence;
  // The string '0.9' is not a number and gives way to the default, while 3 is cut down to 1.
  expect([confidence('0.9', 'Has two cats'), confidence(3, '住在北京')]).toEqual([0.75, 1]);
});

test('lists the latest first, within its limits', () => {
  for (const text of ['Has two cats', '住在北京', 'Plays 100% chess']) remember(text);
  const texts = (query: object) => store.listUserMemories(query).map(memory => memory.text);
  // A limit of 0 is raised to 1. Below, the limit of 1,000 is lowered and the negative offset
  // becomes 0.
  expect(texts({ limit: 0 })).toEqual(['Plays 100% chess']);
  expect(texts({ limit: 1_000, offset: -1 })).toHaveLength(3);
  expect(texts({ query: ' CATS ' })).toEqual(['Has two cats']);
});

test('updates a memory without touching the rest of it', () => {
  const { memory } = remember('Has two cats', true);
  expect(store.updateUserMemory({ id: memory.id, status: 'stale' })).toMatchObject({
    text: 'Has two cats',
    status: 'stale',
    isExplicit: true,
  });
  expect(store.updateUserMemory({ id: 'unknown', text: 'x' })).toBeNull();
});

// "Digits" contains "git" and "Island" starts with "Is", but neither is a whole word, so both
// texts pass as facts.
test.each([
  ['使用 web-search 技能查资料', true],
  ['Use pdf.tools skill for reports', true],
  ['run the  following command first', true],
  ['Knows git well', true],
  ['Digits are fine', false],
  ['a && b', true],
  ['keeps files in /tmp/x', true],
  ['starts build.ps1', true],
  ['怎么安装依赖', true],
  ['喜欢安静吗！', true],
  ['Is a teacher', true],
  ['Island life is the dream', false],
  ['在杭州工作，喜欢喝茶', false],
  ['', false],
])('tells whether %j is no fact about the user', (text, unfit) => {
  expect(shouldAutoDeleteMemoryText(text)).toBe(unfit);
});

test('clears stored texts that are no facts about the user', () => {
  remember('Knows git well');
  remember('喜欢喝绿茶');
  expect(store.autoDeleteNonPersonalMemories()).toBe(1);
  expect(store.listUserMemories().map(memory => memory.text)).toEqual(['喜欢喝绿茶']);
  // A second run finds nothing, because the deleted row no longer has the status 'created'.
  expect(store.autoDeleteNonPersonalMemories()).toBe(0);
});

// "Mytho" keeps its first letters, since an English subject must be followed by whitespace.
test.each([
  ["I'm a nurse", 'a nurse'],
  ['The user likes tea', 'likes tea'],
  ['我们 住在北京。', '住在北京'],
  ['Mytho loves myths', 'mytho loves myths'],
])('knows what %j says without its subject', (text, key) => {
  expect(normalizeMemorySemanticKey(text)).toBe(key);
});

test.each([
  ['', 'a', 0],
  ['喝 茶', '喝茶', 1],
  ['likes tea', 'likes green tea', 1],
  ['abcd', 'wxyz', 0],
  ['night', 'nacht', 0.25],
])('scores %j against %j', (left, right, score) => {
  expect(scoreMemorySimilarity(left, right)).toBeCloseTo(score);
});

// The scores 9 and 10 differ by no more than 1, so length decides, whichever text comes first.
test('prefers the longer wording when both are equally good', () => {
  expect(choosePreferredMemoryText('likes tea', 'likes teas')).toBe('likes teas');
  expect(choosePreferredMemoryText('likes teas', 'likes tea')).toBe('likes teas');
});
