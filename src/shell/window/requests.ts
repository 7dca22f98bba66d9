import type { CDPSession, Protocol } from 'puppeteer-core';

/** What to do with a request that the browser has paused. */
export type Decision = 'go' | { to: string } | { fail: Protocol.Network.ErrorReason };

export interface RequestRules {
  /** Returns the address that serves a custom scheme. */
  schemeRoute(url: string): string | undefined;
  /** Whether the window itself may navigate to a website. */
  mayNavigate(url: string): boolean;
}

export function decide(url: string, fromPage: boolean, rules: RequestRules): Decision {
  if (/^https?:/.test(url)) return !fromPage || rules.mayNavigate(url) ? 'go' : { fail: 'Aborted' };
  const to = rules.schemeRoute(url);
  // Embedded sites can't read files.
  return to && fromPage ? { to } : { fail: 'AccessDenied' };
}

export async function carryOut(session: CDPSession, requestId: string, decision: Decision): Promise<void> {
  const answer = () => {
    if (decision === 'go') return session.send('Fetch.continueRequest', { requestId });
    if ('fail' in decision) return session.send('Fetch.failRequest', { requestId, errorReason: decision.fail });
    const responseHeaders = [{ name: 'Location', value: decision.to }];
    return session.send('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders });
  };
  await answer().catch(() => undefined); // the page may have given the request up
}
