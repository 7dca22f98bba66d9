/**
 * `openclaw.json`: the workbench writes it, the runtime reads it. Every text but those of `agents.list` may hold
 * placeholders like `${NAME}` for variables of the gateway's environment. Sections that the runtime does not know are
 * passed over.
 */
export interface OpenClawConfig {
  gateway?: Record<string, unknown>;
  models?: {
    mode?: string;
    pricing?: { enabled?: boolean };
    providers?: Record<string, OpenClawProviderConfig>;
  };
  agents?: { defaults?: AgentDefaults; list?: AgentConfig[] };
  bindings?: unknown[];
  session?: {
    dmScope?: string;
    reset?: { mode?: string; idleMinutes?: number };
    maintenance?: Record<string, unknown>;
  };
  commands?: Record<string, unknown>;
  tools?: ToolsConfig;
  browser?: Record<string, unknown>;
  skills?: {
    entries?: Record<string, { enabled?: boolean }>;
    load?: { extraDirs?: string[]; watch?: boolean };
  };
  cron?: Record<string, unknown>;
  plugins?: {
    load?: { paths?: string[] };
    allow?: string[];
    deny?: string[];
    slots?: Record<string, string>;
    entries?: Record<string, { enabled?: boolean; config?: Record<string, unknown> }>;
  };
  mcp?: { servers?: Record<string, McpServerConfig> };
  channels?: Record<string, unknown>;
  meta?: { lastTouchedVersion?: string; lastTouchedAt?: string };
}

/** How a provider is spoken to. The runtime itself speaks those of `OPENCLAW_TRANSPORT_APIS`. */
export const OpenClawApi = {
  AnthropicMessages: 'anthropic-messages',
  OpenAICompletions: 'openai-completions',
  OpenAIResponses: 'openai-responses',
  OpenAICodexResponses: 'openai-codex-responses',
  OpenAIChatGPTResponses: 'openai-chatgpt-responses',
  GoogleGenerativeAI: 'google-generative-ai',
} as const;
export type OpenClawApi = (typeof OpenClawApi)[keyof typeof OpenClawApi];

export const OPENCLAW_TRANSPORT_APIS = [
  OpenClawApi.OpenAICompletions,
  OpenClawApi.OpenAIResponses,
  OpenClawApi.OpenAIChatGPTResponses,
  OpenClawApi.AnthropicMessages,
  OpenClawApi.GoogleGenerativeAI,
] as const;
export type OpenClawTransportApi = (typeof OPENCLAW_TRANSPORT_APIS)[number];

export interface OpenClawProviderConfig {
  baseUrl: string;
  /** An `OpenClawApi` value, or the model-compatibility plug-in's id: then each model's own `api` holds. */
  api: string;
  apiKey?: string;
  auth?: 'api-key' | 'oauth';
  timeoutSeconds?: number;
  headers?: Record<string, string>;
  request?: { proxy?: { mode?: 'env-proxy' } };
  models: OpenClawModelEntry[];
}

export interface OpenClawModelCompat {
  maxTokensField?: string;
  supportsUsageInStreaming?: boolean;
  requiresStringContent?: boolean;
  supportsReasoningEffort?: boolean;
  supportedReasoningEfforts?: string[];
}

export interface OpenClawModelEntry {
  id: string;
  name?: string;
  api?: string;
  input?: ('text' | 'image' | 'video')[];
  reasoning?: boolean;
  /** What the provider calls each thinking level. With null, the request names no effort. */
  thinkingLevelMap?: Record<string, string | null>;
  compat?: OpenClawModelCompat;
  cost?: { input: number; output: number; cacheRead: number; cacheWrite: number };
  contextWindow?: number;
  maxTokens?: number;
}

/** Request parameters of one model, keyed by its full reference in `agents.defaults.models`. */
export interface AgentModelDefault {
  params?: Record<string, unknown>;
}

/** No run takes longer: the workbench writes it as every agent's `timeoutSeconds`. */
export const OPENCLAW_AGENT_TIMEOUT_SECONDS = 14_400;

