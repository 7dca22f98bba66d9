/*
 * Each test starts with Ann's data in a fresh temporary folder, beside an archive made from Bob's,
 * and runs the restore on real files. Faults and sudden ends come from spies on `fs` methods,
 * which reach the exchange because it calls them on the same `fs` object. Afterwards the files are
 * read back, and the names and texts in them tell whose data is in place. A state that mixes both
 * owners counts as a failure.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { createUserData, readFiles, writeFiles } from '@support/userData';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMigrationArchiveSync } from '../createArchive';
import { exchangeUserDataSync, restoreRollbackArchiveSync, settleInterruptedRestoreSync } from './exchange';
import { performDataMigrationRestoreSync, performPendingDataMigrationRestoreSync } from './restore';
import { consumeLastRestoreResultSync } from './result';

let folder: string;
let userData: string;
let rollbacks: string;
/** A backup of Bob's data, to be restored over Ann's. */
let archive: string;

// The directory `other` stays after the archive is made, because the test of interruptions copies
// from it directly.
beforeEach(async () => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'restore-'));
  userData = path.join(folder, 'data');
  rollbacks = path.join(folder, 'rollbacks');
  archive = path.join(folder, '备份.tar.gz');
  const other = path.join(folder, 'other');
  await createUserData(userData, 'Ann');
  await createUserData(other, 'Bob');
  createMigrationArchiveSync({
    userDataPath: other,
    outputPath: archive,
    sqliteSnapshotPath: path.join(other, 'crubelai.sqlite'),
  });
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
});
// The spies go first, so that the real `rmSync` removes the folder.
afterEach(() => {
  vi.restoreAllMocks();
  fs.rmSync(folder, { recursive: true, force: true });
});

const restore = (archivePath = archive) =>
  performDataMigrationRestoreSync({ userDataPath: userData, rollbackRootPath: rollbacks, archivePath });

/**
 * A restore leaves these where they are, so they still name Ann when all else is Bob's.
 */
const belongsToMachine = (name: string) => /^(shell|logs|codex|openclaw\/logs)\/|gateway-token/.test(name);

/** Returns the owner of all data, after a look at every file. */
function ownerOf(files: Record<string, string>): string | undefined {
  // Left out because a restore writes its result into the data, whether it succeeds or fails.
  const names = Object.keys(files).filter(name => !name.startsWith('.restore-result'));
  // From `only of Bob.txt` this cuts 8 characters at the front and 4 at the end, which leaves
  // `Bob`.
  const owner = names.find(name => name.startsWith('only of '))?.slice('only of '.length, -'.txt'.length);
  // The count catches leftovers: if the `only of` files of both owners were there, there would be
  // 13 names. Databases are not searched for the owner here, so `ownerInDatabase` looks into them.
  const isWhole = names.length === 12 && names.every(name => /shell|sqlite/.test(name) || isOwned(name));
  return isWhole ? owner : `mixed: ${JSON.stringify(names)}`;

  function isOwned(name: string) {
    return files[name]!.includes(belongsToMachine(name) ? 'Ann' : owner!);
  }
}

function ownerInDatabase(): string {
  const db = new Database(path.join(userData, 'crubelai.sqlite'));
  const config = db.prepare("SELECT value FROM kv WHERE key = 'app_config'").pluck().get() as string;
  db.close();
  return JSON.parse(config).owner;
}

test('a restore replaces all data but what belongs to this machine, and tells its result once', () => {
  const snapshots = path.join(userData, 'backups/sqlite/manifest.json');
  writeFiles(userData, { 'backups/sqlite/manifest.json': '{}' });
  const result = restore();
  expect(result).toMatchObject({ status: 'success', archivePath: archive });
  expect(consumeLastRestoreResultSync(userData)).toEqual(result);
  expect(consumeLastRestoreResultSync(userData)).toBeUndefined();
  expect(ownerOf(readFiles(userData))).toBe('Bob');
  expect(ownerInDatabase()).toBe('Bob');
  // Else a damaged database would one day be replaced by the one from before.
  expect(fs.existsSync(snapshots)).toBe(false);

  restoreRollbackArchiveSync(result.rollbackPath!, userData);
  expect(ownerOf(readFiles(userData))).toBe('Ann');
  expect(ownerInDatabase()).toBe('Ann');
});

test('nothing of the old data stays, even if it was protected from changes', () => {
  const cache = path.join(userData, 'SKILLs/mine/cache');
  writeFiles(cache, { 'module.go': 'package module' });
  fs.chmodSync(cache, 0o500);
  const { rmSync } = fs;
  // What the system does for everybody but root.
  vi.spyOn(fs, 'rmSync').mockImplementation((target, options) => {
    // The old data lies here once `.restore` has become `.restored`. With mode 0o500 the bit 0o200
    // is missing and the removal fails; with 0o700 it goes through. The restore only warns about
    // such a failure, so the list of names at the end has to reveal it.
    const moved = path.join(`${target}`, 'old/SKILLs/mine/cache');
    if (fs.existsSync(moved) && !(fs.statSync(moved).mode & 0o200)) {
      throw Object.assign(new Error('EACCES: permission denied'), { code: 'EACCES' });
    }
    rmSync(target, options);
  });
  // The second round begins with whatever the first one left behind.
  for (let round = 0; round < 2; round++) expect(restore()).toMatchObject({ status: 'success' });
  expect(fs.readdirSync(userData).filter(name => name.startsWith('.'))).toEqual(['.restore-result.json']);
});

