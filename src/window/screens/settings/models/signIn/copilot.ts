/*
 * Signs in to GitHub Copilot with a device code, making its requests through the desktop bridge.
 * The first sign-in and each later renewal end in the same helper, which hands the token and its
 * base URL to the API service as a runtime credential. The provider's settings only get an empty
 * key, so the token does not travel through them.
 */
import type { CopilotToken } from '@shared/accounts/bridge';
import { ProviderAuthType, ProviderName } from '@shared/providers';
import { apiService } from '@window/services/apiService';
import { type ProviderSignIn, requireSuccess } from './providerSignIn';

export const copilot: ProviderSignIn = {
  account: 'GitHub',
  isUsual: true,
  takesKey: false,
  // A sign-out can't be taken back, so the settings must not keep the account.
  storesAtOnce: { signIn: false, signOut: true },
  isOffered: () => true,

  async signIn({ signal, showCode }) {
    const { githubCopilot, shell } = window.desktopBridge;
    const { deviceCode, interval, expiresIn, ...code } = await githubCopilot.requestDeviceCode();
    signal.throwIfAborted();
    showCode(code);
    await shell.openExternal(code.verificationUri);
    signal.throwIfAborted();
    // Until here the two abort checks were enough. From now on the wait is on the other side of
    // the bridge, so a cancel has to be passed on.
    signal.addEventListener('abort', () => void githubCopilot.cancel());
    remember(requireSuccess(await githubCopilot.pollForToken(deviceCode, interval, expiresIn)));
    return { apiKey: '' };
  },
  async signOut() {
    requireSuccess(await window.desktopBridge.githubCopilot.signOut());
    // Runs only after a successful sign-out. A failed one throws above and leaves the credential
    // usable.
    apiService.setProviderRuntimeCredential(ProviderName.Copilot);
  },
  async getStatus() {
    const { loggedIn, githubUser } = await window.desktopBridge.githubCopilot.status();
    return { loggedIn, account: githubUser };
  },
  withoutAccount: provider => ({ ...provider, enabled: false, authType: ProviderAuthType.ApiKey, apiKey: '' }),
};

/** Returns a fresh token for the Copilot API and the address that it is for. */
export const renewCopilotAccess = async () =>
  remember(requireSuccess(await window.desktopBridge.githubCopilot.refreshToken()));

function remember({ token, baseUrl }: CopilotToken) {
  const credential = { apiKey: token, baseUrl };
  apiService.setProviderRuntimeCredential(ProviderName.Copilot, credential);
  return credential;
}
