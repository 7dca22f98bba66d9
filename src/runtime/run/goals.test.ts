/*
 * Drives changeGoal through its actions with small integers as the time, so each expected
 * timestamp points to the call that set it. The first goal is built once and shared by the cases,
 * which works because changeGoal returns new objects and leaves its input alone.
 */
import { expect, test } from 'vitest';
import { changeGoal } from './goals';

const active = changeGoal(undefined, 'start', ' Ship it ', 1)!;

test('keeps a goal through its life', () => {
  expect(active).toMatchObject({ objective: 'Ship it', status: 'active', createdAt: 1, tokensUsed: 0 });
  const done = changeGoal({ ...active, tokensUsed: 9 }, 'complete', 'Shipped', 2);
  // "set" rebuilds the goal from its id, creation time and token count, so the note and
  // `completedAt` of the finished goal must be gone.
  expect(changeGoal(done, 'set', 'Ship it well', 3)).toEqual({
    ...active,
    objective: 'Ship it well',
    updatedAt: 3,
    tokensUsed: 9,
  });
  expect(changeGoal(active, 'create', 'Another', 2)!.id).not.toBe(active.id);
  expect(changeGoal(active, 'pause', '', 3)).toMatchObject({ status: 'paused', pausedAt: 3 });
  expect(changeGoal(active, 'blocked', 'No key', 4)).toMatchObject({ status: 'blocked', lastStatusNote: 'No key' });
  expect(changeGoal(active, 'done', '', 5)).toMatchObject({ status: 'complete', completedAt: 5 });
  expect(changeGoal(active, 'clear', '', 6)).toBeUndefined();
  expect(changeGoal(undefined, 'status', '', 7)).toBeUndefined();
});

test('says what is missing', () => {
  expect(() => changeGoal(undefined, 'resume', '', 1)).toThrow('no goal is set');
  expect(() => changeGoal(undefined, 'start', ' ', 1)).toThrow('text must name the objective');
});
