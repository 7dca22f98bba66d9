// @vitest-environment happy-dom
import { defaultShortcuts, ShortcutAction } from '@shared/app/shortcuts';
import { describe, expect, test } from 'vitest';
import { SHORTCUT_COMMANDS } from './commands';
import { findConflictingAction } from './conflicts';
import { formatShortcutForDisplay } from './display';
import { formatShortcutFromEvent } from './recording';
import { getShortcutConflictSignature, matchesShortcut, parseShortcut } from './shortcut';
import { isTextEditingActive } from './textEditing';

/**
 * Modifiers that are not named become false, not undefined, because the matcher compares them
 * strictly with the parsed booleans.
 */
const press = (key: string, ...modifiers: ('alt' | 'ctrl' | 'meta' | 'shift')[]) => ({
  key,
  altKey: modifiers.includes('alt'),
  ctrlKey: modifiers.includes('ctrl'),
  metaKey: modifiers.includes('meta'),
  shiftKey: modifiers.includes('shift'),
});

// Modifiers must fit exactly, so Shift+B does not match while Ctrl is held too. The exception is
// CommandOrControl, which accepts Ctrl, Meta or both.
test.each([
  ['Ctrl+K', press('k', 'ctrl'), true],
  ['Ctrl+K', press('k', 'meta'), false],
  ['CommandOrControl+K', press('k', 'meta'), true],
  ['CommandOrControl+K', press('k', 'ctrl', 'meta'), true],
  ['commandorcontrol + Shift + b', press('B', 'ctrl', 'shift'), true],
  ['Shift+B', press('B', 'ctrl', 'shift'), false],
  ['Alt+Up', press('ArrowUp', 'alt'), true],
  ['Ctrl+Space', press(' ', 'ctrl'), true],
  ['Esc', press('Escape'), true],
  ['Ctrl+Shift', press('Shift', 'ctrl', 'shift'), false],
  ['', press('a'), false],
])('%j pressed as %j: %s', (shortcut, event, matches) => {
  expect(matchesShortcut(event, shortcut)).toBe(matches);
});

test('takes the last key and knows when there is none', () => {
  // Each token that is no modifier overwrites the key before it, so B replaces A.
  expect(parseShortcut('A+B')?.key).toBe('b');
  expect(parseShortcut('Ctrl+Shift')).toBeUndefined();
});

// A signature lists key, alt, shift, ctrl and meta in this order, and an unused field stays empty.
// CommandOrControl+Shift+B thus ends in "meta" on macOS and has "ctrl" one field earlier
// elsewhere.
test.each([
  ['CommandOrControl+Shift+B', 'Cmd+Shift+B', 'Ctrl+Shift+B', 'b||shift||meta', 'b||shift|ctrl|'],
  ['Cmd+k', 'Cmd+K', 'Cmd+K', 'k||||meta', 'k||||meta'],
  ['Alt+/', 'Option+/', 'Alt+/', '/|alt|||', '/|alt|||'],
  ['CommandOrControl+,', 'Cmd+,', 'Ctrl+,', ',||||meta', ',|||ctrl|'],
  ['Ctrl+pageup', 'Ctrl+PageUp', 'Ctrl+PageUp', 'pageup|||ctrl|', 'pageup|||ctrl|'],
  ['', '', '', undefined, undefined],
])('%j reads %s on macOS and %s elsewhere', (shortcut, mac, other, macSignature, signature) => {
  expect(formatShortcutForDisplay(shortcut, { isMac: true })).toBe(mac);
  expect(formatShortcutForDisplay(shortcut, { isMac: false })).toBe(other);
  expect(getShortcutConflictSignature(shortcut, { isMac: true })).toBe(macSignature);
  expect(getShortcutConflictSignature(shortcut, { isMac: false })).toBe(signature);
});

describe('recording', () => {
  // The last four give nothing for different reasons: Shift alone is plain typing, Control is only
  // a modifier, the plus sign joins the parts, and Alt+F4 is reserved.
  test.each([
    [press('k', 'meta', 'shift'), 'Cmd+Shift+K'],
    [press('ArrowUp', 'alt', 'ctrl'), 'Ctrl+Alt+Up'],
    [press('F5', 'ctrl'), 'Ctrl+F5'],
    [press(' ', 'ctrl'), 'Ctrl+Space'],
    [press('A', 'shift'), undefined],
    [press('Control', 'ctrl'), undefined],
    [press('+', 'ctrl', 'shift'), undefined],
    [press('F4', 'alt'), undefined],
  ])('%j gives %s', (event, shortcut) => {
    expect(formatShortcutFromEvent(event, { isMac: false })).toBe(shortcut);
    // What was recorded has to match the press it came from. "Ctrl+Alt+Up" does so because "Up" is
    // an alias of "arrowup".
    if (shortcut) expect(matchesShortcut(event, shortcut)).toBe(true);
  });
});

test('finds the action that already has the keys', () => {
  const conflict = (action: ShortcutAction, shortcut: string, isMac: boolean) =>
    findConflictingAction(action, shortcut, defaultShortcuts, { isMac });
  // The same text can clash on one system only: the default of focusPrompt resolves to Cmd on
  // macOS and to Ctrl elsewhere.
  expect(conflict('nextAgent', 'Cmd+K', true)).toBe('focusPrompt');
  expect(conflict('nextAgent', 'Ctrl+K', true)).toBeUndefined();
  expect(conflict('nextAgent', 'Ctrl+K', false)).toBe('focusPrompt');
  // An action does not clash with its own keys.
  expect(conflict('focusPrompt', 'Ctrl+K', false)).toBeUndefined();
  expect(conflict('nextAgent', '', false)).toBeUndefined();
});

test('offers every action once', () => {
  // Sorted on both sides, since the groups follow the window's order and not that of
  // ShortcutAction.
  expect([...SHORTCUT_COMMANDS.keys()].sort()).toEqual(Object.values(ShortcutAction).sort());
});

test('leaves keys to fields that take text', () => {
  document.body.innerHTML = '<input type="checkbox" id="box"><button id="button"></button>';
  // Nothing has the focus yet, so the active element is the body, which is not editable.
  expect(isTextEditingActive()).toBe(false);
  document.getElementById('box')!.focus();
  // The check goes by tag name, so an input of this type counts as well.
  expect(isTextEditingActive()).toBe(true);
  document.getElementById('button')!.focus();
  expect(isTextEditingActive()).toBe(false);
});
