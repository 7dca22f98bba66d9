import type { Main } from '@main/app/types';
import { SecureCredentialStore } from '@main/storage';
import { codingPlan } from '@shared/accounts/bridge';
import { CODING_PLAN_CREDENTIAL_REF, CodingPlanAccountErrorCode } from '@shared/codingPlanAccount/constants';
import type { CodingPlanAccountResult, CodingPlanConfiguration } from '@shared/codingPlanAccount/records';
import { ProviderName } from '@shared/providers';
import { KELVRA_CODING_BASE_URL } from '@shared/serviceAddresses';
import type { Page } from '@shell/types';
import type { ApiRequestDeps } from '../apiRequests';
import type { AccountAccess } from '../types';
import { CodingPlanAccountClient } from './accountClient';
import { migrateLegacyCodingPlanCredential } from './legacyKey';
import { injectManagedProviderCredential } from './managedProviderCredential';

type CodingPlanAccess = Pick<AccountAccess, 'resolveCredentialRef'> & Pick<ApiRequestDeps, 'injectProviderCredential'>;

const { InvalidRequest, SecureStorageUnavailable } = CodingPlanAccountErrorCode;

/** Lets the user work with the models of their coding plan. The plan's key stays in the main process. */
export function startCodingPlan({ shell, store, settings, protector, bridge, mainWindow }: Main): CodingPlanAccess {
  const credentials = new SecureCredentialStore(store, protector);
  try {
    migrateLegacyCodingPlanCredential(store, credentials);
  } catch (error) {
    console.warn('[CodingPlan] The API key stays among the settings until the next start:', error);
  }

  let fetchWithCookies: Promise<typeof shell.net.fetch> | undefined;
  const client = new CodingPlanAccountClient({
    async fetch(url, init) {
      fetchWithCookies ??= import('./cookies').then(({ keepCookies }) =>
        keepCookies(shell.net.fetch, store, protector),
      );
      return (await fetchWithCookies)(url, init);
    },
    getBaseUrl: () => KELVRA_CODING_BASE_URL.replace(/\/v1$/, ''),
  });

  const configure = async (tokenId: number): Promise<CodingPlanAccountResult<CodingPlanConfiguration>> => {
    const prepared = await client.prepareConfiguration(tokenId);
    if (!prepared.success) return prepared;
    const { apiKey, models } = prepared.data;
    if (!credentials.isAvailable()) return { success: false, errorCode: SecureStorageUnavailable };
    try {
      credentials.set(CODING_PLAN_CREDENTIAL_REF, apiKey);
    } catch (error) {
      console.error('[CodingPlan] Failed to store the plan credential securely:', error);
      return { success: false, errorCode: SecureStorageUnavailable };
    }
    return { success: true, data: { credentialRef: CODING_PLAN_CREDENTIAL_REF, models, tokenId } };
  };

  /** Only the main window has a page for the plan. */
  const forMainWindow =
    <Args extends unknown[], Data>(work: (...args: Args) => Promise<CodingPlanAccountResult<Data>>) =>
    async (page: Page, ...args: Args): Promise<CodingPlanAccountResult<Data>> =>
      page === mainWindow.current?.page ? work(...args) : { success: false, errorCode: InvalidRequest };

  bridge.answerFrom(
    codingPlan.login,
    forMainWindow((email: string, password: string) => client.login(email, password)),
  );
  bridge.answerFrom(
    codingPlan.logout,
    forMainWindow(() => client.logout()),
  );
  bridge.answerFrom(
    codingPlan.getAccount,
    forMainWindow(() => client.getAccount()),
  );
  bridge.answerFrom(
    codingPlan.getOverview,
    forMainWindow(() => client.getOverview()),
  );
  bridge.answerFrom(codingPlan.configure, forMainWindow(configure));

  const isActive = (reference?: string) => {
    const provider = settings.get().providers?.[ProviderName.KelvraCoding];
    return provider?.enabled === true && provider.credentialRef === reference;
  };
  const readCredential = (reference: string) => credentials.get(reference);
  return {
    resolveCredentialRef: readCredential,
    injectProviderCredential: ({ url, headers, credentialRef }) =>
      injectManagedProviderCredential({
        url,
        headers,
        credentialRef,
        credentialIsActive: isActive(credentialRef),
        readCredential,
      }),
  };
}
