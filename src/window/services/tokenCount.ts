/** "999", "1.5k", "2M". */
export function formatTokenCount(count: number): string {
  // Rounds to one decimal and drops a trailing zero: 1540 gives 1.5k, 2000 gives 2k.
  const shorten = (unit: number) => `${Math.round((count / unit) * 10) / 10}`;
  if (count >= 1_000_000) return `${shorten(1_000_000)}M`;
  return count >= 1000 ? `${shorten(1000)}k` : `${count}`;
}
