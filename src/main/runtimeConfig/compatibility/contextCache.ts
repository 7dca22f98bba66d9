import { OpenClawApi } from '@shared/providers';
import {
  type AgentModelDefault,
  ANTHROPIC_COMPATIBLE_EXPLICIT_CONTEXT_CACHE_PARAMS,
  ANTHROPIC_EXPLICIT_CONTEXT_CACHE_PARAMS,
  DASHSCOPE_EXPLICIT_CONTEXT_CACHE_PARAMS,
} from '@shared/runtime';

export type ExplicitContextCacheFamily = 'qwen' | 'claude';

/** Removes the maker, which the account service adds to the id. */
export function stripExplicitContextCacheProviderSuffix(modelId: string, provider?: string): string {
  const suffix = provider?.trim() && `-${provider.trim().toLowerCase()}`;
  return suffix && modelId.toLowerCase().endsWith(suffix) ? modelId.slice(0, -suffix.length) : modelId;
}

export function resolveExplicitContextCacheFamily(
  modelId: string,
  provider?: string,
): ExplicitContextCacheFamily | undefined {
  const id = stripExplicitContextCacheProviderSuffix(modelId, provider).toLowerCase();
  if (/^qwen3\.[56]/.test(id)) return 'qwen';
  return id.startsWith('claude-') ? 'claude' : undefined;
}

/** Returns the parameters for models that only cache prompts on request. */
export function resolveExplicitContextCacheDefault(
  api: string | undefined,
  modelId: string,
  provider?: string,
): AgentModelDefault | undefined {
  const family = resolveExplicitContextCacheFamily(modelId, provider);
  if (!family) return undefined;
  if (api === OpenClawApi.AnthropicMessages) return ANTHROPIC_EXPLICIT_CONTEXT_CACHE_PARAMS;
  if (api !== OpenClawApi.OpenAICompletions) return undefined;
  return family === 'qwen'
    ? DASHSCOPE_EXPLICIT_CONTEXT_CACHE_PARAMS
    : ANTHROPIC_COMPATIBLE_EXPLICIT_CONTEXT_CACHE_PARAMS;
}
