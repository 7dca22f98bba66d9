/*
 * Lets the user sign in through the desktop bridge's `xaiOAuth`, which runs the login itself while
 * this side shows its login page or code. Logout and status go to the bridge as well, so no login
 * state is held here.
 */
import { type ProviderSignIn, requireSuccess, withKeyOnly } from './providerSignIn';

export const xai: ProviderSignIn = {
  account: 'xAI',
  isUsual: false,
  takesKey: true,
  storesAtOnce: { signIn: true, signOut: true },
  isOffered: services => services.xai,

  async signIn({ signal, showCode, showPage }) {
    const { xaiOAuth } = window.desktopBridge;
    signal.addEventListener('abort', () => void xaiOAuth.cancel());
    // Both listeners have to stand before `start()`, or an early page or code could be lost. The
    // `finally` removes them even after a failure.
    const stopListening = [
      xaiOAuth.onLoginPage(showPage),
      // Without a free port for the browser's answer, the user has to enter a code.
      xaiOAuth.onDeviceCode(({ userCode, verificationUri, verificationUriComplete }) =>
        showCode({ userCode, verificationUri: verificationUriComplete ?? verificationUri }),
      ),
    ];
    try {
      requireSuccess(await xaiOAuth.start());
    } finally {
      for (const stop of stopListening) stop();
    }
    return {};
  },
  async signOut() {
    requireSuccess(await window.desktopBridge.xaiOAuth.logout());
  },
  async getStatus() {
    const status = await window.desktopBridge.xaiOAuth.status();
    return status.loggedIn ? { loggedIn: true, account: status.email ?? status.displayName } : status;
  },
  withoutAccount: withKeyOnly,
};
