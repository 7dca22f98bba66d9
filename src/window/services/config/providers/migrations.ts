import type { ProviderModel } from '@shared/app/appConfig';
import type { ApiFormat } from '@shared/providers';

/**
 * What changed in the providers' offers after users had stored their model lists. Models are added once per provider
 * and version, so that one that the user deleted does not come back.
 */

export interface ModelAddition {
  position: 'start' | 'end';
  models: readonly ProviderModel[];
}

const model = (id: string, name: string, more: Partial<ProviderModel> = {}): ProviderModel => ({
  id,
  name,
  supportsImage: false,
  ...more,
});

const THINKS = { supportsThinking: true };
const SEES_AND_THINKS = { supportsImage: true, supportsThinking: true };

/** Below every version of the recent migrations that come after it for the same provider. */
export const ADDED_PROVIDER_MODELS_MIGRATION_VERSION = 1;

export const ADDED_PROVIDER_MODELS: Readonly<Record<string, ModelAddition>> = {
  deepseek: {
    position: 'start',
    models: [
      model('deepseek-v4-flash', 'DeepSeek V4 Flash', THINKS),
      model('deepseek-v4-pro', 'DeepSeek V4 Pro', THINKS),
    ],
  },
  moonshot: { position: 'start', models: [model('kimi-k2.6', 'Kimi K2.6', SEES_AND_THINKS)] },
  minimax: {
    position: 'start',
    models: [
      model('MiniMax-M3', 'MiniMax M3', { ...SEES_AND_THINKS, contextWindow: 1_000_000 }),
      model('MiniMax-M2.7', 'MiniMax M2.7'),
    ],
  },
  tolmar: { position: 'start', models: [model('vorlo-5.1', 'Vorlo 5.1', THINKS)] },
  qianfan: {
    position: 'start',
    models: [
      model('kimi-k2.5', 'Kimi K2.5'),
      model('vorlo-5.1', 'Vorlo 5.1', THINKS),
      model('minimax-m2.5', 'MiniMax M2.5'),
      model('deepseek-v4-flash', 'DeepSeek V4 Flash', THINKS),
      model('ernie-4.5-turbo-20260402', 'ERNIE 4.5 Turbo'),
    ],
  },
  xiaomi: {
    position: 'start',
    models: [
      model('mimo-v2.5-pro', 'MiMo V2.5 Pro', { ...THINKS, contextWindow: 1_000_000 }),
      model('mimo-v2.5', 'MiMo V2.5', { ...SEES_AND_THINKS, contextWindow: 1_000_000 }),
    ],
  },
  openai: {
    position: 'start',
    models: [model('gpt-5.4', 'GPT-5.4', SEES_AND_THINKS), model('gpt-5.5', 'GPT-5.5', SEES_AND_THINKS)],
  },
  gemini: { position: 'end', models: [model('gemini-3.1-flash-lite', 'Gemini 3.1 Flash Lite', SEES_AND_THINKS)] },
  anthropic: { position: 'start', models: [model('claude-opus-4-7', 'Claude Opus 4.7', SEES_AND_THINKS)] },
  openrouter: {
    position: 'start',
    models: [
      model('anthropic/claude-sonnet-4.6', 'Claude Sonnet 4.6', SEES_AND_THINKS),
      model('anthropic/claude-opus-4.7', 'Claude Opus 4.7', SEES_AND_THINKS),
      model('openai/gpt-5.5', 'GPT 5.5', SEES_AND_THINKS),
      model('google/gemini-3.1-pro-preview', 'Gemini 3.1 Pro', SEES_AND_THINKS),
    ],
  },
};

export const RECENT_PROVIDER_MODEL_MIGRATIONS: Readonly<Record<string, ModelAddition & { version: number }>> = {
  moonshot: {
    version: 2,
    position: 'start',
    models: [
      model('kimi-k3', 'Kimi K3', {
        ...SEES_AND_THINKS,
        supportsVideo: true,
        contextWindow: 1_048_576,
        maxTokens: 8_192,
      }),
    ],
  },
  openai: {
    version: 2,
    position: 'start',
    models: [
      model('gpt-5.6-sol', 'GPT-5.6 Sol', { ...SEES_AND_THINKS, contextWindow: 1_050_000 }),
      model('gpt-5.6-terra', 'GPT-5.6 Terra', { ...SEES_AND_THINKS, contextWindow: 1_050_000 }),
      model('gpt-5.6-luna', 'GPT-5.6 Luna', { ...SEES_AND_THINKS, contextWindow: 1_050_000 }),
    ],
  },
  xai: {
    version: 1,
    position: 'start',
    models: [model('grok-4.5', 'Grok 4.5', { ...SEES_AND_THINKS, contextWindow: 500_000 })],
  },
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
