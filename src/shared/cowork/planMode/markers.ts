/** The heading line that makes a system prompt a plan-mode prompt. */
export const PLAN_MODE_PROMPT_MARKER = '# Plan Mode';

/** Heads the section that lifts plan mode for one turn. */
export const PLAN_MODE_EXECUTION_OVERRIDE_MARKER = '# Plan Mode Execution Override';

export function containsPlanModePrompt(systemPrompt?: string): boolean {
  return !!systemPrompt && /(?:^|\n)# Plan Mode(?:\r?\n|$)/.test(systemPrompt);
}
