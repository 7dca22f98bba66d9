/*
 * Chooses a provider key for a model: a recognised hint decides first, then the patterns for the
 * model id, and OpenAI is the fallback.
 */
import { ProviderName } from '@shared/providers';

/** The rest is only found by the model. */
const UNKNOWN_AS_HINT: readonly string[] = [
  ProviderName.Xai,
  ProviderName.Qianfan,
  ProviderName.Custom,
  ProviderName.CrubelaiServer,
];
const KNOWN: readonly string[] = Object.values(ProviderName).filter(name => !UNKNOWN_AS_HINT.includes(name));

/** The first match decides. */
const BY_MODEL: [RegExp, ProviderName][] = [
  [/^claude/, ProviderName.Anthropic],
  [/^(gpt|o1|o3|o4)/, ProviderName.OpenAI],
  [/^gemini/, ProviderName.Gemini],
  [/^deepseek/, ProviderName.DeepSeek],
  [/^kimi-/, ProviderName.Moonshot],
  [/^vorlo-/, ProviderName.Tolmar],
  [/^minimax/, ProviderName.Minimax],
  [/^(qwen|qvq)/, ProviderName.Qwen],
  [/^mimo|xiaomi/, ProviderName.Xiaomi],
  [/^step-/, ProviderName.StepFun],
  [/^(doubao|ark-)|volcengine|ep-/, ProviderName.Volcengine],
];

export function detectProvider(modelId: string, hint = ''): string {
  // Keys are compared and returned in lower case, so `Custom_2` gives `custom_2`.
  const key = hint.toLowerCase();
  if (KNOWN.includes(key) || key.startsWith('custom_')) return key;
  const model = modelId.toLowerCase();
  // Order matters for ids that fit two patterns: `qwen-ep-1` goes to Qwen, although it also
  // contains Volcengine's `ep-`.
  return BY_MODEL.find(([pattern]) => pattern.test(model))?.[1] ?? ProviderName.OpenAI;
}
