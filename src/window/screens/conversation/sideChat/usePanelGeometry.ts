/*
 * Keeps the floating panel's geometry as React state and updates it from the pointer and from size
 * changes of the parent element. Two values are involved: `lastGeometry` is the wanted place and
 * outlives the component, while the state is that place fitted to the current room. A resize of
 * the surroundings changes just the state, whereas a drag writes both.
 */
import { log } from '@window/services/log';
import { type PointerEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import {
  type CoworkBtwPanelGeometry,
  type CoworkBtwResizeDirection,
  clampCoworkBtwPanelGeometry,
  getInitialCoworkBtwPanelGeometry,
  resizeCoworkBtwPanelGeometry,
  type Size,
} from './geometry';

type Change = (start: CoworkBtwPanelGeometry, deltaX: number, deltaY: number, viewport: Size) => CoworkBtwPanelGeometry;

/** Marks the button that opens the side chat. */
export const SIDE_CHAT_BUTTON = 'data-side-chat-button';

/** Kept for the next time the panel opens. */
let lastGeometry: CoworkBtwPanelGeometry | undefined;

/** Where the panel floats in the element around it. The pointer moves and resizes it. */
export function usePanelGeometry(panel: RefObject<HTMLElement | null>) {
  // Undefined on the very first opening, until the layout effect has measured the parent. Callers
  // must cope with that.
  const [geometry, setGeometry] = useState(lastGeometry);
  const drag = useRef<AbortController>(undefined);
  // Removes the document listeners if the panel goes away in the middle of a drag.
  useEffect(() => () => drag.current?.abort(), []);

  // Runs before the browser paints, so the panel is not seen in an unfitted place. The caller has
  // to attach `panel` from the first render, even without a geometry, because the element is read
  // here unchecked.
  useLayoutEffect(() => {
    const around = panel.current!.parentElement!;
    const fitInside = () => {
      const viewport = sizeOf(around);
      // Another view covers the conversation.
      if (viewport.height === 0) return;
      // Where the user wants it is kept, for when there is room again.
      lastGeometry ??= getInitialCoworkBtwPanelGeometry(viewport, findAnchor(around));
      // With x 608 and width 380, a parent shrunk to 700 shows the panel at 700 - 12 - 380 = 308.
      // Back at 1000 it returns to 608, since `lastGeometry` was not touched.
      setGeometry(clampCoworkBtwPanelGeometry(lastGeometry, viewport));
    };
    fitInside();
    logPanelGeometry('opened', lastGeometry);
    const observer = new ResizeObserver(fitInside);
    observer.observe(around);
    return () => observer.disconnect();
  }, [panel]);

  // Builds a press handler around `change`. Moves are measured from the press and applied to the
  // geometry of that moment, so rounding or clamping on the way does not add up, and renders
  // during the drag do not disturb it.
  const startDrag = (action: string, change: Change) => (press: PointerEvent) => {
    if (press.button !== 0 || !geometry) return;
    press.preventDefault();
    const around = sizeOf(panel.current!.parentElement!);
    drag.current = new AbortController();
    const { signal } = drag.current;
    const end = () => {
      drag.current?.abort();
      logPanelGeometry(action, lastGeometry);
    };
    const follow = ({ clientX, clientY }: globalThis.PointerEvent) => {
      lastGeometry = change(geometry, clientX - press.clientX, clientY - press.clientY, around);
      setGeometry(lastGeometry);
    };
    // Listening on the document keeps the drag going when the pointer leaves the panel. One signal
    // takes off all three listeners at once.
    document.addEventListener('pointermove', follow, { signal });
    document.addEventListener('pointerup', end, { signal });
    document.addEventListener('pointercancel', end, { signal });
  };
  return {
    geometry,
    startMove: startDrag('moved', ({ x, y, ...size }, deltaX, deltaY, viewport) =>
      clampCoworkBtwPanelGeometry({ x: x + deltaX, y: y + deltaY, ...size }, viewport),
    ),
    startResize: (direction: CoworkBtwResizeDirection) =>
      startDrag('resized', (start, deltaX, deltaY, viewport) =>
        resizeCoworkBtwPanelGeometry(start, deltaX, deltaY, direction, viewport),
      ),
  };
}

/** The side chat opens from its button, wherever that is in relation to the conversation. */
function findAnchor(around: HTMLElement): Pick<DOMRect, 'right' | 'top'> | undefined {
  const button = document.querySelector(`[${SIDE_CHAT_BUTTON}]`)?.getBoundingClientRect();
  // A button that is hidden has no width and no useful place, so the panel opens in the corner as
  // if there were none.
  if (!button?.width) return undefined;
  const { left, top } = around.getBoundingClientRect();
  // Converts from window to parent coordinates: a button ending at 900 in a parent that starts at
  // 200 gives 700.
  return { right: button.right - left, top: button.top - top };
}

const sizeOf = ({ clientWidth, clientHeight }: HTMLElement): Size => ({ width: clientWidth, height: clientHeight });

function logPanelGeometry(action: string, geometry?: CoworkBtwPanelGeometry): void {
  // There is no geometry yet if the panel opened while its parent had no height.
  if (!geometry) return;
  const [x, y, width, height] = [geometry.x, geometry.y, geometry.width, geometry.height].map(Math.round);
  log('debug', 'CoworkBtw', `${action} side-chat window; x=${x}; y=${y}; width=${width}; height=${height}.`);
}
