/*
 * Loads the marketplace, filters it by text and tag, and pages through ClawHub. The first load and
 * a refresh replace entries, tags and cursor together. Text is matched here against the loaded
 * entries, except for ClawHub, which is asked after a short delay and whose answer is kept apart
 * in found. The list to show is derived from both on each render, and failures of searching or
 * paging go to the owner through setError.
 */
import { type MarketplaceSkill, type MarketTag, SkillMarketplaceSource } from '@shared/skills/marketplace';
import { resolveLocalizedText, t } from '@window/services/i18n';
import { skillMarketplace } from '@window/services/skills';
import { useEffect, useState } from 'react';

export const ALL_TAGS = 'all';
const SEARCH_DELAY_MS = 350;

const isOfClawHub = ({ tags }: MarketplaceSkill) => tags.includes(SkillMarketplaceSource.ClawHub);

interface MarketplaceQuery {
  isShown: boolean;
  /** In lower case, with single blanks. */
  wanted: string;
  tag: string;
  setError(text?: string): void;
}

/** The skills that could be installed. ClawHub is searched by itself, since only its beginning is loaded. */
export function useMarketplace({ isShown, wanted, tag, setError }: MarketplaceQuery) {
  const [entries, setEntries] = useState<MarketplaceSkill[]>([]);
  const [tags, setTags] = useState<MarketTag[]>([]);
  const [nextCursor, setNextCursor] = useState<string | null>(null);
  // Starts true, so the first render already counts as loading.
  const [isLoading, setIsLoading] = useState(true);
  const [isLoadingMore, setIsLoadingMore] = useState(false);
  const [isSearching, setIsSearching] = useState(false);
  /** What ClawHub found for the present text. */
  const [found, setFound] = useState<MarketplaceSkill[]>([]);
  const [refreshCount, setRefreshCount] = useState(0);

  const load = async (forceRefresh: boolean) => {
    setIsLoading(true);
    const answer = await skillMarketplace.fetchMarketplaceSkills({ forceRefresh });
    setEntries(answer.skills);
    setTags(answer.tags);
    setNextCursor(answer.clawHubNextCursor);
    setIsLoading(false);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page is first shown
  useEffect(() => void load(false), []);

  // Under the tag of another source a remote search would be wasted, since the tag filter follows.
  const searchesClawHub = wanted !== '' && (tag === ALL_TAGS || tag === SkillMarketplaceSource.ClawHub);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a refresh searches again
  useEffect(() => {
    // Results for the former text go at once, without waiting for the delay.
    setFound([]);
    setIsSearching(false);
    if (!isShown || !searchesClawHub) return;
    // Clearing the timer stops only a search that has not begun. For one under way this flag keeps
    // a late answer to "pd" from overwriting the results for "pdf".
    let isCurrent = true;
    const timer = setTimeout(async () => {
      setIsSearching(true);
      try {
        const { skills } = await skillMarketplace.searchClawHubSkills(wanted);
        if (isCurrent) setFound(skills);
      } catch (error) {
        console.warn('[SkillsManager] ClawHub search failed:', error);
        if (isCurrent) setError(t('skillMarketplaceSearchFailed'));
      }
      if (isCurrent) setIsSearching(false);
    }, SEARCH_DELAY_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [isShown, wanted, searchesClawHub, refreshCount]);

  // Only the entry's texts are put in lower case here, so wanted must be so already. An empty
  // search matches every entry.
  const matches = ({ name, description }: MarketplaceSkill) =>
    [name, resolveLocalizedText(description)].some(text => text.toLowerCase().includes(wanted));
  // During a remote search the loaded ClawHub entries are left out in favour of found; otherwise a
  // skill in both would be listed twice.
  const matching = searchesClawHub
    ? [...entries.filter(entry => !isOfClawHub(entry) && matches(entry)), ...found]
    : entries.filter(matches);

  // While there is search text hasMore is false, because paging extends the loaded list and not
  // the results in found.
  return {
    /** Whatever the search. */
    entries,
    tags,
    shown: tag === ALL_TAGS ? matching : matching.filter(entry => entry.tags.includes(tag)),
    isLoading,
    isLoadingMore,
    isSearching,
    hasMore: nextCursor !== null && !wanted && (tag === ALL_TAGS || tag === SkillMarketplaceSource.ClawHub),

    refresh() {
      setError();
      // Changes nothing but a dependency of the search effect, so that the same text is searched
      // again.
      setRefreshCount(count => count + 1);
      void load(true);
    },

    async loadMore() {
      // Without a cursor there is no further page.
      if (isLoadingMore || !nextCursor) return;
      setIsLoadingMore(true);
      setError();
      try {
        const page = await skillMarketplace.loadMoreClawHubSkills();
        // The ClawHub part is replaced by the skills of the answer, not extended by them. Entries
        // of other sources stay and come first.
        setEntries(entries => [...entries.filter(entry => !isOfClawHub(entry)), ...page.skills]);
        setNextCursor(page.nextCursor);
      } catch (error) {
        console.warn('[SkillsManager] loading more of ClawHub failed:', error);
        setError(t('skillMarketplaceLoadMoreFailed'));
      }
      // Reached after a failure too, so that the user can try again; the cursor is then unchanged.
      setIsLoadingMore(false);
    },
  };
}
