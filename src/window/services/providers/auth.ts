import type { ProviderConfig } from '@shared/app/appConfig';
import { hasText } from '@shared/cowork/text';
import { ProviderAuthType, ProviderName } from '@shared/providers';

const WITHOUT_KEY: readonly string[] = [ProviderName.Ollama, ProviderName.LmStudio, ProviderName.Copilot];

export const providerRequiresApiKey = (key: string) => !WITHOUT_KEY.includes(key);

/** Whether key or sign-in are complete, so that the provider can be enabled. */
export function hasProviderAuthConfigured(key: string, config: Partial<ProviderConfig>): boolean {
  const isSignedIn = config.authType === ProviderAuthType.OAuth;
  switch (key) {
    case ProviderName.Ollama:
    case ProviderName.LmStudio:
      return true;
    case ProviderName.Minimax:
      // Sign-in is the default for these providers, so a key counts only when the user has chosen it.
      return hasText(config.authType === ProviderAuthType.ApiKey ? config.apiKey : config.oauthAccessToken);
    case ProviderName.OpenAI:
    case ProviderName.Xai:
      return isSignedIn || hasText(config.apiKey);
    case ProviderName.Copilot:
      return isSignedIn;
    case ProviderName.KelvraCoding:
      return hasText(config.credentialRef);
    default:
      return hasText(config.apiKey);
  }
}
