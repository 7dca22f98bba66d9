/*
 * Lists the memory notes grouped by section, and lets the user search, add, correct and delete
 * them. The search text drives loading: each new query asks the service again, and the answer
 * replaces the whole list. Changes all run through `change`, which sends the request, reports it
 * and then reloads, so the list shows what the service returns and not a local guess. Refusals
 * travel two ways: the editors get the rejected promise, while deleting and loading show a banner
 * in the settings dialog.
 */
import type { CoworkMemoryEntry } from '@shared/cowork/records';
import { MAX_PROMPT_FILE_CHARS } from '@shared/runtime';
import { reportAnalytics } from '@window/services/analytics';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { Button, TextInput } from '@window/widgets';
import { FilePenLine } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useSettingsDialog } from '../page';
import { EntryEditor } from './EntryEditor';
import { EntryRow } from './EntryRow';
import { describeMemoryFailure } from './failure';

/** So many notes are drawn at first: a file may hold a hundred thousand. */
const PAGE_SIZE = 200;

/**
 * Adds up the note texts alone, without headings or line breaks. It makes sense just for the
 * unfiltered list, which is why the warning is hidden during a search.
 */
const isTooLong = (entries: CoworkMemoryEntry[]) =>
  entries.reduce((length, { text }) => length + text.length, 0) > MAX_PROMPT_FILE_CHARS;

/** The notes by their headings, with a search and a field for a new one. */
export function MemoryEntries({ onEditText }: { onEditText(): void }) {
  const { fail } = useSettingsDialog();
  const [query, setQuery] = useState('');
  // Stays undefined until a load succeeds, so a memory that failed to load doesn't show the notice
  // for an empty one.
  const [entries, setEntries] = useState<CoworkMemoryEntry[]>();
  const [shownCount, setShownCount] = useState(PAGE_SIZE);
  const [isBusy, setIsBusy] = useState(false);
  // Number of the newest load. It is a ref because a running load must read the current value
  // after its await, not the one from its own render.
  const latestLoad = useRef(0);

  const load = async () => {
    latestLoad.current += 1;
    const number = latestLoad.current;
    try {
      const found = await coworkService.listMemoryEntries({ query });
      // Answers may arrive out of order. If load 1 for "t" ends after load 2 for "te", 1 no longer
      // equals 2 and its result is dropped.
      if (number === latestLoad.current) setEntries(found);
    } catch (error) {
      // The failure of an outdated search is dropped too, since a newer one is already on its way.
      if (number === latestLoad.current) fail(describeMemoryFailure('coworkMemoryLoadFailed', error));
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another search loads by itself
  useEffect(() => void load(), [query]);

  /** Throws the reason if the change was refused. */
  const change = async (operation: 'created' | 'updated' | 'deleted', request: () => Promise<unknown>) => {
    // Disables the delete buttons of all rows until the list has been reloaded.
    setIsBusy(true);
    try {
      await request();
      const entryCount = (await coworkService.getMemoryStats())?.total;
      reportAnalytics({ action: 'vudizizad_memory_entry_changed', operation, entryCount });
      // `load` handles its own failure, so a reload that goes wrong doesn't make a stored change
      // look refused to the editor.
      await load();
    } finally {
      setIsBusy(false);
    }
  };
  // The row ignores the result of deleting, so the rejection has to be caught here.
  const remove = (id: string) =>
    change('deleted', () => coworkService.deleteMemoryEntry({ id })).catch(error =>
      fail(describeMemoryFailure('coworkMemoryCrudDeleteFailed', error)),
    );

  const shown = entries?.slice(0, shownCount) ?? [];
  // A set keeps the order of first appearance. Notes without a section share the value undefined
  // and form one group without a heading.
  const sections = new Set(shown.map(({ section }) => section));
  return (
    <section aria-label={t('coworkMemoryTitle')} className="flex flex-col gap-3">
      <div className="flex items-center gap-2">
        <TextInput
          type="search"
          aria-label={t('coworkMemorySearch')}
          placeholder={t('coworkMemorySearch')}
          value={query}
          onChange={event => setQuery(event.target.value)}
        />
        <Button icon={<FilePenLine size={15} />} onClick={onEditText}>
          {t('coworkMemoryEditText')}
        </Button>
      </div>
      {entries?.length === 0 && (
        <p className="py-6 text-center text-text-muted">{t(query ? 'coworkMemoryNoMatch' : 'coworkMemoryEmpty')}</p>
      )}
      {!query && isTooLong(entries ?? []) && (
        <p className="rounded-lg bg-warning/10 px-3 py-2 text-small">{t('coworkMemoryTooLong')}</p>
      )}
      {[...sections].map(section => (
        <div key={section ?? ''}>
          {section && <h4 className="mb-1 text-small text-text-muted">{section}</h4>}
          <ul className="divide-y rounded-lg border">
            {shown
              .filter(entry => entry.section === section)
              .map(entry => (
                <EntryRow
                  key={entry.id}
                  entry={entry}
                  isBusy={isBusy}
                  onSave={text => change('updated', () => coworkService.updateMemoryEntry({ id: entry.id, text }))}
                  onDelete={() => remove(entry.id)}
                />
              ))}
          </ul>
        </div>
      ))}
      {entries && entries.length > shown.length && (
        <Button look="quiet" size="small" onClick={() => setShownCount(shownCount + PAGE_SIZE)}>
          {t('coworkMemoryMore', { count: entries.length - shown.length })}
        </Button>
      )}
      <EntryEditor
        label={t('coworkMemoryAdd')}
        saveLabel={t('add')}
        onSave={text => change('created', () => coworkService.createMemoryEntry({ text }))}
      />
    </section>
  );
}
