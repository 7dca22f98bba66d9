/*
 * Draws the minimize, maximize and close buttons of a frameless Windows window and passes each
 * click to the desktop bridge. The platform check stands outside the strip, so the hooks that
 * question the bridge and listen to it run only where the strip is drawn. Clicks change nothing
 * locally: the new state comes back through the bridge's listener, and only then does the middle
 * button switch between its two pictures.
 */
import type { WindowState } from '@shared/app/bridge';
import { log } from '@window/services/log';
import { classNames } from '@window/widgets';
import { type ReactNode, useEffect, useState } from 'react';
import { hasWindowsTitleBar } from './platform';

interface WindowTitleBarProps {
  /** True while something covers the whole window. The floating strip is then transparent. */
  isOverlayActive?: boolean;
  /** Placed inside a title bar. Without it, the buttons float in the window's corner. */
  inline?: boolean;
  className?: string;
}

/** The caption buttons of a window without a system frame. */
export function WindowTitleBar(props: WindowTitleBarProps) {
  return hasWindowsTitleBar() && <CaptionStrip {...props} />;
}

/**
 * One object serves as both the values and, through the type below, the union of the strings that
 * reach the log.
 */
export const WindowControlAction = {
  Minimize: 'minimize',
  Restore: 'restore',
  Maximize: 'maximize',
  Close: 'close',
} as const;
type WindowControlAction = (typeof WindowControlAction)[keyof typeof WindowControlAction];

const reportWindowControlAction = (action: WindowControlAction) =>
  log('debug', 'WindowTitleBar', `window control requested action=${action}`);

function CaptionStrip({ isOverlayActive = false, inline = false, className = '' }: WindowTitleBarProps) {
  const bridge = window.desktopBridge.window;
  const { isMaximized, isFullscreen, isFocused } = useWindowState();

  // The bridge has a single toggle, so the log line derives the direction from the last known
  // state: when maximized it says restore, otherwise maximize.
  const toggleMaximize = () => {
    reportWindowControlAction(isMaximized ? WindowControlAction.Restore : WindowControlAction.Maximize);
    bridge.toggleMaximize();
  };
  const minimize = () => {
    reportWindowControlAction(WindowControlAction.Minimize);
    bridge.minimize();
  };
  const close = () => {
    reportWindowControlAction(WindowControlAction.Close);
    bridge.close();
  };

  // A double click on the strip toggles the size, but not in full screen. A right click must
  // suppress the page's own menu before it asks for the system menu at the pointer's position.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the system's own gestures; the buttons do the same
    <div
      onDoubleClick={() => !isFullscreen && toggleMaximize()}
      onContextMenu={event => {
        event.preventDefault();
        bridge.showSystemMenu({ x: event.clientX, y: event.clientY });
      }}
      className={classNames(
        'flex [-webkit-app-region:no-drag]',
        inline ? 'h-full' : 'fixed top-0 right-0 z-[10030] h-9',
        !inline && !isOverlayActive && 'bg-background/70 backdrop-blur-sm',
        !isFocused && 'opacity-70',
        className,
      )}
    >
      <CaptionButton name="Minimize" onClick={minimize}>
        <path d="M1 5.5h9" />
      </CaptionButton>
      <CaptionButton name={isMaximized ? 'Restore' : 'Maximize'} onClick={toggleMaximize}>
        {isMaximized ? <path d="M1.5 3.5h6v6h-6zM3.5 3.5v-2h6v6h-2" /> : <path d="M1.5 1.5h8v8h-8z" />}
      </CaptionButton>
      <CaptionButton name="Close" onClick={close} className="hover:bg-danger hover:text-primary-foreground">
        <path d="m1.5 1.5 8 8m0-8-8 8" />
      </CaptionButton>
    </div>
  );
}

function useWindowState(): WindowState {
  // Stands until the bridge answers. Starting as focused keeps the strip from being drawn dimmed
  // at first.
  const [state, setState] = useState<WindowState>({ isMaximized: false, isFullscreen: false, isFocused: true });
  useEffect(() => {
    const bridge = window.desktopBridge.window;
    // An answer that arrives after unmounting is dropped through this flag, because the promise
    // can't be cancelled.
    let isMounted = true;
    // Fills in one field and keeps the others, since this answer says nothing about full screen or
    // focus. A reported change below replaces the whole state instead.
    bridge.isMaximized().then(
      isMaximized => isMounted && setState(old => ({ ...old, isMaximized })),
      error => console.error('Failed to get initial maximize state:', error),
    );
    const stopListening = bridge.onStateChanged(setState);
    return () => {
      isMounted = false;
      stopListening();
    };
  }, []);
  return state;
}

interface CaptionButtonProps {
  name: string;
  onClick(): void;
  className?: string;
  children: ReactNode;
}

/**
 * Stops double clicks here, so that two quick clicks on Minimize don't also toggle the size
 * through the strip around it. A given className replaces the default hover colour rather than
 * adding to it, which is how Close gets its own.
 */
function CaptionButton({ name, onClick, className = 'hover:bg-surface-hover', children }: CaptionButtonProps) {
  return (
    <button
      type="button"
      aria-label={name}
      title={name}
      onClick={onClick}
      onDoubleClick={event => event.stopPropagation()}
      className={classNames('flex w-11 items-center justify-center text-text-secondary transition-colors', className)}
    >
      <svg viewBox="0 0 11 11" width={11} height={11} fill="none" stroke="currentColor" aria-hidden="true">
        {children}
      </svg>
    </button>
  );
}
