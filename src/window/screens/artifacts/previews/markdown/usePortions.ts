import { useEffect, useState } from 'react';

/** Takes about 20 ms to draw. */
const PORTION_CHARS = 32 * 1024;
/** Leaves time for keys and for the text's own layout. */
const PAUSE_MS = 45;

/** Returns a text from its beginning on, more of it each time, so that a long one never holds up the window. */
export function usePortions(text: string): string {
  const [length, setLength] = useState(PORTION_CHARS);
  const isWhole = length >= text.length;
  useEffect(() => {
    if (isWhole) return;
    const timer = setTimeout(() => setLength(length + PORTION_CHARS), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [isWhole, length]);
  return isWhole ? text : text.slice(0, length);
}
