import type { ScheduledTaskRunFilter } from '@shared/scheduledTasks/records';
import { useEffect, useRef } from 'react';

interface FirstPage {
  filter: ScheduledTaskRunFilter;
  /** Changes when a run ends, which brings a new entry. */
  lastRunAtMs: number | null;
  /** Further pages would be lost. */
  hasFurtherPages: boolean;
  load(): void;
}

/** Loads the first page of a history when it opens, and whenever it has changed. */
export function useFirstPage({ filter, lastRunAtMs, hasFurtherPages, load }: FirstPage): void {
  const loadedFilter = useRef<ScheduledTaskRunFilter>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the pages alone are no reason to load
  useEffect(() => {
    if (loadedFilter.current === filter && hasFurtherPages) return;
    loadedFilter.current = filter;
    load();
  }, [filter, lastRunAtMs]);
}
