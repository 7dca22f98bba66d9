// @vitest-environment happy-dom
import type { AppConfig } from '@shared/app/appConfig';
import { findButton, openSettings, pressButton } from '@support/settingsDialog';
import { act } from 'react';
import { expect, test } from 'vitest';

/** Presses a key where the focus is. */
const key = (key: string, modifiers: KeyboardEventInit = {}) =>
  act(async () => {
    // Cancelable, so that preventDefault takes effect, and bubbling, so that handlers above the
    // focused element get it as they would a real key press.
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers });
    document.activeElement!.dispatchEvent(event);
  });
const record = (command: string) => pressButton(`Change the shortcut of "${command}"`);
const isRecording = () => !!findButton('Press the keys');

test('the next keys are the new shortcut, unless another command has them', async () => {
  const { stored } = await openSettings('shortcuts');
  await record('Next agent');
  // Neither Shift alone nor Shift+A is taken as a shortcut, so the recorder goes on waiting after
  // both.
  await key('Shift', { shiftKey: true });
  await key('A', { shiftKey: true });
  expect(isRecording()).toBe(true);
  // Ctrl+K is complete and ends the recording, but the page refuses it because another command has
  // it.
  await key('k', { ctrlKey: true });
  expect(isRecording()).toBe(false);
  expect(document.querySelector('[role="status"]')?.textContent).toBe(
    'Ctrl+K is already used by "Go to the message field"',
  );

  // Clearing the other command frees Ctrl+K among the unsaved edits, so the next recording can
  // take it before anything is saved. Backspace clears even with Ctrl held, since the recorder
  // looks at the key alone.
  await record('Go to the message field');
  await key('Backspace', { ctrlKey: true });
  await record('Next agent');
  await key('k', { ctrlKey: true });
  // An accepted shortcut clears the banners, and the earlier conflict goes with them.
  expect(document.querySelector('[role="status"]')).toBeNull();
  await pressButton('Save');
  // One save stores both edits. The cleared command is kept as an empty text, not as a missing
  // entry.
  expect((stored.app_config as AppConfig).shortcuts).toMatchObject({ nextAgent: 'Ctrl+K', focusPrompt: '' });
});

test('Escape ends the recording only, and the focus returns to where it began', async () => {
  const { onClose } = await openSettings('shortcuts');
  await record('Search');
  await key('Escape');
  expect(isRecording()).toBe(false);
  expect(onClose).not.toHaveBeenCalled();
  expect(document.activeElement).toBe(findButton('Change the shortcut of "Search"'));
  // This time a press outside the field ends the recording, without Escape or the cancel button.
  await record('Search');
  await act(
    async () => void document.querySelector('h3')!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true })),
  );
  expect(isRecording()).toBe(false);
});

// A command that opens a settings page gets a row only if a page of the dialog lists its action.
test('only settings pages that exist have a shortcut', async () => {
  await openSettings('shortcuts');
  expect(findButton('Change the shortcut of "Settings: About"')).toBeDefined();
  expect(findButton('Change the shortcut of "Settings: Chat platforms"')).toBeUndefined();
});
