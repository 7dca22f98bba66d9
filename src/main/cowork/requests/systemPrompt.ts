import { prependCodingOptimizationSystemPrompt } from '@shared/cowork/codingOptimization';
import type { CoworkHandlerDeps } from './deps';

/** Adds the section about scheduled tasks in front of the session's prompt, unless it is there. */
export function mergeCoworkSystemPrompt(
  { buildScheduledTaskEnginePrompt }: Pick<CoworkHandlerDeps, 'buildScheduledTaskEnginePrompt'>,
  systemPrompt?: string,
): string | undefined {
  const section = buildScheduledTaskEnginePrompt();
  const prompt = systemPrompt?.trim() ?? '';
  if (prompt.includes(section) && prompt) return prompt;
  return [section, prompt].filter(Boolean).join('\n\n') || undefined;
}

/** Returns the system prompt that a follow-up in the session would have, so that the agent's instructions stay the same. */
export function buildFollowUpSystemPrompt(deps: CoworkHandlerDeps, sessionId: string): string | undefined {
  const store = deps.getCoworkStore();
  const { systemPrompt, codingOptimizationEnabled } = store.getConfig();
  const session = store.getSession(sessionId, 0);
  const isOptimized = session?.codingOptimized ?? codingOptimizationEnabled;
  return prependCodingOptimizationSystemPrompt(
    mergeCoworkSystemPrompt(deps, systemPrompt || session?.systemPrompt),
    isOptimized,
  );
}
