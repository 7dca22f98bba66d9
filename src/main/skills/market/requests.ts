/*
 * Answers the two requests for catalogues of installable skills. Each one builds its address,
 * fetches the text within a time limit and returns it, the store's as it came and the registry's
 * parsed into a page. Failures are logged here and then passed on to the bridge, which turns them
 * into an answer.
 */
import { getSkillStoreUrl } from '@main/accounts';
import type { MainBridge } from '@main/bridge';
import { type Fetch, fetchSecurely } from '@main/ground/fetchSecurely';
import { skills as members } from '@shared/skills/bridge';
import { buildClawHubMarketplaceUrl, parseClawHubMarketplacePage, searchTextOf } from './clawHub';

const TIMEOUT_MS = 15_000;

/** Handles requests for skills that can be installed. */
export function registerMarketRequests({ handle }: MainBridge, fetch: Fetch): void {
  handle(members.fetchMarketplace, 'Failed to fetch skill marketplace', () =>
    logged('[SkillMarketplace] primary catalog unavailable:', async () => {
      const url = getSkillStoreUrl();
      console.log('[SkillMarketplace] fetching from:', url);
      return { data: await fetchHttpsText(fetch, url) };
    }),
  );
  handle(members.fetchClawHub, 'Failed to fetch ClawHub skills', (query = {}) =>
    logged('[SkillMarketplace] ClawHub request failed:', async () => {
      const data = await fetchHttpsText(fetch, buildClawHubMarketplaceUrl(query));
      // The same function chose the address, so the parser looks for the list that this address
      // delivers.
      return { page: parseClawHubMarketplacePage(data, searchTextOf(query) !== '') };
    }),
  );
}

async function logged<Answer>(text: string, ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await ask();
  } catch (error) {
    console.warn(text, error);
    // Thrown again, because otherwise the caller would get a success without data.
    throw error;
  }
}

async function fetchHttpsText(fetch: Fetch, url: string): Promise<string> {
  // One signal covers both the request and the reading of the body, so a slow body counts towards
  // the limit too.
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  try {
    const response = await fetchSecurely(fetch, url, { signal });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    return await response.text();
  } catch (error) {
    // The signal is asked instead of the error, since nothing but the time limit can abort it.
    throw signal.aborted ? new Error('Request timeout') : error;
  }
}
