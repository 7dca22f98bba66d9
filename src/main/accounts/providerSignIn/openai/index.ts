/*
 * Connects one `OpenAICodexAuth` to the bridge, so that the window can start, cancel, query and
 * end a ChatGPT sign-in. A start opens the login page in the browser and answers, once the user is
 * back, with what `describe` leaves of the tokens. The status and the returned check read the auth
 * file anew at each call, so no copy here can go stale after a logout.
 */
import type { Main } from '@main/app/types';
import { openaiCodexOAuth } from '@shared/accounts/bridge';
import type { ProviderSignIns } from '@shared/accounts/providerSignIn';
import type { AccountAccess } from '../../types';
import { OpenAICodexAuth, type OpenAICodexTokens } from './openaiCodexAuth';

/** Lets the user sign in with a ChatGPT account. */
export function startOpenAISignIn(
  { shell, bridge, mainWindow, onStop }: Main,
  signIn: ProviderSignIns['openai'],
): Pick<AccountAccess, 'hasOpenAICodexSignIn'> {
  const auth = new OpenAICodexAuth({
    signIn,
    userData: shell.app.paths.userData,
    fetch: shell.net.fetch,
    openExternal: url => {
      // Published before the browser is asked to open, so the window has the address even if
      // opening fails.
      bridge.publish(openaiCodexOAuth.onLoginPage, url);
      return shell.desktop.openExternal(url);
    },
  });
  onStop('accounts', () => auth.cancelOpenAICodexLogin());
  // The page that waits for the login is gone.
  mainWindow.on('pageLost', () => auth.cancelOpenAICodexLogin());
  bridge.handle(openaiCodexOAuth.start, 'ChatGPT login failed', async () =>
    describe(await auth.startOpenAICodexLogin()),
  );
  bridge.handle(openaiCodexOAuth.cancel, 'ChatGPT login failed', () => auth.cancelOpenAICodexLogin());
  bridge.handle(openaiCodexOAuth.logout, 'ChatGPT logout failed', () => auth.logoutOpenAICodex());
  bridge.answer(openaiCodexOAuth.status, () => {
    const tokens = auth.readOpenAICodexAuthFile();
    return tokens ? { loggedIn: true, ...describe(tokens) } : { loggedIn: false };
  });
  return { hasOpenAICodexSignIn: () => auth.readOpenAICodexAuthFile() !== undefined };
}

/** The window never sees the tokens. */
const describe = ({ email, accountId, expiresAt }: OpenAICodexTokens) => ({
  email: email ?? null,
  accountId: accountId ?? null,
  expiresAt,
});
