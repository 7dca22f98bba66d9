/*
 * Moves the view to the turn behind a rail line and, the other way round, derives the current line
 * from the scroll position. A click first tries what is already drawn, then has the turn drawn in
 * full and retries over several frames, or loads messages if the item isn't on the page. Meanwhile
 * a lock keeps the scroll listener from replacing the line that was just chosen. Timers, retries
 * and the listener outlive the render that created them, so they read the newest options from a
 * ref.
 */
import type { CoworkSession } from '@shared/cowork/records';
import { coworkService } from '@window/services/cowork';
import { reachesEnd } from '@window/services/cowork/sessions/messageWindow';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { reportConversationControl } from '../analytics';
import { logDiagnostic } from '../diagnostics';
import { distanceToBottomOf } from '../scrolling/position';
import { buildTurnToRailRange, type ConversationRailItem } from './items';
import { findRailItemInView, findRailTarget, getRailNavigationDecision, jumpTo, scrollSmoothlyTo } from './navigation';

const RAIL_TARGET_RENDER_RELEASE_DELAY = 1_500;
/**
 * Retries after the first attempt, so the message is looked for up to six times.
 */
const RAIL_TARGET_SCROLL_RETRY_LIMIT = 5;
const NAV_SCROLL_LOCK_DURATION = 800;
const NAV_BOTTOM_SNAP_THRESHOLD = 80;

/** Where the reader is on the rail. */
export interface RailPlace {
  railItemCount: number;
  currentRailIndex: number;
}

type ActionType = 'rail_item_click' | 'rail_next_click';

export interface RailNavigationOptions {
  scroller: RefObject<HTMLElement | null>;
  session: CoworkSession;
  items: readonly ConversationRailItem[];
  /** Draws this turn in full, even far from the visible part; undefined releases it. */
  forceTurn(index: number | undefined): void;
  /** The view no longer follows the end. */
  onLeaveEnd(): void;
  place: RefObject<RailPlace>;
}

