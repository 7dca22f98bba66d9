import { setTimeout as wait } from 'node:timers/promises';

/** Looks again and again until there is something to answer. */
export async function until<T>(look: () => T | Promise<T>, what: string, patience = 15_000) {
  const end = performance.now() + patience;
  while (performance.now() < end) {
    const found = await look();
    if (found) return found as Exclude<T, false | undefined | null | 0 | ''>;
    await wait(20);
  }
  throw new Error(`Waited in vain for ${what}.`);
}
