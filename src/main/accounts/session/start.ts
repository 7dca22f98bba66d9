/*
 * Builds the objects behind the account sign-in, connects them to the window and the bridge, and
 * returns the functions that other domains may call. One `AuthStore` is shared by the channel
 * record, the session and the request handlers, so they see the same user and tokens. Login codes
 * meet in one router, whether they come through the local callback or through `handleDeepLink`.
 */
import type { Main } from '@main/app/types';
import { appInfo } from '@shared/app/bridge';
import type { Accounts } from '../types';
import { AccountSession } from './accountSession';
import { AuthCallbackRouter } from './authCallbackRouter';
import { AuthLocalCallback } from './authLocalCallback';
import { AuthStore } from './authStore';
import { getAccountService } from './endpoints';
import { Keyfrom } from './keyfrom';
import { registerAuthRequests } from './requests';

type SessionAccess = Pick<
  Accounts,
  | 'waitForPendingTokenRefresh'
  | 'getAccessToken'
  | 'refreshAccessToken'
  | 'getServerBaseUrl'
  | 'fetchWithAuth'
  | 'appendKeyfromQuery'
  | 'getSessionNumber'
  | 'onSignedOut'
  | 'handleDeepLink'
>;

/** Signs the user in to the account service. */
export function startSession({ shell, store, bridge, mainWindow, onStop }: Main): SessionAccess {
  const { fetch } = shell.net;
  const auth = new AuthStore(store);
  const keyfrom = new Keyfrom({ store, auth, app: shell.app });
  // Runs before any handler is registered, so that the first channel is recorded by the time the
  // window or a request needs it.
  keyfrom.initializeKeyfromAttribution();
  bridge.answer(appInfo.getKeyfromAttribution, () => keyfrom.getKeyfromAttribution());

  const session = new AccountSession({ auth, keyfrom, fetch, publish: bridge.publish });
  const { manager } = session;
  // The page is looked up at each call, because the window can be missing now and another one can
  // be current later.
  const router = new AuthCallbackRouter({ getTarget: () => mainWindow.current?.page });
  mainWindow.on('pageLost', () => router.markRendererUnavailable());
  const callback = new AuthLocalCallback();
  // Ends the local callback with the program, even if a login is still waiting for its code.
  onStop('accounts', () => callback.dispose());
  registerAuthRequests({
    bridge,
    auth,
    session,
    router,
    callback,
    openExternal: url => shell.desktop.openExternal(url),
    focusWindow: reason => mainWindow.focusForReason(reason),
  });

  return {
    waitForPendingTokenRefresh: () => manager.waitForPendingRefresh(),
    getAccessToken: () => auth.getAuthTokens()?.accessToken ?? null,
    refreshAccessToken: reason => manager.refresh(reason),
    getServerBaseUrl: () => getAccountService()?.api ?? null,
    fetchWithAuth: (url, init) => manager.fetchWithAuth(url, init),
    appendKeyfromQuery: url => keyfrom.appendKeyfromQuery(url),
    // Read at each call; a number copied here would not change with the session.
    getSessionNumber: () => session.number,
    onSignedOut: listener => void session.on('cleared', listener),
    handleDeepLink: link => router.handleDeepLink(link),
  };
}
