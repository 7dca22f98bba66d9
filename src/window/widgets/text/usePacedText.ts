import { useEffect, useReducer, useRef } from 'react';

/** A little less than the time between two updates of one message: those are drawn at once, bursts are gathered. */
const INTERVAL = 40;

/** The text as it is to be drawn: what grows fast is drawn in somewhat larger pieces, what is complete at once. */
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
