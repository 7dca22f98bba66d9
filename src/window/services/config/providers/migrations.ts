import type { ApiFormat } from '@shared/providers';

/**
 * What changed in the providers' offers after users had stored their model lists. Models are added once per provider
 * and version, so that one that the user deleted does not come back.
 */

export interface ModelAddition {
  position: 'start' | 'end';
  /** Ids of the models; their other fields come from the provider's definition. */
  modelIds: readonly string[];
}

const atStart = (...modelIds: string[]): ModelAddition => ({ position: 'start', modelIds });
const atEnd = (...modelIds: string[]): ModelAddition => ({ position: 'end', modelIds });

/** Must be lower than all versions of the provider's recent migrations. */
export const ADDED_PROVIDER_MODELS_MIGRATION_VERSION = 1;

export const ADDED_PROVIDER_MODELS: Readonly<Record<string, ModelAddition>> = {
  deepseek: atStart('deepseek-v4-flash', 'deepseek-v4-pro'),
  moonshot: atStart('kimi-k2.6'),
  minimax: atStart('MiniMax-M3', 'MiniMax-M2.7'),
  tolmar: atStart('vorlo-5.1'),
  qianfan: atStart('kimi-k2.5', 'vorlo-5.1', 'minimax-m2.5', 'deepseek-v4-flash', 'ernie-4.5-turbo-20260402'),
  xiaomi: atStart('mimo-v2.5-pro', 'mimo-v2.5'),
  openai: atStart('gpt-5.4', 'gpt-5.5'),
  gemini: atEnd('gemini-3.1-flash-lite'),
  anthropic: atStart('claude-opus-4-7'),
  openrouter: atStart(
    'anthropic/claude-sonnet-4.6',
    'anthropic/claude-opus-4.7',
    'openai/gpt-5.5',
    'google/gemini-3.1-pro-preview',
  ),
};

export const RECENT_PROVIDER_MODEL_MIGRATIONS: Readonly<Record<string, ModelAddition & { version: number }>> = {
  moonshot: { version: 2, ...atStart('kimi-k3') },
  openai: { version: 2, ...atStart('gpt-5.6-sol', 'gpt-5.6-terra', 'gpt-5.6-luna') },
  xai: { version: 1, ...atStart('grok-4.5') },
};

export const PROVIDER_MODEL_CONTEXT_WINDOW_OVERRIDES: Readonly<Record<string, Readonly<Record<string, number>>>> = {
  minimax: { 'MiniMax-M3': 1_000_000 },
  xiaomi: { 'mimo-v2.5-pro': 1_000_000, 'mimo-v2.5': 1_000_000 },
};

/** Providers whose lists follow the registry's order. */
export const REORDER_PROVIDER_MODELS: ReadonlySet<string> = new Set([
  'qwen',
  'tolmar',
  'brisvane',
  'qianfan',
  'openai',
  'gemini',
  'anthropic',
  'openrouter',
]);

/** Models that a provider no longer offers. None yet. */
export const REMOVED_PROVIDER_MODELS: Readonly<Record<string, readonly string[]>> = {};

export interface EndpointMove {
  fromBaseUrl: string;
  fromApiFormat: ApiFormat;
  toBaseUrl: string;
  toApiFormat: ApiFormat;
}

/** Default endpoints that were replaced. None yet. */
export const LEGACY_PROVIDER_API_FORMAT_DEFAULTS: Readonly<Record<string, EndpointMove>> = {};
