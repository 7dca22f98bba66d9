/*
 * Splits the diary text into entries, offers a chip for each and shows the chosen one in full. The
 * parent owns the diary and its loading; this component keeps only the index of the chosen entry,
 * which goes back to 0 when the text changes. While a reload runs, the diary that is already there
 * stays readable.
 */
import type { DreamDiary } from '@shared/memory/dreaming';
import { t } from '@window/services/i18n';
import { Button, classNames, Spinner } from '@window/widgets';
import { RefreshCw } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { flattenDiaryBody, formatDiaryChipLabel, parseDiaryEntries } from './rules/diary';

interface DiaryTabProps {
  diary?: DreamDiary;
  isLoading: boolean;
  onRefresh(): void;
}

/** What the runtime has written of its sweeps, the newest first. */
export function DiaryTab({ diary, isLoading, onRefresh }: DiaryTabProps) {
  const content = diary?.content ?? '';
  // Reversing in place is harmless to others because the parser builds a new array for each call.
  // It puts the newest entry at index 0, on which the reset of the selection relies.
  const entries = useMemo(() => parseDiaryEntries(content).reverse(), [content]);
  const [selected, setSelected] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new diary begins with its newest entry
  useEffect(() => setSelected(0), [content]);

  // Only the first load replaces the tab by a loading text; later ones show up in the refresh
  // button.
  if (isLoading && !diary) return <p className="py-10 text-center text-text-muted">{t('loading')}</p>;
  // The effect resets the index only after a render, so a shorter diary may meet an old index:
  // with 4 selected and 2 entries left, index 1 is used. With no entries the index is -1, which
  // gives undefined and leads to the empty message.
  const entry = entries[Math.min(selected, entries.length - 1)];
  if (!entry) {
    return (
      <div className="py-10 text-center">
        <p className="font-medium">{t('coworkDreamingDiaryEmpty')}</p>
        <p className="text-small text-text-muted">{t('coworkDreamingDiaryEmptyHint')}</p>
      </div>
    );
  }
  // The refresh button is merely marked as disabled, so its handler has to check isLoading itself.
  // The chips compare entries by identity, so of two entries with the same text just one looks
  // pressed.
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center justify-between gap-4">
        <p className="text-small text-text-muted">{t('coworkDreamingDiaryHint')}</p>
        <Button
          size="small"
          aria-disabled={isLoading}
          icon={isLoading ? <Spinner className="size-3.5" /> : <RefreshCw size={14} />}
          onClick={() => !isLoading && onRefresh()}
        >
          {t(isLoading ? 'coworkDreamingDiaryRefreshing' : 'coworkDreamingDiaryRefresh')}
        </Button>
      </div>
      <div className="flex flex-wrap gap-1.5">
        {entries.map((each, index) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: two entries may be the same
            key={index}
            type="button"
            aria-pressed={each === entry}
            onClick={() => setSelected(index)}
            className={classNames(
              'h-7 rounded-full border px-3 text-small transition-colors hover:bg-surface-hover',
              each === entry ? 'border-primary text-primary' : 'text-text-secondary',
            )}
          >
            {formatDiaryChipLabel(each.date)}
          </button>
        ))}
      </div>
      <article className="flex flex-col gap-2 rounded-lg border p-4 wrap-anywhere">
        {entry.date && <h4 className="text-small text-text-muted">{entry.date}</h4>}
        {flattenDiaryBody(entry.body).map((paragraph, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a paragraph may come twice
          <p key={index}>{paragraph}</p>
        ))}
      </article>
    </div>
  );
}
