/** Without a system frame the page draws the title bar. On macOS the system still draws the window's buttons. */
const isFramelessOn = (platform: string) =>
  window.desktopBridge.frameless && window.desktopBridge.platform === platform;

export const hasWindowsTitleBar = () => isFramelessOn('win32');
/** Pixels that the system's window buttons take in the corner of the page, on macOS. */
export const getWindowButtonsInset = () => (isFramelessOn('darwin') ? 68 : 0);
