import { cutMiddle } from '../results';

export interface Edit {
  oldText: string;
  newText: string;
  replaceAll?: boolean;
}

/** Its message is shown to the model. The file has not been changed. */
export class EditRefusal extends Error {}

export interface Applied {
  text: string;
  /** Positions of the inserted texts, in order. */
  changes: Array<{ start: number; end: number }>;
}

const lineOf = (text: string, index: number) => text.slice(0, index).split('\n').length;

/** Applies the edits in order, each to the result of the previous one. If one fails, none is applied. */
export function applyEdits(original: string, edits: Edit[]): Applied {
  let applied: Applied = { text: original, changes: [] };
  for (const [index, edit] of edits.entries()) {
    const name = edits.length > 1 ? `Edit ${index + 1}: ` : '';
    applied = applyEdit(applied, edit, name);
  }
  return applied;
}

function applyEdit({ text, changes }: Applied, edit: Edit, name: string): Applied {
  const oldText = edit.oldText.replaceAll('\r\n', '\n');
  if (!oldText) throw new EditRefusal(`${name}oldText is empty.`);
  const plainNew = edit.newText.replaceAll('\r\n', '\n');
  if (oldText === plainNew) throw new EditRefusal(`${name}oldText and newText are the same.`);

  const plain = withoutReturns(text);
  const places = placesOf(plain.text, oldText);
  if (!places.length) throw new EditRefusal(`${name}oldText is not in the file. ${nearest(plain.text, oldText)}`);
  if (places.length > 1 && !edit.replaceAll) {
    const lines = places.slice(0, 10).map(place => lineOf(plain.text, place));
    throw new EditRefusal(
      `${name}oldText stands in the file ${places.length} times (lines ${lines.join(', ')}). ` +
        'Add lines around it until it is unique, or set replaceAll.',
    );
  }

  // Line ends in the model's text are not meant as a change.
  const newText = mostlyCrlf(text) ? plainNew.replaceAll('\n', '\r\n') : text.includes('\n') ? plainNew : edit.newText;
  const replaced = places.map(place => ({
    start: plain.originalIndex(place),
    end: plain.originalIndex(place + oldText.length),
  }));
  let result = '';
  let from = 0;
  const fresh: Applied['changes'] = [];
  for (const { start, end } of replaced) {
    result += text.slice(from, start);
    fresh.push({ start: result.length, end: result.length + newText.length });
    result += newText;
    from = end;
  }
  let shift = 0;
  let passed = 0;
  const moved = changes.map(change => {
    for (; passed < replaced.length && replaced[passed]!.start < change.start; passed++) {
      shift += newText.length - (replaced[passed]!.end - replaced[passed]!.start);
    }
    return { start: Math.max(0, change.start + shift), end: Math.max(0, change.end + shift) };
  });
  return { text: result + text.slice(from), changes: [...moved, ...fresh].sort((a, b) => a.start - b.start) };
}

const mostlyCrlf = (text: string) => 2 * placesOf(text, '\r\n').length > placesOf(text, '\n').length;

/** Returns the text with LF line ends, and a function that maps positions back to the original. */
function withoutReturns(text: string): { text: string; originalIndex(index: number): number } {
  if (!text.includes('\r\n')) return { text, originalIndex: index => index };
  const plain = text.replaceAll('\r\n', '\n');
  const removed: number[] = [];
  for (let at = text.indexOf('\r\n'); at >= 0; at = text.indexOf('\r\n', at + 2)) removed.push(at - removed.length);
  return {
    text: plain,
    originalIndex(index) {
      let low = 0;
      let high = removed.length;
      while (low < high) {
        const middle = (low + high) >> 1;
        if (removed[middle]! < index) low = middle + 1;
        else high = middle;
      }
      return index + low;
    },
  };
}

function placesOf(text: string, wanted: string): number[] {
  const places: number[] = [];
  for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, at + wanted.length)) places.push(at);
  return places;
}

const MAX_SHOWN_CHARS = 10_000;
/** For longer files, searching for a similar text costs more than reading the file again. */
const MAX_COMPARED_LINES = 20_000;

/** Returns the lines most similar to the missing text. Usually the model got a blank or a word wrong. */
function nearest(text: string, wanted: string): string {
  const lines = text.split('\n');
  const sought = wanted.split('\n').map(squeeze);
  const anchor = sought.find(line => line) ?? '';
  if (lines.length > MAX_COMPARED_LINES || !anchor) return 'Read the place again.';
  const anchorAt = sought.indexOf(anchor);

  let best = { score: 0.5, line: -1 };
  const anchorPairs = pairsOf(anchor);
  const squeezed = lines.map(squeeze);
  for (const [index, line] of squeezed.entries()) {
    if (!line) continue;
    let score = likeness(anchorPairs, pairsOf(line));
    if (score <= 0.5) continue;
    const first = index - anchorAt;
    for (const [offset, other] of sought.entries()) if (other && squeezed[first + offset] === other) score++;
    if (score > best.score) best = { score, line: first };
  }
  if (best.line < 0) return 'Nothing in it looks alike: read the place again.';
  const from = Math.max(0, best.line);
  const near = lines.slice(from, from + Math.min(sought.length + 1, 30)).join('\n');
  return `The nearest lines (from line ${from + 1}):\n${cutMiddle(near, MAX_SHOWN_CHARS / 2, MAX_SHOWN_CHARS / 2)}`;
}

/** Treats special blanks, quotes and dashes as their plain forms, which models write instead. */
const squeeze = (line: string) =>
  line
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/[‘’‚‛′]/g, "'")
    .replace(/[“”„‟″]/g, '"')
    .replace(/[‐‑‒–—―−]/g, '-')
    .slice(0, 200);

function pairsOf(line: string): Set<string> {
  const pairs = new Set<string>();
  for (let index = 0; index < line.length; index++) pairs.add(line.slice(index, index + 2));
  return pairs;
}

/** Returns how much of the line was found. Of two full matches, the shorter one wins. */
function likeness(wanted: Set<string>, line: Set<string>): number {
  let common = 0;
  for (const pair of wanted) if (line.has(pair)) common++;
  return common / wanted.size - line.size / 10_000;
}
