import { RuntimeTool } from '@shared/runtime';
import { textResult } from './results';
import type { Tool } from './types';

export type GoalOutcome = 'complete' | 'blocked';

/** Offered only while a goal is active; `settle` writes the outcome into the session's record. */
export function createGoalTool(settle: (outcome: GoalOutcome, note: string) => void): Tool {
  return {
    name: RuntimeTool.Goal,
    description:
      'Ends the active goal: complete when you have checked that all of it is reached, blocked when only the user can help.',
    parameters: {
      type: 'object',
      properties: {
        action: { type: 'string', enum: ['complete', 'blocked'] },
        note: { type: 'string', description: 'What was reached, or what is missing' },
      },
      required: ['action', 'note'],
    },
    async run({ action, note }: { action: GoalOutcome; note: string }) {
      settle(action, note);
      return textResult(action === 'complete' ? 'The goal is complete.' : 'The goal is marked as blocked.');
    },
  };
}
