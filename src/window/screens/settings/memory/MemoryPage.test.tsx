// @vitest-environment happy-dom
import { typeInto } from '@support/typeInto';
import { type Handlers, installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SettingsDialog } from '../SettingsDialog';
import { isLongEntry } from './EntryRow';

// React expects this flag wherever `act` is used, and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let root: Root;
/**
 * Plays the memory file: the bridge handlers below read and change it, and each test starts with
 * one note.
 */
let notes: string[];
let onClose: ReturnType<typeof vi.fn<() => void>>;

/**
 * The text doubles as the id, so correcting a note also changes its id.
 */
const entries = () => notes.map(text => ({ id: text, text }));

/**
 * Opens the settings on the memory page. Handlers passed in are spread last and so replace the
 * defaults of the same name, which lets a test refuse single calls.
 */
async function open(handlers: Handlers = {}) {
  installTestBridge({
    'cowork:memory:listEntries': () => ({ success: true, entries: entries() }),
    'cowork:memory:getStats': () => ({ success: true, stats: { total: notes.length } }),
    'cowork:memory:createEntry': ({ text }) => {
      notes.push(text);
      return { success: true, entry: { id: text, text } };
    },
    'cowork:memory:updateEntry': ({ id, text }) => {
      // `id` is the old text here, so its index is where the new text belongs.
      notes[notes.indexOf(id)] = text;
      return { success: true, entry: { id: text, text } };
    },
    'cowork:memory:readRaw': () => ({ success: true, content: notes.join('\n') }),
    ...handlers,
  });
  await act(async () =>
    root.render(
      <Provider store={store}>
        <SettingsDialog initialTab="coworkMemory" onClose={onClose} />
      </Provider>,
    ),
  );
}

beforeEach(() => {
  // The tests find fields and buttons by their English labels.
  i18nService.setLanguage('en', { persist: false });
  notes = ['Drinks tea'];
  onClose = vi.fn<() => void>();
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(async () => {
  // Unmounting comes before the body is emptied, so that React removes its own nodes and runs its
  // cleanups first.
  await act(async () => root.unmount());
  document.body.replaceChildren();
});

/**
 * Is null at run time while no such text area is drawn, despite the `!`. The test of refused
 * changes relies on that to see whether it must open the editor first.
 */
const field = (label: string) => document.querySelector<HTMLTextAreaElement>(`textarea[aria-label="${label}"]`)!;
const write = (label: string, value: string) => typeInto(field(label), value);
/**
 * Compares the whole name, so "Edit" doesn't hit "Edit as text". With several matches the first in
 * the document is pressed.
 */
const press = (name: string) =>
  act(async () =>
    [...document.querySelectorAll('button')]
      .find(button => button.textContent === name || button.getAttribute('aria-label') === name)!
      .click(),
  );
const alert = () => document.querySelector('[role="alert"]')?.textContent;
const refuse = () => ({ success: false, error: 'MEMORY.md is a folder' });

test('notes are added and corrected, and one that was not added yet is stored with the settings', async () => {
  await open();
  await press('Edit');
  await write('Edit', 'Drinks green tea');
  await press('Save');
  // The spaces around the note are expected to be gone once it is stored.
  await write('Add something to remember', ' Likes short answers ');
  await press('Add');
  await write('Add something to remember', 'Lives in Wuhan');
  // The last note was typed but not added. Pressing the last footer button must store it before
  // the dialog closes.
  await act(async () =>
    [...document.querySelectorAll('footer button')].at(-1)!.dispatchEvent(new MouseEvent('click', { bubbles: true })),
  );
  expect(notes).toEqual(['Drinks green tea', 'Likes short answers', 'Lives in Wuhan']);
  expect(onClose).toHaveBeenCalledOnce();
});

test('a refused change says why, and the text stays where it was written', async () => {
  await open({
    'cowork:memory:createEntry': refuse,
    'cowork:memory:updateEntry': refuse,
    'cowork:memory:writeRaw': refuse,
  });
  // The field for a new note is there from the start, the other two open by the button of the same
  // name. Editing as text comes last because it replaces the list.
  for (const [label, button] of [
    ['Add something to remember', 'Add'],
    ['Edit', 'Save'],
    ['Edit as text', 'Save text'],
  ] as const) {
    if (!field(label)) await press(label);
    await write(label, 'Drinks coffee');
    await press(button);
    expect(alert()).toContain('MEMORY.md is a folder');
    expect(field(label).value).toBe('Drinks coffee');
  }
});

test('a memory that cannot be read is not taken for an empty one', async () => {
  await open({ 'cowork:memory:listEntries': refuse });
  expect(alert()).toContain('MEMORY.md is a folder');
  expect(document.body.textContent).not.toContain('Nothing yet');
});

test.each([
  ['a'.repeat(240), false],
  ['a'.repeat(241), true],
  ['a\nb\nc', false],
  ['a\nb\nc\nd', true],
])('only notes of more than three lines or 240 characters are cut', (text, isLong) => {
  expect(isLongEntry(text)).toBe(isLong);
});

test('edited text keeps what an agent adds meanwhile, and replaces other changes only when told twice', async () => {
  const written: string[] = [];
  await open({
    'cowork:memory:writeRaw': ({ content }) => {
      // Records the text without touching `notes`, so later reads still return what the test put
      // there.
      written.push(content);
      return { success: true };
    },
  });
  await press('Edit as text');
  await write('Edit as text', 'Drinks coffee');
  // The file now reads "Drinks tea", "Lives in Wuhan". It still begins with the text that was
  // opened, so the new line is appended to the edited text.
  notes.push('Lives in Wuhan');
  await press('Save text');
  expect(written).toEqual(['Drinks coffee\nLives in Wuhan']);

  await press('Edit as text');
  await write('Edit as text', 'Drinks water');
  // The file no longer begins with what was opened, so the first save is refused and nothing is
  // written.
  notes = ['Drinks milk'];
  await press('Save text');
  expect(alert()).toContain('an agent has changed the memory meanwhile');
  expect(written).toHaveLength(1);
  // The refusal made "Drinks milk" the new basis for comparison, so the same text now goes
  // through.
  await press('Save text');
  expect(written.at(-1)).toBe('Drinks water');
});