/** Takes the reader to the turn of a line, and knows the line of the turn that is being read. */
export function useRailNavigation(options: RailNavigationOptions) {
  const [currentIndex, setCurrentIndex] = useState(-1);
  const latest = useRef(options);
  latest.current = options;
  // Mirrors the state for the scroll listener, whose closure dates from the first render. -1 means
  // that no line has been chosen yet.
  const current = useRef(-1);
  // `of` is the items array the map was built from; the map is rebuilt only when that array is
  // replaced.
  const ranges = useRef<{ of: unknown; map: ReturnType<typeof buildTurnToRailRange> }>(undefined);
  /** Set while a jump moves the view; scrolling does not change the current line meanwhile. */
  const lock = useRef<AbortController>(undefined);
  const lockTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isLoading = useRef(false);
  const forcedTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const setCurrent = (index: number) => {
    current.current = index;
    setCurrentIndex(index);
  };

  const forceRenderRailTurn = (turnIndex: number) => {
    if (turnIndex < 0) return;
    latest.current.forceTurn(turnIndex);
    // Each call restarts the delay, so during retries the turn stays forced until 1.5 seconds
    // after the last attempt.
    clearTimeout(forcedTimer.current);
    forcedTimer.current = setTimeout(() => latest.current.forceTurn(undefined), RAIL_TARGET_RENDER_RELEASE_DELAY);
  };

  const lockView = () => {
    // Aborting the former lock ends its `jumpTo` loop; otherwise two loops could pull the view
    // towards different targets.
    lock.current?.abort();
    lock.current = new AbortController();
    clearTimeout(lockTimer.current);
    lockTimer.current = setTimeout(unlockView, NAV_SCROLL_LOCK_DURATION);
  };
  const unlockView = () => {
    lock.current?.abort();
    lock.current = undefined;
  };

  // Returns whether there was something to scroll to. With `needsMessage`, the turn's container is
  // not accepted in place of the message, and a miss is not logged because the caller has another
  // way left.
  const scrollToRailTarget = (index: number, item: ConversationRailItem, needsMessage = false, isFar = false) => {
    const container = latest.current.scroller.current;
    const target = container && findRailTarget(container, item, needsMessage);
    if (!target) {
      if (!needsMessage) logDiagnostic('debug', `rail navigation skipped item ${index}: its turn is not drawn.`);
      return false;
    }
    const { behavior, reason, distance, threshold } = getRailNavigationDecision(container, target.element);
    // After a load, `isFar` rules out the animation even if the target is now close in pixels. The
    // reason logged below can then still be "nearby".
    if (behavior === 'smooth' && !isFar) {
      scrollSmoothlyTo(container, target.element);
    } else {
      const way = target.isFallback ? 'instant fallback scroll' : 'instant scroll';
      const sizes = `distance=${Math.round(distance)}px; threshold=${Math.round(threshold)}px`;
      logDiagnostic('debug', `rail navigation used ${way} for item ${index}; reason=${reason}; ${sizes}.`);
      lockView(); // what is drawn around the target takes its time from now on
      // `lockView` has just set the lock, so it exists here. Its signal stops the alignment after
      // 800 ms, or earlier when another navigation starts or the component goes away.
      jumpTo(container, target.element, lock.current!.signal);
    }
    return true;
  };

  const scrollToRenderedRailTarget = async (index: number, known: ConversationRailItem, isFar = false) => {
    for (let attempt = 0; attempt <= RAIL_TARGET_SCROLL_RETRY_LIMIT; attempt += 1) {
      const item = latest.current.items[index] ?? known; // built anew after messages were loaded
      forceRenderRailTurn(item.turnIndex);
      // The forced turn has to be rendered before its message can be found, so the wait stands
      // between forcing and searching.
      await twoFrames();
      if (scrollToRailTarget(index, latest.current.items[index] ?? item, true, isFar)) return;
    }
    logDiagnostic(
      'debug',
      `rail navigation could not find rendered message for item ${index} after ${RAIL_TARGET_SCROLL_RETRY_LIMIT + 1} attempts; falling back to turn container.`,
    );
    scrollToRailTarget(index, latest.current.items[index] ?? known, false, isFar);
  };

  /** Loads the messages around an item that isn't on the page. */
  const loadTarget = async (index: number, item: ConversationRailItem): Promise<void> => {
    const { session, items } = latest.current;
    isLoading.current = true;
    try {
      // The last line loads the newest messages instead of a window around its item, so that the
      // view arrives at the end of the session.
      const isLast = index === items.length - 1;
      const isLoaded = isLast
        ? await coworkService.loadLatestMessages(session.id)
        : await coworkService.loadMessageWindowAroundIndex(session.id, item.absoluteIndex, undefined, item.messageId);
      if (isLoaded) await scrollToRenderedRailTarget(index, item, true);
    } finally {
      // Also reached when loading fails, since otherwise no later click could load anything. The
      // flag covers the render retries too.
      isLoading.current = false;
    }
  };

  const navigate = (index: number, actionType: ActionType = 'rail_item_click') => {
    const { items, scroller, place, onLeaveEnd } = latest.current;
    const item = items[index];
    if (!item) return;
    reportConversationControl(actionType, { ...place.current, targetRailIndex: index });
    // For any line but the last, the view must stop following the end, or newly arriving text
    // would pull it away from the target.
    if (index < items.length - 1) onLeaveEnd();
    // Locked before the first movement, so the scroll events it causes don't change the line.
    lockView();

    if (!scroller.current) return;
    if (scrollToRailTarget(index, item, true)) setCurrent(index);
    else if (item.isLoaded) {
      // Loaded but not drawn: only rendering has to be awaited. The line is marked at once,
      // without waiting for the scroll.
      void scrollToRenderedRailTarget(index, item);
      setCurrent(index);
    } else if (!isLoading.current) {
      void loadTarget(index, item);
      setCurrent(index);
    }
  };

  const lastIndex = options.items.length - 1;
  // With 12 items, -1 gives 11, and a remembered 15 is cut to 11 after the list has shrunk. An
  // empty list gives -1.
  const resolvedIndex = currentIndex < 0 ? lastIndex : Math.min(currentIndex, lastIndex);

  options.place.current = { railItemCount: options.items.length, currentRailIndex: resolvedIndex };

  // biome-ignore lint/correctness/useExhaustiveDependencies: it listens as long as the conversation is shown
  useEffect(() => {
    const container = latest.current.scroller.current!;
    const follow = () => {
      const { items, session } = latest.current;
      if (lock.current || items.length === 0 || container.scrollHeight <= container.clientHeight) return;
      const last = items.length - 1;
      // A short last turn may never rise to the reading line, so being within 80 pixels of the
      // bottom selects the last line. That holds only if the loaded messages reach the end of the
      // session.
      if (reachesEnd(session) && distanceToBottomOf(container) <= NAV_BOTTOM_SNAP_THRESHOLD) {
        if (current.current !== last) setCurrent(last);
        return;
      }
      if (ranges.current?.of !== items) ranges.current = { of: items, map: buildTurnToRailRange(items) };
      const read = findRailItemInView(container, ranges.current.map);
      if (read !== undefined && read !== current.current) setCurrent(read);
    };
    container.addEventListener('scroll', follow, { passive: true });
    return () => {
      container.removeEventListener('scroll', follow);
      clearTimeout(lockTimer.current);
      unlockView();
      clearTimeout(forcedTimer.current);
    };
  }, []);

  return {
    currentIndex: resolvedIndex,
    navigate,
    goToNext: () => {
      if (resolvedIndex < lastIndex) navigate(resolvedIndex + 1, 'rail_next_click');
    },
  };
}

/**
 * The first callback runs before the next paint and the second one after it, so pending changes
 * have had a whole frame to be drawn.
 */
const twoFrames = () =>
  new Promise<void>(resolve => requestAnimationFrame(() => requestAnimationFrame(() => resolve())));
