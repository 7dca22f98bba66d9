/*
 * Turns dragging and the arrow keys into a new panel width in the store, from where it comes back
 * as the width prop. A drag is measured from the point where it began, and pulling the panel far
 * below its smallest width closes it.
 */
import { t } from '@window/services/i18n';
import { artifactSlice, MIN_PANEL_WIDTH } from '@window/state/artifact';
import { store } from '@window/state/store';
import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { closePanel } from './togglePanel';

/** Dragged this much below its smallest width, the panel closes. */
const CLOSE_THRESHOLD = 80;
/**
 * Pixels for each press of an arrow key.
 */
const KEY_STEP = 24;

interface ResizeHandleProps {
  sessionId: string;
  width: number;
  maxWidth: number;
}

/** The panel's left edge. */
export function ResizeHandle({ sessionId, width, maxWidth }: ResizeHandleProps) {
  // Where the drag began and how wide the panel was then. Each move counts from here, so roundings
  // and limits along the way don't add up.
  const start = useRef({ x: 0, width });
  // The upper limit is applied last, so it wins if it should be below the smallest width.
  const resize = (wanted: number) =>
    store.dispatch(artifactSlice.actions.setPanelWidth(Math.min(maxWidth, Math.max(MIN_PANEL_WIDTH, wanted))));

  const onPointerDown = ({ currentTarget, pointerId, clientX, button }: PointerEvent) => {
    if (button !== 0) return;
    // Over frames of other pages that isn't enough: there the handle's `before` covers them.
    currentTarget.setPointerCapture(pointerId);
    start.current = { x: clientX, width };
  };
  const onPointerMove = ({ currentTarget, pointerId, clientX }: PointerEvent) => {
    // Having the pointer captured is what marks a drag; mere hovering ends here.
    if (!currentTarget.hasPointerCapture(pointerId)) return;
    // The handle is on the left, so moving left widens: from 480 at x 900, a move to x 870 gives
    // 480 + 900 - 870 = 510.
    const wanted = start.current.width + start.current.x - clientX;
    if (wanted >= MIN_PANEL_WIDTH - CLOSE_THRESHOLD) return resize(wanted);
    // Ends the drag before closing, so that later moves of the pointer neither resize the panel
    // nor close it again.
    currentTarget.releasePointerCapture(pointerId);
    closePanel(sessionId);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // The arrows move the edge, not the value: left makes the panel wider, right narrower.
    const step = { ArrowLeft: KEY_STEP, ArrowRight: -KEY_STEP }[event.key];
    if (!step) return;
    event.preventDefault();
    resize(width + step);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label={t('artifactPanelResize')}
      aria-valuemin={MIN_PANEL_WIDTH}
      aria-valuemax={maxWidth}
      aria-valuenow={width}
      tabIndex={0}
      className="absolute inset-y-0 left-0 z-10 w-1.5 cursor-col-resize touch-none transition-colors select-none hover:bg-primary/25 focus-visible:bg-primary/40 focus-visible:outline-none active:before:fixed active:before:inset-0 active:before:content-['']"
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onKeyDown={onKeyDown}
    />
  );
}
