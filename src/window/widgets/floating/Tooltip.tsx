/*
 * Shows a short text near the wrapped element once the pointer has moved over it and a delay has
 * passed. The pointer handlers start and stop a timer, the timer measures the wrapper and stores
 * the result in `anchor`, and `anchor` both shows the tooltip and places it. It goes when the
 * pointer leaves or presses, or when the wrapper moves.
 */
import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { classNames } from '../classNames';

/**
 * A value and a type share the name, so callers can write `TooltipPosition.Top` or 'top'.
 */
export const TooltipPosition = { Top: 'top', Bottom: 'bottom' } as const;
export type TooltipPosition = (typeof TooltipPosition)[keyof typeof TooltipPosition];

export const TooltipAlign = { Start: 'start', Center: 'center', End: 'end' } as const;
export type TooltipAlign = (typeof TooltipAlign)[keyof typeof TooltipAlign];

interface TooltipProps {
  content: ReactNode;
  children: ReactNode;
  className?: string;
  position?: TooltipPosition;
  align?: TooltipAlign;
  /** Milliseconds. */
  delay?: number;
  maxWidth?: string;
  disabled?: boolean;
  /** Wraps the text and keeps its line breaks. */
  multiline?: boolean;
}

const GAP = 8;

export function Tooltip({
  content,
  children,
  className = '',
  position = TooltipPosition.Bottom,
  align = TooltipAlign.Center,
  delay = 400,
  maxWidth = '18rem',
  disabled = false,
  multiline = false,
}: TooltipProps) {
  const [anchor, setAnchor] = useState<DOMRect>();
  const wrapper = useRef<HTMLSpanElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isOver = useRef(false);
  useEffect(() => () => clearTimeout(timer.current), []);

  // A button that moves or disappears under the pointer raises no event.
  useEffect(() => {
    if (!anchor) return;
    let frame = requestAnimationFrame(function look() {
      // Looks again in each frame until the place differs; hiding or unmounting cancels the loop,
      // so the wrapper exists here.
      if (isSamePlace(anchor, wrapper.current!.getBoundingClientRect())) frame = requestAnimationFrame(look);
      else setAnchor(undefined);
    });
    return () => cancelAnimationFrame(frame);
  }, [anchor]);

  const show = () => {
    if (disabled) return;
    clearTimeout(timer.current);
    // Measured when the delay is over, since the wrapper may have moved by then.
    timer.current = setTimeout(() => setAnchor(wrapper.current?.getBoundingClientRect()), delay);
  };
  const hide = () => {
    clearTimeout(timer.current);
    setAnchor(undefined);
  };
  // A button that comes to lie under a resting pointer is entered too, but nobody asks what it does.
  const handleMove = () => {
    // Only the first move starts the timer. After a press the tooltip stays away until the pointer
    // has left and come back.
    if (!isOver.current) show();
    isOver.current = true;
  };
  const handleLeave = () => {
    isOver.current = false;
    hide();
  };

  return (
    <span
      ref={wrapper}
      className={classNames('inline-flex', className)}
      onPointerMove={handleMove}
      onPointerLeave={handleLeave}
      onPointerDown={hide}
    >
      {children}
      {anchor &&
        content &&
        createPortal(
          <div
            ref={keepInWindow}
            role="tooltip"
            className={classNames(
              'pointer-events-none fixed z-[10001] w-max rounded-md bg-foreground px-2 py-1 text-small text-background animate-appear',
              multiline ? 'whitespace-pre-line' : 'truncate',
            )}
            style={{ ...placeAt(anchor, position, align), maxWidth }}
          >
            {content}
          </div>,
          document.body,
        )}
    </span>
  );
}

const isSamePlace = (a: DOMRect, b: DOMRect) =>
  a.left === b.left && a.top === b.top && a.width === b.width && a.height === b.height;

/** Its size is known only once it is drawn. */
function keepInWindow(tooltip: HTMLElement | null): void {
  if (!tooltip) return;
  const { left, right } = tooltip.getBoundingClientRect();
  // A left edge at -12 gives 8 + 12 = 20, a shift to the right; a right edge at 1010 in a window
  // of 1000 gives -18.
  const overhang = Math.max(0, GAP - left) - Math.max(0, right + GAP - innerWidth);
  // `transform` adds to the `translate` set in `placeAt` and does not replace it.
  if (overhang) tooltip.style.transform = `translateX(${overhang}px)`;
}

/** Uses window coordinates, so that scrolling containers do not clip it. */
function placeAt(anchor: DOMRect, position: TooltipPosition, align: TooltipAlign): CSSProperties {
  // Above the anchor it is placed by its bottom edge, so its height need not be known: in a window
  // 800 high with the anchor's top at 300, `bottom` is 508, which leaves the gap of 8.
  const vertical =
    position === TooltipPosition.Top ? { bottom: innerHeight - anchor.top + GAP } : { top: anchor.bottom + GAP };
  if (align === TooltipAlign.Start) return { ...vertical, left: anchor.left };
  // `clientWidth` leaves out a scrollbar, as the `right` of a fixed element does.
  if (align === TooltipAlign.End) return { ...vertical, right: document.documentElement.clientWidth - anchor.right };
  return { ...vertical, left: anchor.left + anchor.width / 2, translate: '-50%' };
}
