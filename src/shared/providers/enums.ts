import type { ValueOf } from '../valueOf';

export { OpenClawApi } from '../runtime/config';

/** Keys of the providers in the settings. Custom providers have generated keys. */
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
  /** The models of the user's account. They need no settings. */
  CrubelaiServer: 'crubelai-server',
  Copilot: 'github-copilot',
} as const;
export type ProviderName = ValueOf<typeof ProviderName>;

/** What the runtime calls the providers. */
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
  /** For models without a provider. */
  Crubel: 'crubel',
} as const;
export type OpenClawProviderId = ValueOf<typeof OpenClawProviderId>;

/** The request format of a provider, as stored in the settings. */
export const ApiFormat = { OpenAI: 'openai', Anthropic: 'anthropic', Gemini: 'gemini' } as const;
export type ApiFormat = ValueOf<typeof ApiFormat>;

/** The runtime's names for the kinds of sign-in. The settings use `ProviderAuthType`. */
export const AuthType = { ApiKey: 'api-key', OAuth: 'oauth' } as const;
export type AuthType = ValueOf<typeof AuthType>;

export const ProviderAuthType = { ApiKey: 'apikey', OAuth: 'oauth' } as const;
export type ProviderAuthType = ValueOf<typeof ProviderAuthType>;
