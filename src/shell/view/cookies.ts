import type { CDPSession, Protocol } from 'puppeteer-core';

/** A cookie that the browser refused only because its site is embedded, in the form in which it takes it. */
function embeddedCookie({
  blockedReasons,
  cookie,
}: Protocol.Network.BlockedSetCookieWithReason): Protocol.Network.SetCookieRequest | undefined {
  if (!cookie || !blockedReasons.every(reason => reason.includes('SameSite'))) return undefined;
  const { name, value, domain, path, httpOnly, expires } = cookie;
  return {
    name,
    value,
    // A cookie for one host alone must be set by address, not by domain.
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
 * Sets such cookies again for the frames of a session that `concerns` names: no sign-in would last without them. They
 * are heard of while the session watches the network.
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
  // Bodies stay where they are.
  await session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
}
