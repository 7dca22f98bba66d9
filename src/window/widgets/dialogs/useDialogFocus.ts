import { type RefObject, useEffect, useRef, useState } from 'react';

const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"])';
/** Other dialogs, and the menus and panels of this one. They may take the focus. */
const OTHER_LAYERS = '[aria-modal="true"], [data-radix-popper-content-wrapper]';

/** For each dialog the elements that can get the focus back, in order of preference. */
const waysBack = new WeakMap<Element, Element[]>();

/**
 * Moves the focus into a dialog, keeps it there and returns it at the end. It starts at the element marked
 * `data-autofocus`, otherwise at the panel itself, so that typing cannot press a button. The panel needs
 * `tabIndex={-1}`.
 */
export function useDialogFocus<Panel extends HTMLElement>(onEscape?: () => void): RefObject<Panel | null> {
  const panelRef = useRef<Panel>(null);
  const latestOnEscape = useRef(onEscape);
  latestOnEscape.current = onEscape;
  // Read during the first render, because a child may take the focus before the effect runs.
  const [wayBack] = useState(() => wayBackTo(document.activeElement));

  useEffect(() => {
    const panel = panelRef.current;
    if (!panel) return;
    waysBack.set(panel, wayBack);
    const focusInside = () => (findFirstFocus(panel) ?? panel).focus({ preventScroll: true });
    if (!panel.contains(document.activeElement)) focusInside();
    // The menu that opened the dialog closes after it, and its button wants the focus back. By then the user may have
    // gone on in the dialog.
    let latest: HTMLElement | undefined;
    const onFocusIn = ({ target }: FocusEvent) => {
      if (panel.contains(target as Element)) latest = target as HTMLElement;
      else if ((target as Element).closest(OTHER_LAYERS)) return;
      else if (latest?.isConnected) latest.focus({ preventScroll: true });
      else focusInside();
    };

    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Tab') keepInside(panel, event);
      // A prevented event was already handled by a menu inside.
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

  // The last render may have removed the focused element.
  useEffect(() => {
    if (document.activeElement === document.body) panelRef.current?.focus({ preventScroll: true });
  });

  return panelRef;
}

/**
 * A dialog opened from a menu returns the focus to the menu's button, since the menu is gone by then. If this dialog
 * replaced another one, that one's places follow.
 */
function wayBackTo(element: Element | null): Element[] {
  const menu = element?.closest('[role="menu"]');
  const lasting = menu ? document.getElementById(menu.getAttribute('aria-labelledby') ?? '') : element;
  const dialog = lasting?.closest('[aria-modal="true"]');
  return [...(lasting ? [lasting] : []), ...((dialog && waysBack.get(dialog)) ?? [])];
}

/** Takes the last one, because a settings page's own field comes after the tab of the page. */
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
