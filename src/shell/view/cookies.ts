import type { CDPSession, Protocol } from 'puppeteer-core';

/** Returns a cookie that was refused only because its site is embedded, in a form that the browser accepts. */
function embeddedCookie({
  blockedReasons,
  cookie,
}: Protocol.Network.BlockedSetCookieWithReason): Protocol.Network.SetCookieRequest | undefined {
  if (!cookie || !blockedReasons.every(reason => reason.includes('SameSite'))) return undefined;
  const { name, value, domain, path, httpOnly, expires } = cookie;
  return {
    name,
    value,
    // Cookies for a single host are set by URL, others by domain.
    url: `https://${domain.replace(/^\./, '')}${path}`,
    ...(domain.startsWith('.') && { domain }),
    path,
    httpOnly,
    ...(expires > 0 && { expires }),
    secure: true,
    sameSite: 'None',
  };
}

/**
 * Stores these cookies for the frames that `concerns` accepts. Otherwise sign-ins in embedded sites would not last.
 * Only works while the session watches the network.
 */
export function keepCookies(session: CDPSession, concerns: (frameId: string) => boolean): void {
  const requests = new Set<string>();
  session.on('Network.requestWillBeSent', ({ requestId, frameId }) => {
    if (frameId && concerns(frameId)) requests.add(requestId);
  });
  session.on('Network.loadingFinished', ({ requestId }) => requests.delete(requestId));
  session.on('Network.loadingFailed', ({ requestId }) => requests.delete(requestId));
  session.on('Network.responseReceivedExtraInfo', ({ requestId, blockedCookies }) => {
    if (!requests.has(requestId)) return;
    for (const blocked of blockedCookies) {
      const cookie = embeddedCookie(blocked);
      if (cookie) session.send('Network.setCookie', cookie).catch(() => undefined);
    }
  });
}

export async function watchNetwork(session: CDPSession): Promise<void> {
  // Without copies of the bodies.
  await session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
}
