import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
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
  await until(() => fs.existsSync(manifest), 'the snapshot');
  await damageDatabase();
  await workbench.start();
  expect(await settings()).toMatchObject({ sqliteAutoBackupEnabled: true });
});

test('without one the start says so and ends, and the next one works', async () => {
  await damageDatabase();
  await expect(workbench.start()).rejects.toThrow(/ended with code 1[\s\S]*(damaged|已损坏)[\s\S]*quarantine/);
  await workbench.start();
  await until(settings, 'the new settings');
});

test('a user data directory that is a file ends the start with its path', async () => {
  const file = path.join(fs.mkdtempSync(path.join(os.tmpdir(), 'no-directory-')), 'data');
  fs.writeFileSync(file, '');
  await expect(startWorkbench({ userData: file })).rejects.toThrow(new RegExp(`ended with code 1[\\s\\S]*${file}`));
});
