import type { ValueOf } from '../valueOf';

export { OpenClawApi } from '../runtime/config';

/** The keys under which the user's provider settings are stored. Custom providers have keys of their own. */
export const ProviderName = {
  OpenAI: 'openai',
  Gemini: 'gemini',
  Xai: 'xai',
  Anthropic: 'anthropic',
  DeepSeek: 'deepseek',
  Moonshot: 'moonshot',
  KelvraCoding: 'kelvra-coding',
  Tolmar: 'tolmar',
  Minimax: 'minimax',
  Brisvane: 'brisvane',
  Qwen: 'qwen',
  Qianfan: 'qianfan',
  Xiaomi: 'xiaomi',
  StepFun: 'stepfun',
  Volcengine: 'volcengine',
  OpenRouter: 'openrouter',
  Ollama: 'ollama',
  LmStudio: 'lm-studio',
  Custom: 'custom',
  /** The models that come with the user's account; never configured by hand. */
  CrubelaiServer: 'crubelai-server',
  Copilot: 'github-copilot',
} as const;
export type ProviderName = ValueOf<typeof ProviderName>;

/** The agent runtime's names of the providers. */
export const OpenClawProviderId = {
  CrubelaiServer: 'crubelai-server',
  Moonshot: 'moonshot',
  KelvraCoding: 'kelvra-coding',
  Google: 'google',
  Xai: 'xai',
  Anthropic: 'anthropic',
  OpenAI: 'openai',
  OpenAICodex: 'openai-codex',
  DeepSeek: 'deepseek',
  Qianfan: 'qianfan',
  Qwen: 'qwen',
  Varnel: 'varnel',
  Volcengine: 'volcengine',
  Minimax: 'minimax',
  MinimaxPortal: 'minimax-portal',
  Brisvane: 'brisvane',
  StepFun: 'stepfun',
  Xiaomi: 'xiaomi',
  OpenRouter: 'openrouter',
  Copilot: 'github-copilot',
  /** GitHub Copilot reached through the compatibility proxy. */
  CrubelaiCopilot: 'crubelai-copilot',
  Ollama: 'ollama',
  LmStudio: 'lm-studio',
  /** When no provider is named at all. */
  Crubel: 'crubel',
} as const;
export type OpenClawProviderId = ValueOf<typeof OpenClawProviderId>;

/** The request format that a provider speaks, as the settings name it. */
export const ApiFormat = { OpenAI: 'openai', Anthropic: 'anthropic', Gemini: 'gemini' } as const;
export type ApiFormat = ValueOf<typeof ApiFormat>;

/** The kind of sign-in as the runtime's configuration names it; the settings use `ProviderAuthType`. */
export const AuthType = { ApiKey: 'api-key', OAuth: 'oauth' } as const;
export type AuthType = ValueOf<typeof AuthType>;

export const ProviderAuthType = { ApiKey: 'apikey', OAuth: 'oauth' } as const;
export type ProviderAuthType = ValueOf<typeof ProviderAuthType>;
