import { defaultShortcuts, type ShortcutAction } from '@shared/app/shortcuts';
import { configService } from '@window/services/config';
import { matchesShortcut } from '@window/services/shortcuts/shortcut';
import { isTextEditingActive } from '@window/services/shortcuts/textEditing';
import { useEffect, useRef } from 'react';
import type { FrameCommands } from '../mainView';
import { listFrameShortcuts } from './actions';

export interface FrameState {
  isSettingsOpen: boolean;
  /** A dialog waits for the user's answer. */
  isBlocked: boolean;
}

/** The only shortcuts that work while the settings are open. */
const IN_SETTINGS: readonly ShortcutAction[] = ['showShortcuts'];

/** Keys pressed anywhere in the window, except where they write text. */
export function useGlobalShortcuts(frame: FrameCommands, state: FrameState): void {
  const latest = useRef({ frame, state });
  latest.current = { frame, state };

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const { frame, state } = latest.current;
      if (event.repeat || isRecordingShortcut() || isTextEditingActive()) return;
      if (!state.isSettingsOpen && (state.isBlocked || hasDialog())) return;

      // Read at each press, so that a changed binding counts at once.
      const bindings: Record<string, string> = { ...defaultShortcuts, ...configService.getConfig().shortcuts };
      const match = listFrameShortcuts().find(
        ([action]) =>
          (!state.isSettingsOpen || IN_SETTINGS.includes(action)) && matchesShortcut(event, bindings[action]),
      );
      if (!match) return;
      event.preventDefault();
      match[1](frame);
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, []);
}

const isRecordingShortcut = () => !!document.activeElement?.closest('[data-shortcut-input]');

const hasDialog = () => !!document.querySelector('[aria-modal="true"]');
