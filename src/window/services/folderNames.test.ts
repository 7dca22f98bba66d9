/*
 * Checks that the last folder name is found with either separator and is shortened from the front.
 */
import { expect, test } from 'vitest';
import { getCompactFolderName } from './folderNames';

test.each([
  ['/home/user//reports/', undefined, 'reports'],
  ['C:\\Users\\me\\', 0, 'me'],
  [' /reports ', 4, 'orts'],
  ['/', undefined, '/'],
  ['  ', undefined, ''],
])('the folder "%s" in %s characters is "%s"', (path, maxLength, name) => {
  expect(getCompactFolderName(path, maxLength)).toBe(name);
});
