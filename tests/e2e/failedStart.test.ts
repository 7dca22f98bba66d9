/*
 * Spoils the stored data in several ways and checks how the program starts afterwards. Each test
 * gets a workbench of its own, and those that touch the database stop it first, so that the
 * program does not write over the damage. The ways back are a snapshot, a new database after one
 * failed start, or new settings beside a copy of the broken ones.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test } from 'vitest';

let workbench: Workbench;

beforeEach(async () => {
  workbench = await startWorkbench();
});
afterEach(() => workbench.kill());

const database = () => path.join(workbench.userData, 'crubelai.sqlite');
const settings = () => workbench.page.evaluate(() => window.desktopBridge.store.get('app_config'));

async function damageDatabase() {
  await workbench.stop();
  fs.writeFileSync(database(), 'no database at all');
}

test('a snapshot takes the place of a damaged database', async () => {
  await workbench.page.evaluate(async () => {
    const config = (await window.desktopBridge.store.get('app_config')) as object;
    await window.desktopBridge.store.set('app_config', { ...config, sqliteAutoBackupEnabled: true });
  });
  const manifest = path.join(workbench.userData, 'backups/sqlite/manifest.json');
  // The snapshot is not there as soon as the setting is stored; without this wait the damage could
  // come first.
  await until(() => fs.existsSync(manifest), 'the snapshot');
  await damageDatabase();
  await workbench.start();
  expect(await settings()).toMatchObject({ sqliteAutoBackupEnabled: true });
});

async function damageSessions() {
  await workbench.stop();
  const db = new Database(database());
  // SQLite counts pages from 1, so page n covers the bytes from (n - 1) * 4096 up to n * 4096; for
  // page 5 that is 16,384 to 20,480. This holds for a page size of 4096. The file's header lies in
  // page 1 and stays whole, so the file still looks like a database.
  const page = db.prepare("SELECT rootpage FROM sqlite_master WHERE name = 'cowork_sessions'").pluck().get() as number;
  db.close();
  const bytes = fs.readFileSync(database());
  fs.writeFileSync(database(), bytes.fill(0xee, (page - 1) * 4096, page * 4096));
}

test.each([
  ['the file', damageDatabase],
  ['its middle', damageSessions],
])('without one the start says so and ends, and the next one works: %s is damaged', async (_what, damage) => {
  await damage();
  // The first start has to fail and mention the quarantine, in either language, and the second one
  // has to work without help. The class [\s\S] lets the pattern run across line ends.
  await expect(workbench.start()).rejects.toThrow(/ended with code 1[\s\S]*(damaged|已损坏)[\s\S]*quarantine/);
  await workbench.start();
  await until(settings, 'the new settings');
});

test('settings that cannot be read give way to new ones, and the keys in them can still be had', async () => {
  await workbench.page.evaluate(async () => {
    const config = (await window.desktopBridge.store.get('app_config')) as object;
    const providers = {
      custom_0: { enabled: true, apiKey: 'sk-of-the-user', baseUrl: 'http://localhost', models: [] },
    };
    await window.desktopBridge.store.set('app_config', { ...config, providers });
  });
  await workbench.stop();
  const db = new Database(database());
  const whole = db.prepare("SELECT value FROM kv WHERE key = 'app_config'").pluck().get() as string;
  // Without its last five characters the value is no valid JSON any more. The whole text is kept,
  // because these characters are put back further down.
  db.prepare("UPDATE kv SET value = ? WHERE key = 'app_config'").run(whole.slice(0, -5));

  await workbench.start();
  await workbench.page.locator('::-p-aria(The settings could not be read)').wait();
  expect(fs.statSync(workbench.userData).mode & 0o777).toBe(0o700);
  await workbench.stop();
  // Joins the copy that the program has set aside with the five missing characters and makes it
  // the settings again. The keys come back just if that copy holds the broken text unchanged.
  const { changes } = db
    .prepare(
      `UPDATE kv SET value = (SELECT value || ? FROM kv WHERE key LIKE 'app_config.broken-%') WHERE key = 'app_config'`,
    )
    .run(whole.slice(-5));
  expect(changes).toBe(1);
  db.close();
  await workbench.start();
  expect(await settings()).toMatchObject({ providers: { custom_0: { apiKey: 'sk-of-the-user' } } });
});

test('a user data directory that is a file ends the start with its path', async () => {
  const file = path.join(fs.mkdtempSync(path.join(os.tmpdir(), 'no-directory-')), 'data');
  fs.writeFileSync(file, '');
  await expect(startWorkbench({ userData: file })).rejects.toThrow(new RegExp(`ended with code 1[\\s\\S]*${file}`));
});
