/*
 * Runs the manager against a fake window under fake timers and records each save with the
 * milliseconds since set-up, so the tests can check when a save happens as well as what it holds.
 */
import type { ShellWindow } from '@shell/types';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWindowStatePersistManager } from './windowStatePersist';

type Listener = (...args: unknown[]) => void;

function setUp() {
  const listeners: Record<string, Listener> = {};
  const window = {
    destroyed: false,
    maximised: false,
    fullScreen: false,
    focused: true,
    bounds: { x: 1, y: 2, width: 1000, height: 700 },
    normalBounds: { x: 5, y: 6, width: 900, height: 650 },
    setBounds: vi.fn(),
    page: { send: vi.fn() },
    // Keeps one listener per event, which `raise` calls directly.
    on: (event: string, listener: Listener) => {
      listeners[event] = listener;
      return () => {};
    },
  };
  const saved: [number, unknown][] = [];
  const started = Date.now();
  const manager = createWindowStatePersistManager({
    window: () => window as unknown as ShellWindow,
    store: { set: (_key, value) => saved.push([Date.now() - started, value]) },
    screen: { workAreas: () => [], dark: false },
  });
  manager.bindWindowEvents({ x: 0, y: 0, width: 1000, height: 700, isMaximized: false });
  return { window, saved, manager, raise: (event: string, ...args: unknown[]) => listeners[event]!(...args) };
}

// Has to come before `setUp`, which reads its start time from the faked clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('dragging saves once, after the last move', () => {
  const { saved, raise } = setUp();
  for (const _ of [1, 2, 3]) {
    raise('move');
    vi.advanceTimersByTime(100);
  }
  vi.advanceTimersByTime(1000);
  // The moves at 0, 100 and 200 ms each restart the 300 ms delay, so the save comes at 500.
  expect(saved).toEqual([[500, { x: 1, y: 2, width: 1000, height: 700, isMaximized: false }]]);
});

// The guard ends at 500 ms. A resize at 100 replaces the guard's timer and falls due at 400,
// inside the guard, so nothing is saved. One at 300 falls due at 600 and saves.
test.each([
  ['alone', undefined, [500]],
  ['a resize early in the guard replaces its save and is skipped', 100, []],
  ['a resize late in the guard saves after it', 300, [600]],
])('maximising: %s', (_name, resizeAfter, savedAt) => {
  const { window, saved, raise } = setUp();
  window.maximised = true;
  raise('maximise');
  expect(window.page.send).toHaveBeenCalledWith('window:state-changed', {
    isMaximized: true,
    isFullscreen: false,
    isFocused: true,
  });
  if (resizeAfter) {
    vi.advanceTimersByTime(resizeAfter);
    raise('resize');
  }
  vi.advanceTimersByTime(2000);
  expect(saved).toEqual(savedAt.map(at => [at, { x: 5, y: 6, width: 900, height: 650, isMaximized: true }]));
});

test('sizes below the minimum are not saved, and a window made too small is corrected', () => {
  const { window, saved, manager, raise } = setUp();
  window.bounds = { x: 0, y: 0, width: 700, height: 500 };
  manager.persist();
  expect(saved).toEqual([]);
  // The window is still 700×500, smaller than the initial 1000×700 from `setUp`, so `ready`
  // applies the initial bounds.
  raise('ready');
  expect(window.setBounds).toHaveBeenCalledWith({ x: 0, y: 0, width: 1000, height: 700 });
});
