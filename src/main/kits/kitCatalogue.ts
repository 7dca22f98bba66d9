import { type Fetch, fetchSecurely } from '@main/ground/fetchSecurely';
import { errorText } from '@shared/errorText';
import { isRecord } from '@shared/json';
import type { MarketplaceKit } from '@shared/kits/records';

const TIMEOUT_MS = 10_000;

/** Returns the store's catalogue as JSON text. If it is out of reach, only the built-in kits, with a warning. */
export async function fetchKitStore(
  fetch: Fetch,
  url: string,
  builtIn: MarketplaceKit[],
): Promise<{ data: string; warning?: string }> {
  console.log('[KitStore] fetching from:', url);
  try {
    const signal = AbortSignal.timeout(TIMEOUT_MS);
    const answer = await fetchSecurely(fetch, url, { signal }).catch(error => {
      throw signal.aborted ? new Error('Request timeout') : error;
    });
    if (answer.status !== 200) throw new Error(`HTTP ${answer.status}`);
    return { data: addBuiltInKits(await answer.text(), builtIn) };
  } catch (error) {
    console.warn('[KitStore] fetch failed:', errorText(error));
    const data = JSON.stringify({ data: { value: { kits: builtIn } } });
    return { data, warning: errorText(error, 'Failed to fetch kit store') };
  }
}

/** A built-in kit takes the place of one with the same id. */
export function addBuiltInKits(text: string, builtIn: MarketplaceKit[]): string {
  const answer = JSON.parse(text) as { data?: { value?: unknown } };
  const value = answer.data?.value;
  if (!value) return text;
  const catalogue: unknown = typeof value === 'string' ? JSON.parse(value) : value;
  if (!isRecord(catalogue)) throw new Error('The answer of the kit store is not a catalogue.');
  const listed: unknown[] = Array.isArray(catalogue.kits) ? catalogue.kits : [];
  const isBuiltIn = (kit: unknown) => isRecord(kit) && builtIn.some(({ id }) => id === kit.id);
  const merged = { ...catalogue, kits: [...listed.filter(kit => !isBuiltIn(kit)), ...builtIn] };
  return JSON.stringify({
    ...answer,
    data: { ...answer.data, value: typeof value === 'string' ? JSON.stringify(merged) : merged },
  });
}
