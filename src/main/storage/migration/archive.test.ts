/*
 * Tests the archives end to end on real files: user data in a fresh folder is packed, then read
 * back by the extraction and inspection functions. Hand-made tar blocks supply archives that the
 * writer would not produce, and mocks of `fs` simulate a full disk and a folder that can't be
 * deleted. The paths shared by the tests are set anew before each one, so a test may damage its
 * data freely. Mocks must be undone before the folder is deleted, since one of them replaces
 * `rmSync`.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { gunzipSync, gzipSync } from 'node:zlib';
import { createUserData, readFiles, writeFiles } from '@support/userData';
import Database from 'better-sqlite3';
import { create, Header } from 'tar';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { t } from '../texts';
import { MANIFEST_FILE_NAME } from './archiveFormat';
import { createMigrationArchiveSync } from './createArchive';
import { extractMigrationArchiveToTempSync, inspectMigrationArchiveSync } from './inspectArchive';
import { copyChangesSync, copyDirectorySync } from './walk';

const ROOT = 'vorlo-code-data';

let folder: string;
let userData: string;
let archive: string;

beforeEach(async () => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'archive-'));
  userData = path.join(folder, 'data');
  archive = path.join(folder, 'backup.tar.gz');
  await createUserData(userData, 'Ann');
});
afterEach(() => {
  vi.restoreAllMocks();
  fs.rmSync(folder, { recursive: true, force: true });
});

/**
 * The database in the user data doubles as its own snapshot: staging leaves it out as the live
 * file, and it comes back in through `sqliteSnapshotPath`.
 */
const backUp = (outputPath = archive) =>
  createMigrationArchiveSync({
    userDataPath: userData,
    outputPath,
    sqliteSnapshotPath: path.join(userData, 'crubelai.sqlite'),
  });

/**
 * Extraction leaves its temporary directory to the caller, so it is deleted here once the contents
 * are in memory.
 */
function unpack(file = archive): Record<string, string> {
  const { tempRoot, sourceRoot } = extractMigrationArchiveToTempSync(file);
  const files = readFiles(sourceRoot);
  fs.rmSync(tempRoot, { recursive: true });
  return files;
}

test('a backup holds all data but what belongs to this machine, and no links', () => {
  fs.symlinkSync('/etc/passwd', path.join(userData, 'link'));
  // The same folder as "shell" on many disks.
  writeFiles(userData, { 'Shell/address.json': '{}' });
  const { sizeBytes } = backUp();
  // 0o100600 is a regular file (0o100000) that only its owner can read and write (0o600).
  expect(fs.statSync(archive)).toMatchObject({ size: sizeBytes, mode: 0o100600 });
  const { [MANIFEST_FILE_NAME]: manifest, ...files } = unpack();
  expect(Object.keys(files)).toEqual([
    'SKILLs/mine/SKILL.md',
    'crubelai.sqlite',
    'only of Ann.txt',
    'openclaw/state/agents/main/sessions/a.jsonl',
    'openclaw/state/openclaw.json',
    'openclaw/state/workspace-main/状态.md',
    'openclaw/state/workspace-main/说明.md',
  ]);
  // The four paths below `openclaw/state` in the list above make up `fileCount`, and a.jsonl is
  // the one session file among them.
  expect(JSON.parse(manifest!)).toMatchObject({
    ...{ format: 'crubel-user-data', version: 1, archiveKind: 'backup', includesWorkingDirectories: false },
    sqlite: { quickCheck: 'ok', kvKeys: expect.arrayContaining(['app_config']) },
    openclawState: { fileCount: 4, agentSessionFileCount: 1, openclawConfigExists: true },
  });
  // No other files are left behind.
  expect(fs.readdirSync(folder).sort()).toEqual(['backup.tar.gz', 'data']);
});

