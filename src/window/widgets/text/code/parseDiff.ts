/**
 * Recognises a unified diff and rebuilds the old and the new text from it. One line starting with
 * @@ is enough; otherwise there must be deletions and additions, and this share of marked lines.
 */
const LEAST_MARKED_SHARE = 0.6;

const HUNK = /^@@/;
const HEADER = /^(?:---|\+\+\+|@@)/;

/** The two sides of a unified diff; nothing when the text is none. */
export function parseDiff(text: string): { original: string; modified: string } | undefined {
  const lines = text.split('\n');
  return isDiff(lines) ? { original: sideOf(lines, '-', '+'), modified: sideOf(lines, '+', '-') } : undefined;
}

function isDiff(lines: string[]): boolean {
  if (lines.some(line => HUNK.test(line))) return true;
  const filled = lines.filter(Boolean);
  // "--- a" would otherwise count as a deletion.
  const changes = filled.filter(line => !HEADER.test(line));
  const count = (sign: string) => changes.filter(line => line.startsWith(sign)).length;
  const [deletions, additions] = [count('-'), count('+')];
  if (!deletions || !additions) return false;
  // Context lines and headers count as marked too; empty lines count on neither side.
  const marked = deletions + additions + count(' ') + (filled.length - changes.length);
  return marked / filled.length >= LEAST_MARKED_SHARE;
}

/**
 * Unmarked lines stay whole, so "diff --git a b" appears on both sides.
 */
const sideOf = (lines: string[], own: string, other: string): string =>
  lines
    .filter(line => !HEADER.test(line) && !line.startsWith(other))
    .map(line => (line.startsWith(own) || line.startsWith(' ') ? line.slice(1) : line))
    .join('\n');
