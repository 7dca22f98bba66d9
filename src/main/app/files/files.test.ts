/*
 * Tests reading, thumbnails, saving of inline files and file watching against real files in a
 * temporary directory, which is made anew for each test and removed afterwards. Drawing a
 * thumbnail is faked, so no system program runs. The watch tests depend on real file events and
 * timers and therefore wait for a result instead of expecting it at once.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FileWatches } from './fileWatches';
import { readFileAsDataUrl, readTextFile, TEXT_READ_CAP } from './readFiles';
import { saveInlineFile } from './saveInlineFile';
import { generateThumbnail } from './thumbnail';

let directory: string;
const at = (...parts: string[]) => path.join(directory, ...parts);

beforeEach(() => {
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'files-'));
});
afterEach(() => fs.rmSync(directory, { recursive: true }));

test('a text file is read up to the cap', async () => {
  fs.writeFileSync(at('exact.txt'), 'a'.repeat(TEXT_READ_CAP));
  // The "é" takes two bytes, so the file is one byte over the cap and the cut goes through the
  // middle of that character. The half that is left decodes to the replacement character U+FFFD.
  fs.writeFileSync(at('more.txt'), `${'a'.repeat(TEXT_READ_CAP - 1)}é`);
  // The spaces around the path show that it is trimmed before use.
  expect(await readTextFile(` ${at('exact.txt')} `)).toMatchObject({ truncated: false, readBytes: TEXT_READ_CAP });
  const more = await readTextFile(at('more.txt'));
  expect(more).toMatchObject({ truncated: true, readBytes: TEXT_READ_CAP, size: TEXT_READ_CAP + 1 });
  expect(more.content.endsWith('a\ufffd')).toBe(true);
});

test('a data URL names the type of its file', async () => {
  fs.writeFileSync(at('a.PNG'), 'x');
  fs.writeFileSync(at('b.unknown'), 'x');
  expect(await readFileAsDataUrl(at('a.PNG'))).toEqual({ dataUrl: 'data:image/png;base64,eA==' });
  expect(await readFileAsDataUrl(at('b.unknown'))).toEqual({ dataUrl: 'data:application/octet-stream;base64,eA==' });
  // Makes the file one byte larger than 64 MB without having to write that much data.
  fs.truncateSync(at('a.PNG'), 64 * 1024 * 1024 + 1);
  await expect(readFileAsDataUrl(at('a.PNG'))).rejects.toThrow('File too large (max 64MB)');
});

test.each([
  ['  ', 'Missing file path'],
  [undefined, 'Missing file path'],
  [os.tmpdir(), 'Not a file'],
  [`${import.meta.filename}.missing`, /ENOENT/],
])('reading %j fails with %s', async (file, message) => {
  await expect(readTextFile(file)).rejects.toThrow(message);
  // On Linux a thumbnail is refused anyway, so getting these messages shows that the path is
  // checked before the platform.
  await expect(generateThumbnail(file, async () => '', 'linux')).rejects.toThrow(message);
});

test('a thumbnail is what the system draws, and leaves nothing behind', async () => {
  fs.writeFileSync(at('photo.jpg'), 'x');
  let output = '';
  // Stands in for the system program: it takes the output folder from the fifth argument and puts
  // the picture there, named after the source file plus ".png".
  const draw = async (program: string, args: string[]) => {
    output = args[4]!;
    expect([program, args[5]]).toEqual(['qlmanage', at('photo.jpg')]);
    fs.writeFileSync(path.join(output, 'photo.jpg.png'), 'png');
    return '';
  };
  expect(await generateThumbnail(at('photo.jpg'), draw, 'darwin')).toEqual({ dataUrl: 'data:image/png;base64,cG5n' });
  // The output folder must be gone once the picture has been read into the data URL.
  expect(fs.existsSync(output)).toBe(false);
  await expect(generateThumbnail(at('photo.jpg'), draw, 'linux')).rejects.toThrow(/only supported on macOS/);
});

/**
 * The saved name is the base, thirteen digits, six characters of 0-9 and a-z, then the extension.
 */
