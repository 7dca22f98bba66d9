/** Returns whether the system's browser opened the address. */
export async function openExternalViaDefaultBrowser(address: string): Promise<boolean> {
  try {
    const answer = await window.desktopBridge?.shell?.openExternal?.(address);
    return answer?.success === true;
  } catch (error) {
    console.error('Failed to open external link with system browser:', address, error);
    return false;
  }
}

/** Uses `window.open`, which the desktop shell forwards to the browser. */
export function openExternalViaAnchorFallback(address: string): void {
  const anchor = document.createElement('a');
  Object.assign(anchor, { href: address, target: '_blank', rel: 'noopener noreferrer' });
  anchor.click();
}
