/** Tries each way of copying in turn. Never throws; returns whether the text was copied. */
export async function copyTextToClipboard(text: string): Promise<boolean> {
  return (await copyByBridge(text)) || (await copyByPage(text)) || copyTextFallback(text);
}

async function copyByBridge(text: string): Promise<boolean> {
  try {
    const answer = await window.desktopBridge.clipboard.writeText(text);
    if (answer.success) return true;
    console.warn('[Clipboard] text clipboard IPC failed:', answer.error || 'Unknown error');
  } catch (error) {
    console.warn('[Clipboard] text clipboard IPC failed:', error);
  }
  return false;
}

async function copyByPage(text: string): Promise<boolean> {
  if (!navigator.clipboard?.writeText) return false;
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch (error) {
    console.warn('[Clipboard] navigator clipboard write failed:', error);
    return false;
  }
}

/** Runs the document's copy command on a hidden text field. */
export function copyTextFallback(text: string): boolean {
  const field = document.createElement('textarea');
  const focused = document.activeElement as HTMLElement | null;
  try {
    field.value = text;
    field.readOnly = true;
    field.style.cssText = 'position: fixed; top: 0; left: 0; opacity: 0; pointer-events: none';
    // A dialog would take the focus away from anything outside.
    (focused?.closest('[aria-modal="true"]') ?? document.body).append(field);
    field.focus();
    field.setSelectionRange(0, text.length);
    return document.execCommand('copy');
  } catch (error) {
    console.error('[Clipboard] fallback clipboard copy failed:', error);
    return false;
  } finally {
    field.remove();
    focused?.focus({ preventScroll: true });
  }
}
