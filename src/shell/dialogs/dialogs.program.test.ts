/*
 * Plays through the shell's dialogs by keyboard in a running program, and reads what is on the
 * screen from the accessibility tree. One shell, one window and one folder serve all tests in
 * turn, so each test has to finish its dialogs. A dialog is opened without awaiting it, `see`
 * waits until it is there, keys are pressed, and only then is the answer awaited. Awaiting it
 * earlier would block the test, since no key would ever be pressed.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { removeFolder, startTestShell, type TestShell } from '@support/shell';
import { until } from '@support/until';
import type { KeyInput, Page, SerializedAXNode } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ShellWindow } from '../types';

let started: TestShell;
let window: ShellWindow;
let page: Page;
let folder: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
  mkdirSync(join(folder, 'inner'));
  // The filter for texts leaves out `b.md`, so `c.txt` is the last entry in filtered lists.
  for (const name of ['a.txt', 'b.md', 'c.txt', '.hidden.txt']) writeFileSync(join(folder, name), name);
  started = await startTestShell();
  window = await started.open();
  page = await started.look();
});
afterAll(async () => {
  await started.close();
  await removeFolder(folder);
});

/** What a screen reader finds in the window, such as `button "Open" focused`. */
async function sights(): Promise<string[]> {
  const found: string[] = [];
  const collect = ({ role, name, value, selected, focused, children = [] }: SerializedAXNode) => {
    // Absent parts are false, empty or undefined and drop out, so a plain button gives `button
    // "Open"` without further words.
    const parts = [role, `"${name}"`, value && `= ${value}`, selected && 'selected', focused && 'focused'];
    found.push(parts.filter(Boolean).join(' '));
    children.forEach(collect);
  };
  // By default the snapshot leaves out nodes it finds uninteresting; here the whole tree is
  // searched.
  collect((await page.accessibility.snapshot({ interestingOnly: false }))!);
  return found;
}

/** Waits until all of this is in the window. */
const see = (...wanted: (string | RegExp)[]) =>
  until(async () => {
    const found = await sights();
    // A string has to equal the whole line, so `button "Retry"` doesn't match while that button is
    // focused. A pattern may match a part. All wanted lines must be in the same snapshot.
    return wanted.every(sight => found.some(each => (sight instanceof RegExp ? sight.test(each) : each === sight)));
  }, wanted.join(', '));

const press = (key: KeyInput) => page.keyboard.press(key);
async function pressWithShift(key: KeyInput) {
  await page.keyboard.down('Shift');
  await press(key);
  await page.keyboard.up('Shift');
}

/** A chosen file or folder; its size and date belong to what is read out. */
const chosen = (name: string) => new RegExp(`^option "${name} .* selected`);
/**
 * Includes the focus, so waiting for it also ensures that the next keys reach the list.
 */
const LIST = 'listbox "Folder contents" focused';
const text = [{ name: 'Text', extensions: ['txt'] }];

test('files and folders are chosen by keyboard', async () => {
  const { dialogs } = started.shell;
  const file = dialogs.open({ owner: window, kind: 'file', startPath: folder, filters: text });
  await see(LIST);
  await press('c');
  await see(chosen('c.txt'));
  await press('Enter');
  expect(await file).toEqual([join(folder, 'c.txt')]);

  const files = dialogs.open({ kind: 'files', startPath: folder, filters: text });
  await see(LIST);
  await press('End');
  // Extends the selection from the last entry up to the first, which takes in the folder `inner`.
  await pressWithShift('Home');
  await see(chosen('inner'), chosen('a.txt'), chosen('c.txt'));
  await press('Enter');
  // The folder was selected too, but only files are returned.
  expect(await files).toEqual([join(folder, 'a.txt'), join(folder, 'c.txt')]);

  const inner = dialogs.open({ kind: 'directory', startPath: folder });
  await see(LIST);
  await press('ArrowDown');
  await see('button "Choose “inner”"');
  // Enter on a selected folder goes into it instead of choosing it, so the path and the button
  // change.
  await press('Enter');
  await see(`textbox "Path" = ${join(folder, 'inner')}`, 'button "Choose this folder"');
  for (let stop = 0; stop < 3; stop++) await press('Tab');
  await see('button "Choose this folder" focused');
  await press('Enter');
  expect(await inner).toEqual([join(folder, 'inner')]);

  const none = dialogs.open({ kind: 'file', startPath: folder });
  await see(LIST);
  await press('Escape');
  // Cancelling gives an empty list, not a rejection.
  expect(await none).toEqual([]);
});

