import { useEffect, useState } from 'react';

export interface Loaded<Value> {
  /** What was read last. It stays while the file is read again, and when that fails. */
  data: Value | null;
  loading: boolean;
  /** Why the last attempt failed. */
  error: string | null;
}

/**
 * What a function loads: once for each function, and anew with every version. Only the newest load counts; an earlier
 * one learns from its signal that nobody waits for it any more.
 */
export function useLoaded<Value>(load: (signal: AbortSignal) => Promise<Value>, version?: unknown): Loaded<Value> {
  const [state, setState] = useState<Loaded<Value>>({ data: null, loading: true, error: null });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version alone tells that a file has changed
  useEffect(() => {
    const closing = new AbortController();
    const settle = (change: Partial<Loaded<Value>>) => {
      if (!closing.signal.aborted) setState(last => ({ ...last, loading: false, error: null, ...change }));
    };
    setState(last => (last.loading ? last : { ...last, loading: true }));
    load(closing.signal).then(
      data => settle({ data }),
      error => settle({ error: messageOf(error) }),
    );
    return () => closing.abort();
  }, [load, version]);
  return state;
}

/** An error of a frame's script is none of this page's errors, but has the same form. */
export const messageOf = (error: any): string => error?.message ?? `${error ?? ''}`;
