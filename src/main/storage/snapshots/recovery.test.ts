/*
 * Tests snapshots and the repair of a damaged database with real files in a temporary folder. Most
 * repair tests take a snapshot, change a value, damage the closed file and open the store again.
 * The value of `colour` then tells what happened: `green` comes from the snapshot, `red` would
 * come from the database as it was last written, and undefined means that an empty database was
 * created.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SqliteStore } from '../sqliteStore';
import { SqliteBackupManager } from './sqliteBackupManager';

/**
 * In milliseconds, like the creation times of snapshots.
 */
const DAY = 86_400_000;

let folder: string;
let database: string;
let snapshots: string;
let backups: SqliteBackupManager;
let store: SqliteStore | undefined;

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'snapshots-'));
  database = path.join(folder, 'crubelai.sqlite');
  snapshots = path.join(folder, 'backups/sqlite/snapshots');
  backups = new SqliteBackupManager(folder);
  // Damage and repair are expected here, so their messages are kept out of the test output.
  for (const level of ['debug', 'info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

afterEach(() => {
  // Closed before the folder is removed, because Windows refuses to delete an open file.
  close();
  fs.rmSync(folder, { recursive: true, force: true });
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

/**
 * Remembers the store so that `close` finds it, also when a test fails halfway.
 */
async function openStore() {
  store = await SqliteStore.create(folder, undefined, folder);
  return store;
}

function close() {
  store?.close();
  // Lets `close` be called again, as `afterEach` does after tests that closed the store
  // themselves.
  store = undefined;
}

/**
 * Stores `green`, takes the snapshot and then stores `red`, so the two states can be told apart
 * after a repair.
 */
async function snapshotThenDamage(damage: () => void) {
  const opened = await openStore();
  opened.set('colour', 'green');
  const record = await backups.createBackup({ db: opened.getDatabase(), trigger: 'manual' });
  opened.set('colour', 'red');
  // Closed first, so that no open connection works on the file while it is being damaged.
  close();
  damage();
  return record;
}

/**
 * Gives one sorted list of file names for each quarantine folder. It throws if nothing was ever
 * quarantined.
 */
const quarantined = () => {
  const root = path.join(folder, 'backups/sqlite/quarantine');
  return fs.readdirSync(root).map(stamp => fs.readdirSync(path.join(root, stamp)).sort());
};

test('keeps one snapshot, readable by its owner alone', async () => {
  const db = (await openStore()).getDatabase();
  await backups.createBackup({ db, trigger: 'periodic' });
  const second = await backups.createBackup({ db, trigger: 'manual' });
  // Neither a draft nor a `.previous` file may be left over.
  expect(fs.readdirSync(snapshots)).toEqual(['crubelai-latest.sqlite']);
  // The mask removes the bits for the file type. What remains, 0o600, lets the owner read and
  // write and gives others nothing.
  expect(fs.statSync(path.join(snapshots, 'crubelai-latest.sqlite')).mode & 0o777).toBe(0o600);
  expect(backups.readManifest().snapshots).toEqual([second]);
  expect(second).toMatchObject({ trigger: 'manual', quickCheck: 'ok', restoreTested: false });
  expect(second.checksumSha256).toMatch(/^[0-9a-f]{64}$/);
});

test('puts the snapshot in the place of a file that is no database', async () => {
  // The text is 5700 bytes long and lacks the header that each SQLite file starts with.
  await snapshotThenDamage(() => fs.writeFileSync(database, 'no database at all '.repeat(300)));
  expect((await openStore()).get('colour')).toBe('green');
  // The damaged file is moved aside rather than deleted, together with a note about the restore.
  expect(quarantined()).toEqual([['crubelai.sqlite', 'restore-context.json']]);
  expect(backups.readManifest().snapshots[0]?.restoreTested).toBe(true);
});

test('repairs damage that shows only when the tables are read', async () => {
  await snapshotThenDamage(() => {
    const bytes = fs.readFileSync(database);
    // The first 4096 bytes stay, and with them the file header, so the file still looks like a
    // database.
    bytes.fill(0xee, 4096);
    fs.writeFileSync(database, bytes);
  });
  expect((await openStore()).get('colour')).toBe('green');
});

test('repairs a table of messages that cannot be read', async () => {
  const db = (await openStore()).getDatabase();
  // Looked up while the database is still whole. Changing `colour` later doesn't move the root
  // page of another table.
  const page = db.prepare("SELECT rootpage FROM sqlite_master WHERE name = 'cowork_messages'").pluck().get() as number;
  close();
  await snapshotThenDamage(() => {
    const bytes = fs.readFileSync(database);
    // SQLite counts pages from 1. With pages of 4096 bytes, page 5 starts at byte 16384 and ends
    // before byte 20480.
    bytes.fill(0xee, (page - 1) * 4096, page * 4096);
    fs.writeFileSync(database, bytes);
  });
  expect((await openStore()).get('colour')).toBe('green');
});

test('repairs damage in the middle of the sessions', async () => {
  const db = (await openStore()).getDatabase();
  const insert = db.prepare(
    "INSERT INTO cowork_sessions (id, title, cwd, created_at, updated_at) VALUES (?, ?, '', 1, 1)",
  );
  db.transaction(() => {
    // Each title has 270 characters, so 1000 of them need more than 65 pages.
    for (let number = 0; number < 1000; number++) insert.run(String(number), 'A title. '.repeat(30));
  })();
  // `dbstat` lists the pages that a table uses. With this many rows, the last one listed is not
  // the root, so the damage lies deeper in the table.
  const pages = db.prepare("SELECT pageno FROM dbstat WHERE name = 'cowork_sessions'").pluck().all() as number[];
  const page = pages.at(-1)!;
  close();
  await snapshotThenDamage(() => {
    const bytes = fs.readFileSync(database);
    bytes.fill(0xee, (page - 1) * 4096, page * 4096);
    fs.writeFileSync(database, bytes);
  });
  expect((await openStore()).get('colour')).toBe('green');
});

test('restores the previous snapshot when publishing the next one was interrupted', async () => {
  await snapshotThenDamage(() => {
    fs.writeFileSync(database, 'x'.repeat(5000));
    const latest = path.join(snapshots, 'crubelai-latest.sqlite');
    // This is the state that `publishBackupFile` leaves when it stops between its two renames.
    fs.renameSync(latest, `${latest}.previous`);
  });
  // The snapshot is young, and its `.previous` file counts as present, so no new one is due.
  expect(backups.shouldCreatePeriodicBackup()).toBe(false);
  expect((await openStore()).get('colour')).toBe('green');
});

test('keeps a restored database whose restore cannot be noted', async () => {
  await snapshotThenDamage(() => {
    fs.writeFileSync(database, 'x'.repeat(5000));
    // A folder in the place of the draft makes `writeManifest` fail. The database is restored by
    // then and must stay in use.
    fs.mkdirSync(path.join(folder, 'backups/sqlite/manifest.json.tmp'));
  });
  expect((await openStore()).get('colour')).toBe('green');
});

test('fails once without a usable snapshot, and the next start begins afresh', async () => {
  await snapshotThenDamage(() => {
    fs.writeFileSync(database, 'x'.repeat(5000));
    // Now the snapshot is as unreadable as the database, so there is nothing to restore from.
    fs.writeFileSync(path.join(snapshots, 'crubelai-latest.sqlite'), 'y'.repeat(5000));
  });
  await expect(openStore()).rejects.toThrow('file is not a database');
  // The damaged file is out of the way, so the second start creates an empty database instead of
  // failing again.
  expect(fs.existsSync(database)).toBe(false);
  expect((await openStore()).get('colour')).toBeUndefined();
});

test.each([true, false])('checks the health of the database when snapshots are wanted: %s', async wanted => {
  const opened = await openStore();
  opened.set('app_config', { sqliteAutoBackupEnabled: wanted });
  // An index over the wrong pages: the file opens and reads, and only a check finds out.
  const db = opened.getDatabase();
  db.exec("CREATE TABLE notes (text TEXT); CREATE INDEX by_text ON notes (text); INSERT INTO notes VALUES ('a')");
  // Without unsafe mode, better-sqlite3 keeps SQLite from writing to `sqlite_master`, even with
  // `writable_schema` on.
  db.unsafeMode(true);
  db.pragma('writable_schema = ON');
  db.exec(`UPDATE sqlite_master SET rootpage = (SELECT rootpage FROM sqlite_master WHERE name = 'kv')
    WHERE name = 'by_text'`);
  close();
  const stored = (await openStore()).get('app_config');
  // This test takes no snapshot. When snapshots are wanted, the check finds the damage and the new
  // database lacks the setting. Otherwise the file is opened as it is and the setting is still
  // there.
  expect(stored).toEqual(wanted ? undefined : { sqliteAutoBackupEnabled: false });
  expect(fs.existsSync(path.join(folder, 'backups/sqlite/quarantine'))).toBe(wanted);
});

// A snapshot is due from an age of exactly three days, and one millisecond less is too young. A
// negative age, as after the clock was set back, also makes it due. The variable is compared
// without outer blanks and case, so ` TRUE ` counts.
test.each([
  ['a young one', { age: 3 * DAY - 1 }, false],
  ['one of three days', { age: 3 * DAY }, true],
  ['one from the future', { age: -DAY }, true],
  ['a young one whose file is gone', { age: 0, gone: true }, true],
  ['a young one, but a snapshot is forced', { age: 0, forced: ' TRUE ' }, true],
  ['a young one, and the variable says neither 1 nor true', { age: 0, forced: 'yes' }, false],
])(
  'decides whether a snapshot is due: %s',
  async (_, { age, gone, forced }: { age: number; gone?: boolean; forced?: string }, due) => {
    const { createdAt, fileName } = await backups.createBackup({
      db: (await openStore()).getDatabase(),
      trigger: 'periodic',
    });
    if (gone) fs.rmSync(path.join(snapshots, fileName));
    if (forced) vi.stubEnv('CRUBELAI_SQLITE_BACKUP_ALWAYS_ON_STARTUP', forced);
    // The age is added to the snapshot's own creation time, so the result doesn't depend on how
    // long the test takes.
    expect(backups.shouldCreatePeriodicBackup(createdAt + age)).toBe(due);
  },
);

test('reads a damaged or hostile manifest as empty', () => {
  const { manifestPath, backupDir } = backups.getPaths();
  fs.mkdirSync(backupDir, { recursive: true });
  // In turn: broken JSON, a value that is no list, and a list whose records are null, have no file
  // name or lead out of the folder.
  for (const text of ['{', '{"snapshots": 1}', '{"snapshots": [null, {}, {"fileName": "../../crubelai.sqlite"}]}']) {
    fs.writeFileSync(manifestPath, text);
    expect(backups.readManifest().snapshots).toEqual([]);
  }
});
