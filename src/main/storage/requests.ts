/*
 * Answers requests from the window by reading or writing the store. Requests that name a key pass
 * `refuseCredentials` first, so a refused one throws before the store is touched. New settings go
 * through `Settings`, and other values go straight to the store.
 */
import type { MainBridge } from '@main/bridge/types';
import { APP_CONFIG_KEY, PRIVACY_AGREED_KEY } from '@shared/app/appConfig';
import { store as members } from '@shared/app/bridge';
import { CREDENTIAL_KEYS } from './secretValues';
import { SECURE_CREDENTIAL_STORE_KEY } from './secureCredentialStore';
import type { AppSettings, Settings } from './settings';
import type { SqliteStore } from './sqliteStore';

/** Handles requests for stored values. */
export function registerStoreRequests({ answer }: MainBridge, store: SqliteStore, settings: Settings): void {
  answer(members.get, key => {
    refuseCredentials(key, 'readable');
    return store.get(key);
  });
  answer(members.remove, key => {
    refuseCredentials(key, 'writable');
    store.delete(key);
  });
  answer(members.set, async (key, value) => {
    refuseCredentials(key, 'writable');
    // The answer waits for the followers that `setFromWindow` calls. Writing the settings with
    // `store.set` would skip them.
    if (key === APP_CONFIG_KEY) await settings.setFromWindow(value as AppSettings);
    else store.set(key, value);
  });
  answer(members.agreeToPrivacy, () => store.set(PRIVACY_AGREED_KEY, true));
}

function refuseCredentials(key: string, access: 'readable' | 'writable'): void {
  // The envelope has its own check because `CREDENTIAL_KEYS` does not list it.
  if (key === SECURE_CREDENTIAL_STORE_KEY || CREDENTIAL_KEYS.includes(key)) {
    throw new Error(`This store key is not ${access} from the renderer.`);
  }
}
