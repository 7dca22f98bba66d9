/*
 * Hides the main window on close, directly or, on macOS, after full screen has ended. In the
 * second case the event, a timer and a failed call compete to finish the job, and the first one
 * wins. A module-wide flag marks the wait, so further closes during it change nothing.
 */
import type { ShellWindow } from '@shell/types';

const AFTER_FULL_SCREEN_MS = 100;
const FULL_SCREEN_FALLBACK_MS = 1500;

let isHidingMainWindowAfterFullScreen = false;

/**
 * Hides the window when the user closes it. On macOS it leaves full screen first, otherwise a black screen would
 * remain.
 */
export function hideMainWindowForClose(window: ShellWindow, platform = process.platform) {
  if (window.destroyed) return;
  if (platform === 'darwin' && window.fullScreen) {
    hideAfterFullScreen(window);
    return;
  }
  const { fullScreen, maximised, visible } = window;
  console.log(
    `[Main] hiding main window for close, platform=${platform}, fullscreen=${fullScreen}, maximized=${maximised}, visible=${visible}`,
  );
  window.hide();
}

function hideAfterFullScreen(window: ShellWindow) {
  if (isHidingMainWindowAfterFullScreen) {
    console.log('[Main] hide after full-screen close is already pending');
    return;
  }
  console.log('[Main] main window close requested while macOS full-screen; leaving full-screen before hiding');
  isHidingMainWindowAfterFullScreen = true;

  const finish = (source: 'leave-full-screen' | 'timeout') => {
    // The event's delayed call may still arrive after the fallback has finished. The cleared flag
    // stops it from hiding a window that may have been shown again.
    if (!isHidingMainWindowAfterFullScreen) return;
    isHidingMainWindowAfterFullScreen = false;
    clearTimeout(fallback);
    off();
    // The window may have been destroyed during the wait. The flag and the timer are already reset
    // by then.
    if (window.destroyed) return;
    console.log(
      `[Main] hiding main window after macOS full-screen exit, source=${source}, fullscreen=${window.fullScreen}, visible=${window.visible}`,
    );
    window.hide();
  };
  // finish() uses `fallback` and `off`, so both must be set before leaveFullScreen() is called,
  // which may fail and finish at once.
  const fallback = setTimeout(() => finish('timeout'), FULL_SCREEN_FALLBACK_MS);
  const off = window.on('fullScreen', on => {
    if (!on) setTimeout(() => finish('leave-full-screen'), AFTER_FULL_SCREEN_MS);
  });
  try {
    window.leaveFullScreen();
  } catch (error) {
    console.error('[Main] failed to leave macOS full-screen before hiding main window:', error);
    // Doesn't wait for the 1500 ms, and clears the flag so that the next close works.
    finish('timeout');
  }
}
