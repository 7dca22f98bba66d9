import type { Fetch } from '@main/ground/fetchSecurely';
import type { Protector, SqliteStore } from '@main/storage';
import { isRecord } from '@shared/json';
import fetchCookie from 'fetch-cookie';
import { CookieJar } from 'tough-cookie';

const KEY = 'coding_plan_cookies';

/** Returns a `fetch` that keeps cookies. Without a key store they are gone when the program ends. */
export function keepCookies(
  fetch: Fetch,
  store: Pick<SqliteStore, 'get' | 'set'>,
  protector: Pick<Protector, 'isAvailable'>,
): Fetch {
  const jar = readCookies(store.get(KEY));
  const fetchWithCookies = fetchCookie(fetch, jar);
  return async (url, init) => {
    if (init?.credentials === 'omit') return fetch(url, init);
    const answer = await fetchWithCookies(url, init);
    try {
      if (protector.isAvailable()) store.set(KEY, jar.toJSON());
    } catch (error) {
      console.warn('[CodingPlan] The cookies last only as long as the program:', error);
    }
    return answer;
  };
}

/** Without readable cookies the user has to sign in again. */
function readCookies(stored: unknown): CookieJar {
  try {
    if (isRecord(stored)) return CookieJar.fromJSON(JSON.stringify(stored));
  } catch (error) {
    console.warn('[CodingPlan] The stored cookies are damaged:', error);
  }
  return new CookieJar();
}
