import { type RefObject, useEffect, useRef, useState } from 'react';

const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"])';

/**
 * Brings the focus into a dialog, keeps it there and gives it back. It goes to the element marked `data-autofocus`,
 * else to the panel itself, so that nobody presses a button by typing on. The panel needs `tabIndex={-1}`.
 */
export function useDialogFocus<Panel extends HTMLElement>(onEscape?: () => void): RefObject<Panel | null> {
  const panelRef = useRef<Panel>(null);
  const latestOnEscape = useRef(onEscape);
  latestOnEscape.current = onEscape;
  // Taken at the first drawing: by the time of the effect a child may have taken the focus.
  const [before] = useState(() => document.activeElement);

  useEffect(() => {
    const panel = panelRef.current;
    if (!panel) return;
    if (!panel.contains(document.activeElement)) {
      (panel.querySelector<HTMLElement>('[data-autofocus]') ?? panel).focus({ preventScroll: true });
    }

    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Tab') keepInside(panel, event);
      // A menu inside has taken the key when it is prevented already.
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing || !latestOnEscape.current) return;
      event.stopPropagation();
      latestOnEscape.current();
    };
    panel.addEventListener('keydown', onKeyDown);
    return () => {
      panel.removeEventListener('keydown', onKeyDown);
      if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true });
    };
  }, [before]);

  // The element in focus may have gone with the last drawing, and keys would reach nobody.
  useEffect(() => {
    if (document.activeElement === document.body) panelRef.current?.focus({ preventScroll: true });
  });

  return panelRef;
}

function keepInside(panel: HTMLElement, event: KeyboardEvent): void {
  const stops = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(element => element.checkVisibility());
  const [first, last] = [stops[0], stops.at(-1)];
  const leavesAt = event.shiftKey ? [first, panel] : [last];
  if (first && !leavesAt.includes(document.activeElement as HTMLElement)) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}
