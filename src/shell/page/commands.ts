// In our windows these shortcuts would open browser windows, print, save the page or lose drafts.
const LETTERS = new Set(['n', 't', 'p', 'h', 'j', 'u', 'r', 'o', 's', 'f']);
const DEVELOPER_LETTERS = new Set(['i', 'c']);

function isBrowserCommand(event: KeyboardEvent, platform: string): boolean {
  if (event.key === 'F5' || event.key === 'F12') return true;
  // On macOS, Ctrl with a letter moves the cursor.
  const commanding = platform === 'darwin' ? event.metaKey : event.ctrlKey;
  if (!commanding) return false;
  const letter = event.key.toLowerCase();
  return LETTERS.has(letter) || (event.shiftKey && DEVELOPER_LETTERS.has(letter));
}

/** Disables the browser's shortcuts. The page still receives the keys. */
export function keepBrowserCommandsOut(platform: string): void {
  addEventListener(
    'keydown',
    event => {
      if (isBrowserCommand(event, platform)) event.preventDefault();
    },
    { capture: true },
  );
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
    const [target] = event.composedPath();
    const isField =
      target instanceof Element && target.matches('input, textarea, [contenteditable], [contenteditable] *');
    if (!isField && getSelection()?.isCollapsed !== false) event.preventDefault();
  });
}
