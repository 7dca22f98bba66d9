/*
 * Holds the rules by which memory entries are sorted and put into words for the lists. The
 * functions are pure and leave their input unchanged; the order and the texts are worked out from
 * the counts, times and line numbers of an entry.
 */
import type { DreamingMemoryEntry } from '@shared/memory/dreaming';
import { getLastPathSegment } from '@window/services/folderNames';
import type { TextKey } from '@window/texts';
import { formatCompactDateTime } from './frequency';

export type WaitingSort = 'recent' | 'signals';

/** Where the reasons for an entry come from: notes of a day, live use, or both. */
export function describeEntryOrigin({ groundedCount, recallCount, dailyCount }: DreamingMemoryEntry): TextKey {
  // An entry with no counts at all is therefore live too.
  if (groundedCount === 0) return 'coworkDreamingAdvancedOriginLive';
  const isLive = recallCount > 0 || dailyCount > 0;
  return isLive ? 'coworkDreamingAdvancedOriginMixed' : 'coworkDreamingAdvancedOriginDailyLog';
}

/** Equal entries keep the runtime's order. */
export function sortWaitingEntries(entries: readonly DreamingMemoryEntry[], sort: WaitingSort): DreamingMemoryEntry[] {
  // An entry never recalled counts as time 0, which places it after those with a later recall
  // time.
  const recalledAt = ({ lastRecalledAt }: DreamingMemoryEntry) => (lastRecalledAt ? Date.parse(lastRecalledAt) : 0);
  const bySignals = (a: DreamingMemoryEntry, b: DreamingMemoryEntry) => b.totalSignalCount - a.totalSignalCount;
  // A difference of 0 is falsy, so the second criterion is asked only on a tie.
  return entries.toSorted(
    sort === 'recent'
      ? (a, b) => recalledAt(b) - recalledAt(a) || bySignals(a, b)
      : (a, b) => bySignals(a, b) || b.phaseHitCount - a.phaseHitCount,
  );
}

/** The same words in every language. */
export function describeSignals(entry: DreamingMemoryEntry, isWaiting: boolean): string {
  const counts: [number, string][] = [
    [entry.totalSignalCount, 'signals'],
    [entry.recallCount, 'recall'],
    [entry.dailyCount, 'daily'],
    [entry.groundedCount, 'grounded'],
    [isWaiting ? entry.phaseHitCount : 0, 'phase hit'],
  ];
  // Zero counts drop out: 3 recalls and 1 grounded signal give "3 recall · 1 grounded".
  const parts = counts.filter(([count]) => count > 0).map(([count, name]) => `${count} ${name}`);
  if (!isWaiting && entry.promotedAt) parts.push(`promoted ${formatCompactDateTime(entry.promotedAt)}`);
  return parts.join(' · ');
}

/** Without the folder, which is the same for all of them. */
export function formatRange({ path, startLine, endLine }: DreamingMemoryEntry): string {
  const lines = startLine === endLine ? startLine : `${startLine}-${endLine}`;
  return `${getLastPathSegment(path)}:${lines}`;
}
