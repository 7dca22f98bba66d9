// In a window of ours these keys would open browser windows, print, save the page's source or throw drafts away.
const LETTERS = new Set(['n', 't', 'p', 'h', 'j', 'u', 'r', 'o', 's', 'f']);
const DEVELOPER_LETTERS = new Set(['i', 'c']);

function isBrowserCommand(event: KeyboardEvent, platform: string): boolean {
  if (event.key === 'F5' || event.key === 'F12') return true;
  // On macOS, Ctrl and a letter moves the cursor.
  const commanding = platform === 'darwin' ? event.metaKey : event.ctrlKey;
  if (!commanding) return false;
  const letter = event.key.toLowerCase();
  return LETTERS.has(letter) || (event.shiftKey && DEVELOPER_LETTERS.has(letter));
}

/** Takes the keys from the browser. The page still gets them and may use them for itself. */
export function keepBrowserCommandsOut(platform: string): void {
  addEventListener(
    'keydown',
    event => {
      if (isBrowserCommand(event, platform)) event.preventDefault();
    },
    { capture: true },
  );
  // For the browser it means "stop loading". Whoever listens in the page is asked first, so this one is always the last.
  const holdEscape = (event: KeyboardEvent) => event.preventDefault();
  addEventListener(
    'keydown',
    ({ key }) => {
      removeEventListener('keydown', holdEscape);
      if (key === 'Escape') addEventListener('keydown', holdEscape, { once: true });
    },
    { capture: true },
  );
  // The browser's menu offers the same commands. It is of use only where there is something to copy or paste.
  addEventListener('contextmenu', event => {
    const [target] = event.composedPath();
    const isField =
      target instanceof Element && target.matches('input, textarea, [contenteditable], [contenteditable] *');
    if (!isField && getSelection()?.isCollapsed !== false) event.preventDefault();
  });
}
