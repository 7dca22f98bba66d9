import type { CoworkSession } from '@shared/cowork/records';
import { coworkService } from '@window/services/cowork';
import { type RefObject, useEffect, useRef } from 'react';
import { logDiagnostic } from '../diagnostics';

/** Pixels from the top at which the page before is fetched. */
const LOAD_DISTANCE = 80;

/** Loads earlier messages when the reader scrolls near them or the window is not filled. */
export function useOlderMessages(scroller: RefObject<HTMLElement | null>, session: CoworkSession) {
  const { id, messagesOffset } = session;
  const isLoading = useRef(false);

  const load = async () => {
    if (isLoading.current || messagesOffset <= 0) return;
    isLoading.current = true;
    logDiagnostic(
      'debug',
      `loading older messages after scrolling near the top for session ${id}; current offset is ${messagesOffset}.`,
    );
    try {
      await coworkService.loadMoreMessages(id);
    } catch (error) {
      console.error('Failed to load older messages:', error);
    } finally {
      isLoading.current = false;
    }
  };
  const latestLoad = useRef(load);
  latestLoad.current = load;

  // Folded tool calls may not fill the window, and without a scroll bar the user cannot scroll to earlier messages.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page may still be too short
  useEffect(() => {
    const element = scroller.current!;
    const fill = () => {
      if (element.scrollHeight <= element.clientHeight) latestLoad.current();
    };
    const observer = new ResizeObserver(fill);
    observer.observe(element);
    observer.observe(element.firstElementChild!);
    return () => observer.disconnect();
  }, [messagesOffset]);

  return {
    onScroll(element: HTMLElement) {
      if (element.scrollHeight > element.clientHeight && element.scrollTop <= LOAD_DISTANCE) load();
    },
  };
}
