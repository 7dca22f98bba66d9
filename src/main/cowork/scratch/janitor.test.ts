/*
 * Runs the sweep and the janitor against real files in a fresh folder under the system's temp
 * directory, which is removed when the test finishes. `write` makes files of four bytes with a
 * chosen age, so the expected byte counts are four times the file counts. The tests compare the
 * reported numbers with what `listFiles` then finds on disk.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createCoworkTempJanitor, normalizeCwdForCompare } from './janitor';
import { sweepCoworkTempDir } from './sweep';

const DAY_MS = 24 * 60 * 60 * 1000;

let folder: string;
beforeEach(() => {
  // The janitor logs failures instead of throwing them from `clean`, so with the console silenced
  // they show only in the summary.
  for (const method of ['log', 'debug', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'scratch-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true }));
});

const at = (name: string) => path.join(folder, name);
/**
 * The age is set through the modification time, which the sweep compares with its own start. A
 * negative age lies in the future, and such a file is kept even with a retention of 0.
 */
function write(name: string, ageMs = 1000): void {
  fs.mkdirSync(path.dirname(at(name)), { recursive: true });
  fs.writeFileSync(at(name), 'four');
  const time = new Date(Date.now() - ageMs);
  fs.utimesSync(at(name), time, time);
}
/**
 * Links count as entries here, since their `isDirectory()` is false.
 */
const listFiles = (name: string) =>
  fs
    .readdirSync(at(name), { recursive: true, withFileTypes: true })
    .filter(entry => !entry.isDirectory())
    .map(entry => path.relative(at(name), path.join(entry.parentPath, entry.name)))
    .sort();

test('deletes temporary files, but nothing that is still needed or lies elsewhere', async () => {
  write('mine/photo.png');
  write('.virari-dazi/notes.txt');
  write('.virari-dazi/deep/er/notes.txt');
  write('.virari-dazi/deep/attachments/notes.txt');
  write('.virari-dazi/from-the-future.txt', -DAY_MS);
  write('.virari-dazi/.gitignore', 200 * DAY_MS);
  write('.virari-dazi/attachments/manual/new.png', 89 * DAY_MS);
  write('.virari-dazi/attachments/manual/old.png', 91 * DAY_MS);
  fs.symlinkSync(at('mine'), at('.virari-dazi/link'));

  const janitor = createCoworkTempJanitor({ listAllCwds: () => [folder], listActiveCwds: () => [] });
  const { dirs } = await janitor.preview();
  // The seven files include `.gitignore` but not the link. Four can go: the three `notes.txt` and
  // the attachment of 91 days. `deep/attachments` gets no retention, because only a folder of that
  // name at the top level does.
  expect(dirs).toMatchObject([{ cwd: folder, totalFiles: 7, cleanableFiles: 4, cleanableBytes: 16, isActive: false }]);
  expect(await janitor.clean([folder])).toEqual({
    sweptDirs: 1,
    deletedFiles: 4,
    freedBytes: 16,
    skippedEntries: 1,
    truncated: false,
  });
  const left = ['.gitignore', 'attachments/manual/new.png', 'from-the-future.txt', 'link'];
  expect(listFiles('.virari-dazi')).toEqual(left);
  // The emptied subfolders are removed too, from the innermost outwards.
  expect(fs.existsSync(at('.virari-dazi/deep'))).toBe(false);
  expect(listFiles('mine')).toEqual(['photo.png']);
});

test('visits no more than it may, and says so', async () => {
  for (const name of ['1', '2', '3', 'a/b/4']) write(`scratch/${name}`);
  const dry = { dryRun: true };
  // The third entry exceeds the limit of 2 and sets `truncated`. With a depth of 1, `a` is entered
  // but `a/b` is only counted as skipped, so file `4` is missing from the total.
  expect(await sweepCoworkTempDir(at('scratch'), { ...dry, maxEntries: 2 })).toMatchObject({ truncated: true });
  const shallow = await sweepCoworkTempDir(at('scratch'), { ...dry, maxDepth: 1 });
  expect(shallow).toMatchObject({ totalFiles: 3, skippedEntries: 1, truncated: false });
  fs.symlinkSync(at('scratch'), at('linked'));
  expect(await sweepCoworkTempDir(at('linked'), dry)).toMatchObject({ totalFiles: 0, skippedEntries: 0 });
});

test('cleans only chosen folders of sessions, and none in which one works by now', async () => {
  for (const name of ['first', 'second', 'busy', 'unchosen', 'foreign']) write(`${name}/.virari-dazi/a`);
  write('second/.virari-dazi/b');
  fs.mkdirSync(at('empty/.virari-dazi'), { recursive: true });
  const active = [at('busy')];
  const janitor = createCoworkTempJanitor({
    // The blank folder must be dropped, and the last one is `first` again with a trailing slash.
    listAllCwds: () => ['', ...['first', 'second', 'busy', 'unchosen', 'empty'].map(at), `${at('first')}/`],
    listActiveCwds: () => active,
  });
  const preview = await janitor.preview();
  // `second` can free 8 bytes, `first` and `unchosen` 4 each in their listed order, and `busy` 0.
  // `empty` holds no files and is left out.
  expect(preview.dirs.map(({ cwd }) => path.basename(cwd))).toEqual(['second', 'first', 'unchosen', 'busy']);
  expect(preview).toMatchObject({ files: 5, cleanableFiles: 4, cleanableBytes: 16 });

  // Not awaited on purpose: the call runs up to its first wait, so `first` has passed the check
  // for active sessions before `second` becomes active.
  const cleaning = janitor.clean([at('first/'), at('second'), at('busy'), at('foreign')]);
  active.push(at('second'));
  // Returns zeros at once, because the first cleaning is still running.
  expect(await janitor.clean([at('unchosen')])).toMatchObject({ sweptDirs: 0 });
  expect(await cleaning).toMatchObject({ sweptDirs: 1, deletedFiles: 1 });
  expect(listFiles('first/.virari-dazi')).toEqual(['.gitignore']);
  for (const name of ['busy', 'unchosen', 'foreign']) expect(listFiles(`${name}/.virari-dazi`)).toEqual(['a']);
  expect(listFiles('second/.virari-dazi')).toEqual(['a', 'b']);
});

test('deletes nothing while it is unknown who is at work', async () => {
  write('.virari-dazi/a');
  const janitor = createCoworkTempJanitor({
    listAllCwds: () => [folder],
    // `clean` catches this error and reports zeros, while `preview` passes it on to the caller.
    listActiveCwds: () => {
      throw new Error('locked');
    },
  });
  expect(await janitor.clean([folder])).toMatchObject({ deletedFiles: 0 });
  await expect(janitor.preview()).rejects.toThrow('locked');
  expect(listFiles('.virari-dazi')).toEqual(['a']);
});

test('Windows ignores the case of folders', () => {
  expect(normalizeCwdForCompare(' /Code/A ', 'win32')).toBe(normalizeCwdForCompare('/code/a', 'win32'));
  expect(normalizeCwdForCompare('/Code/A', 'linux')).not.toBe(normalizeCwdForCompare('/code/a', 'linux'));
});
