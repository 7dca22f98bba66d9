import type { SecureCredentialStore, SqliteStore } from '@main/storage';
import { APP_CONFIG_KEY } from '@shared/app/appConfig';
import { CODING_PLAN_CREDENTIAL_REF } from '@shared/codingPlanAccount/constants';
import { isRecord } from '@shared/json';
import { ProviderName } from '@shared/providers';

/** Earlier versions kept the coding plan's key among the settings, where the window can read it. */
export function migrateLegacyCodingPlanCredential(
  store: Pick<SqliteStore, 'get' | 'set'>,
  credentials: Pick<SecureCredentialStore, 'isAvailable' | 'set'>,
): void {
  const config = store.get(APP_CONFIG_KEY);
  const providers = isRecord(config) && isRecord(config.providers) ? config.providers : {};
  const provider = providers[ProviderName.KelvraCoding];
  const key = isRecord(provider) && typeof provider.apiKey === 'string' ? provider.apiKey.trim() : '';
  if (!isRecord(config) || !isRecord(provider) || !key) return;
  if (!credentials.isAvailable()) {
    console.warn('[CodingPlan] OS credential encryption unavailable; legacy API key migration deferred.');
    return;
  }
  credentials.set(CODING_PLAN_CREDENTIAL_REF, key);
  const api = isRecord(config.api) ? config.api : {};
  const isSameKey = typeof api.key === 'string' && api.key.trim() === key;
  const moved = { ...provider, apiKey: '', credentialRef: CODING_PLAN_CREDENTIAL_REF };
  store.set(APP_CONFIG_KEY, {
    ...config,
    api: isSameKey ? { ...api, key: '' } : api,
    providers: { ...providers, [ProviderName.KelvraCoding]: moved },
  });
  console.log('[CodingPlan] Migrated the Coding Plan API key to OS-backed secure storage.');
}
