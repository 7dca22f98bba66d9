import type { AccountAccess } from '@main/accounts/types';
import type { Main } from '@main/app/types';
import { ApiConfigResolver } from './apiConfigResolver';
import { CoworkOpenAICompatProxy } from './compatProxy';
import { CoworkConfigStore } from './coworkConfigStore';
import { registerApiConfigRequests } from './requests';
import { ServerModels } from './serverModels';

export interface Providers {
  apiConfig: ApiConfigResolver;
  /** Listens once it is started. */
  compatProxy: CoworkOpenAICompatProxy;
}

/** Finds models, addresses and keys for whoever calls a model, and translates for providers of another format. */
export function startProviders({ shell, store, protector, bridge, onStop }: Main, accounts: AccountAccess): Providers {
  const compatProxy = new CoworkOpenAICompatProxy(shell.net.fetch);
  onStop('compatibilityProxy', () => compatProxy.stopCoworkOpenAICompatProxy());
  const apiConfig = new ApiConfigResolver(store, accounts, new ServerModels(), compatProxy);
  registerApiConfigRequests(bridge, apiConfig, new CoworkConfigStore(shell.app.paths.userData, protector));
  return { apiConfig, compatProxy };
}
