// In our windows these shortcuts would open browser windows, print, save the page or lose drafts.
const LETTERS = new Set(['n', 't', 'p', 'h', 'j', 'u', 'r', 'o', 's', 'f']);
const DEVELOPER_LETTERS = new Set(['i', 'c']);

const IS_MAC = /^Mac/.test(navigator.platform);
const BACK_BUTTON = 3;
const FORWARD_BUTTON = 4;

// On macOS, Ctrl with a letter moves the cursor.
const isCommanding = (event: KeyboardEvent) => (IS_MAC ? event.metaKey : event.ctrlKey);

export function isBrowserCommand(event: KeyboardEvent): boolean {
  if (event.key === 'F5' || event.key === 'F12') return true;
  if (!isCommanding(event)) return false;
  const letter = event.key.toLowerCase();
  return LETTERS.has(letter) || (event.shiftKey && DEVELOPER_LETTERS.has(letter));
}

export const isReload = (event: KeyboardEvent) =>
  event.key === 'F5' || (isCommanding(event) && event.key.toLowerCase() === 'r');

/** Returns -1 for the shortcut that goes back, 1 for the one that goes forward, 0 for other keys. */
export function stepInHistory(event: KeyboardEvent): number {
  if (IS_MAC && event.metaKey && !event.altKey) {
    const brackets = { '[': -1, ']': 1 }[event.key];
    return brackets ?? (isInField(event) ? 0 : stepOfArrow(event)); // in a field, arrows move the cursor
  }
  return !IS_MAC && event.altKey && !event.ctrlKey ? stepOfArrow(event) : 0;
}

const stepOfArrow = ({ key }: KeyboardEvent) => ({ ArrowLeft: -1, ArrowRight: 1 })[key] ?? 0;

function isInField(event: Event): boolean {
  const [target] = event.composedPath();
  return target instanceof Element && target.matches('input, textarea, [contenteditable], [contenteditable] *');
}

/** Keeps the mouse's buttons for "back" and "forward" from the browser. */
export function cancelHistoryButtons(pressed?: (steps: number) => void): void {
  for (const type of ['mousedown', 'mouseup', 'auxclick'] as const) {
    addEventListener(
      type,
      event => {
        if (event.button !== BACK_BUTTON && event.button !== FORWARD_BUTTON) return;
        event.preventDefault();
        if (type === 'mouseup' && event.isTrusted) pressed?.(event.button === BACK_BUTTON ? -1 : 1);
      },
      { capture: true },
    );
  }
}

/** Disables the browser's shortcuts. The page still receives the keys. */
export function keepBrowserCommandsOut(): void {
  addEventListener(
    'keydown',
    event => {
      // The browser would go back in whichever frame was used last.
      if (isBrowserCommand(event) || stepInHistory(event)) event.preventDefault();
    },
    { capture: true },
  );
  cancelHistoryButtons();
  // For the browser, Escape means "stop loading". This listener is the last one, so that the page can react first.
  const holdEscape = (event: KeyboardEvent) => {
    const [target] = event.composedPath();
    // There Escape empties the field, and goes no further.
    const isFilledSearch = target instanceof HTMLInputElement && target.type === 'search' && target.value !== '';
    if (!isFilledSearch) event.preventDefault();
  };
  addEventListener(
    'keydown',
    ({ key }) => {
      removeEventListener('keydown', holdEscape);
      if (key === 'Escape') addEventListener('keydown', holdEscape, { once: true });
    },
    { capture: true },
  );
  // The browser's context menu has the same commands, so it only opens where there is text to copy or paste.
  addEventListener('contextmenu', event => {
    if (!isInField(event) && getSelection()?.isCollapsed !== false) event.preventDefault();
  });
}
