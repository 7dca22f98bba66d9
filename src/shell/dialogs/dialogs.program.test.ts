import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { removeFolder, startTestShell, type TestShell } from '@support/shell';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ShellWindow } from '../types';

let started: TestShell;
let window: ShellWindow;
let page: Page;
let folder: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
  mkdirSync(join(folder, 'inner'));
  for (const name of ['a.txt', 'b.md', 'c.txt', '.hidden.txt']) writeFileSync(join(folder, name), name);
  started = await startTestShell();
  window = await started.open();
  page = await started.look();
});
afterAll(async () => {
  await started.close();
  await removeFolder(folder);
});

/** Presses one key after the other, once the dialog has drawn what the last one did. */
async function press(...keys: string[]) {
  const settle = () => new Promise(resolve => setTimeout(resolve, 120));
  await settle();
  for (const key of keys) {
    if (key.startsWith('Shift+')) await page.keyboard.down('Shift');
    await page.keyboard.press(key.replace('Shift+', '') as 'Enter');
    await page.keyboard.up('Shift');
    await settle();
  }
}

const text = [{ name: 'Text', extensions: ['txt'] }];

test('files and folders are chosen by keyboard', async () => {
  const { dialogs } = started.shell;
  const file = dialogs.open({ owner: window, kind: 'file', startPath: folder, filters: text });
  await press('c', 'Enter');
  expect(await file).toEqual([join(folder, 'c.txt')]);

  const files = dialogs.open({ kind: 'files', startPath: folder, filters: text });
  await press('End', 'Shift+Home', 'Enter');
  expect(await files).toEqual([join(folder, 'a.txt'), join(folder, 'c.txt')]);

  const inner = dialogs.open({ kind: 'directory', startPath: folder });
  await press('ArrowDown', 'Enter', 'Tab', 'Tab', 'Tab', 'Enter');
  expect(await inner).toEqual([join(folder, 'inner')]);

  const none = dialogs.open({ kind: 'file', startPath: folder });
  await press('Escape');
  expect(await none).toEqual([]);
});

test.each(['a.txt', 'a'])('saving "%s" over a file asks first', async name => {
  const saved = started.shell.dialogs.save({ path: join(folder, name), filters: text });
  let answered = false;
  saved.then(() => {
    answered = true;
  });
  await press('Enter');
  expect(answered).toBe(false);
  await press('Enter');
  expect(await saved).toBe(join(folder, 'a.txt'));
});

test('a message answers with its button, and leaves the focus where it was', async () => {
  await page.focus('#draft');
  const buttons = ['Retry', 'Cancel'];
  const ask = () =>
    started.shell.dialogs.message({ type: 'warning', title: 'Offline', message: 'No way out.', buttons });
  const first = ask();
  await press('Tab', 'Enter');
  expect(await first).toEqual({ response: 1, checkboxChecked: false });
  const second = ask();
  await press('Enter');
  expect((await second).response).toBe(0);
  expect(await page.evaluate('document.activeElement.id')).toBe('draft');
});

test('a dialog whose page goes counts as cancelled, and the disk is closed to pages without one', async () => {
  const open = started.shell.dialogs.open({ kind: 'file', startPath: folder });
  await press();
  window.page.reload();
  expect(await open).toEqual([]);
  await new Promise<void>(resolve => window.page.on('loaded', resolve));
  await expect(window.page.run(`link.invoke('@listFolder', 1, '/')`)).rejects.toThrow('closed');
});

test('a path typed as the name asks before it saves over a file, too', async () => {
  writeFileSync(join(folder, 'inner', 'old.txt'), 'old');
  const saved = started.shell.dialogs.save({ owner: window, path: join(folder, 'new.txt') });
  let answered = false;
  saved.then(() => {
    answered = true;
  });
  await press('Tab', 'Shift+Tab');
  await page.keyboard.type('inner/old.txt');
  await press('Enter', 'Enter');
  expect(answered).toBe(false);
  await press('Enter');
  expect(await saved).toBe(join(folder, 'inner', 'old.txt'));
});

test('the dialog below another one has the focus again when that one has been left', async () => {
  const below = started.shell.dialogs.open({ owner: window, kind: 'file', startPath: folder });
  await press();
  const above = started.shell.dialogs.message({ type: 'info', title: '', message: 'First this', buttons: ['OK'] });
  await press('Escape');
  expect((await above).response).toBe(0);
  await press('c', 'Enter');
  expect(await below).toEqual([join(folder, 'c.txt')]);
});
