/*
 * Turns stored shortcuts and single keys into the names that users read.
 */
import { modifierOf, normalizeKey, type ShortcutOptions, splitShortcut } from './shortcut';

/**
 * The recorder builds shortcuts from these names, so each must lead back to its key through
 * normalizeKey: "Esc" does by an alias, "PageUp" by lower case.
 */
const KEY_NAMES: ReadonlyMap<string, string> = new Map([
  [' ', 'Space'],
  ['escape', 'Esc'],
  ['enter', 'Enter'],
  ['backspace', 'Backspace'],
  ['delete', 'Delete'],
  ['tab', 'Tab'],
  ['arrowup', 'Up'],
  ['arrowdown', 'Down'],
  ['arrowleft', 'Left'],
  ['arrowright', 'Right'],
  ['pageup', 'PageUp'],
  ['pagedown', 'PageDown'],
  ['home', 'Home'],
  ['end', 'End'],
  ['insert', 'Insert'],
]);

export function formatKeyForDisplay(key: string): string {
  // "k" becomes "K", while a longer unknown name such as "F5" stays as it is.
  return KEY_NAMES.get(normalizeKey(key)) ?? (key.length === 1 ? key.toUpperCase() : key);
}

export function formatShortcutForDisplay(shortcut: string, { isMac }: ShortcutOptions): string {
  const names = {
    commandOrControl: isMac ? 'Cmd' : 'Ctrl',
    meta: 'Cmd',
    ctrl: 'Ctrl',
    alt: isMac ? 'Option' : 'Alt',
    shift: 'Shift',
  };
  // Tokens keep their stored order.
  return splitShortcut(shortcut)
    .map(token => {
      const modifier = modifierOf(token);
      return modifier ? names[modifier] : formatKeyForDisplay(token);
    })
    .join('+');
}
