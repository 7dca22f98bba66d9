import type { CDPSession, Protocol } from 'puppeteer-core';
import { siteOf, siteOfHost } from './sites';

type Cookie = Protocol.Network.Cookie;

/**
 * Lets embedded sites keep their sign-ins. In a frame, the browser only sends cookies without a SameSite rule. So the
 * cookies of the sites that are shown lose theirs, and all others have one: otherwise every page could act at all
 * other sites with the user's sign-in.
 */
export class SiteCookies {
  private readonly session: CDPSession;
  private shown: ReadonlySet<string> = new Set();

  /** Takes the window's session for everything, so that the changes happen in order. */
  constructor(session: CDPSession) {
    this.session = session;
  }

  /** Returns what the browser would send to a page that is opened by itself. */
  async headerFor(url: string): Promise<string> {
    const { cookies } = await this.session.send('Network.getCookies', { urls: [url] });
    return cookies.map(({ name, value }) => (name ? `${name}=${value}` : value)).join('; ');
  }

  /** Called before a page arrives. */
  async show(sites: ReadonlySet<string>): Promise<void> {
    this.shown = sites;
    const { cookies } = await this.session.send('Network.getAllCookies');
    const changed = cookies.flatMap(cookie => {
      if (cookie.partitionKey || cookie.sameSite === 'None') return [];
      const sameSite = this.ruleFor(cookie);
      return !sameSite === !cookie.sameSite ? [] : [toParameters(cookie, sameSite)];
    });
    if (changed.length) await this.session.send('Network.setCookies', { cookies: changed });
  }

  /**
   * Keeps the cookies of the given frames' pages. `shownUrl` is the page that the session shows. Only works while the
   * session watches the network.
   */
  watch(session: CDPSession, concerns: (frameId: string) => boolean, shownUrl: () => string): void {
    const pages = new Set<string>();
    session.on('Network.requestWillBeSent', ({ requestId, frameId, type }) => {
      if (type === 'Document' && frameId && concerns(frameId)) pages.add(requestId);
    });
    session.on('Network.loadingFinished', ({ requestId }) => pages.delete(requestId));
    session.on('Network.loadingFailed', ({ requestId }) => pages.delete(requestId));
    session.on('Network.responseReceivedExtraInfo', ({ requestId, blockedCookies }) => {
      for (const blocked of blockedCookies) {
        // What a page fetches from other sites sets no cookies in a browser either.
        const isOwn = blocked.cookie && siteOfCookie(blocked.cookie) === siteOf(shownUrl());
        if (pages.has(requestId) || isOwn) this.keep(blocked);
      }
    });
  }

  /** Stores a cookie that the browser refused only because its site is embedded. */
  private keep({ blockedReasons, cookie }: Protocol.Network.BlockedSetCookieWithReason): void {
    const isEmbedding = (reason: string) => /SameSite(Lax|Strict|Unspecified)/.test(reason);
    if (!cookie || !blockedReasons.every(isEmbedding)) return;
    this.session.send('Network.setCookie', toParameters(cookie, this.ruleFor(cookie))).catch(() => undefined);
  }

  private ruleFor(cookie: Cookie): Protocol.Network.CookieSameSite | undefined {
    return this.shown.has(siteOfCookie(cookie)) ? undefined : 'Lax';
  }
}

const siteOfCookie = ({ domain }: Cookie) => siteOfHost(domain.replace(/^\./, ''));

function toParameters(cookie: Cookie, sameSite: Cookie['sameSite']): Protocol.Network.CookieParam {
  const { name, value, domain, path, httpOnly, expires, secure, priority, sourceScheme, sourcePort } = cookie;
  return {
    name,
    value,
    // Cookies for a single host are set by URL, others by domain.
    url: `${secure ? 'https' : 'http'}://${domain.replace(/^\./, '')}${path}`,
    ...(domain.startsWith('.') && { domain }),
    path,
    httpOnly,
    secure,
    priority,
    sourceScheme,
    sourcePort,
    ...(expires > 0 && { expires }),
    ...(sameSite && { sameSite }),
  };
}

export async function watchNetwork(session: CDPSession): Promise<void> {
  // Without copies of the bodies.
  await session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
}
