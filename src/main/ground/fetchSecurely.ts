import { parseUrl } from '@shared/url';
import { t } from './texts';

export type Fetch = (url: string, init?: RequestInit) => Promise<Response>;

const MAX_REDIRECTS = 5;

/**
 * Fetches from addresses that nobody on the way can change: over https, or on this machine. This holds for redirects
 * too. Addresses that don't exist yet count as out of reach without being asked.
 */
export async function fetchSecurely(fetch: Fetch, url: string, init?: RequestInit): Promise<Response> {
  let next = url;
  for (let hops = 0; hops <= MAX_REDIRECTS; hops++) {
    const answer = await fetch(secureUrl(next), { ...init, redirect: 'manual' });
    const location = answer.status >= 300 && answer.status < 400 && answer.headers.get('location');
    if (!location) return answer;
    void answer.body?.cancel();
    next = new URL(location, next).href;
  }
  throw new Error(`${new URL(url).host} leads from one address to the next without end.`);
}

function secureUrl(text: string): string {
  const url = parseUrl(text);
  if (!url) throw new Error('The address is not valid.');
  if (url.hostname.endsWith('.invalid')) throw new Error(t('serviceNotOffered'));
  const isLocal = /^(localhost|127(\.\d+){3}|\[::1\])$/.test(url.hostname);
  if (url.protocol === 'https:' || (url.protocol === 'http:' && isLocal)) return url.href;
  throw new Error(`${url.hostname} can only be reached over https.`);
}
