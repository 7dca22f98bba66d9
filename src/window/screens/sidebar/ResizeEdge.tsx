/*
 * Draws the edge that resizes the sidebar by dragging or with the arrow keys. The parent owns the
 * width: each step computes a new one and passes it to onWidthChange. A drag stops at the maximum,
 * but below the minimum it ends and collapses the sidebar. The endDrag ref holds the cleanup of
 * the running drag, so that a collapse or an unmount can end it as well.
 */
import { t } from '@window/services/i18n';
import { type PointerEvent as PressEvent, useEffect, useRef } from 'react';
import { MAX_SIDEBAR_WIDTH, MIN_SIDEBAR_WIDTH } from './layout';

interface ResizeEdgeProps {
  width: number;
  onWidthChange(width: number): void;
  /** Called when the edge was dragged below the minimum width. */
  onCollapse(): void;
}

/**
 * In pixels, for each press of an arrow key.
 */
const KEY_STEP = 16;

export function ResizeEdge({ width, onWidthChange, onCollapse }: ResizeEdgeProps) {
  const endDrag = useRef<(() => void) | undefined>(undefined);
  // An unmount during a drag would otherwise leave the listeners on the document and text
  // selection turned off.
  useEffect(() => () => endDrag.current?.(), []);

  const resize = (next: number) => {
    if (next < MIN_SIDEBAR_WIDTH) {
      // Ends the drag first, because further moves with the button held would call onCollapse
      // again, and the sidebar passes a toggle there.
      endDrag.current?.();
      onCollapse();
      return;
    }
    onWidthChange(Math.min(next, MAX_SIDEBAR_WIDTH));
  };

  const startDrag = (press: PressEvent) => {
    if (press.button !== 0) return;
    press.preventDefault();
    // One abort removes all three listeners.
    const listening = new AbortController();
    const { signal } = listening;
    const end = () => {
      listening.abort();
      document.body.classList.remove('select-none');
      endDrag.current = undefined;
    };
    endDrag.current = end;
    document.body.classList.add('select-none');
    // Both width and press.clientX stay as they were when the drag began, so moves do not add up:
    // from width 240, pressed at 238, a pointer at 300 gives 302.
    document.addEventListener('pointermove', move => resize(width + move.clientX - press.clientX), { signal });
    document.addEventListener('pointerup', end, { signal });
    document.addEventListener('pointercancel', end, { signal });
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot be moved
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label={t('sidebarWidth')}
      aria-valuenow={width}
      aria-valuemin={MIN_SIDEBAR_WIDTH}
      aria-valuemax={MAX_SIDEBAR_WIDTH}
      tabIndex={0}
      onPointerDown={startDrag}
      onKeyDown={event => {
        // Other keys give undefined and do nothing. Unlike a drag, the keys stop at the minimum
        // and do not collapse the sidebar.
        const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
        if (direction) onWidthChange(clamp(width + direction * KEY_STEP));
      }}
      className="absolute inset-y-0 -right-1 z-30 w-2 cursor-col-resize transition-colors hover:bg-primary/25 focus-visible:bg-primary/40 focus-visible:outline-none"
    />
  );
}

const clamp = (width: number) => Math.min(MAX_SIDEBAR_WIDTH, Math.max(MIN_SIDEBAR_WIDTH, width));
