import { type Fetch, fetchSecurely } from '@main/ground/fetchSecurely';

const TIMEOUT_MS = 10_000;

/** Returns the catalogue of servers as the service keeps it. Throws if it is out of reach. */
export async function fetchMcpMarketplace(baseUrl: string, fetch: Fetch): Promise<unknown> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  const answer = await fetchSecurely(fetch, `${baseUrl}/api/desktop/mcp-marketplace`, { signal }).catch(error => {
    throw signal.aborted ? new Error('Request timeout') : error;
  });
  if (answer.status !== 200) throw new Error(`HTTP ${answer.status}`);
  const { data } = (await answer.json()) as { data?: { value?: unknown } };
  if (!data?.value) throw new Error('Invalid response: missing data.value');
  return typeof data.value === 'string' ? JSON.parse(data.value) : data.value;
}
