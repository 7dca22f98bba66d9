/*
 * Turns window events into two outputs: a state message to the page and a delayed write of the
 * bounds to the store. Moves and resizes only schedule a write, while maximising, unmaximising and
 * full screen also report at once and start a guard period. Both kinds of write share one timer,
 * so the latest event replaces a pending write. The window is looked up afresh for each action,
 * but its listeners are not, so `bindWindowEvents` has to run once for every new window.
 */
import type { Rect, Shell, ShellWindow } from '@shell/types';
import { AppWindowStoreKey, type InitialWindowState, MIN_APP_WINDOW_HEIGHT, MIN_APP_WINDOW_WIDTH } from './windowState';

const DEBOUNCE_MS = 300;
const TRANSITION_GUARD_MS = 500;

export interface WindowStateDeps {
  window(): ShellWindow | undefined;
  store: { set(key: string, value: unknown): void };
  screen: Shell['screen'];
}

/**
 * Stores the position of the main window and reports its state to the page. Continues with the next window when one is
 * closed.
 */
export function createWindowStatePersistManager({ window, store, screen }: WindowStateDeps) {
  let timer: NodeJS.Timeout | undefined;
  // Measured in `performance.now()` time. A debounced save that falls due before this moment is
  // dropped, not postponed.
  let guardUntil = 0;

  const live = () => {
    const current = window();
    return current && !current.destroyed ? current : undefined;
  };

  function schedule(delay: number, save: () => void) {
    clearTimeout(timer);
    timer = setTimeout(save, delay);
  }

  const manager = {
    emitState() {
      const current = live();
      current?.page.send('window:state-changed', {
        isMaximized: current.maximised,
        isFullscreen: current.fullScreen,
        isFocused: current.focused,
      });
    },

    getDisplayWorkAreas: (): Rect[] => screen.workAreas(),

    persist() {
      const current = live();
      if (!current) return;
      const { x, y, width, height } = current.fullScreen || current.maximised ? current.normalBounds : current.bounds;
      // Smaller sizes are wrong or belong to an animation.
      if (width < MIN_APP_WINDOW_WIDTH || height < MIN_APP_WINDOW_HEIGHT) return;
      // A maximised window is stored with its normal bounds, so the next start still knows the
      // size to use when it is unmaximised.
      store.set(AppWindowStoreKey.State, { x, y, width, height, isMaximized: current.maximised });
    },

    schedulePersist() {
      schedule(DEBOUNCE_MS, () => {
        if (performance.now() >= guardUntil) manager.persist();
      });
    },

    forwardAndPersist() {
      manager.emitState();
      guardUntil = performance.now() + TRANSITION_GUARD_MS;
      schedule(TRANSITION_GUARD_MS, () => {
        guardUntil = 0;
        manager.persist();
      });
    },

    /** Corrects a window that the system made too small on a display with another scaling. */
    fixDpiBounds(initial: InitialWindowState) {
      const current = live();
      if (!current || initial.isMaximized) return;
      const { x, y, width, height } = initial;
      if (current.bounds.width >= width && current.bounds.height >= height) return;
      current.setBounds({ x, y, width, height });
    },

    bindWindowEvents(initial: InitialWindowState) {
      // Without a live window nothing is bound, so the window has to be created first.
      const current = live();
      if (!current) return;
      current.on('resize', manager.schedulePersist);
      current.on('move', manager.schedulePersist);
      current.on('maximise', manager.forwardAndPersist);
      current.on('unmaximise', manager.forwardAndPersist);
      current.on('fullScreen', manager.forwardAndPersist);
      current.on('focus', manager.emitState);
      current.on('blur', manager.emitState);
      current.on('ready', () => {
        manager.fixDpiBounds(initial);
        manager.emitState();
      });
    },

    // Drops a pending save but keeps the listeners, so a window that is only hidden can schedule
    // saves again.
    cleanup() {
      clearTimeout(timer);
    },
  };
  return manager;
}
