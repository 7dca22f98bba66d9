import type { Main } from '@main/app/types';
import { githubCopilot } from '@shared/accounts/bridge';
import type { ProviderSignIns } from '@shared/accounts/providerSignIn';
import { ProviderAuthType, ProviderName } from '@shared/providers';
import type { CopilotTokens } from '../../types';
import { CopilotAccount } from './copilotAccount';
import { CopilotTokenManager } from './copilotTokenManager';
import { GithubCopilotAuth } from './githubCopilotAuth';
import { GithubTokenStore } from './githubTokenStore';

/** Lets the user work with the models of their GitHub Copilot subscription. */
export function startCopilot(
  { shell, store, settings, protector, bridge, mainWindow, onStop }: Main,
  signIn: ProviderSignIns['copilot'],
): CopilotTokens {
  const auth = new GithubCopilotAuth({ signIn, fetch: shell.net.fetch });
  const githubTokens = new GithubTokenStore(store, protector);
  const tokens = new CopilotTokenManager({
    getGithubToken: () => githubTokens.get(),
    getCopilotToken: githubToken => auth.getCopilotToken(githubToken),
  });
  const account = new CopilotAccount({ auth, githubTokens, tokens });
  // The settings take the account over when the user saves them. The page, or the program, may end before.
  const forgetUnused = () => {
    const isUsed = settings.get().providers?.[ProviderName.Copilot]?.authType === ProviderAuthType.OAuth;
    if (!isUsed && githubTokens.get()) account.signOut();
  };
  forgetUnused();
  const pageLost = () => {
    account.cancel();
    forgetUnused();
  };
  mainWindow.on('pageLost', pageLost);
  onStop('accounts', () => {
    // When the program ends, its window is closed after the database.
    mainWindow.off('pageLost', pageLost);
    account.cancel();
    tokens.clearCopilotTokenState();
  });

  tokens.onCopilotTokenRefreshed(({ copilotToken: token, baseUrl }) =>
    bridge.publish(githubCopilot.onTokenUpdated, { token, baseUrl }),
  );
  bridge.answer(githubCopilot.requestDeviceCode, () => auth.requestDeviceCode());
  bridge.handle(githubCopilot.pollForToken, 'Authentication failed', ({ deviceCode, interval, expiresIn }) =>
    account.signIn(deviceCode, interval, expiresIn),
  );
  bridge.handle(githubCopilot.refreshToken, 'Token refresh failed', async () => {
    const { copilotToken: token, baseUrl } = await tokens.refreshCopilotTokenNow();
    return { token, baseUrl };
  });
  bridge.handle(githubCopilot.cancel, 'Cancelling failed', () => account.cancel());
  bridge.handle(githubCopilot.signOut, 'Sign-out failed', () => account.signOut());
  bridge.answer(githubCopilot.status, () => account.getStatus());
  return tokens;
}
