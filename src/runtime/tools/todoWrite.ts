/*
 * Defines the tool through which the model reports its plan. The schema demands the text, the
 * active form and the status of each entry, while `run` looks only at the status and answers with
 * a count.
 */
import { RuntimeTool } from '@shared/runtime';
import { textResult } from './results';
import type { Tool } from './types';

/**
 * The list is stored in the calls themselves: the window shows the latest one, and the model finds it in its
 * conversation.
 */
export const todoWriteTool: Tool = {
  name: RuntimeTool.TodoWrite,
  description:
    'Shows the user your plan for work of several steps. Send the whole list each time, as soon as a step begins or ends; ' +
    'one is in progress at a time.',
  parameters: {
    type: 'object',
    properties: {
      todos: {
        type: 'array',
        items: {
          type: 'object',
          properties: {
            content: { type: 'string', description: '"Fix the test"' },
            activeForm: { type: 'string', description: '"Fixing the test"' },
            status: { type: 'string', enum: ['pending', 'in_progress', 'completed'] },
          },
          required: ['content', 'activeForm', 'status'],
        },
      },
    },
    required: ['todos'],
  },
  async run({ todos }: { todos: Array<{ status: string }> }) {
    // Pending entries and those in progress both count as open: with one of three completed, the
    // answer is `2 of 3 still to do.` An empty list gives `All done.`
    const open = todos.filter(({ status }) => status !== 'completed').length;
    return textResult(open ? `${open} of ${todos.length} still to do.` : 'All done.');
  },
};
