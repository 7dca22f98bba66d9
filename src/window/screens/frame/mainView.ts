import type { ShortcutAction } from '@shared/app/shortcuts';
import type { WebConsoleCapabilities } from '@shared/app/webConsole';
import type { TextKey } from '@window/texts';
import { type ComponentType, createContext, type ReactNode, useContext } from 'react';
import type { SettingsRequest } from './useSettings';

/** One of the views between which the window switches. `views.ts` lists them. */
export interface MainView {
  key: string;
  /** A browser that lacks it does not show the view. */
  needs?: keyof WebConsoleCapabilities;
  /** Starts with a `MainTopBar`. It stays mounted once it was opened, so it keeps what was typed into it. */
  Screen: ComponentType;
  shortcut?: ShortcutAction;
  /** Its button in the sidebar; lower orders stand higher. Tasks have none: the sidebar lists them. */
  sidebar?: { label: TextKey; icon: ReactNode; order: number };
}

/** What a view can ask of the frame around it. */
export interface FrameCommands {
  /** Also closes the settings. */
  showView(key: string): void;
  showSettings(request?: SettingsRequest): void;
  newTask(): void;
  toggleSidebar(): void;
  expandSidebar(): void;
  isSidebarCollapsed: boolean;
}

const FrameContext = createContext<FrameCommands | null>(null);
export const FrameProvider = FrameContext.Provider;

export function useFrame(): FrameCommands {
  const frame = useContext(FrameContext);
  if (!frame) throw new Error('There is no frame around this view.');
  return frame;
}
