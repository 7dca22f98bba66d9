import type { CoworkSession } from '@shared/cowork/records';
import { getLengthBucket } from '@window/services/analytics';
import { coworkService } from '@window/services/cowork';
import { newestMessage, reachesEnd } from '@window/services/cowork/sessions/messageWindow';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState, type WheelEvent } from 'react';
import { reportConversationControl } from '../analytics';
import { logDiagnostic } from '../diagnostics';
import type { RailPlace } from '../rail/useRailNavigation';
import {
  distanceToBottomOf,
  isWheelHandledByNestedScroller,
  REATTACH_DISTANCE,
  shouldAutoScrollForPosition,
} from './position';

const SCROLL_TO_BOTTOM_SETTLE_THRESHOLD = 4;
const SCROLL_TO_BOTTOM_SETTLE_DELAYS_MS = [150, 350, 700];

const prefersReducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** Keeps the newest text in view until the reader scrolls away, and brings the reader back. */
export function useFollowEnd(scroller: RefObject<HTMLElement | null>, session: CoworkSession) {
  const { id: sessionId, messagesOffset, totalMessages } = session;
  const isAtEnd = useRef(true);
  isAtEnd.current = reachesEnd(session);
  const [isFollowing, setFollowing] = useState(true);
  const [hasNews, setHasNews] = useState(false);
  // Read by events that come faster than the screen is drawn.
  const state = useRef({
    isFollowing: true,
    isDetached: false,
    isReturning: false,
    top: 0,
    height: 0,
    view: 0,
  });
  const timers = useRef<ReturnType<typeof setTimeout>[]>([]);

  const updateShouldAutoScroll = (next: boolean) => {
    state.current.isFollowing = next;
    setFollowing(next);
    if (next) setHasNews(false);
  };
  const endReturn = () => {
    for (const timer of timers.current) clearTimeout(timer);
    timers.current = [];
    state.current.isReturning = false;
  };
  const detach = () => {
    endReturn();
    state.current.isDetached = true;
    updateShouldAutoScroll(false);
  };

  const attach = () => {
    state.current.isDetached = false;
    updateShouldAutoScroll(true);
  };

  const jumpToEnd = () => {
    const element = scroller.current;
    if (element) element.scrollTop = element.scrollHeight;
  };

  /** Loads the newest messages first if another part of the conversation is on screen. */
  const showEnd = async () => {
    endReturn();
    if (!isAtEnd.current && !(await coworkService.loadLatestMessages(sessionId))) return;
    attach();
    jumpToEnd();
  };

  // The newest messages have taken the place of others. The observer below misses that if the height is the same.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only then
  useLayoutEffect(() => {
    if (state.current.isFollowing) jumpToEnd();
  }, [messagesOffset]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the view watches its elements as long as it lives
  useEffect(() => {
    const element = scroller.current!;
    const follow = () => {
      if (element.clientHeight === 0) return; // hidden behind another view: keep the reader's position
      state.current.height = element.scrollHeight;
      if (state.current.isFollowing) {
        element.scrollTop = element.scrollHeight;
        state.current.top = element.scrollTop; // so that onScroll does not take this for the reader
      } else if (isAtEnd.current && distanceToBottomOf(element) <= REATTACH_DISTANCE) {
        attach();
      }
    };
    // Someone who unfolds a block wants to read it, so stop following the end.
    const onClick = ({ target }: Event) => {
      if ((target as Element).closest('[aria-expanded]')) detach();
    };

    // The browser scrolls smoothly to the current end, which has moved by then if the answer grows.
    const onKeyDown = (event: KeyboardEvent) => {
      const { key, target, shiftKey, altKey, defaultPrevented } = event;
      const isMeant =
        target === document.body ||
        element.contains(target as Node) ||
        // The cursor is nearly always in the composer. While that is empty, the key means nothing there.
        (target as Element).matches('[data-composer-field]:placeholder-shown');
      if (key !== 'End' || shiftKey || altKey || defaultPrevented || !isMeant) return;
      if (isWheelHandledByNestedScroller(target, element, 1)) return;
      event.preventDefault();
      showEnd();
    };

    follow();
    document.addEventListener('keydown', onKeyDown);
    element.addEventListener('click', onClick);
    const observer = new ResizeObserver(follow);
    observer.observe(element);
    observer.observe(element.firstElementChild!);
    return () => {
      document.removeEventListener('keydown', onKeyDown);
      element.removeEventListener('click', onClick);
      observer.disconnect();
      endReturn();
    };
  }, []);

  // Compares messages instead of heights, which also change when blocks are unfolded or drawn.
  const newest = newestMessage(session);
  const seen = useRef({ newest, totalMessages });
  useEffect(() => {
    const before = seen.current;
    seen.current = { newest, totalMessages };
    const hasGrown = newest && newest.id === before.newest?.id && newest.content !== before.newest.content;
    const isNews = hasGrown || totalMessages > before.totalMessages;
    if (isNews && !state.current.isFollowing && !state.current.isReturning) setHasNews(true);
  }, [newest, totalMessages]);

  return {
    isFollowing,
    /** Text has come since the reader scrolled away. */
    hasNews,

    onWheel(event: WheelEvent<HTMLElement>) {
      if (event.deltaY >= 0 || event.ctrlKey) return;
      const { currentTarget } = event;
      // React also passes events from portals, such as menus, which are outside this element.
      if (!currentTarget.contains(event.target as Node)) return;
      if (currentTarget.scrollTop <= 0 && currentTarget.scrollHeight <= currentTarget.clientHeight) return;
      if (!isWheelHandledByNestedScroller(event.target, currentTarget, event.deltaY)) detach();
    },

    onScroll(element: HTMLElement) {
      const { top, height, view, isDetached, isReturning } = state.current;
      const { scrollTop, scrollHeight, clientHeight } = element;
      Object.assign(state.current, { top: scrollTop, height: scrollHeight, view: clientHeight });
      const distance = distanceToBottomOf(element);
      if (isReturning) {
        if (distance > SCROLL_TO_BOTTOM_SETTLE_THRESHOLD) return;
        endReturn();
      }
      // The reader scrolled by keyboard or scroll bar. If the size changed, the browser moved the content instead.
      const hasSameSize = scrollHeight >= height && clientHeight === view;
      if (hasSameSize && scrollTop < top - 1 && distance > REATTACH_DISTANCE) {
        if (!isDetached) detach();
        return;
      }
      const next = isAtEnd.current && shouldAutoScrollForPosition(distance, isDetached);
      if (isDetached && next) {
        state.current.isDetached = false;
        const rounded = Math.max(0, Math.round(distance));
        logDiagnostic(
          'debug',
          `Auto-scroll reattached at conversation bottom; session=${sessionId}; distanceToBottom=${rounded}.`,
        );
      }
      if (next && !state.current.isFollowing) updateShouldAutoScroll(true);
    },

    showEnd,
    /** Lets the reader stay where the view is taken next. */
    detach,

    /** `place` is the reader's place on the rail, for the statistics. */
    scrollToBottom(place: RailPlace) {
      const element = scroller.current!;
      const isInstant = prefersReducedMotion();
      const distance = Math.round(distanceToBottomOf(element));
      logDiagnostic('debug', `Scroll to bottom requested for session ${sessionId}; distance was ${distance}px.`);
      reportConversationControl('scroll_to_bottom_click', {
        distanceToBottomBucket: getLengthBucket(distance),
        ...place,
      });
      if (!isAtEnd.current) {
        void showEnd();
        return;
      }
      endReturn();
      state.current.isDetached = false;
      state.current.isReturning = true;
      if (isInstant) updateShouldAutoScroll(true);
      const go = (behavior: ScrollBehavior) => element.scrollTo({ top: element.scrollHeight, behavior });
      go(isInstant ? 'instant' : 'smooth');
      timers.current = SCROLL_TO_BOTTOM_SETTLE_DELAYS_MS.map((delay, index, { length }) =>
        setTimeout(() => {
          if (!state.current.isReturning) return;
          if (distanceToBottomOf(element) <= SCROLL_TO_BOTTOM_SETTLE_THRESHOLD) {
            endReturn();
            updateShouldAutoScroll(true);
            return;
          }
          go(isInstant || index === length - 1 ? 'instant' : 'smooth');
        }, delay),
      );
    },
  };
}
