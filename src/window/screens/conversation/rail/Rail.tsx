/*
 * Draws the session as a column of short lines, of which just those near the visible part exist in
 * the DOM. Rail takes the items and the current position from its hooks, and RailLines places each
 * line by its index times a fixed row height. Pointer, focus and arrow keys all set the same
 * hovered index, which decides the lit line, the widths and the Tab stop. The scroll position is
 * copied into state, because it determines which lines are rendered.
 */
import type { ConversationTurn } from '@window/services/cowork/turns';
import { t } from '@window/services/i18n';
import { classNames } from '@window/widgets';
import { ChevronDown } from 'lucide-react';
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import type { ConversationRailItem } from './items';
import { getRailLineWidth } from './navigation';
import { useRailItems } from './useRailItems';
import { type RailNavigationOptions, useRailNavigation } from './useRailNavigation';

/** With fewer turns there is nothing to look for. */
const FEWEST_TURNS = 3;
/**
 * The visible stroke. The button around it fills the whole row of 12 pixels, so that it is easier
 * to hit.
 */
const RAIL_LINE_HEIGHT = 2;
/** Pixels from one line to the next. */
const ROW_HEIGHT = RAIL_LINE_HEIGHT + 10;
/** Lines drawn beyond either edge of the visible part. */
const SPARE_LINES = 10;

/**
 * Rail builds the items itself and adds them to the options for navigation.
 */
interface RailProps extends Omit<RailNavigationOptions, 'items'> {
  turns: readonly ConversationTurn[];
}

/** A line for each turn of the whole session, at the edge of the conversation. A click leads there. */
export function Rail({ turns, ...options }: RailProps) {
  const items = useRailItems(options.session, turns);
  const { currentIndex, navigate, goToNext } = useRailNavigation({ ...options, items });
  // Must stay below the hooks, which React needs to run in the same order at each render.
  if (items.length < FEWEST_TURNS) return null;
  return (
    // Narrow where only the margin of the text is free, beside the scroll bar.
    <nav
      aria-label={t('conversationRail')}
      className="absolute top-10 right-3 bottom-10 flex w-3 flex-col justify-center @min-[832px]:w-5"
    >
      <RailLines items={items} currentIndex={currentIndex} onChoose={navigate} />
      <button
        type="button"
        title={t('conversationRailNext')}
        aria-label={t('conversationRailNext')}
        disabled={currentIndex === items.length - 1}
        onClick={goToNext}
        className="mt-1 flex h-5 w-full shrink-0 items-center justify-end rounded-md text-text-muted hover:text-foreground disabled:invisible"
      >
        <ChevronDown aria-hidden="true" className="size-3.5" />
      </button>
    </nav>
  );
}

interface RailLinesProps {
  items: readonly ConversationRailItem[];
  currentIndex: number;
  onChoose(index: number): void;
}

