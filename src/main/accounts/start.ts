import type { Main } from '@main/app/types';
import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { appInfo } from '@shared/app/bridge';
import { registerApiRequests } from './apiRequests';
import { startCopilot } from './providerSignIn/copilot';
import { startOpenAISignIn } from './providerSignIn/openai';
import { startXaiSignIn } from './providerSignIn/xai';
import { AccountSession } from './session/accountSession';
import { AuthCallbackRouter } from './session/authCallbackRouter';
import { AuthLocalCallback } from './session/authLocalCallback';
import { AuthStore } from './session/authStore';
import { Keyfrom } from './session/keyfrom';
import { registerAuthRequests } from './session/requests';
import { type AccountNeighbours, type Accounts, SIGNED_OUT } from './types';

/** Signs the user in to their account, and sends the window's requests to outside services. */
export function startAccounts(main: Main, neighbours: AccountNeighbours): Accounts {
  const { shell, store, bridge, mainWindow, onStop } = main;
  const { fetch } = shell.net;
  const auth = new AuthStore(store);
  const keyfrom = new Keyfrom({ store, auth, app: shell.app });
  keyfrom.initializeKeyfromAttribution();
  bridge.answer(appInfo.getKeyfromAttribution, () => keyfrom.getKeyfromAttribution());

  const session = new AccountSession({ auth, keyfrom, fetch, publish: bridge.publish });
  const router = new AuthCallbackRouter({ getTarget: () => mainWindow.current?.page });
  mainWindow.on('pageLost', () => router.markRendererUnavailable());
  const callback = new AuthLocalCallback();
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

  const signIns = getProviderSignIns(process.env);
  const copilot = startCopilot(main, signIns.copilot);

  registerApiRequests({
    ...SIGNED_OUT,
    bridge,
    fetch,
    refreshCopilotToken: async () => (await copilot.refreshCopilotTokenNow()).copilotToken,
  });
  return {
    ...SIGNED_OUT,
    ...startOpenAISignIn(main, signIns.openai),
    ...startXaiSignIn(main, signIns.xai, neighbours),
    copilot,
    waitForPendingTokenRefresh: () => session.manager.waitForPendingRefresh(),
    handleDeepLink: link => router.handleDeepLink(link),
  };
}
