import { buildGoalSettingMessageMetadata, GoalDisplayAction } from '@shared/cowork/goalCommandDisplay';
import { OPENCLAW_GOAL_ACTIONS, type OpenClawGoalAction } from '@shared/runtime';
import { isValueOf } from '@shared/valueOf';

export interface OpenClawGoalCommand {
  action: OpenClawGoalAction;
  /** The objective, or a note. */
  text: string;
}

const GOAL_RESUME_NOTE_PROMPT_PREFIX = "Continue pursuing the current goal. The user's note, quoted:";

/** Reads "/goal pause" and the like. Words that are no action are the objective of a new goal. */
export function parseOpenClawGoalCommand(raw: string): OpenClawGoalCommand | undefined {
  const [, command, argument = ''] = /^(\S+)(?:\s+(.*))?$/s.exec(raw.trim()) ?? [];
  if (command?.toLowerCase() !== '/goal') return undefined;
  if (!argument) return { action: 'status', text: '' };
  const [word = '', ...words] = argument.split(/\s+/);
  const action = OPENCLAW_GOAL_ACTIONS.find(known => known === word.toLowerCase());
  return action ? { action, text: words.join(' ') } : { action: 'start', text: argument };
}

/** Returns whether the command gives the session an objective, which then stands in the conversation. */
export const isGoalBootstrap = ({ action, text }: OpenClawGoalCommand): boolean =>
  isValueOf(GoalDisplayAction, action) && text !== '';

/** Marks the message that shows the objective. */
export const buildGoalMetadata = ({ action, text }: OpenClawGoalCommand) =>
  buildGoalSettingMessageMetadata(`/goal ${action} ${text}`);

/** Returns the command of a prompt that sets a goal. */
export function findGoalInPrompt(prompt: string): OpenClawGoalCommand | undefined {
  const command = parseOpenClawGoalCommand(prompt);
  return command && isGoalBootstrap(command) ? command : undefined;
}

/** The text for the agent when the user resumes a goal. */
export function formatGoalResumeContinuationPrompt(note: string): string {
  const text = note.trim();
  if (!text) return 'Continue pursuing the current goal.';
  // As a command it could change what the agent does. Quoted it is only read.
  if (text.startsWith('/')) return `${GOAL_RESUME_NOTE_PROMPT_PREFIX} ${JSON.stringify(text)}`;
  return `Continue pursuing the current goal. Note: ${text}`;
}

/** The text for the agent when the user sets a goal. */
export const formatGoalContinuationPrompt = (objective: string): string =>
  objective.trim() &&
  [
    'The user has set a goal for this conversation. Pursue it until it is reached, and check the result before you call it complete.',
    '',
    `Goal: ${objective.trim()}`,
  ].join('\n');
