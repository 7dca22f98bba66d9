/*
 * Wires up model access for the main process: it creates the proxy, teaches it how to renew
 * tokens, and hands it to the resolver that the rest of the program uses. It also answers the
 * window's question whether a model is configured, with a live probe on request. The proxy is only
 * created here and stopped on shutdown, so the caller has to start it.
 */
import type { AccountAccess } from '@main/accounts/types';
import type { Main } from '@main/app/types';
import type { MainBridge } from '@main/bridge';
import { AuthRefreshOutcome, AuthRefreshReason } from '@shared/accounts/session';
import { cowork } from '@shared/cowork/bridge';
import { ProviderName } from '@shared/providers';
import { ApiConfigResolver } from './apiConfigResolver';
import { CoworkOpenAICompatProxy } from './compatProxy';
import { CoworkConfigStore } from './coworkConfigStore';
import { probeCoworkModelReadiness } from './readiness';
import { ServerModels } from './serverModels';

export interface Providers {
  apiConfig: ApiConfigResolver;
  /** Has to be started before use. */
  compatProxy: CoworkOpenAICompatProxy;
}

interface ProviderNeighbours {
  accounts: AccountAccess;
  /** The model of the user's organisation, whose key only the runtime may have. */
  enterprise: { getPrimaryModel(): string };
}

/** Provides models, addresses and keys, and the proxy for providers with another format. */
export function startProviders(
  { shell, store, protector, bridge, onStop }: Main,
  { accounts, enterprise }: ProviderNeighbours,
): Providers {
  const compatProxy = new CoworkOpenAICompatProxy(shell.net.fetch, accounts.copilot);
  compatProxy.registerTokenRefresher(ProviderName.Copilot, async () => ({
    accessToken: (await accounts.copilot.refreshCopilotTokenNow()).copilotToken,
  }));
  // The current key is compared first, because another request may have renewed the token
  // meanwhile. If a request used token A and the account now holds B, B is returned without
  // another refresh.
  compatProxy.registerTokenRefresher(ProviderName.CrubelaiServer, async currentKey => {
    const newer = accounts.getAccessToken();
    if (newer && newer !== currentKey) return { accessToken: newer };
    const { accessToken, outcome } = await accounts.refreshAccessToken(AuthRefreshReason.CompatProxy);
    // A passing failure is reported separately, so the proxy can tell it from a sign-in that no
    // longer works.
    return { accessToken, isTemporaryFailure: outcome === AuthRefreshOutcome.TransientFailure };
  });
  onStop('compatibilityProxy', () => compatProxy.stopCoworkOpenAICompatProxy());
  const apiConfig = new ApiConfigResolver(store, accounts, new ServerModels(), compatProxy);
  registerApiConfigRequests(bridge, apiConfig, enterprise, new CoworkConfigStore(shell.app.paths.userData, protector));
  return { apiConfig, compatProxy };
}

/** Lets the window check whether a model is configured. */
function registerApiConfigRequests(
  { answer, handle }: MainBridge,
  apiConfig: ApiConfigResolver,
  enterprise: ProviderNeighbours['enterprise'],
  legacyStore: CoworkConfigStore,
): void {
  answer(cowork.checkApiConfig, async options => {
    const { config, error } = apiConfig.resolveCurrentApiConfig();
    // The organisation's model only counts when the user has no configuration of their own. The
    // window then learns its name and nothing else.
    const packagedModel = config ? '' : enterprise.getPrimaryModel();
    if (packagedModel) return { hasConfig: true, config: { model: packagedModel } };
    // The probe sends a real request and can take up to its full time limit, so it runs only when
    // asked for explicitly.
    if (config && options?.probeModel === true) {
      const probe = await probeCoworkModelReadiness(apiConfig);
      // A model that doesn't answer is reported like a missing configuration, with the probe's
      // message as the reason.
      if (!probe.ok) return { hasConfig: false, config: null, error: probe.error };
    }
    // Without the key, because paired browsers can call this too.
    return { hasConfig: config !== null, config: config && { ...config, apiKey: '' }, error };
  });

  handle(cowork.saveApiConfig, 'Failed to save API config', config => legacyStore.saveCoworkApiConfig(config));
}
