/*
 * Gathers the entries of recent notes, merges those with the same key and ranks them by a sum of
 * signals. Counts of recalls and earlier weighing come from the dream record, the others from the
 * notes themselves. Entries that the record lists as settled are left out.
 */
import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { DreamingMemoryEntry } from '@shared/memory/dreaming';
import { parseMemorySegments } from '@shared/memory/segments';
import { dayOf, notesOf } from '../files';
import { type DreamRecord, keyOf } from './signals';

const DAYS = 30;
const DAY_MS = 24 * 3_600_000;

interface Noted {
  entry: DreamingMemoryEntry;
  days: Set<string>;
}

/** Returns the recent notes with their scores, best first. */
export function candidatesOf(workspace: string, record: DreamRecord, now: Date): DreamingMemoryEntry[] {
  const since = dayOf(new Date(now.getTime() - DAYS * DAY_MS));
  const settled = new Set(record.settled);
  const byKey = new Map<string, Noted>();
  for (const { path } of notesOf(workspace)) {
    const day = basename(path).slice(0, since.length);
    // Days are compared as text, and the first day of the range still counts.
    if (day < since) continue;
    let line = 1;
    for (const { lines, entry } of parseMemorySegments(readOrNothing(path)).segments) {
      const place = { path, startLine: line, endLine: line + lines.length - 1 };
      line += lines.length;
      const key = entry && keyOf(entry.text);
      if (!key || settled.has(key)) continue;
      const noted = byKey.get(key) ?? { entry: newEntry(key, record), days: new Set() };
      // Uses the text of the latest note.
      Object.assign(noted.entry, place, { snippet: entry.text });
      noted.entry.groundedCount++;
      noted.days.add(day);
      byKey.set(key, noted);
    }
  }
  // The first day adds nothing here. An entry noted twice on one day and once on another has 3
  // grounded and 1 daily, so with 2 recalls its total is 6.
  const entries = [...byKey.values()].map(({ entry, days }) => withTotal({ ...entry, dailyCount: days.size - 1 }));
  // Later notes win with equal scores.
  return entries.reverse().sort((a, b) => b.totalSignalCount - a.totalSignalCount);
}

/**
 * The empty place and text are filled in by the caller for each note, the total by `withTotal` at
 * the end.
 */
function newEntry(key: string, { recalls, weighed }: DreamRecord): DreamingMemoryEntry {
  const recalled = recalls[key];
  return {
    key,
    snippet: '',
    path: '',
    startLine: 0,
    endLine: 0,
    totalSignalCount: 0,
    recallCount: recalled?.count ?? 0,
    dailyCount: 0,
    groundedCount: 0,
    phaseHitCount: weighed[key] ?? 0,
    ...(recalled && { lastRecalledAt: recalled.at }),
  };
}

function withTotal(entry: DreamingMemoryEntry): DreamingMemoryEntry {
  const { recallCount, dailyCount, groundedCount, phaseHitCount } = entry;
  return { ...entry, totalSignalCount: recallCount + dailyCount + groundedCount + phaseHitCount };
}

/**
 * An unreadable note counts as empty, so the others are still ranked.
 */
function readOrNothing(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}
