import { useRef } from 'react';

/**
 * A growing list in pieces of the given length. A piece whose entries have not changed is the same array as before, so
 * what is drawn from it can be left alone at once.
 */
export function useRuns<Entry>(entries: readonly Entry[], length: number): readonly (readonly Entry[])[] {
  const previous = useRef<readonly (readonly Entry[])[]>([]);
  const runs = Array.from({ length: Math.ceil(entries.length / length) }, (_, index) => {
    const run = entries.slice(index * length, (index + 1) * length);
    return keepIfSame(previous.current[index], run);
  });
  previous.current = runs;
  return runs;
}

/** The earlier list, if the new one holds the same. */
export function keepIfSame<Entry>(earlier: readonly Entry[] | undefined, list: readonly Entry[]): readonly Entry[] {
  const isSame = earlier?.length === list.length && list.every((entry, index) => entry === earlier[index]);
  return isSame ? earlier : list;
}
