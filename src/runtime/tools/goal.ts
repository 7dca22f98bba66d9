import { RuntimeTool } from '@shared/runtime';
import { cutMiddle, textResult } from './results';
import type { Tool } from './types';

export type GoalOutcome = 'complete' | 'blocked';

/** The goal of a session, which can take several runs. */
export interface ActiveGoal {
  objective: string;
  /** Stores the outcome in the session. */
  settle(outcome: GoalOutcome, note: string): void;
}

/** Some providers limit the description of a tool to a thousand characters. */
const OBJECTIVE_CHARS = 700;

/** Only available while a goal is active. Its description reminds the model of the objective. */
export function createGoalTool({ objective, settle }: ActiveGoal): Tool {
  return {
    name: RuntimeTool.Goal,
    description:
      'Ends the active goal: complete when you have checked that all of it is reached, blocked when only the user can ' +
      `help. The goal: ${cutMiddle(objective, OBJECTIVE_CHARS / 2, OBJECTIVE_CHARS / 2)}`,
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
