/*
 * Shows the memory entries of a dreaming status as a one-line summary and three lists: entries
 * with grounded signals, the short-term entries still waiting, and the promoted ones. The first
 * two lists are cut from the same array, so a grounded entry appears in both. The outer component
 * chooses entries, texts and badges, while one shared list component draws the rows with the
 * wording helpers from the rules. The only state is the sort order of the waiting list, which
 * starts again at "recent" whenever the component is mounted anew.
 */
import type { DreamingMemoryEntry, DreamingStatus } from '@shared/memory/dreaming';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { SegmentedChoice } from '@window/widgets';
import { type ReactNode, useMemo, useState } from 'react';
import {
  describeEntryOrigin,
  describeSignals,
  formatRange,
  sortWaitingEntries,
  type WaitingSort,
} from './rules/signals';

/** The notes that may become lasting memories, those that did, and why. */
export function AdvancedMemorySignals({ status }: { status: DreamingStatus }) {
  // The waiting and promoted numbers of the summary come from the status as counts of their own,
  // not from the length of the lists below; only the grounded number is counted here.
  const { shortTermEntries, promotedEntries, shortTermCount, promotedToday } = status;
  const [sort, setSort] = useState<WaitingSort>('recent');
  // One grounded signal is enough to be listed. The status order is kept, and the choice of sort
  // order has no effect on this list.
  const grounded = useMemo(() => shortTermEntries.filter(({ groundedCount }) => groundedCount > 0), [shortTermEntries]);
  // Sorting yields a new array, so the entries inside the status stay in their order and "recent"
  // and "signals" both start from the same sequence.
  const waiting = useMemo(() => sortWaitingEntries(shortTermEntries, sort), [shortTermEntries, sort]);
  const summary = [
    `${grounded.length} ${t('coworkDreamingAdvancedSummaryFromDailyLog')}`,
    `${shortTermCount} ${t('coworkDreamingAdvancedSummaryWaiting')}`,
    `${promotedToday} ${t('coworkDreamingAdvancedSummaryPromotedToday')}`,
  ].join(' · ');
  return (
    <section className="mt-2 flex flex-col gap-5 border-t pt-4">
      <div>
        <p className="text-small text-text-muted">{t('coworkDreamingAdvancedHint')}</p>
        <p>{summary}</p>
      </div>
      <AdvancedEntryList
        title={t('coworkDreamingAdvancedGroundedTitle')}
        description={t('coworkDreamingAdvancedGroundedDesc')}
        emptyText={t('coworkDreamingAdvancedGroundedEmpty')}
        entries={grounded}
        badgeOf={() => 'coworkDreamingAdvancedOriginDailyLog'}
      />
      <AdvancedEntryList
        title={t('coworkDreamingAdvancedWaitingTitle')}
        description={t('coworkDreamingAdvancedWaitingDesc')}
        emptyText={t('coworkDreamingAdvancedWaitingEmpty')}
        entries={waiting}
        badgeOf={describeEntryOrigin}
        isWaiting
        aside={
          <SegmentedChoice<WaitingSort>
            label={t('coworkDreamingAdvancedWaitingTitle')}
            value={sort}
            options={[
              { value: 'recent', label: t('coworkDreamingAdvancedSortRecent') },
              { value: 'signals', label: t('coworkDreamingAdvancedSortSignals') },
            ]}
            onChange={setSort}
          />
        }
      />
      <AdvancedEntryList
        title={t('coworkDreamingAdvancedPromotedTitle')}
        description={t('coworkDreamingAdvancedPromotedDesc')}
        emptyText={t('coworkDreamingAdvancedPromotedEmpty')}
        entries={promotedEntries}
        badgeOf={describeEntryOrigin}
      />
    </section>
  );
}

interface AdvancedEntryListProps {
  title: string;
  description: string;
  emptyText: string;
  entries: DreamingMemoryEntry[];
  /**
   * Returns a text key, not a finished text; the list translates it for each row.
   */
  badgeOf(entry: DreamingMemoryEntry): TextKey;
  /**
   * Decides which details a row tells: phase hits if true, the time of promotion if false.
   */
  isWaiting?: boolean;
  /** In place of the number of entries. */
  aside?: ReactNode;
}

function AdvancedEntryList(props: AdvancedEntryListProps) {
  // The grounded list does not set isWaiting, so the same entry can show its phase hits in the
  // waiting list and not in the grounded one.
  const { title, description, emptyText, entries, badgeOf, isWaiting = false, aside } = props;
  // An aside replaces the count only if it is neither null nor undefined. Rows are keyed by the
  // entry's key, which therefore has to be unique within one list.
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-start justify-between gap-4">
        <div>
          <h4 className="font-medium">{title}</h4>
          <p className="text-small text-text-muted">{description}</p>
        </div>
        {aside ?? <span className="rounded-full bg-surface-hover px-2.5 text-small">{entries.length}</span>}
      </div>
      {entries.length === 0 && <p className="text-small text-text-secondary">{emptyText}</p>}
      {entries.length > 0 && (
        <ul className="divide-y rounded-lg border">
          {entries.map(entry => (
            <li key={entry.key} className="flex flex-col gap-0.5 px-3 py-2">
              <p className="wrap-anywhere">{entry.snippet}</p>
              <p className="flex flex-wrap items-center gap-x-2 text-caption text-text-muted">
                <span className="rounded-sm bg-surface-hover px-1.5">{t(badgeOf(entry))}</span>
                <span className="font-mono">{formatRange(entry)}</span>
                <span>{describeSignals(entry, isWaiting)}</span>
              </p>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
