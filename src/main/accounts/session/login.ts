/*
 * Opens a login page in the browser and prepares for the code that comes back. The first attempt
 * starts the local callback and puts its redirect address and state into the page's parameters; an
 * arriving code goes to the router, and the window is focused. If a step of that attempt fails,
 * the page is opened again with just the source, and an error of this second opening reaches the
 * caller.
 */
import { parseUrl } from '@shared/url';
import type { AuthCallbackRouter } from './authCallbackRouter';
import { type AuthLocalCallback, appendCallbackReturnTo, appendLoginParams } from './authLocalCallback';
import { getAccountService } from './endpoints';

const SOURCE = { source: 'electron' };

export interface LoginDeps {
  router: AuthCallbackRouter;
  callback: AuthLocalCallback;
  openExternal(url: string): Promise<void>;
  focusWindow(reason: string): void;
}

/** Opens the login page in the user's browser. Its code comes back to this program's own server, else by a link. */
export async function openLogin({ router, callback, openExternal, focusWindow }: LoginDeps, loginUrl?: unknown) {
  const service = getAccountService();
  if (!service) throw new Error('There is no account service.');
  const page = isWebAddress(loginUrl) ? loginUrl : `${service.portal}/login`;
  // Comes before both attempts, since a code can arrive as soon as the browser is open.
  router.markLoginStarted();
  try {
    console.log('[Auth] starting browser login with local callback server');
    const { redirectUri, state } = await callback.startAuthLocalCallback(code => {
      router.handleAuthCode(code);
      focusWindow('local auth callback');
    });
    const returnTo = appendLoginParams(page, { ...SOURCE, electronLogin: 'success' });
    const redirect = appendCallbackReturnTo(redirectUri, returnTo);
    console.log('[Auth] opening portal login with local callback redirect');
    // Awaited inside the `try`, so that a browser that refuses this longer address also leads to
    // the fallback.
    await openExternal(appendLoginParams(page, { ...SOURCE, redirect_uri: redirect, state }));
  } catch (error) {
    console.warn('[Auth] local callback login failed, falling back to deep link login:', error);
    await openExternal(appendLoginParams(page, SOURCE));
  }
}

/** The address may come from outside, and other schemes start programs. */
function isWebAddress(address: unknown): address is string {
  return typeof address === 'string' && ['http:', 'https:'].includes(parseUrl(address)?.protocol ?? '');
}
