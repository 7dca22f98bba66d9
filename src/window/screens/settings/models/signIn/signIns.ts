import { ProviderName } from '@shared/providers';
import { copilot } from './copilot';
import { minimax } from './minimax';
import { openai } from './openai';
import type { ProviderSignIn } from './providerSignIn';
import { xai } from './xai';

/** The providers that can be used with an account. */
export const SIGN_INS: Partial<Record<string, ProviderSignIn>> = {
  [ProviderName.Minimax]: minimax,
  [ProviderName.OpenAI]: openai,
  [ProviderName.Xai]: xai,
  [ProviderName.Copilot]: copilot,
};
