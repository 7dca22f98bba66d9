import type { Main } from '@main/app/types';
import { registerApiRequests } from './apiRequests';
import { type AccountAccess, SIGNED_OUT } from './types';

/** Sends the window's requests to outside services, with the user's credentials. */
export function startAccounts({ shell, bridge }: Main): AccountAccess {
  registerApiRequests({ bridge, fetch: shell.net.fetch, ...SIGNED_OUT });
  return SIGNED_OUT;
}
