import type { ConversationRailItem, RailRange } from './items';

const RAIL_LINE_DEFAULT_WIDTH = 8;
const RAIL_LINE_ACTIVE_WIDTH = 16;
/** By distance from the line under the pointer. */
const RAIL_LINE_HOVER_STEPS = [20, 15, 11];

export function getRailLineWidth(index: number, currentIndex: number, hoveredIndex?: number): number {
  if (hoveredIndex !== undefined) {
    return RAIL_LINE_HOVER_STEPS[Math.abs(index - hoveredIndex)] ?? RAIL_LINE_DEFAULT_WIDTH;
  }
  return index === currentIndex ? RAIL_LINE_ACTIVE_WIDTH : RAIL_LINE_DEFAULT_WIDTH;
}

/** Viewport heights; a longer jump is not animated. */
const RAIL_LONG_JUMP_VIEWPORT_MULTIPLIER = 2;

export interface RailNavigationDecision {
  behavior: 'auto' | 'smooth';
  reason: 'reduced_motion' | 'long_distance' | 'nearby';
  /** Pixels, as the threshold. */
  distance: number;
  threshold: number;
}

/** Pixels from the upper edge of the view to the target. */
const distanceToTop = (container: HTMLElement, target: Element) =>
  target.getBoundingClientRect().top - container.getBoundingClientRect().top;

export function getRailNavigationDecision(container: HTMLElement, target: Element): RailNavigationDecision {
  const distance = Math.abs(distanceToTop(container, target));
  const threshold = Math.max(1, container.clientHeight) * RAIL_LONG_JUMP_VIEWPORT_MULTIPLIER;
  const sizes = { distance, threshold };
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
    return { behavior: 'auto', reason: 'reduced_motion', ...sizes };
  }
  if (distance > threshold) return { behavior: 'auto', reason: 'long_distance', ...sizes };
  return { behavior: 'smooth', reason: 'nearby', ...sizes };
}

/**
 * Jumps to the target and keeps it in place until the signal: turns above it get their height only when they are drawn.
 * The reader's own scrolling ends that too.
 */
export function jumpTo(container: HTMLElement, target: Element, until: AbortSignal): void {
  const reader = new AbortController();
  const end = AbortSignal.any([until, reader.signal]);
  for (const event of ['wheel', 'pointerdown', 'keydown']) {
    addEventListener(event, () => reader.abort(), { signal: end, capture: true, passive: true });
  }
  const align = () => {
    if (end.aborted || !target.isConnected) return;
    const distance = distanceToTop(container, target);
    if (Math.abs(distance) > 1) container.scrollBy({ top: distance, behavior: 'instant' });
    requestAnimationFrame(align);
  };
  align();
}

export function scrollSmoothlyTo(container: HTMLElement, target: Element): void {
  container.scrollBy({ top: distanceToTop(container, target), behavior: 'smooth' });
}

export interface RailTarget {
  element: Element;
  /** The message itself was not found, only its turn. */
  isFallback: boolean;
}

export function findRailTarget(
  container: HTMLElement,
  { messageId, turnIndex }: ConversationRailItem,
  needsMessage: boolean,
): RailTarget | undefined {
  const message = messageId && container.querySelector(`[data-rail-message-id="${CSS.escape(messageId)}"]`);
  if (message) return { element: message, isFallback: false };
  const turn = !needsMessage && turnIndex >= 0 && container.querySelector(`[data-turn-index="${turnIndex}"]`);
  return turn ? { element: turn, isFallback: true } : undefined;
}

/** Pixels below the upper edge of the view at which the reader is taken to read. */
const READING_LINE = 80;

/** The item of the turn that is being read; undefined when no item leads there. */
export function findRailItemInView(container: HTMLElement, ranges: ReadonlyMap<number, RailRange>): number | undefined {
  const turns = container.querySelectorAll('[data-turn-index]');
  if (turns.length === 0) return undefined;
  const line = container.getBoundingClientRect().top + READING_LINE;
  const topOf = (index: number) => turns[index]!.getBoundingClientRect().top;
  // Turns stand in their order, so the last one above the line is found by halving.
  let [low, high] = [0, turns.length - 1];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (topOf(middle) <= line) low = middle;
    else high = middle - 1;
  }
  const range = ranges.get(low);
  if (!range) return undefined;
  const { top, bottom } = turns[low]!.getBoundingClientRect();
  return range.last > range.first && line >= (top + bottom) / 2 ? range.last : range.first;
}
