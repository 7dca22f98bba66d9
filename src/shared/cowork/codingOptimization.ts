/*
 * Builds a fixed prompt section of engineering rules and puts it before a system prompt. The
 * section begins with a marker heading, and finding that heading in a prompt shows that the
 * section is already there, so a second call adds nothing.
 */
import { DEFAULT_CODING_OPTIMIZATION_ENABLED } from './constants';

/**
 * If this text changes, prompts that carry the old heading are no longer recognized and get the
 * section a second time.
 */
export const CODING_OPTIMIZATION_PROMPT_MARKER = '# Coding Optimization';

const INTRODUCTION =
  'The user turned on coding optimization for this turn. Work to a rigorous engineering standard here.';

/**
 * Each rule becomes one bullet. The test pins the number of lines and the total length, so a
 * change of wording needs new numbers there.
 */
const RULES = [
  'Treat the selected working directory as the source of truth for the project, not your memory of it.',
  "Before you change code, read the repository's instructions, look at the relevant code and tests, and check the state of the work tree.",
  "Preserve the user's own changes, keep edits tightly scoped, and follow the architecture, conventions, dependencies and APIs already there.",
  'Match what was asked: planning stays read-only, a diagnosis explains the root cause before any fix, a review opens with concrete findings.',
  'Prefer evidence to guesses. Reproduce failures, trace data and control flow, and check assumptions against source or command output.',
  'For structured formats, use a real parser or an API that the project already has, never fragile string manipulation.',
  'Carry implementation tasks through to the end, including error states and focused regression tests for what you changed.',
  'Validate in proportion to the change: targeted tests while iterating, then type check, lint, build or a broader suite if its reach is wide.',
  'Never claim a fix or a success you have not verified. Report what changed, what was validated and what limitation remains.',
  'When a coding skill that fits the task is available, load only the most specific one that the workflow needs.',
  'Record only durable, verified engineering knowledge in memory, never secrets, passing logs, guesses or large code excerpts.',
  'If Plan Mode is active as well, its read-only restrictions take priority over every implementation rule above.',
];

export function buildCodingOptimizationSystemPrompt(): string {
  return [CODING_OPTIMIZATION_PROMPT_MARKER, '', INTRODUCTION, '', 'Rules:', ...RULES.map(rule => `- ${rule}`)].join(
    '\n',
  );
}

/** Puts the section before a system prompt that does not hold it yet. */
export function prependCodingOptimizationSystemPrompt(
  systemPrompt?: string,
  enabled = DEFAULT_CODING_OPTIMIZATION_ENABLED,
): string | undefined {
  const prompt = systemPrompt?.trim() ?? '';
  // Switching off only keeps the section from being added; one that the prompt already holds
  // stays. A blank prompt becomes undefined, not an empty string.
  if (!enabled) return prompt || undefined;
  // Looks anywhere in the prompt, so the section is also found behind other text.
  if (prompt.includes(CODING_OPTIMIZATION_PROMPT_MARKER)) return prompt;
  const section = buildCodingOptimizationSystemPrompt();
  return prompt ? `${section}\n\n${prompt}` : section;
}