test('an archive in the user data does not contain itself, and a failure keeps the one before', () => {
  const inside = path.join(userData, 'backup.tar.gz');
  // The second run finds the archive of the first in the user data, and has to leave it out
  // although it is about to be replaced.
  backUp(inside);
  backUp(inside);
  expect(Object.keys(unpack(inside))).not.toContain('backup.tar.gz');

  const before = fs.readFileSync(inside);
  const snapshot = path.join(folder, 'damaged.sqlite');
  fs.writeFileSync(snapshot, 'no database');
  const input = { userDataPath: userData, outputPath: inside, sqliteSnapshotPath: snapshot };
  // The snapshot is checked in the staging directory, before the rename that would replace the
  // older archive.
  expect(() => createMigrationArchiveSync(input)).toThrow('Backup staging contains an unreadable crubelai.sqlite');
  expect(fs.readFileSync(inside).equals(before)).toBe(true);
});

/**
 * The digits are the type flags of the tar format: 0 is a file, 1 a hard link, 2 a symbolic link,
 * 5 a directory and 6 a FIFO.
 */
interface RawEntry {
  path: string;
  type?: '0' | '1' | '2' | '5' | '6';
  text?: string;
  linkpath?: string;
}

/** Writes an archive that no sound program would write. */
function writeArchive(...entries: RawEntry[]): void {
  const blocks = entries.flatMap(({ path, type = '0', text = '', linkpath }) => {
    // `text.length` counts characters, so it is the right size only for ASCII text.
    const header = new Header({ path, mode: 0o644, size: text.length, mtime: new Date(0), linkpath });
    const block = Buffer.alloc(512);
    header.encode(block);
    // The type flag is the byte at offset 156. Writing it after the encoding makes the checksum in
    // the header stale, so that is computed again below.
    block.write(type, 156);
    // The checksum covers the type.
    block.fill(' ', 148, 156);
    // The checksum is the sum of all header bytes, with its own eight bytes counted as spaces. It
    // is stored as six octal digits, a NUL and a space.
    const sum = block.reduce((total, byte) => total + byte, 0);
    block.write(`${sum.toString(8).padStart(6, '0')}\0 `, 148);
    // Content fills whole blocks of 512 bytes: the 11 characters of "no database" take one block,
    // an empty text none.
    return [block, Buffer.from(text.padEnd(Math.ceil(text.length / 512) * 512, '\0'))];
  });
  // Two blocks of zeros end a tar file. Without entries they are all there is, which is the case
  // of the "Unrecognized archive format" row.
  fs.writeFileSync(archive, gzipSync(Buffer.concat([...blocks, Buffer.alloc(1024)])));
}

const directory: RawEntry = { path: `${ROOT}/`, type: '5' };
const database: RawEntry = { path: `${ROOT}/crubelai.sqlite`, text: 'no database' };
/**
 * A string is written as it is, which allows broken JSON such as a lone brace.
 */
const manifest = (content: unknown): RawEntry => ({
  path: `${ROOT}/${MANIFEST_FILE_NAME}`,
  text: typeof content === 'string' ? content : JSON.stringify(content),
});
/**
 * Passes the checks of format, version and root. Rows below spoil one field at a time, or use it
 * whole to get as far as the database.
 */
const sound = { format: 'crubel-user-data', version: 1, archiveRoot: ROOT };

test.each<[string, RawEntry[]]>([
  ['contains a parent-directory path', [directory, { path: `${ROOT}/../../evil` }]],
  ['contains an absolute path', [{ path: '/etc/evil' }]],
  ['contains an absolute path', [{ path: 'c:/evil' }]],
  ['contains an empty or invalid path', [{ path: './', type: '5' }]],
  ['contains an unsupported entry type: SymbolicLink', [{ path: `${ROOT}/link`, type: '2', linkpath: '/etc' }]],
  ['contains an unsupported entry type: Link', [{ path: `${ROOT}/link`, type: '1', linkpath: '/etc/passwd' }]],
  ['contains an unsupported entry type: FIFO', [{ path: `${ROOT}/pipe`, type: '6' }]],
  ['does not contain Kelvra Vorlo Code user data: other/file', [directory, { path: 'other/file' }]],
  ['Unrecognized archive format', []],
  ['is missing crubelai.sqlite', [directory]],
  ['crubelai.sqlite entry is not a file', [{ path: `${ROOT}/crubelai.sqlite/`, type: '5' }]],
  ['is missing backup-manifest.json', [directory, database]],
  ['contains an unreadable backup-manifest.json', [directory, database, manifest('{')]],
  ['unreadable backup-manifest.json: It is too large', [directory, database, manifest(' '.repeat(17 << 20))]],
  ['manifest format is unsupported: missing', [directory, database, manifest({})]],
  ['manifest version is unsupported: 1', [directory, database, manifest({ ...sound, version: '1' })]],
  ['manifest root is unsupported: x', [directory, database, manifest({ ...sound, archiveRoot: 'x' })]],
  ['contains an unreadable crubelai.sqlite', [directory, database, manifest(sound)]],
])('an archive is refused and leaves nothing behind: %s', (reason, entries) => {
  // Comparing the whole folder shows anything that a refused inspection leaves beside the archive.
  const before = fs.readdirSync(folder);
  writeArchive(...entries);
  expect(() => inspectMigrationArchiveSync(archive)).toThrow(reason);
  expect(fs.readdirSync(folder).sort()).toEqual([...before, 'backup.tar.gz'].sort());
});

