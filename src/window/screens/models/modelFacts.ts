import { ModelRuntimeProfile, ProviderName } from '@shared/providers';
import { isModelAccessible, type Model } from '@window/services/models/model';
import { ProviderIconId } from '@window/widgets';

const ICON_HINTS: [words: RegExp, icon: string][] = [
  [/doubao|豆包/i, ProviderIconId.Doubao],
  [/deepseek/i, ProviderName.DeepSeek],
  [/minimax/i, ProviderName.Minimax],
  [/kimi|moonshot/i, ProviderName.Moonshot],
  [/vorlo|tolmar/i, ProviderName.Tolmar],
  [/qwen|qwq|qvq/i, ProviderName.Qwen],
  [/claude|anthropic/i, ProviderName.Anthropic],
  [/gemini/i, ProviderName.Gemini],
  [/gpt|openai/i, ProviderName.OpenAI],
  [/hy3|oskel/i, ProviderName.Brisvane],
];

/** Models of the user's account come from many makers, so the icon is chosen by the model's name. */
export function resolveModelIconProviderKey({ id, name, providerKey }: Model): string {
  const key = providerKey?.trim() ?? '';
  if (key && key !== ProviderName.CrubelaiServer) return key;
  return ICON_HINTS.find(([words]) => words.test(`${name} ${id}`))?.[1] ?? key;
}

/** The provider offers this model, but the runtime does not support it for tasks. */
export function isModelAgenticBlocked(model?: Model | null): boolean {
  if (!model?.isServerModel || model.runtimeProfile !== ModelRuntimeProfile.MoonshotKimiK3) return false;
  return model.agenticReady !== true;
}

export const canBeChosen = (model: Model) => isModelAccessible(model) && !isModelAgenticBlocked(model);

/** Collects what is known about a model for the list and its card. */
export function readModelFacts({ description, costMultiplier, supportsImage, supportsThinking }: Model) {
  return {
    description: typeof description === 'string' ? description : '',
    costMultiplier: typeof costMultiplier === 'number' && costMultiplier > 0 ? costMultiplier : undefined,
    supportsImage: supportsImage === true,
    supportsThinking: supportsThinking === true,
  };
}

export function hasHoverCard(model: Model): boolean {
  return isModelAgenticBlocked(model) || Object.values(readModelFacts(model)).some(Boolean);
}
