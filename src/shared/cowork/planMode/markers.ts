/** A system prompt with this line switches plan mode on. */
export const PLAN_MODE_PROMPT_MARKER = '# Plan Mode';

/** The section with this heading allows the agent to carry out the plan in one turn. */
export const PLAN_MODE_EXECUTION_OVERRIDE_MARKER = '# Plan Mode Execution Override';

export function containsPlanModePrompt(systemPrompt?: string): boolean {
  return !!systemPrompt && /(?:^|\n)# Plan Mode(?:\r?\n|$)/.test(systemPrompt);
}
