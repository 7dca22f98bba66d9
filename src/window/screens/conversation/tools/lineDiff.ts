export interface DiffLine {
  type: 'context' | 'added' | 'removed';
  text: string;
  /** Line numbers in the old and new text, from 1; null on the side that lacks the line. */
  oldLineNo: number | null;
  newLineNo: number | null;
}

/** Limit for the product of both line counts. Above it the exact comparison needs too much memory. */
const EXACT_DIFF_MAX_PAIRS = 500_000;
const LOOK_AHEAD = 10;

const context = (text: string, i: number, j: number): DiffLine => ({
  type: 'context',
  text,
  oldLineNo: i + 1,
  newLineNo: j + 1,
});
const removed = (text: string, i: number): DiffLine => ({ type: 'removed', text, oldLineNo: i + 1, newLineNo: null });
const added = (text: string, j: number): DiffLine => ({ type: 'added', text, oldLineNo: null, newLineNo: j + 1 });

/** How one text became another. Within a changed place, what was removed comes first. */
export function computeDiffLines(oldText: string, newText: string): DiffLine[] {
  const [a, b] = [oldText.split('\n'), newText.split('\n')];
  return a.length * b.length > EXACT_DIFF_MAX_PAIRS ? greedyDiff(a, b) : exactDiff(a, b);
}

function exactDiff(a: string[], b: string[]): DiffLine[] {
  const width = b.length + 1;
  const common = new Uint32Array((a.length + 1) * width);
  for (let i = 1; i <= a.length; i += 1) {
    for (let j = 1; j <= b.length; j += 1) {
      common[i * width + j] =
        a[i - 1] === b[j - 1]
          ? common[(i - 1) * width + j - 1]! + 1
          : Math.max(common[(i - 1) * width + j]!, common[i * width + j - 1]!);
    }
  }

  const lines: DiffLine[] = [];
  let [i, j] = [a.length, b.length];
  while (i > 0 || j > 0) {
    if (i > 0 && j > 0 && a[i - 1] === b[j - 1]) {
      i -= 1;
      j -= 1;
      lines.push(context(a[i]!, i, j));
    } else if (j > 0 && (i === 0 || common[i * width + j - 1]! >= common[(i - 1) * width + j]!)) {
      j -= 1;
      lines.push(added(b[j]!, j));
    } else {
      i -= 1;
      lines.push(removed(a[i]!, i));
    }
  }
  return lines.reverse();
}

/** Goes through both texts once and looks a few lines ahead where they part. */
export function greedyDiff(a: readonly string[], b: readonly string[]): DiffLine[] {
  const lines: DiffLine[] = [];
  let [i, j] = [0, 0];
  const remove = (count: number) => {
    for (const end = i + count; i < end; i += 1) lines.push(removed(a[i]!, i));
  };
  const add = (count: number) => {
    for (const end = j + count; j < end; j += 1) lines.push(added(b[j]!, j));
  };

  while (i < a.length && j < b.length) {
    if (a[i] === b[j]) {
      lines.push(context(a[i]!, i, j));
      i += 1;
      j += 1;
      continue;
    }
    const reach = Math.min(LOOK_AHEAD, Math.max(a.length - i, b.length - j));
    const { removals, additions } = findNextMatch(a, b, i, j, reach);
    remove(removals);
    add(additions);
  }
  remove(a.length - i);
  add(b.length - j);
  return lines;
}

function findNextMatch(a: readonly string[], b: readonly string[], i: number, j: number, reach: number) {
  for (let distance = 1; distance <= reach; distance += 1) {
    if (i + distance < a.length && a[i + distance] === b[j]) return { removals: distance, additions: 0 };
    if (j + distance < b.length && a[i] === b[j + distance]) return { removals: 0, additions: distance };
  }
  return { removals: 1, additions: 1 };
}
