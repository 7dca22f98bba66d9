export const MAX_LINES = 2_000;
export const MAX_CHARS = 50_000;

export interface Page {
  text: string;
  /** First and last line shown, counted from 1. */
  from: number;
  to: number;
  totalLines: number;
  /** How many characters were cut from a single long line. */
  cut: number;
}

/** Returns as many whole lines from `from` on as fit. A single line that is too long is cut. */
export function pageOf(text: string, from = 1, limit = MAX_LINES): Page {
  const lines = text.split(/\r?\n/);
  if (lines.at(-1) === '') lines.pop();
  const last = Math.min(lines.length, from - 1 + Math.min(limit, MAX_LINES));
  let chars = 0;
  let to = from - 1;
  while (to < last && chars + lines[to]!.length + 1 <= MAX_CHARS) chars += lines[to++]!.length + 1;

  const tooLong = to === from - 1 && to < last ? lines[to] : undefined;
  if (tooLong === undefined) {
    return { text: lines.slice(from - 1, to).join('\n'), from, to, totalLines: lines.length, cut: 0 };
  }
  return {
    text: tooLong.slice(0, MAX_CHARS),
    from,
    to: from,
    totalLines: lines.length,
    cut: tooLong.length - MAX_CHARS,
  };
}
