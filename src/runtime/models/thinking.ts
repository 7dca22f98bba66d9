import {
  ModelThinkingLevel,
  normalizeThinkingLevelForProfile,
  resolveModelThinkingProfile,
} from '@shared/providers/thinkingProfiles';
import type { Model } from './catalog';

/** Returns the session's thinking level, adjusted to what the model supports. */
export function thinkingLevelFor(model: Model, chosen: string | undefined): ModelThinkingLevel {
  const profile = resolveModelThinkingProfile(model.id, model.entry.reasoning === true);
  if (!profile) return ModelThinkingLevel.Off;
  const level = Object.values(ModelThinkingLevel).find(known => known === chosen) ?? profile.defaultLevel;
  return normalizeThinkingLevelForProfile(level, profile);
}

const EFFORTS: Record<ModelThinkingLevel, string | undefined> = {
  off: undefined,
  minimal: 'minimal',
  low: 'low',
  medium: 'medium',
  high: 'high',
  xhigh: 'high',
  max: 'high',
  adaptive: 'medium',
};

/** Returns the level for APIs that expect a word. */
export function reasoningEffort({ entry }: Model, level: ModelThinkingLevel): string | undefined {
  if (entry.compat?.supportsReasoningEffort === false) return undefined;
  const mapped = entry.thinkingLevelMap?.[level];
  if (mapped !== undefined) return mapped ?? undefined;
  const listed = entry.compat?.supportedReasoningEfforts;
  return listed?.includes(level) && level !== ModelThinkingLevel.Off ? level : EFFORTS[level];
}

const BUDGETS: Record<ModelThinkingLevel, number> = {
  off: 0,
  minimal: 1_024,
  low: 4_096,
  medium: 10_240,
  adaptive: 10_240,
  high: 20_480,
  xhigh: 32_768,
  max: 32_768,
};
const SMALLEST_BUDGET = 1_024;

/** Returns the limit for APIs that expect a number. At least half of the output remains for the answer. */
export function thinkingBudget(level: ModelThinkingLevel, maxTokens: number): number {
  const budget = Math.min(BUDGETS[level], Math.floor(maxTokens / 2));
  return budget < SMALLEST_BUDGET ? 0 : budget;
}

/** Models of the Messages API that choose the amount of thinking themselves. */
export const thinksAdaptively = (modelId: string) =>
  /claude-(opus|sonnet)-4[-.][6-9]|claude-(opus|sonnet|haiku|fable)-[5-9]/.test(modelId);

/** Returns the effort for such models. Undefined leaves it to them. */
export const thinkingEffort = (level: ModelThinkingLevel): string | undefined =>
  level === ModelThinkingLevel.Adaptive ? undefined : level === ModelThinkingLevel.Minimal ? 'low' : level;
