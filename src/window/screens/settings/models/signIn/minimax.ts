/*
 * Connects the MiniMax device-code login to the common sign-in interface. The login yields tokens
 * and a server address, which are returned as settings together with the API format and default
 * models; status and removal then work on those settings alone.
 */
import { hasText } from '@shared/cowork/text';
import { ApiFormat, ProviderName } from '@shared/providers';
import { t } from '@window/services/i18n';
import { getDefaultProviders } from '@window/services/providers/defaults';
import { loginToMiniMax } from './minimaxLogin';
import type { ProviderSignIn } from './providerSignIn';

/** The tokens are part of the provider's settings, so the main process has nothing to forget. */
export const minimax: ProviderSignIn = {
  account: 'MiniMax',
  isUsual: true,
  takesKey: true,
  hasRegions: true,
  storesAtOnce: { signIn: false, signOut: false },
  isOffered: services => services.minimax !== null,

  async signIn({ services, region, signal, showCode }) {
    const tokens = await loginToMiniMax(services.minimax!, region, signal, showCode);
    const { models } = getDefaultProviders(t('modelSuffixSecure'))[ProviderName.Minimax]!;
    return { ...tokens, apiFormat: ApiFormat.Anthropic, models };
  },
  async signOut() {},
  // A missing expiry time counts as infinity, so such a token stays valid as long as it has text.
  async getStatus({ oauthAccessToken, oauthTokenExpiresAt = Number.POSITIVE_INFINITY }) {
    return { loggedIn: hasText(oauthAccessToken) && oauthTokenExpiresAt > Date.now() };
  },
  // Naming the four fields here keeps them out of the rest object, while a key survives.
  withoutAccount({ oauthAccessToken, oauthRefreshToken, oauthTokenExpiresAt, oauthBaseUrl, ...provider }) {
    return { ...provider, enabled: false };
  },
};
