import { useEffect, useMemo, useState } from 'react';

/** Columns come and go in steps of so many pixels, so that most scrolling changes none. */
const STEP = 512;

/** The first and the last column that can be seen, with some room at both sides. */
export function useColumnsInView(
  scroller: HTMLElement | null,
  colWidths: readonly number[],
  zoomFactor: number,
): { first: number; last: number } {
  const [step, setStep] = useState(0);
  useEffect(() => {
    if (!scroller) return;
    const onScroll = () => setStep(Math.floor(scroller.scrollLeft / STEP));
    onScroll();
    scroller.addEventListener('scroll', onScroll, { passive: true });
    return () => scroller.removeEventListener('scroll', onScroll);
  }, [scroller]);

  return useMemo(() => {
    const from = (step - 1) * STEP;
    const to = (step + 2) * STEP + (scroller?.clientWidth ?? window.innerWidth);
    let [left, first, last] = [0, 0, 0];
    for (const [column, width] of colWidths.entries()) {
      if (left < from) first = column;
      if (left < to) last = column;
      left += width * zoomFactor;
    }
    return { first, last };
  }, [scroller, colWidths, zoomFactor, step]);
}
