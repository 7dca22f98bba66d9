import { describe, expect, test } from 'vitest';
import {
  formatCoworkGoalCompletionDuration,
  formatCoworkGoalElapsed,
  formatCoworkGoalTokenCount,
  formatCoworkGoalUsage,
  normalizeCoworkGoal,
} from './goal';

const goal = normalizeCoworkGoal({ id: 'g', objective: 'o', status: 'active', createdAt: 0, updatedAt: 61_000 })!;

describe('normalizeCoworkGoal', () => {
  test('keeps the known fields in one order, whatever the order they came in', () => {
    const stored = {
      updatedAt: 2,
      tokenStartFresh: 'yes',
      tokenBudget: -3,
      tokensUsed: 12.9,
      status: 'paused',
      colour: 'red',
      lastStatusNote: '  ',
      createdAt: 1,
      objective: 'o',
      id: ' g1 ',
      pausedAt: 5,
    };
    expect(JSON.stringify(normalizeCoworkGoal(stored))).toBe(
      '{"id":" g1 ","objective":"o","status":"paused","createdAt":1,"updatedAt":2,"tokensUsed":12,"tokenBudget":0,"pausedAt":5}',
    );
  });

  test.each([null, [], { ...goal, id: '  ' }, { ...goal, status: 'Active' }, { ...goal, createdAt: '1' }])(
    'refuses %j',
    value => {
      expect(normalizeCoworkGoal(value)).toBeNull();
    },
  );
});

test.each([
  [undefined, '0'],
  [-1, '0'],
  [0.4, '0'],
  [999.5, '1000'],
  [1_000, '1k'],
  [1_050, '1.1k'],
  [9_950, '10k'],
  [12_345, '12k'],
  [999_500, '1000k'],
  [1_250_000, '1.3m'],
  [9_960_000, '10m'],
  [25_000_000, '25m'],
])('a token count of %s reads %s', (count, text) => {
  expect(formatCoworkGoalTokenCount(count)).toBe(text);
});

test.each([
  [0, 0, undefined],
  [500, 0, '500 used'],
  [0, 50_000, '0/50k'],
])('%s tokens used of %s read %s', (tokensUsed, tokenBudget, text) => {
  expect(formatCoworkGoalUsage({ ...goal, tokensUsed, tokenBudget })).toBe(text);
});

test('measures active goals to now and complete ones to their end', () => {
  const elapsed = (now: number) => formatCoworkGoalElapsed(goal, now);
  expect([-5, 999, 1_000, 61_000, 3_600_000].map(elapsed)).toEqual([undefined, undefined, '1s', '1m 1s', '1h 0m']);
  expect(formatCoworkGoalCompletionDuration(goal)).toBeUndefined();
  expect(formatCoworkGoalCompletionDuration({ ...goal, status: 'complete' })).toBe('1m 1s');
  expect(formatCoworkGoalCompletionDuration({ ...goal, status: 'complete', completedAt: 2_000 })).toBe('2s');
});
