/** Where the system draws no frame, the page does. The window has its own buttons then, on macOS still the system's. */
const isFramelessOn = (platform: string) =>
  window.desktopBridge.frameless && window.desktopBridge.platform === platform;

export const hasWindowsTitleBar = () => isFramelessOn('win32');
/** Pixels that the system's window buttons take in the corner of the page, on macOS. */
export const getWindowButtonsInset = () => (isFramelessOn('darwin') ? 68 : 0);
