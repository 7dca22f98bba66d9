/** Whether the system's browser took the address. */
export async function openExternalViaDefaultBrowser(address: string): Promise<boolean> {
  try {
    const answer = await window.desktopBridge?.shell?.openExternal?.(address);
    return answer?.success === true;
  } catch (error) {
    console.error('Failed to open external link with system browser:', address, error);
    return false;
  }
}

/** As a page opens one; the desktop hands new windows to the browser. */
export function openExternalViaAnchorFallback(address: string): void {
  const anchor = document.createElement('a');
  Object.assign(anchor, { href: address, target: '_blank', rel: 'noopener noreferrer' });
  anchor.click();
}