/** With "none" as provider, or without a model, memory is searched by its words alone. */
export interface MemorySearchConfig {
  enabled?: boolean;
  provider?: string;
  fallback?: string;
  model?: string;
  remote?: { baseUrl?: string; apiKey?: string };
  query?: { hybrid?: { vectorWeight?: number } };
  store?: { fts?: { tokenizer?: string }; vector?: { enabled?: boolean } };
}

export interface AgentDefaults {
  /** Limit of one run. */
  timeoutSeconds?: number;
  model?: { primary?: string };
  /** Commands run only with "off": there is no sandbox here. */
  sandbox?: { mode?: 'off' | 'non-main' | 'all' };
  workspace?: string;
  cwd?: string;
  mediaMaxMb?: number;
  compaction?: { truncateAfterCompaction?: boolean; maxActiveTranscriptBytes?: string };
  memorySearch?: MemorySearchConfig;
  heartbeat?: Record<string, unknown>;
  models?: Record<string, AgentModelDefault>;
}

export interface AgentConfig {
  id: string;
  default?: boolean;
  name?: string;
  identity?: { name?: string; emoji?: string };
  skills?: string[];
  subagents?: { allowAgents?: string[]; requireAgentId?: boolean };
  workspace?: string;
  cwd?: string;
  model?: { primary?: string };
}

export interface WebFetchConfig {
  enabled?: boolean;
  readability?: boolean;
  timeoutSeconds?: number;
  maxRedirects?: number;
  maxChars?: number;
  userAgent?: string;
  ssrfPolicy?: { allowRfc2544BenchmarkRange?: boolean };
}

export interface ToolsConfig {
  deny?: string[];
  loopDetection?: { enabled?: boolean; warnAt?: number; refuseAt?: number };
  web?: { search?: { enabled?: boolean }; fetch?: WebFetchConfig };
}

/** A server without `url` is a command; `transport` "streamable-http" is HTTP, a bare `url` server-sent events. */
export interface McpServerConfig {
  command?: string;
  args?: string[];
  env?: Record<string, string>;
  /** The working directory of a command. */
  cwd?: string;
  url?: string;
  headers?: Record<string, string>;
  transport?: 'streamable-http';
}

export const ASK_USER_PLUGIN_ID = 'ask-user-question';
export const MEDIA_GENERATION_PLUGIN_ID = 'crubel-media-generation';
/** Its entry holds when the runtime settles an agent's memory. */
export const OPENCLAW_MEMORY_CORE_PLUGIN_ID = 'memory-core';
export const OPENCLAW_MODEL_COMPAT_PLUGIN_ID = 'crubel-model-compat';
/** The plug-ins that come with the runtime; their code is part of the program. */
export const BUNDLED_PLUGIN_IDS = [ASK_USER_PLUGIN_ID, MEDIA_GENERATION_PLUGIN_ID, OPENCLAW_MODEL_COMPAT_PLUGIN_ID];

/** Known thinking families need no plug-in with this runtime. */
export const OPENCLAW_MODEL_COMPAT_THINKING_PROVIDER_IDS: ReadonlySet<string> = new Set();

/** Sets cache marks on the system text, the last tool and the last message; never part of a request body. */
const EXPLICIT_CONTEXT_CACHE: AgentModelDefault = { params: { cacheControl: true } };
export const DASHSCOPE_EXPLICIT_CONTEXT_CACHE_PARAMS = EXPLICIT_CONTEXT_CACHE;
export const ANTHROPIC_COMPATIBLE_EXPLICIT_CONTEXT_CACHE_PARAMS = EXPLICIT_CONTEXT_CACHE;
export const ANTHROPIC_EXPLICIT_CONTEXT_CACHE_PARAMS = EXPLICIT_CONTEXT_CACHE;

/** In a binding: whichever account the channel has. */
export const OPENCLAW_BINDING_ANY_ACCOUNT_ID = '*';

const SIZE_UNITS: Record<string, number> = { b: 1, kb: 1024, mb: 1024 ** 2, gb: 1024 ** 3 };

/** Bytes of a size such as "32mb" or "1gb". */
export function parseConfigSize(text: string): number | undefined {
  const [, amount, unit = ''] = /^\s*(\d+(?:\.\d+)?)\s*([a-z]+)\s*$/i.exec(text) ?? [];
  const bytes = SIZE_UNITS[unit.toLowerCase()];
  return bytes && Number(amount) * bytes;
}
