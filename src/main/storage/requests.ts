import type { MainBridge } from '@main/bridge/types';
import { APP_CONFIG_KEY } from '@shared/app/appConfig';
import { store as members } from '@shared/app/bridge';
import { SECURE_CREDENTIAL_STORE_KEY } from './secureCredentialStore';
import type { AppSettings, Settings } from './settings';
import type { SqliteStore } from './sqliteStore';

/** Handles requests for stored values. */
export function registerStoreRequests({ answer }: MainBridge, store: SqliteStore, settings: Settings): void {
  answer(members.get, key => store.get(key));
  answer(members.remove, key => {
    refuseCredentials(key);
    store.delete(key);
  });
  answer(members.set, async (key, value) => {
    refuseCredentials(key);
    if (key === APP_CONFIG_KEY) await settings.setFromWindow(value as AppSettings);
    else store.set(key, value);
  });
}

function refuseCredentials(key: string): void {
  if (key === SECURE_CREDENTIAL_STORE_KEY) throw new Error('This store key is not writable from the renderer.');
}
