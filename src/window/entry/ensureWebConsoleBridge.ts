/** In the desktop window the shell has put the bridge there before any script of the page ran. */
export async function ensureWebConsoleBridge(): Promise<void> {
  if (window.desktopBridge) return;
  const { installWebBridge } = await import('../bridge/webConsole/install');
  await installWebBridge();
}
