/*
 * Signs in to a ChatGPT account through the desktop bridge, which does the login itself. No
 * settings come back; the caller only marks the provider as used with an account.
 */
import { type ProviderSignIn, requireSuccess, withKeyOnly } from './providerSignIn';

export const openai: ProviderSignIn = {
  account: 'ChatGPT',
  isUsual: false,
  takesKey: true,
  storesAtOnce: { signIn: true, signOut: true },
  isOffered: () => true,

  async signIn({ signal, showPage }) {
    const { openaiCodexOAuth } = window.desktopBridge;
    signal.addEventListener('abort', () => void openaiCodexOAuth.cancel());
    // Listening starts before the login does, so that the page's address can't be missed. It stops
    // after a failure too.
    const stopListening = openaiCodexOAuth.onLoginPage(showPage);
    try {
      requireSuccess(await openaiCodexOAuth.start());
    } finally {
      stopListening();
    }
    return {};
  },
  async signOut() {
    requireSuccess(await window.desktopBridge.openaiCodexOAuth.logout());
  },
  async getStatus() {
    const status = await window.desktopBridge.openaiCodexOAuth.status();
    return status.loggedIn ? { loggedIn: true, account: status.email ?? undefined } : status;
  },
  withoutAccount: withKeyOnly,
};
