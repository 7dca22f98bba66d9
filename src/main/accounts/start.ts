import type { Main } from '@main/app/types';
import { appInfo } from '@shared/app/bridge';
import { registerApiRequests } from './apiRequests';
import { AuthStore } from './session/authStore';
import { Keyfrom } from './session/keyfrom';
import { type AccountAccess, SIGNED_OUT } from './types';

/** Sends the window's requests to outside services, with the user's credentials. */
export function startAccounts({ shell, store, bridge }: Main): AccountAccess {
  const auth = new AuthStore(store);
  const keyfrom = new Keyfrom({ store, auth, app: shell.app });
  keyfrom.initializeKeyfromAttribution();
  bridge.answer(appInfo.getKeyfromAttribution, () => keyfrom.getKeyfromAttribution());
  registerApiRequests({ bridge, fetch: shell.net.fetch, ...SIGNED_OUT });
  return SIGNED_OUT;
}
