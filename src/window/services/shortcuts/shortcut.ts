/**
 * Shortcuts are stored as text: "CommandOrControl+Shift+B". `CommandOrControl` is Cmd on macOS and Ctrl elsewhere, and
 * matches either. The plus sign itself cannot be a key.
 */
export interface ParsedShortcut {
  /** The key's name in keyboard events, in lower case. */
  key: string;
  alt: boolean;
  ctrl: boolean;
  shift: boolean;
  meta: boolean;
  commandOrControl: boolean;
}

export type ShortcutEvent = Pick<KeyboardEvent, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

export interface ShortcutOptions {
  isMac: boolean;
}

type Modifier = Exclude<keyof ParsedShortcut, 'key'>;

const MODIFIERS: ReadonlyMap<string, Modifier> = new Map([
  ['commandorcontrol', 'commandOrControl'],
  ['cmd', 'meta'],
  ['ctrl', 'ctrl'],
  ['alt', 'alt'],
  ['option', 'alt'],
  ['shift', 'shift'],
]);

/** The names that the recorder writes, and those of keyboard events. */
const KEY_ALIASES: ReadonlyMap<string, string> = new Map([
  ['up', 'arrowup'],
  ['down', 'arrowdown'],
  ['left', 'arrowleft'],
  ['right', 'arrowright'],
  ['esc', 'escape'],
  ['space', ' '],
]);

export const splitShortcut = (shortcut: string): string[] =>
  shortcut
    .split('+')
    .map(token => token.trim())
    .filter(Boolean);

export const modifierOf = (token: string) => MODIFIERS.get(token.toLowerCase());

export function normalizeKey(key: string): string {
  const name = key.toLowerCase();
  return KEY_ALIASES.get(name) ?? name;
}

/** Returns nothing for a text without a key. */
export function parseShortcut(shortcut?: string): ParsedShortcut | undefined {
  const parsed = { key: '', alt: false, ctrl: false, shift: false, meta: false, commandOrControl: false };
  for (const token of splitShortcut(shortcut ?? '')) {
    const modifier = modifierOf(token);
    if (modifier) parsed[modifier] = true;
    else parsed.key = normalizeKey(token);
  }
  return parsed.key ? parsed : undefined;
}

export function matchesShortcut(event: ShortcutEvent, shortcut?: string): boolean {
  const parsed = parseShortcut(shortcut);
  if (!parsed || normalizeKey(event.key) !== parsed.key) return false;
  if (event.altKey !== parsed.alt || event.shiftKey !== parsed.shift) return false;
  if (parsed.commandOrControl) return event.ctrlKey || event.metaKey;
  return event.ctrlKey === parsed.ctrl && event.metaKey === parsed.meta;
}

/** Two shortcuts with the same signature are triggered by the same keys. */
export function getShortcutConflictSignature(shortcut: string, { isMac }: ShortcutOptions): string | undefined {
  const parsed = parseShortcut(shortcut);
  if (!parsed) return undefined;
  const ctrl = parsed.ctrl || (parsed.commandOrControl && !isMac);
  const meta = parsed.meta || (parsed.commandOrControl && isMac);
  return [parsed.key, parsed.alt && 'alt', parsed.shift && 'shift', ctrl && 'ctrl', meta && 'meta']
    .map(field => field || '')
    .join('|');
}
