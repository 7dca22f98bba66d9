/*
 * Checks the folder functions on real temporary directories, and two rules of the page that draws
 * the dialogs: which names pass a file type and which button Escape stands for.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { passes } from '../page/dialogs/fileDialog';
import { escapeButton } from '../page/dialogs/messageBox';
import { createFolder, listFolder, startOf } from './folders';

test('a folder is listed folders first, names as people sort them', async () => {
  const root = mkdtempSync(join(tmpdir(), 'folders-'));
  // By character codes, the order would be file10, file2, Älter. People expect Ä near A, and 2
  // before 10.
  for (const name of ['file10.txt', 'file2.txt', 'Älter.md']) writeFileSync(join(root, name), 'x');
  mkdirSync(join(root, 'zoo'));
  // The target does not exist, so only four of the five entries may be listed.
  symlinkSync(join(root, 'gone'), join(root, 'to nowhere'));
  const listing = await listFolder(root);
  expect(listing.entries.map(entry => entry.name)).toEqual(['zoo', 'Älter.md', 'file2.txt', 'file10.txt']);
  expect(await listFolder(join(root, 'file2.txt'))).toMatchObject({ path: root, named: 'file2.txt' });
  expect(await listFolder(join(root, 'new.txt'))).toMatchObject({ path: root, named: 'new.txt' });
  await expect(listFolder(join(root, 'not', 'there'))).rejects.toThrow('is no folder');

  expect(await createFolder(root, 'made')).toBe(join(root, 'made'));
  // `made` fails because the line above has just created it; the others are no plain names.
  for (const name of ['../out', '..', ' ', 'made']) await expect(createFolder(root, name)).rejects.toThrow();
});

// When saving, the file name outlives its missing folder; when opening, only the home directory
// remains.
test('a dialog starts in a folder that exists', () => {
  const root = mkdtempSync(join(tmpdir(), 'folders-'));
  expect(startOf(join(root, 'new.txt'), true)).toBe(join(root, 'new.txt'));
  expect(startOf(join(root, 'gone', 'new.txt'), true)).toBe(join(homedir(), 'new.txt'));
  expect(startOf(join(root, 'gone', 'deep'))).toBe(homedir());
});

// A type may be given with or without its dot, and case does not count. `*` or an empty list lets
// a name pass.
test.each([
  ['photo.JPG', ['png', 'jpg'], true],
  ['archive.tar.gz', ['.tar.gz'], true],
  ['notes', ['txt'], false],
  ['notes', ['*'], true],
  ['notes', [], true],
])('%s with %j', (name, extensions, expected) => {
  expect(passes(name, extensions)).toBe(expected);
});

// Expects the index of the cancelling button wherever it stands, and undefined if there is none.
test.each([
  [['OK'], 0],
  [['Delete', 'Cancel'], 1],
  [['取消', '删除'], 0],
  [['Keep', 'Delete'], undefined],
])('Escape in a box with %j', (buttons, expected) => {
  expect(escapeButton(buttons)).toBe(expected);
});