test.each([
  'ALTER TABLE kv RENAME TO other; CREATE VIEW kv AS SELECT * FROM other',
  "CREATE TRIGGER refuse BEFORE INSERT ON kv BEGIN SELECT RAISE(ABORT, 'no'); END",
  'DROP TABLE agents; CREATE TABLE agents (name TEXT)',
])('a database with which the program could not start is refused: %s', sql => {
  const db = new Database(path.join(userData, 'crubelai.sqlite'));
  db.exec(sql);
  // Closing comes first because the backup copies this one file, and not a write-ahead log beside
  // it.
  db.close();
  expect(() => backUp()).toThrow(t('migrationDatabaseForeign', { reason: '' }));
});

test('an archive that was cut or changed is refused', () => {
  backUp();
  const bytes = fs.readFileSync(archive);
  const content = gunzipSync(bytes);
  // Each part gives two damaged files: a gzip stream that breaks off, and an intact gzip stream
  // around a tar that breaks off. Because of the factor 0.9, at most 0.8991 of the tar remains.
  const cut = [0.1, 0.5, 0.9, 0.999].flatMap(part => [
    bytes.subarray(0, bytes.length * part),
    gzipSync(content.subarray(0, content.length * 0.9 * part)),
  ]);
  const changed = Buffer.from(bytes);
  // Flips the lowest bit of the middle byte, so the length stays the same.
  changed[changed.length >> 1]! ^= 1;
  const otherText = Buffer.from(content);
  // The name begins 10 characters after the brace, and "Bob" is as long as "Ann". Both gzip and
  // tar find nothing wrong with the result, so only a comparison of the content can tell.
  otherText.write('Bob', otherText.indexOf('{"owner":"Ann"}') + 10);
  // Numbers 0 to 7 are the cuts, 8 is the flipped bit and 9 the changed text.
  for (const [index, damaged] of [...cut, changed, gzipSync(otherText)].entries()) {
    fs.writeFileSync(archive, damaged);
    expect(() => inspectMigrationArchiveSync(archive), `number ${index}`).toThrow();
  }
  fs.writeFileSync(archive, 'PK no archive');
  expect(() => inspectMigrationArchiveSync(archive)).toThrow();
  // No such file exists: the name alone has to lead to this message.
  expect(() => inspectMigrationArchiveSync(path.join(folder, 'backup.zip'))).toThrow('must be a .tar.gz or .tgz file');
});

test('an archive that the user packed again himself is still good', () => {
  backUp();
  const { tempRoot } = extractMigrationArchiveToTempSync(archive);
  // The leading "./" gives entry names that the program's own archives don't have, and that have
  // to be normalized before the root is recognized.
  create({ file: archive, cwd: tempRoot, gzip: true, sync: true }, [`./${ROOT}`]);
  fs.rmSync(tempRoot, { recursive: true });
  expect(inspectMigrationArchiveSync(archive)).toBeGreaterThan(fs.statSync(archive).size);
});

