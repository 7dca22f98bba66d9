const DEFAULT_PAGE_FILL_RATIO = 0.98;
const MIN_PAGE_FILL_RATIO = 0.9;
const MAX_PAGE_FILL_RATIO = 1;

/** How full a page may get, so that as many pages come out as the file was saved with. */
export function resolvePageFillRatio(rendered: number, expected = 0): number {
  if (expected === 0 || expected === rendered) return DEFAULT_PAGE_FILL_RATIO;
  const change =
    expected < rendered ? (0.04 * (rendered - expected)) / rendered : (-0.08 * (expected - rendered)) / expected;
  return Math.min(MAX_PAGE_FILL_RATIO, Math.max(MIN_PAGE_FILL_RATIO, DEFAULT_PAGE_FILL_RATIO + change));
}
