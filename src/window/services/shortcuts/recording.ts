import { formatKeyForDisplay } from './display';
import type { ShortcutEvent, ShortcutOptions } from './shortcut';

/** Modifiers, and the sign that joins the parts of a shortcut. */
const NO_KEYS = ['Meta', 'Control', 'Alt', 'Shift', '+'];

/** The operating system takes these before the program sees them, or they end it. */
const RESERVED_ON_MAC = ['Cmd+Q', 'Cmd+H', 'Cmd+M', 'Cmd+Tab', 'Cmd+Space', 'Cmd+Option+Esc'];
const RESERVED_ELSEWHERE = ['Alt+Tab', 'Alt+F4', 'Alt+Space', 'Ctrl+Alt+Delete'];

/** The shortcut that a key press stands for. Nothing while only modifiers are down, for plain typing and reserved keys. */
export function formatShortcutFromEvent(event: ShortcutEvent, { isMac }: ShortcutOptions): string | undefined {
  if (NO_KEYS.includes(event.key) || !(event.metaKey || event.ctrlKey || event.altKey)) return undefined;
  const shortcut = [
    event.metaKey && 'Cmd',
    event.ctrlKey && 'Ctrl',
    event.altKey && (isMac ? 'Option' : 'Alt'),
    event.shiftKey && 'Shift',
    formatKeyForDisplay(event.key),
  ]
    .filter(Boolean)
    .join('+');
  return (isMac ? RESERVED_ON_MAC : RESERVED_ELSEWHERE).includes(shortcut) ? undefined : shortcut;
}
