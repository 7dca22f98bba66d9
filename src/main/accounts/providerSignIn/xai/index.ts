/*
 * Connects the xAI sign-in to the bridge. A start tries the login through the browser and turns to
 * a device code if the callback port is taken; either way the profiles, kept below the runtime's
 * state directory, receive the credential. Status, logout and the returned check ask the profiles
 * directly, while cancel goes to the login.
 */
import path from 'node:path';
import type { Main } from '@main/app/types';
import { sendTo } from '@main/bridge';
import { RUNTIME_STATE_DIR } from '@main/ground/constants';
import { xaiOAuth } from '@shared/accounts/bridge';
import type { ProviderSignIns } from '@shared/accounts/providerSignIn';
import type { AccountAccess, AccountNeighbours } from '../../types';
import { XaiAuth, XaiCallbackPortBusyError } from './xaiAuth';
import { XaiProfiles } from './xaiProfiles';

/** Lets the user sign in to xAI. */
export function startXaiSignIn(
  { shell, bridge, mainWindow, onStop }: Main,
  signIn: ProviderSignIns['xai'],
  { syncOpenClawConfig }: AccountNeighbours,
): Pick<AccountAccess, 'hasXaiOAuthCredential'> {
  const profiles = new XaiProfiles(path.join(shell.app.paths.userData, RUNTIME_STATE_DIR), signIn.issuer);
  const openExternal = (url: string) => {
    bridge.publish(xaiOAuth.onLoginPage, url);
    return shell.desktop.openExternal(url);
  };
  const auth = new XaiAuth({ signIn, fetch: shell.net.fetch, openExternal, profiles });
  onStop('accounts', () => auth.cancel());
  // The page that waits for the login is gone.
  mainWindow.on('pageLost', () => auth.cancel());

  bridge.handleFrom(xaiOAuth.start, 'xAI login failed', async page => {
    // Only a busy port leads to the device code. Other failures, a cancel among them, are passed
    // on, or a user who had just cancelled would face a second login. The code goes to the page
    // that asked.
    const { email, flow } = await auth.startXaiOAuthLogin().catch(error => {
      if (!(error instanceof XaiCallbackPortBusyError)) throw error;
      return auth.startXaiDeviceCodeLogin(info => sendTo(page, xaiOAuth.onDeviceCode, info));
    });
    // The configuration names the provider only once there is a sign-in.
    void syncOpenClawConfig({ reason: 'xai-oauth-login' });
    // The configuration update isn't awaited, so the page may get this answer before it is done.
    return { email: email ?? null, flow };
  });
  bridge.handle(xaiOAuth.cancel, 'xAI login failed', () => auth.cancel());
  bridge.handle(xaiOAuth.logout, 'xAI logout failed', () => profiles.logoutXai());
  bridge.answer(xaiOAuth.status, () => profiles.getXaiOAuthStatus());
  return { hasXaiOAuthCredential: () => profiles.hasXaiOAuthCredential() };
}
