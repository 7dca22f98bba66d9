import type { SecureCredentialStore, SqliteStore } from '@main/storage';
import { APP_CONFIG_KEY } from '@shared/app/appConfig';
import { CODING_PLAN_CREDENTIAL_REF } from '@shared/codingPlanAccount/constants';
import { trimmedText } from '@shared/cowork/text';
import { recordOf } from '@shared/json';
import { ProviderName } from '@shared/providers';

/** Earlier versions kept the coding plan's key among the settings, where the window can read it. */
export function migrateLegacyCodingPlanCredential(
  store: Pick<SqliteStore, 'get' | 'set'>,
  credentials: Pick<SecureCredentialStore, 'isAvailable' | 'set'>,
): void {
  const config = recordOf(store.get(APP_CONFIG_KEY));
  const providers = recordOf(config.providers);
  const provider = recordOf(providers[ProviderName.KelvraCoding]);
  const key = trimmedText(provider.apiKey);
  if (!key) return;
  if (!credentials.isAvailable()) {
    console.warn('[CodingPlan] OS credential encryption unavailable; legacy API key migration deferred.');
    return;
  }
  credentials.set(CODING_PLAN_CREDENTIAL_REF, key);
  const api = recordOf(config.api);
  const isSameKey = trimmedText(api.key) === key;
  const moved = { ...provider, apiKey: '', credentialRef: CODING_PLAN_CREDENTIAL_REF };
  store.set(APP_CONFIG_KEY, {
    ...config,
    api: isSameKey ? { ...api, key: '' } : api,
    providers: { ...providers, [ProviderName.KelvraCoding]: moved },
  });
  console.log('[CodingPlan] Migrated the Coding Plan API key to OS-backed secure storage.');
}
