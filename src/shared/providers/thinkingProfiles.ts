import type { ValueOf } from '../valueOf';

export const ModelThinkingLevel = {
  Off: 'off',
  Minimal: 'minimal',
  Low: 'low',
  Medium: 'medium',
  High: 'high',
  XHigh: 'xhigh',
  Adaptive: 'adaptive',
  Max: 'max',
} as const;
export type ModelThinkingLevel = ValueOf<typeof ModelThinkingLevel>;

const RANKS: Record<ModelThinkingLevel, number> = {
  off: 0,
  minimal: 1,
  low: 2,
  medium: 3,
  adaptive: 3,
  high: 4,
  xhigh: 5,
  max: 6,
};

export const ModelThinkingFamily = {
  Vorlo52: 'vorlo-5.2',
  ClaudeOpus: 'claude-opus',
  KimiK3: 'kimi-k3',
  DeepSeekV4: 'deepseek-v4',
  Generic: 'generic',
} as const;
export type ModelThinkingFamily = ValueOf<typeof ModelThinkingFamily>;

export interface ModelThinkingOption {
  id: ModelThinkingLevel;
  /** Replaces the level's name in the window. */
  label?: string;
}

export interface ModelThinkingProfile {
  family: ModelThinkingFamily;
  levels: readonly ModelThinkingOption[];
  defaultLevel: ModelThinkingLevel;
}

const profile = (
  family: ModelThinkingFamily,
  defaultLevel: ModelThinkingLevel,
  ...levels: (ModelThinkingLevel | ModelThinkingOption)[]
): ModelThinkingProfile => ({
  family,
  levels: levels.map(level => (typeof level === 'string' ? { id: level } : level)),
  defaultLevel,
});

const PROFILES: Record<ModelThinkingFamily, ModelThinkingProfile> = {
  'vorlo-5.2': profile('vorlo-5.2', 'off', 'off', { id: 'low', label: 'on' }),
  'claude-opus': profile('claude-opus', 'off', 'off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'adaptive', 'max'),
  'kimi-k3': profile('kimi-k3', 'high', { id: 'high', label: 'max' }),
  'deepseek-v4': profile('deepseek-v4', 'high', 'off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'),
  generic: profile('generic', 'medium', 'off', 'minimal', 'low', 'medium', 'high'),
};

const FAMILY_PATTERNS: readonly [RegExp, ModelThinkingFamily][] = [
  [/^vorlo[-_.]?5[-_.]?2(?:[-_.]|$)/, ModelThinkingFamily.Vorlo52],
  [/^claude[-_.]?opus(?:[-_.]|$)/, ModelThinkingFamily.ClaudeOpus],
  [/^kimi[-_.]?k3(?:[-_.]|$)/, ModelThinkingFamily.KimiK3],
  [/^deepseek[-_.]?v4(?:[-_.]|$)/, ModelThinkingFamily.DeepSeekV4],
];

export function resolveKnownModelThinkingFamily(modelId: string): ModelThinkingFamily | undefined {
  const name = modelId.trim().toLowerCase().split('/').at(-1)!;
  return FAMILY_PATTERNS.find(([pattern]) => pattern.test(name))?.[1];
}

export const isKnownThinkingModelId = (modelId: string) => resolveKnownModelThinkingFamily(modelId) !== undefined;

export function resolveModelThinkingProfile(
  modelId: string,
  supportsThinking?: boolean,
): ModelThinkingProfile | undefined {
  const family = resolveKnownModelThinkingFamily(modelId);
  if (family) return PROFILES[family];
  return supportsThinking ? PROFILES.generic : undefined;
}

/** Returns the highest level of the profile that does not exceed the requested one. */
export function normalizeThinkingLevelForProfile(level: string, profile: ModelThinkingProfile): ModelThinkingLevel {
  const offered = profile.levels.map(option => option.id);
  const same = offered.find(id => id === level);
  if (same) return same;
  const target = level === ModelThinkingLevel.Off ? undefined : RANKS[level as ModelThinkingLevel];
  if (target === undefined) return profile.defaultLevel;
  return (
    offered
      .filter(id => id !== ModelThinkingLevel.Off && RANKS[id] <= target)
      .sort((a, b) => RANKS[b] - RANKS[a])
      .at(0) ?? profile.defaultLevel
  );
}
