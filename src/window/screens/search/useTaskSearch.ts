/*
 * Turns a query into a list of tasks that grows page by page. A changed query is searched for
 * after a short pause, and its answer replaces the list, while `loadMore` adds to it. Both share a
 * request number, by which an answer that has been overtaken is recognised and dropped.
 */
import type { CoworkSessionSummary } from '@shared/cowork/records';
import { coworkService } from '@window/services/cowork';
import { useEffect, useRef, useState } from 'react';

const PAGE_SIZE = 30;
const QUERY_DELAY_MS = 150;

interface TaskSearchResults {
  /** Undefined until the first answer. */
  tasks?: readonly CoworkSessionSummary[];
  /** The query that the tasks answer. */
  query: string;
  hasMore: boolean;
  hasFailed: boolean;
}

/** Finds tasks of all agents; without a query the latest ones. The old list stays until the new one is there. */
export function useTaskSearch(query: string) {
  const [results, setResults] = useState<TaskSearchResults>({ query: '', hasMore: false, hasFailed: false });
  const latestRequest = useRef(0);
  const isLoadingMore = useRef(false);

  const search = async () => {
    const request = ++latestRequest.current;
    // An overtaken `loadMore` returns without clearing this flag, so it would block further pages
    // for good.
    isLoadingMore.current = false;
    const answer = await coworkService.listSessionsForSearch(PAGE_SIZE, 0, query);
    if (request !== latestRequest.current) return;
    if (answer.success) {
      setResults({ tasks: answer.sessions, query, hasMore: answer.hasMore, hasFailed: false });
    } else {
      // Tasks and their query stay together, so the old list is still described correctly after a
      // failure.
      setResults(old => ({ ...old, hasFailed: true }));
    }
  };
  // The timer runs the search of the newest render, which knows the query as typed last.
  const latestSearch = useRef(search);
  latestSearch.current = search;

  const isFirst = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each query is searched for once
  useEffect(() => {
    const timer = setTimeout(() => latestSearch.current(), isFirst.current ? 0 : QUERY_DELAY_MS);
    isFirst.current = false;
    return () => clearTimeout(timer);
  }, [query.trim()]);
  useEffect(
    () => () => {
      // Answers that arrive after the unmount no longer match and are dropped.
      latestRequest.current += 1;
    },
    [],
  );

  const loadMore = async () => {
    const { tasks = [], query: answered, hasMore } = results;
    if (!hasMore || isLoadingMore.current) return;
    isLoadingMore.current = true;
    // The number is read, not raised: a new search overtakes this page, but a page never overtakes
    // a search.
    const request = latestRequest.current;
    const answer = await coworkService.listSessionsForSearch(PAGE_SIZE, tasks.length, answered);
    if (request !== latestRequest.current) return;
    isLoadingMore.current = false;
    if (!answer.success) return;
    // Offsets shift when tasks are added or reordered between two requests, so a page can repeat
    // listed ones.
    const listed = new Set(tasks.map(({ id }) => id));
    const newer = answer.sessions.filter(({ id }) => !listed.has(id));
    setResults(old => ({ ...old, tasks: [...tasks, ...newer], hasMore: answer.hasMore }));
  };

  return { ...results, loadMore, retry: search };
}
