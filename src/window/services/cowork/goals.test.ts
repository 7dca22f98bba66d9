// @vitest-environment happy-dom
import type { CoworkGoal } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import { applyOptimisticGoalCommand } from './goals';

/**
 * The old times are 1 and the commands run at 9, so a result shows which times were kept and which
 * were set anew.
 */
const goal = { id: 'g', objective: 'Old', status: 'active', createdAt: 1, updatedAt: 1, tokensUsed: 5 } as CoworkGoal;

// An object lists only the fields that matter to its case. Null means that the goal is removed,
// undefined that nothing is predicted.
test.each<[command: string, current: CoworkGoal | null, predicted: object | null | undefined]>([
  ['/goal start Write', null, { id: 'optimistic-goal-s-9', objective: 'Write', status: 'active', tokensUsed: 0 }],
  ['/goal write a report', null, { objective: 'write a report' }],
  ['/goal SET New', goal, { id: 'g', objective: 'New', createdAt: 1, updatedAt: 9, tokensUsed: 5 }],
  ['/goal set', goal, undefined],
  ['/goal pause', null, undefined],
  ['/goal pause', goal, { status: 'paused', pausedAt: 9 }],
  ['/goal done', goal, { status: 'complete', completedAt: 9 }],
  ['/goal block', goal, { status: 'blocked', blockedAt: 9 }],
  ['/goal resume', goal, { status: 'active' }],
  ['/goal clear', goal, null],
  ['/goal', goal, undefined],
  ['/goals', goal, undefined],
])('%s leads to %j', (command, current, predicted) => {
  const found = applyOptimisticGoalCommand(command, current, 's', 9);
  // Null and undefined are both falsy and go to toBe, which tells them apart.
  if (predicted) expect(found).toMatchObject(predicted);
  else expect(found).toBe(predicted);
});
