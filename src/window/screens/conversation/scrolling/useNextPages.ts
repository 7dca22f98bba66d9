import type { CoworkSession } from '@shared/cowork/records';
import { coworkService } from '@window/services/cowork';
import { reachesEnd } from '@window/services/cowork/sessions/messageWindow';
import { type RefObject, useEffect, useRef } from 'react';
import { logDiagnostic } from '../diagnostics';
import { distanceToBottomOf } from './position';

/** Pixels from either edge at which the page beyond it is fetched. */
const LOAD_DISTANCE = 80;

/** Loads the messages before and after the loaded ones when the reader gets near them or the window is not filled. */
export function useNextPages(scroller: RefObject<HTMLElement | null>, session: CoworkSession) {
  const { id, messages, messagesOffset } = session;
  const isLoading = useRef(false);

  const load = async (direction: 'older' | 'newer') => {
    const isComplete = direction === 'older' ? messagesOffset <= 0 : reachesEnd(session);
    if (isLoading.current || isComplete) return;
    isLoading.current = true;
    logDiagnostic(
      'debug',
      `loading ${direction} messages after scrolling near the ${direction === 'older' ? 'top' : 'bottom'} for session ${id}; current offset is ${messagesOffset}.`,
    );
    try {
      await (direction === 'older' ? coworkService.loadMoreMessages(id) : coworkService.loadNewerMessages(id));
    } catch (error) {
      console.error(`Failed to load ${direction} messages:`, error);
    } finally {
      isLoading.current = false;
    }
  };
  const latestLoad = useRef(load);
  latestLoad.current = load;

  // Folded tool calls may not fill the window, and without a scroll bar the user cannot scroll to other messages.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page may still be too short
  useEffect(() => {
    const element = scroller.current!;
    const fill = async () => {
      if (element.scrollHeight > element.clientHeight) return;
      await latestLoad.current('newer');
      await latestLoad.current('older');
    };
    const observer = new ResizeObserver(fill);
    observer.observe(element);
    observer.observe(element.firstElementChild!);
    return () => observer.disconnect();
  }, [messagesOffset, messages.length]);

  return {
    onScroll(element: HTMLElement) {
      if (element.scrollHeight <= element.clientHeight) return;
      if (element.scrollTop <= LOAD_DISTANCE) load('older');
      else if (distanceToBottomOf(element) <= LOAD_DISTANCE) load('newer');
    },
  };
}
