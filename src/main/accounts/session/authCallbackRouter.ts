import { auth } from '@shared/accounts/bridge';
import { parseUrl } from '@shared/url';
import type { Page } from '@shell/types';

/** How long after the start of a sign-in a link may bring its code. The first code ends that. */
const LINK_TIME_MS = 5 * 60_000;

export interface AuthCallbackRouterOptions {
  /** Returns the page of the main window, if there is one. */
  getTarget(): Page | undefined;
}

/** Hands a sign-in's code to the main window, or keeps it until the window listens. */
export class AuthCallbackRouter {
  private pendingAuthCode: string | null = null;
  private listenerReady = false;
  private linksAllowedUntil = 0;

  constructor(private readonly options: AuthCallbackRouterOptions) {}

  /** The user has begun to sign in. At other times a web page could sign them in to somebody else's account. */
  markLoginStarted() {
    this.linksAllowedUntil = Date.now() + LINK_TIME_MS;
  }

  /** Takes the code out of a sign-in link. Ignores other links. */
  handleDeepLink(link: string) {
    const url = parseUrl(link);
    if (url?.host !== 'auth' || url.pathname !== '/callback') return;
    if (Date.now() < this.linksAllowedUntil) this.handleAuthCode(url.searchParams.get('code') ?? '');
    else console.warn('[Auth] ignored a sign-in link, because no sign-in is in progress');
  }

  handleAuthCode(code: string) {
    if (!code) return;
    this.linksAllowedUntil = 0;
    const page = this.listenerReady ? this.options.getTarget() : undefined;
    if (page) page.send(auth.onCallback.channel, { code });
    else this.pendingAuthCode = code;
  }

  markListenerReadyAndConsumePending(): string | null {
    this.listenerReady = true;
    const code = this.pendingAuthCode;
    this.pendingAuthCode = null;
    return code;
  }

  /** The window's page is gone. The next one says again when it listens. */
  markRendererUnavailable() {
    this.listenerReady = false;
  }
}
