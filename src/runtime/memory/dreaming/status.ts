/*
 * Builds one status object from the stored record and the notes that still wait. The counts cover
 * the full lists while the two entry lists are cut, so with 130 waiting notes `shortTermCount` is
 * 130 and 100 are listed.
 */
import type { DreamingStatus } from '@shared/memory/dreaming';
import { nextMoment } from '../../schedule/moments';
import { dayOf, type MemoryOwner } from '../files';
import { candidatesOf } from './candidates';
import { readDreamRecord } from './signals';

const MAX_LISTED = 100;

/** Returns the current notes and what became of earlier ones. */
export function dreamingStatus(
  { stateDir, agentId, workspace }: MemoryOwner,
  enabled: boolean,
  frequency: string,
  now = new Date(),
): DreamingStatus {
  const record = readDreamRecord(stateDir, agentId);
  const waiting = candidatesOf(workspace, record, now);
  // Stays undefined when dreaming is off or the schedule has no further moment; the field is then
  // left out of the phase.
  const nextRunAtMs = enabled ? nextMoment(frequency, now)?.getTime() : undefined;
  const phase = { enabled, cron: frequency, ...(nextRunAtMs && { nextRunAtMs }) };
  // Promotions are stored in UTC, so both sides are turned into local dates before they are
  // compared.
  const today = dayOf(now);
  return {
    enabled,
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    shortTermCount: waiting.length,
    groundedSignalCount: waiting.reduce((sum, { groundedCount }) => sum + groundedCount, 0),
    totalSignalCount: waiting.reduce((sum, { totalSignalCount }) => sum + totalSignalCount, 0),
    promotedToday: record.promoted.filter(({ promotedAt }) => promotedAt && dayOf(new Date(promotedAt)) === today)
      .length,
    promotedTotal: record.promoted.length,
    shortTermEntries: waiting.slice(0, MAX_LISTED),
    promotedEntries: record.promoted.slice(0, MAX_LISTED),
    phases: { light: phase, deep: phase, rem: phase },
  };
}