test.each([
  ['damaged', () => fs.truncateSync(archive, 2_000)],
  ['missing', () => fs.rmSync(archive)],
  [
    'followed by a full disk',
    () => {
      const { copyFileSync } = fs;
      vi.spyOn(fs, 'copyFileSync').mockImplementation((from, to, mode) => {
        // At this point no plan has been written, so settling only has to remove `.restore`.
        if (`${to}`.includes('.restore/new')) throw new Error('ENOSPC: no space left on device, copyfile');
        copyFileSync(from, to, mode);
      });
    },
  ],
  [
    'followed by a fault after everything was replaced',
    () => {
      const { renameSync } = fs;
      vi.spyOn(fs, 'renameSync').mockImplementation((from, to) => {
        // This rename is the last step before the new data counts. All files are already exchanged
        // and have to be moved back.
        if (`${to}`.endsWith('.restored')) throw new Error('Nothing works');
        renameSync(from, to);
      });
    },
  ],
  [
    'followed by a fault after which nothing can be moved back',
    () => {
      const { renameSync } = fs;
      let isBroken = false;
      vi.spyOn(fs, 'renameSync').mockImplementation((from, to) => {
        isBroken ||= `${to}`.endsWith('.restored');
        // Once broken, it stays so for moves into or out of `new` and `old`. Renaming
        // `plan.json.draft` still works, so the plan can record `needsRollback` and the data comes
        // from the rollback archive.
        if (isBroken && /\.restore(d$|\/new|\/old)/.test(`${from} ${to}`)) throw new Error('Nothing works');
        renameSync(from, to);
      });
    },
  ],
])('a failure says why, and the data is as before: the archive is %s', (_, damage) => {
  const before = readFiles(userData);
  damage();
  const result = restore();
  expect(result).toMatchObject({ status: 'failed', error: expect.stringMatching(/./) });
  expect(fs.existsSync(path.join(userData, '.restore'))).toBe(false);
  // Has to come before the comparison, because `before` holds no result file.
  expect(consumeLastRestoreResultSync(userData)).toEqual(result);
  expect(readFiles(userData)).toEqual(before);
});

/** From this change of the disk on, nothing happens any more, as if the process had ended. */
function endBefore(change: number): () => boolean {
  let count = 0;
  const methods = ['renameSync', 'rmSync', 'rmdirSync', 'mkdirSync', 'writeFileSync', 'copyFileSync'] as const;
  const spies = methods.map(method => {
    const work = fs[method] as (...args: unknown[]) => unknown;
    return vi.spyOn(fs, method).mockImplementation((...args: unknown[]) => {
      // With `change` 2, two calls work and the third and all later ones throw. Cleaning up in
      // `catch` and `finally` blocks therefore changes nothing through these methods either, as
      // after a real end.
      if (++count > change) throw new Error('The process has ended.');
      return work(...args) as undefined;
    });
  });
  return () => {
    for (const spy of spies) spy.mockRestore();
    return count > change;
  };
}

const attempt = (work: () => void) => {
  try {
    work();
  } catch {
    // The process has ended.
  }
};

test('whenever the process ends, and while it is brought in order too, all data is old or all is new', () => {
  const source = path.join(folder, 'other');
  const start = path.join(folder, 'start');
  fs.cpSync(userData, start, { recursive: true });
  const seen = new Set<string>();
  for (let first = 0, isInterrupted = true; isInterrupted; first++) {
    for (const second of [2, 7, Number.POSITIVE_INFINITY]) {
      fs.rmSync(userData, { recursive: true });
      fs.cpSync(start, userData, { recursive: true });
      const revive = endBefore(first);
      // Without a `rollbackPath` there is no archive to fall back on, so the renames alone have to
      // bring the old data back.
      attempt(() => exchangeUserDataSync({ userDataPath: userData, sourceRoot: source, result: '{}', check() {} }));
      // Asks the counter, not whether an error came out, because a failure to remove the old data
      // is caught inside the exchange. The loop ends with the first exchange that needs no more
      // than `first` changes.
      isInterrupted = revive();
      // Settling is cut off after 2 or 7 changes, or not at all. The call after it then has to
      // finish from whatever state that left.
      const reviveAgain = endBefore(second);
      attempt(() => settleInterruptedRestoreSync(userData));
      reviveAgain();
      settleInterruptedRestoreSync(userData);
      const owner = ownerOf(readFiles(userData))!;
      expect(['Ann', 'Bob'], `ended before ${first}, then before ${second}`).toContain(owner);
      seen.add(owner);
    }
  }
  // Early ends must give Ann and late ones Bob; otherwise an exchange that never does anything
  // would pass.
  expect(seen.size).toBe(2);
}, 60_000); // some hundred restores, one for each moment

test('a request file starts one restore', () => {
  const input = { userDataPath: userData, rollbackRootPath: rollbacks };
  writeFiles(userData, { '.restore-request.json': '{}' });
  // A request without an `archivePath` starts nothing.
  expect(performPendingDataMigrationRestoreSync(input)).toBeUndefined();
  writeFiles(userData, { '.restore-request.json': JSON.stringify({ archivePath: archive }) });
  expect(performPendingDataMigrationRestoreSync(input)).toMatchObject({ status: 'success' });
  // The request file was removed before the restore ran, so there is nothing left to ask for
  // another.
  expect(performPendingDataMigrationRestoreSync(input)).toBeUndefined();
});
