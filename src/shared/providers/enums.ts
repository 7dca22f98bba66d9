import type { ValueOf } from '../valueOf';

export const ApiFormat = { Anthropic: 'anthropic', OpenAI: 'openai', Gemini: 'gemini' } as const;
export type ApiFormat = ValueOf<typeof ApiFormat>;

export const ProviderAuthType = { ApiKey: 'apikey', OAuth: 'oauth' } as const;
export type ProviderAuthType = ValueOf<typeof ProviderAuthType>;
