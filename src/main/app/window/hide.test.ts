/*
 * Closes a fake window on different platforms and checks when it is hidden, with fake timers in
 * place of real waiting. The code under test keeps its pending state in a module variable that all
 * tests share. Each macOS test therefore has to run until the window is hidden, or the next one
 * would find a close still pending.
 */
import type { ShellWindow } from '@shell/types';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { hideMainWindowForClose } from './hide';

function fullScreenWindow(leave: () => void = () => {}) {
  let changed: (on: boolean) => void = () => {};
  const window = {
    destroyed: false,
    fullScreen: true,
    hide: vi.fn(),
    leaveFullScreen: vi.fn(leave),
    // Keeps the listener, so that left() can report the end of full screen at a moment the test
    // chooses.
    on: (_event: string, listener: (on: boolean) => void) => {
      changed = listener;
      return () => {};
    },
  };
  return { window, shellWindow: window as unknown as ShellWindow, left: () => changed(false) };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('elsewhere a window hides at once, full-screen or not', () => {
  const { window, shellWindow } = fullScreenWindow();
  hideMainWindowForClose(shellWindow, 'linux');
  expect(window.hide).toHaveBeenCalledOnce();
  expect(window.leaveFullScreen).not.toHaveBeenCalled();
});

test('macOS leaves full-screen first, and two closes hide once', () => {
  const { window, shellWindow, left } = fullScreenWindow();
  hideMainWindowForClose(shellWindow, 'darwin');
  hideMainWindowForClose(shellWindow, 'darwin');
  expect(window.leaveFullScreen).toHaveBeenCalledOnce();
  left();
  // One millisecond short of the 100 that the code waits after full screen has ended.
  vi.advanceTimersByTime(99);
  expect(window.hide).not.toHaveBeenCalled();
  // Goes well past the fallback of 1500 ms too, so a timer that was left running would show up as
  // a second hide.
  vi.advanceTimersByTime(5000);
  expect(window.hide).toHaveBeenCalledOnce();
});

test('a full-screen that does not end holds the window no longer than 1.5 seconds', () => {
  const { window, shellWindow } = fullScreenWindow();
  hideMainWindowForClose(shellWindow, 'darwin');
  vi.advanceTimersByTime(1500);
  expect(window.hide).toHaveBeenCalledOnce();

  // No time passes here: when leaving full screen throws, the window has to hide at once.
  const refusing = fullScreenWindow(() => {
    throw new Error('no');
  });
  hideMainWindowForClose(refusing.shellWindow, 'darwin');
  expect(refusing.window.hide).toHaveBeenCalledOnce();
});
