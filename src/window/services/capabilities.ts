import type { WebConsoleCapabilities } from '@shared/app/webConsole';

/** Whether the page runs in the user's own browser, not in the desktop window. */
export const isInBrowser = () => !!window.desktopBridge.capabilities;

/** What a browser is not offered is not drawn there. The desktop window has everything. */
export const isOffered = (capability: keyof WebConsoleCapabilities) =>
  window.desktopBridge.capabilities?.[capability] !== false;