test('the button means the path that was typed, and names one that does not exist', async () => {
  const { dialogs } = started.shell;
  const focused = async () => (await sights()).find(sight => sight.endsWith('focused'));
  const tabTo = async (wanted: RegExp, step: (key: KeyInput) => Promise<void>) => {
    // Stops as soon as the focused line matches, and presses nothing if it does already.
    for (let stop = await focused(); !wanted.test(stop ?? ''); ) {
      await step('Tab');
      const before = stop;
      // The focus moves some time after the key. While it is still on the old stop, `find` gives
      // undefined and the wait goes on; without it, Tab could be pressed once too often.
      stop = await until(async () => [await focused()].find(now => now !== before), `another stop than ${before}`);
    }
  };
  const typePath = async (typed: string) => {
    await tabTo(/^textbox "Path"/, pressWithShift);
    await page.keyboard.down('Control');
    // Selects the old path, so that the typed one replaces it.
    await press('a');
    await page.keyboard.up('Control');
    await page.keyboard.type(typed);
    await tabTo(/^button "(Choose|Open)/, press);
    await press('Enter');
  };

  // Gives the focus a known place in the page, to which it must return after the dialog.
  await page.focus('#draft');
  const inner = dialogs.open({ kind: 'directory', startPath: folder });
  await see(LIST);
  const wrong = join(folder, 'iner');
  await typePath(wrong);
  await see(new RegExp(`“${wrong}” does not exist`));
  // Leaves the message about the missing folder, so that a path can be typed again.
  await press('Enter');
  await typePath(join(folder, 'inner'));
  expect(await inner).toEqual([join(folder, 'inner')]);
  // The cursor has followed the focus, so the next letters arrive where the user was writing.
  await page.keyboard.type('on');
  expect(await page.$eval('#draft', field => (field as HTMLTextAreaElement).value)).toBe('on');
  // Removes the two letters, so that the field is left as it was found.
  for (let letter = 0; letter < 2; letter++) await press('Backspace');

  const file = dialogs.open({ kind: 'file', startPath: folder });
  await see(LIST);
  await typePath(join(folder, 'inner'));
  // Where a file is wanted, a typed folder is no answer: the dialog goes into it and puts the
  // focus on the list.
  await see(`textbox "Path" = ${join(folder, 'inner')}`, LIST);
  await press('Escape');
  expect(await file).toEqual([]);
});

// The name `a` gets the extension of the filter, so it means the existing `a.txt` and brings the
// same question.
test.each(['a.txt', 'a'])('saving "%s" over a file asks first', async name => {
  const saved = started.shell.dialogs.save({ path: join(folder, name), filters: text });
  await see(`textbox "File name" = ${name} focused`);
  await press('Enter');
  await see('button "Replace"');
  // The line above matches the button only without the focus, so this Enter confirms from
  // elsewhere in the dialog.
  await press('Enter');
  expect(await saved).toBe(join(folder, 'a.txt'));
});

test('a message answers with its button, and leaves the focus where it was', async () => {
  await page.focus('#draft');
  const buttons = ['Retry', 'Cancel'];
  const ask = () =>
    started.shell.dialogs.message({ type: 'warning', title: 'Offline', message: 'No way out.', buttons });
  const first = ask();
  await see('button "Retry" focused');
  await press('Tab');
  await press('Enter');
  // The response is the index of the button: one Tab leads from `Retry`, 0, to `Cancel`, 1.
  expect(await first).toEqual({ response: 1, checkboxChecked: false });
  const second = ask();
  await see('button "Retry" focused');
  await press('Enter');
  expect((await second).response).toBe(0);
  expect(await page.evaluate('document.activeElement.id')).toBe('draft');
});

test('Escape empties a search field and is kept from the browser everywhere else', async () => {
  const fate = await page.evaluate(() => {
    const press = (target: Element) => {
      const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
      target.dispatchEvent(event);
      // Listeners have run when `dispatchEvent` returns, so the result can be read at once. It
      // could not become true if the event were not cancelable.
      return event.defaultPrevented;
    };
    const search = document.body.appendChild(Object.assign(document.createElement('input'), { type: 'search' }));
    const empty = press(search);
    search.value = 'x';
    const filled = press(search);
    search.remove();
    return { empty, filled, body: press(document.body) };
  });
  // True means that the browser doesn't get the key. Only the filled search field leaves it to the
  // browser, which then empties the field.
  expect(fate).toEqual({ empty: true, filled: false, body: true });
});

test('a dialog whose page goes counts as cancelled, and the disk is closed to pages without one', async () => {
  const open = started.shell.dialogs.open({ kind: 'file', startPath: folder });
  await see(LIST);
  window.page.reload();
  expect(await open).toEqual([]);
  // The reload isn't awaited above, and the new page must be there before it can run anything.
  await new Promise<void>(resolve => window.page.on('loaded', resolve));
  await expect(window.page.run(`link.invoke('@listFolder', 1, '/')`)).rejects.toThrow('closed');
});

test('a path typed as the name asks before it saves over a file, too', async () => {
  writeFileSync(join(folder, 'inner', 'old.txt'), 'old');
  const saved = started.shell.dialogs.save({ owner: window, path: join(folder, 'new.txt') });
  await see('textbox "File name" = new.txt focused');
  await press('Tab');
  // Leaving the field and coming back by keyboard selects its text, so typing replaces `new.txt`.
  await pressWithShift('Tab');
  await page.keyboard.type('inner/old.txt');
  await press('Enter');
  // The first Enter only follows the typed path: the dialog goes to `inner` and keeps `old.txt` as
  // the name. The second asks about the file, and the third confirms.
  await see('textbox "File name" = old.txt focused');
  await press('Enter');
  await see('button "Replace"');
  await press('Enter');
  expect(await saved).toBe(join(folder, 'inner', 'old.txt'));
});

test('the dialog below another one has the focus again when that one has been left', async () => {
  const below = started.shell.dialogs.open({ owner: window, kind: 'file', startPath: folder });
  await see(LIST);
  const above = started.shell.dialogs.message({ type: 'info', title: '', message: 'First this', buttons: ['OK'] });
  await see('button "OK" focused');
  await press('Escape');
  // Escape counts as the only button here, so the response is 0.
  expect((await above).response).toBe(0);
  await see(LIST);
  // Selecting by letter shows that keys really reach the lower dialog again.
  await press('c');
  await see(chosen('c.txt'));
  await press('Enter');
  expect(await below).toEqual([join(folder, 'c.txt')]);
});
