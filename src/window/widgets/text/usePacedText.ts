import { useEffect, useReducer, useRef } from 'react';

/** Slightly shorter than the usual time between two updates, so that only bursts are joined. */
const INTERVAL = 40;

/** Returns the text to draw. A fast-growing text is updated less often; a complete one at once. */
export function usePacedText(text: string, isGrowing: boolean): string {
  const drawn = useRef({ text: '', at: Number.NEGATIVE_INFINITY });
  const [redraws, redraw] = useReducer((count: number) => count + 1, 0);
  const now = performance.now();
  if (!isGrowing || now >= drawn.current.at + INTERVAL) drawn.current = { text, at: now };

  const isBehind = drawn.current.text !== text;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a timer may ring a moment early, then it is set again
  useEffect(() => {
    if (!isBehind) return;
    const timer = setTimeout(redraw, drawn.current.at + INTERVAL - performance.now());
    return () => clearTimeout(timer);
  }, [isBehind, redraws]);
  return drawn.current.text;
}