function RailLines({ items, currentIndex, onChoose }: RailLinesProps) {
  const list = useRef<HTMLDivElement>(null);
  // Zero until measured, so the first render draws at most ten lines, the spare ones.
  const [view, setView] = useState({ top: 0, height: 0 });
  const [hoveredIndex, setHoveredIndex] = useState<number>();
  // Kept apart from the hovered index: scrolling or leaving a single line removes the tooltip,
  // while the line stays lit. Coordinates are those of the window.
  const [tooltip, setTooltip] = useState<{ index: number; top: number; right: number }>();

  useEffect(() => {
    const element = list.current!;
    const look = () => setView({ top: element.scrollTop, height: element.clientHeight });
    // The observer also reports once when it starts, which supplies the first measurement.
    const observer = new ResizeObserver(look);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  // Brings the current line into view, unless the user is looking for another one.
  useLayoutEffect(() => {
    const element = list.current!;
    const top = currentIndex * ROW_HEIGHT;
    const isVisible = top >= element.scrollTop && top + ROW_HEIGHT <= element.scrollTop + element.clientHeight;
    // Puts the line near the middle; the browser limits values beyond either end. As hoveredIndex
    // is a dependency, the current line is brought back once the pointer has left.
    if (hoveredIndex === undefined && !isVisible) element.scrollTop = top - element.clientHeight / 2;
  }, [currentIndex, hoveredIndex]);

  // With top 240 and height 120, rows 20 to 29 are visible, and first 10 and end 40 draw rows 10
  // to 39. An end beyond the last item does no harm to slice.
  const first = Math.max(0, Math.floor(view.top / ROW_HEIGHT) - SPARE_LINES);
  const end = Math.ceil((view.top + view.height) / ROW_HEIGHT) + SPARE_LINES;

  const point = (index: number, line: HTMLElement) => {
    const { top, height, left } = line.getBoundingClientRect();
    // Keeps the centre of the tooltip at least 8 pixels from the upper and lower edge of the
    // window.
    const centre = Math.min(Math.max(top + height / 2, 8), innerHeight - 8);
    setHoveredIndex(index);
    setTooltip({ index, top: centre, right: innerWidth - left + 8 });
  };
  // Also runs on blur, which bubbles in React. When focus moves between lines, the focus event
  // that follows sets the index again through point.
  const leave = () => {
    setHoveredIndex(undefined);
    setTooltip(undefined);
  };

  /** The lines are one stop for the Tab key; the arrows lead from line to line. */
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const from = hoveredIndex ?? currentIndex;
    const last = items.length - 1;
    // Any other key yields undefined and keeps its default action.
    const next = { ArrowDown: from + 1, ArrowUp: from - 1, Home: 0, End: last }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    const index = Math.min(Math.max(next, 0), last);
    const element = list.current!;
    const top = index * ROW_HEIGHT;
    if (top < element.scrollTop) element.scrollTop = top;
    else if (top + ROW_HEIGHT > element.scrollTop + element.clientHeight) {
      element.scrollTop = top + ROW_HEIGHT - element.clientHeight;
    }
    // The scroll event would come too late: the target line may not be rendered yet, and it has to
    // exist when the next frame focuses it.
    setView({ top: element.scrollTop, height: element.clientHeight });
    setHoveredIndex(index);
    requestAnimationFrame(() => element.querySelector<HTMLElement>(`[data-line="${index}"]`)?.focus());
  };

  const stop = hoveredIndex ?? currentIndex;
  // Undefined if the list has shrunk below the remembered index; then no tooltip is drawn.
  const pointed = tooltip && items[tooltip.index];
  return (
    <div
      ref={list}
      role="toolbar"
      aria-orientation="vertical"
      onScroll={({ currentTarget }) => {
        // The tooltip was placed where its line stood before scrolling, so it has to go.
        setView({ top: currentTarget.scrollTop, height: currentTarget.clientHeight });
        setTooltip(undefined);
      }}
      onPointerLeave={leave}
      onBlur={leave}
      onKeyDown={onKeyDown}
      className="min-h-0 overflow-y-auto overscroll-contain [scrollbar-width:none]"
    >
      <div className="relative" style={{ height: items.length * ROW_HEIGHT }}>
        {items.slice(first, end).map(({ key, label }, position) => {
          // Turns the place within the drawn slice back into the index among all items, on which
          // position, focus and navigation rely.
          const index = first + position;
          const isLit = index === (hoveredIndex ?? currentIndex);
          return (
            <button
              key={key}
              type="button"
              data-line={index}
              tabIndex={index === stop ? 0 : -1}
              aria-label={label}
              aria-current={index === currentIndex || undefined}
              onClick={() => onChoose(index)}
              onPointerEnter={({ currentTarget }) => point(index, currentTarget)}
              onPointerLeave={() => setTooltip(undefined)}
              onFocus={({ currentTarget }) => point(index, currentTarget)}
              className="absolute right-0 flex w-full items-center justify-end rounded-sm"
              style={{ top: index * ROW_HEIGHT, height: ROW_HEIGHT }}
            >
              <span
                className={classNames(
                  'max-w-full rounded-full transition-[width,background-color] duration-150',
                  isLit ? 'bg-foreground' : 'bg-text-muted/40',
                )}
                style={{ height: RAIL_LINE_HEIGHT, width: getRailLineWidth(index, currentIndex, hoveredIndex) }}
              />
            </button>
          );
        })}
      </div>
      {pointed &&
        createPortal(
          <div
            role="tooltip"
            style={{ top: tooltip.top, right: tooltip.right }}
            className="pointer-events-none fixed z-60 w-max max-w-72 -translate-y-1/2 animate-appear rounded-lg bg-surface-raised px-3 py-2 text-small shadow-floating"
          >
            <p className="line-clamp-2 font-medium break-words">{pointed.label}</p>
            {pointed.summary && <p className="mt-1 line-clamp-3 break-words text-text-secondary">{pointed.summary}</p>}
          </div>,
          document.body,
        )}
    </div>
  );
}
