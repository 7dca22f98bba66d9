import { isValueOf, type ValueOf } from '../valueOf';
import { OpenClawApi, OpenClawProviderId } from './enums';
import { normalizeModelIdForComparison } from './modelId';

/** Model families that need special treatment by the runtime. */
export const ModelRuntimeProfile = { MoonshotKimiK3: 'moonshot-kimi-k3' } as const;
export type ModelRuntimeProfile = ValueOf<typeof ModelRuntimeProfile>;

export const ModelRuntimeProfileSource = {
  BuiltIn: 'built-in',
  Custom: 'custom',
  /** The models of the user's account. */
  Server: 'server',
} as const;
export type ModelRuntimeProfileSource = ValueOf<typeof ModelRuntimeProfileSource>;

export interface ModelRuntimeProfileDefinition {
  reasoning: boolean;
  input: readonly ('text' | 'image' | 'video')[];
  contextWindow: number;
  maxTokens: number;
  /** Maps the runtime's thinking level to the provider's reasoning effort. Null switches reasoning off. */
  thinkingLevelMap: Readonly<Record<string, string | null>>;
  compat: Readonly<{
    maxTokensField: string;
    supportsUsageInStreaming: boolean;
    requiresStringContent: boolean;
    supportsReasoningEffort: boolean;
    supportedReasoningEfforts: readonly string[];
  }>;
}

export const KIMI_K3_RUNTIME_PROFILE: ModelRuntimeProfileDefinition = {
  reasoning: true,
  input: ['text', 'image', 'video'],
  contextWindow: 1_048_576,
  maxTokens: 8_192,
  thinkingLevelMap: { off: null, minimal: 'max', low: 'max', medium: 'max', high: 'max', xhigh: 'max', max: 'max' },
  compat: {
    maxTokensField: 'max_tokens',
    supportsUsageInStreaming: false,
    requiresStringContent: true,
    supportsReasoningEffort: true,
    supportedReasoningEfforts: ['minimal', 'low', 'medium', 'high', 'xhigh', 'max'],
  },
};

export const MODEL_RUNTIME_PROFILES: Readonly<Record<ModelRuntimeProfile, ModelRuntimeProfileDefinition>> = {
  [ModelRuntimeProfile.MoonshotKimiK3]: KIMI_K3_RUNTIME_PROFILE,
};

/** With this header the account service offers Kimi K3 models for agents. */
export const CRUBELAI_CLIENT_CAPABILITIES_HEADER = 'X-Vorlo-Code-Client-Capabilities';
export const KIMI_K3_AGENTIC_CAPABILITY = 'kimi-k3-agentic-v1';
export const CRUBELAI_CLIENT_VERSION_HEADER = 'X-Vorlo-Code-Client-Version';

/** The profile sets these parameters, so the user's values for them are ignored. */
export const KIMI_K3_RESERVED_CUSTOM_PARAM_KEYS = [
  'compat',
  'frequencyPenalty',
  'frequency_penalty',
  'maxCompletionTokens',
  'maxTokens',
  'max_completion_tokens',
  'max_tokens',
  'n',
  'presencePenalty',
  'presence_penalty',
  'reasoning',
  'reasoningEffort',
  'reasoning_effort',
  'requiresStringContent',
  'streamOptions',
  'stream_options',
  'supportedReasoningEfforts',
  'supportsReasoningEffort',
  'supportsUsageInStreaming',
  'temperature',
  'thinking',
  'thinkingLevelMap',
  'topP',
  'top_p',
] as const;

export function getModelRuntimeProfileDefinition(profile: ModelRuntimeProfile): ModelRuntimeProfileDefinition {
  return MODEL_RUNTIME_PROFILES[profile];
}

export function parseModelRuntimeProfile(value: unknown): ModelRuntimeProfile | undefined {
  return isValueOf(ModelRuntimeProfile, value) ? value : undefined;
}

export interface ModelMetadata {
  supportsImage?: boolean;
  supportsVideo?: boolean;
  supportsThinking?: boolean;
  contextWindow?: number;
  maxTokens?: number;
}

export function applyModelRuntimeProfileMetadata<Metadata extends ModelMetadata>(
  metadata: Metadata,
  profile?: ModelRuntimeProfile,
): Metadata {
  if (!profile) return metadata;
  const { input, reasoning, contextWindow, maxTokens } = MODEL_RUNTIME_PROFILES[profile];
  return {
    ...metadata,
    supportsImage: input.includes('image'),
    supportsVideo: input.includes('video'),
    supportsThinking: reasoning,
    contextWindow,
    maxTokens,
  };
}

export interface ModelRuntimeProfileQuery {
  source: ModelRuntimeProfileSource;
  /** The runtime's provider id. */
  providerId: string;
  modelId: string;
  api: string;
  /** As reported by the account service. */
  serverRuntimeProfile?: unknown;
}

export function resolveModelRuntimeProfile(query: ModelRuntimeProfileQuery): ModelRuntimeProfile | undefined {
  if (query.api !== OpenClawApi.OpenAICompletions) return undefined;
  if (query.source === ModelRuntimeProfileSource.Server) {
    if (query.providerId !== OpenClawProviderId.CrubelaiServer) return undefined;
    return parseModelRuntimeProfile(query.serverRuntimeProfile);
  }
  if (!isValueOf(ModelRuntimeProfileSource, query.source)) return undefined;
  const isKimiK3 = normalizeModelIdForComparison(query.modelId) === 'kimik3';
  return isKimiK3 ? ModelRuntimeProfile.MoonshotKimiK3 : undefined;
}

export function findKimiK3ReservedCustomParamKeys(customParams?: Record<string, unknown> | null): string[] {
  const reserved: readonly string[] = KIMI_K3_RESERVED_CUSTOM_PARAM_KEYS;
  return Object.keys(customParams ?? {})
    .filter(key => reserved.includes(key))
    .sort();
}
