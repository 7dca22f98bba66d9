/** In the desktop window the shell has put the bridge there before any script of the page ran. */
export async function ensureWebConsoleBridge(): Promise<void> {
  if (window.desktopBridge) return;
  throw new Error('This page opens in the window of Kelvra Vorlo Code only.');
}
