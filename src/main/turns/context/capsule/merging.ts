/*
 * Joins newly found capsule items with remembered ones and keeps each list short and free of
 * repeats. Every merge clips the items first and then lets takeDistinct pick the first one per
 * key, so the order handed to it decides which duplicate survives and what is dropped at the
 * limit. Inputs are not changed.
 */
import type { CoworkContinuityCapsule } from '@shared/cowork/records';
import {
  clip,
  MAX_ACTIVE_CAPABILITIES,
  MAX_CAPABILITY_CHARS,
  MAX_PATH_CHARS,
  MAX_RECENT_FAILURES,
  MAX_TEXT_CHARS,
  MAX_TOUCHED_FILES,
} from './limits';

/** Puts the new items first and drops the oldest ones over the limit. */
export function mergeStrings(fresh: string[], previous: string[] | undefined, limit: number): string[] {
  // Clipping comes before the comparison, so two texts that differ only beyond the cut count as
  // one.
  return takeDistinct(
    [...fresh, ...(previous ?? [])].map(item => clip(item)),
    item => item,
    limit,
  );
}

/** Returns the latest items in order of time. A repeated item stays where it came last. */
export function mergeChronologicalStrings(
  fresh: string[],
  previous: string[] | undefined,
  limit: number,
  maxChars = MAX_TEXT_CHARS,
): string[] {
  // Reversed so that the newest copy is met first, then turned back. From ['a', 'b'] and ['A',
  // 'c'] the walk sees c, A, b, a, drops a as a repeat of A, and returns ['b', 'A', 'c'].
  const newestFirst = [...(previous ?? []), ...fresh].map(item => clip(item, maxChars)).reverse();
  return takeDistinct(newestFirst, item => item, limit).reverse();
}

export function mergeFiles(
  fresh: CoworkContinuityCapsule['touchedFiles'],
  previous: CoworkContinuityCapsule['touchedFiles'] = [],
): CoworkContinuityCapsule['touchedFiles'] {
  // Paths get a higher limit than other text, since a shortened path no longer names the file.
  const files = [...fresh, ...previous].map(({ path, reason }) => ({
    path: clip(path, MAX_PATH_CHARS),
    ...(reason && { reason: clip(reason) }),
  }));
  return takeDistinct(files, file => file.path, MAX_TOUCHED_FILES);
}

export function mergeFailures(
  fresh: CoworkContinuityCapsule['recentFailures'],
  previous: CoworkContinuityCapsule['recentFailures'] = [],
): CoworkContinuityCapsule['recentFailures'] {
  const failures = [...fresh, ...previous].map(({ command, summary }) => ({
    ...(command && { command: clip(command) }),
    summary: clip(summary),
  }));
  // The key includes the command, so the same error from two commands stays as two entries. An
  // empty summary gives an empty key, which drops the entry.
  return takeDistinct(
    failures,
    failure => failure.summary && `${failure.command ?? ''}:${failure.summary}`,
    MAX_RECENT_FAILURES,
  );
}

export function mergeCapabilities(
  fresh: CoworkContinuityCapsule['activeCapabilities'],
  previous: CoworkContinuityCapsule['activeCapabilities'] = [],
): CoworkContinuityCapsule['activeCapabilities'] {
  const capabilities = [...fresh, ...previous].map(({ kind, id, name }) => ({
    kind,
    id: clip(id, MAX_CAPABILITY_CHARS),
    ...(name && { name: clip(name, MAX_CAPABILITY_CHARS) }),
  }));
  // A skill and a kit with the same id are different entries, because the kind is part of the key.
  return takeDistinct(capabilities, ({ kind, id }) => id && `${kind}:${id}`, MAX_ACTIVE_CAPABILITIES);
}

/** Returns the first item for each key, ignoring letter case. Items without a key are dropped. */
function takeDistinct<Item>(items: Item[], keyOf: (item: Item) => string, limit: number): Item[] {
  // The map keeps the order of insertion. Lower case is used for the key alone, and the item keeps
  // its own spelling.
  const taken = new Map<string, Item>();
  for (const item of items) {
    if (taken.size === limit) break;
    const key = keyOf(item).toLowerCase();
    if (key && !taken.has(key)) taken.set(key, item);
  }
  return [...taken.values()];
}