const name = (base: string, extension: string) => new RegExp(`^${base}-\\d{13}-[0-9a-z]{6}${extension}$`);
test.each([
  ['diagram.png', undefined, name('diagram', '\\.png')],
  ['clipboard', 'image/png; x=1', name('clipboard', '\\.png')],
  [undefined, undefined, name('attachment', '')],
  ['../../etc/passwd', undefined, name('passwd', '')],
  ['..\\..\\a:b?.txt', undefined, name('a_b_', '\\.txt')],
  ['..', 'text/plain', name('attachment', '\\.txt')],
  [`${'图'.repeat(90)}.jpeg`, undefined, name('图{65}', '\\.jpeg')],
])('an inline file called %j of type %j', async (fileName, mimeType, expected) => {
  // The rows show that folders in a name are dropped, that ":" and "?" become "_", and that a
  // missing extension comes from the type without its parameters. The long name shrinks from 90 to
  // 65 characters, 195 bytes in UTF-8, and keeps its extension.
  const saved = await saveInlineFile({ dataBase64: ' eA== ', fileName, mimeType, cwd: directory });
  expect(path.dirname(saved)).toBe(at('.virari-dazi/attachments/manual'));
  expect(path.basename(saved)).toMatch(expected);
  expect(fs.readFileSync(saved, 'utf8')).toBe('x');
  // A lone "*" makes Git ignore the whole folder, including this file.
  expect(fs.readFileSync(at('.virari-dazi/.gitignore'), 'utf8')).toBe('*\n');
});

test('without a working directory it goes to a temporary one that only its user can read, and without data nowhere', async () => {
  const saved = await saveInlineFile({ dataBase64: 'eA==', cwd: at('missing') });
  const folder = path.dirname(saved);
  expect(path.dirname(folder)).toBe(os.tmpdir());
  // The mask drops the file type bits and leaves the permissions: everything for the owner,
  // nothing for others.
  expect(fs.statSync(folder).mode & 0o777).toBe(0o700);
  // This folder lies outside the test directory, so afterEach does not remove it.
  fs.rmSync(folder, { recursive: true });
  await expect(saveInlineFile({ dataBase64: ' ' })).rejects.toThrow('Missing file data');
  await expect(saveInlineFile({ dataBase64: '!!' })).rejects.toThrow('Invalid file data');
});

test('a watched file comes back with its folders', async () => {
  let changes = 0;
  const watches = new FileWatches(() => changes++);
  const file = at('dist', 'pages', 'a.txt');
  watches.watch(file);
  for (const text of ['first', 'second']) {
    fs.mkdirSync(path.dirname(file), { recursive: true });
    // Creating the folders alone counts as a change, because until then the nearest existing
    // folder above was watched.
    await vi.waitFor(() => expect(changes).toBeGreaterThan(0));
    changes = 0;
    fs.writeFileSync(file, text);
    await vi.waitFor(() => expect(changes).toBeGreaterThan(0));
    fs.rmSync(at('dist'), { recursive: true });
    // Reports come from a timer and cannot arrive between these two synchronous lines, so what is
    // counted next was reported after the deletion.
    changes = 0;
    await vi.waitFor(() => expect(changes).toBeGreaterThan(0));
    changes = 0;
  }
  watches.unwatch(file);
});

test('a watched file tells of changes, also after it was saved by renaming or was gone for a while', async () => {
  const changed: string[] = [];
  const watches = new FileWatches(file => changed.push(file));
  const file = at('a.txt');
  const seen = (count: number) => vi.waitFor(() => expect(changed).toEqual(Array(count).fill(file)));
  // Lies in the same folder but is not touched, so its path must not turn up in the list.
  watches.watch(at('missing'));
  fs.writeFileSync(file, '1');
  watches.watch(file);
  // The second call for the same path has no effect; otherwise each save would be reported twice.
  watches.watch(file);

  fs.writeFileSync(file, '2');
  // Shorter than the settling time of 300 ms, so the second write restarts the timer and both
  // writes make one report.
  await new Promise(resolve => setTimeout(resolve, 100));
  fs.writeFileSync(file, '3');
  await seen(1);

  for (const count of [2, 3]) {
    fs.writeFileSync(at('new'), 'x');
    fs.renameSync(at('new'), file);
    await seen(count);
  }
  fs.rmSync(file);
  await seen(4);
  // A change to another file in the folder must not be reported, so the count rises only for the
  // file that comes back.
  fs.writeFileSync(at('neighbour'), 'x');
  fs.writeFileSync(file, 'back');
  await seen(5);
  watches.unwatch(file);
  fs.writeFileSync(file, '4');
  // Longer than the settling time, so a report that was still to come would show up here.
  await new Promise(resolve => setTimeout(resolve, 400));
  await seen(5);
});
