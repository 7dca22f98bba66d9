import { type RefObject, useEffect, useRef, useState } from 'react';

const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"])';
/** Dialogs over this one, and menus and panels that hang from its controls. */
const OTHER_LAYERS = '[aria-modal="true"], [data-radix-popper-content-wrapper]';

/** Dialog to where it gives the focus back, the best place first. */
const waysBack = new WeakMap<Element, Element[]>();

/**
 * Brings the focus into a dialog, keeps it there and gives it back. It goes to the element marked `data-autofocus`,
 * else to the panel itself, so that nobody presses a button by typing on. The panel needs `tabIndex={-1}`.
 */
export function useDialogFocus<Panel extends HTMLElement>(onEscape?: () => void): RefObject<Panel | null> {
  const panelRef = useRef<Panel>(null);
  const latestOnEscape = useRef(onEscape);
  latestOnEscape.current = onEscape;
  // Taken at the first drawing: by the time of the effect a child may have taken the focus.
  const [wayBack] = useState(() => wayBackTo(document.activeElement));

  useEffect(() => {
    const panel = panelRef.current;
    if (!panel) return;
    waysBack.set(panel, wayBack);
    const focusInside = () => (findFirstFocus(panel) ?? panel).focus({ preventScroll: true });
    if (!panel.contains(document.activeElement)) focusInside();
    // The menu that opened the dialog closes after it, and its button wants the focus back.
    const onFocusIn = ({ target }: FocusEvent) => {
      if (!panel.contains(target as Element) && !(target as Element).closest(OTHER_LAYERS)) focusInside();
    };

    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Tab') keepInside(panel, event);
      // A menu inside has taken the key when it is prevented already.
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing || !latestOnEscape.current) return;
      event.stopPropagation();
      latestOnEscape.current();
    };
    panel.addEventListener('keydown', onKeyDown);
    document.addEventListener('focusin', onFocusIn);
    return () => {
      document.removeEventListener('focusin', onFocusIn);
      panel.removeEventListener('keydown', onKeyDown);
      const remaining = wayBack.find(element => element.isConnected);
      if (remaining instanceof HTMLElement) remaining.focus({ preventScroll: true });
    };
  }, [wayBack]);

  // The element in focus may have gone with the last drawing, and keys would reach nobody.
  useEffect(() => {
    if (document.activeElement === document.body) panelRef.current?.focus({ preventScroll: true });
  });

  return panelRef;
}

/**
 * A menu is gone by the time its dialog closes; the button that it hung from is not. Another dialog may be gone too,
 * when this one has taken its place.
 */
function wayBackTo(element: Element | null): Element[] {
  const menu = element?.closest('[role="menu"]');
  const lasting = menu ? document.getElementById(menu.getAttribute('aria-labelledby') ?? '') : element;
  const dialog = lasting?.closest('[aria-modal="true"]');
  return [...(lasting ? [lasting] : []), ...((dialog && waysBack.get(dialog)) ?? [])];
}

/** The last one wins: a page's field stands behind the tab of the page. */
const findFirstFocus = (panel: HTMLElement) =>
  [...panel.querySelectorAll<HTMLElement>('[data-autofocus="true"]')].findLast(element => element.checkVisibility());

function keepInside(panel: HTMLElement, event: KeyboardEvent): void {
  const stops = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(element => element.checkVisibility());
  const [first, last] = [stops[0], stops.at(-1)];
  const leavesAt = event.shiftKey ? [first, panel] : [last];
  if (first && !leavesAt.includes(document.activeElement as HTMLElement)) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}