test('an archive is written beside its place when the temporary directory is too full', () => {
  // The mock looks into this set at each call, so a folder added later counts as full from then
  // on.
  const full = new Set([os.tmpdir()]);
  vi.spyOn(fs, 'statfsSync').mockImplementation(
    directory => ({ bavail: full.has(`${directory}`) ? 0 : 1e9, bsize: 1 }) as fs.StatsFs & fs.BigIntStatsFs,
  );
  const made = vi.spyOn(fs, 'mkdirSync');
  backUp();
  // The real `mkdirSync` still runs. The pattern picks out the temporary directories by the number
  // and the 12 characters at the end of their names.
  const places = made.mock.calls.map(([directory]) => `${directory}`).filter(name => /-\d+-\w{12}$/.test(name));
  // One directory is for staging and one for unpacking the draft when it is inspected.
  expect(places.map(place => path.dirname(place))).toEqual([folder, folder]);
  // The folder holds both the archive and the user data, so now none of the possible places has
  // room.
  full.add(folder);
  expect(() => backUp()).toThrow(/1 MB.*archive-/);
});

test('what another user of the computer has left behind does not prevent a backup', () => {
  // The real function is taken before the spy is installed. Otherwise the mock would call itself
  // without end.
  const { rmSync } = fs;
  const left = path.join(os.tmpdir(), 'crubelai-data-migration-999999999-aaaaaaaaaaaa');
  fs.mkdirSync(left, { recursive: true });
  vi.spyOn(fs, 'rmSync').mockImplementation((target, options) => {
    if (target === left) throw new Error('EACCES: permission denied');
    rmSync(target, options);
  });
  backUp();
  // This directory lies outside `folder`, so `afterEach` would not remove it.
  rmSync(left, { recursive: true, force: true });
});

test('what changes while the data is copied is copied once more', () => {
  const source = path.join(folder, 'source');
  const target = path.join(folder, 'target');
  // One file for each kind of change: untouched, grown, deleted with its folder, and a folder that
  // turns into a file. A new folder is added below.
  writeFiles(source, { 'same.txt': 'same', 'grown.txt': 'a', 'gone/old.txt': 'old', 'kind/file.txt': 'x' });
  copyDirectorySync(source, target);
  fs.rmSync(path.join(source, 'gone'), { recursive: true });
  fs.rmSync(path.join(source, 'kind'), { recursive: true });
  writeFiles(source, { 'grown.txt': 'ab', kind: 'now a file', 'new/new.txt': 'new' });
  // A copy that is read-only must still be replaced.
  fs.chmodSync(path.join(target, 'grown.txt'), 0o400);
  copyChangesSync(source, target);
  expect(readFiles(target)).toEqual(readFiles(source));
});

test('a task that writes all the time does not disturb a backup', async () => {
  const files = Array.from({ length: 200 }, (_, number) => [`openclaw/state/files/${number}`, 'x'.repeat(number)]);
  writeFiles(userData, Object.fromEntries(files));
  // The task appends to a session, rewrites a file whose length stays at one character, and keeps
  // creating folders while it deletes those made 20 rounds earlier. It reports at round 20, when
  // the deleting has begun.
  const work = `
    const fs = require('node:fs');
    for (let number = 0; ; number++) {
      fs.appendFileSync('agents/main/sessions/a.jsonl', JSON.stringify({ number }) + '\\n');
      fs.writeFileSync('number.txt', String(number % 10));
      fs.mkdirSync('new/' + number, { recursive: true });
      fs.writeFileSync('new/' + number + '/file.txt', 'new');
      if (number >= 20) fs.rmSync('new/' + (number - 20), { recursive: true });
      if (number === 20) console.log('The task is at work.');
    }`;
  const task = spawn(process.execPath, ['-e', work], { cwd: path.join(userData, 'openclaw/state') });
  try {
    await once(task.stdout, 'data');
    backUp();
  } finally {
    // The loop has no end of its own. Waiting for the exit ensures that nothing writes to the
    // folder while it is cleaned up.
    task.kill();
    await once(task, 'exit');
  }
  // The first line was there before the task. What follows the last line break is empty or half a
  // line, so it is dropped too.
  const lines = unpack()['openclaw/state/agents/main/sessions/a.jsonl']!.split('\n').slice(1, -1);
  // Numbers 0 to 20 were written before the task reported, which makes at least 21 lines.
  expect(lines.length).toBeGreaterThan(20);
  // The numbers must run from 0 without a gap: a copy may end early, but may not lose a line in
  // between.
  expect(lines.map(line => JSON.parse(line).number)).toEqual(lines.map((_, index) => index));
});
