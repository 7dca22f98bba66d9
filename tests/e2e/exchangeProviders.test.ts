/*
 * Carries a provider from one installation to another in an exported file. Two workbenches run
 * side by side and share one scripted model. The path goes from the store of the first through its
 * export to the download directory, then through the import of the second to a task there, whose
 * request shows that the key has come along.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runTask } from '@support/runTask';
import { type ScriptedModel, startScriptedModel } from '@support/scriptedModel';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

/**
 * This and the password become part of regular expressions below, so neither may hold a character
 * with a special meaning there.
 */
const KEY = 'sk-that-travels';
const PASSWORD = 'a long password';
const downloads = mkdtempSync(join(tmpdir(), 'downloads-'));
let model: ScriptedModel;
let here: Workbench;
let there: Workbench;

beforeAll(async () => {
  model = await startScriptedModel();
  [here, there] = await Promise.all([startWorkbench(), startWorkbench()]);
});
afterAll(async () => {
  await Promise.all([here.stop(), there.stop(), model.stop()]);
  rmSync(downloads, { recursive: true });
});

/**
 * The pages are handed over as functions, because neither workbench has started when this line
 * runs.
 */
const [atHome, elsewhere] = [userOf(() => here.page), userOf(() => there.page)];

test('providers move to another installation in a file that only the password opens', async () => {
  const models = [{ id: 'scripted', name: 'Scripted' }];
  const provider = { enabled: true, apiKey: KEY, baseUrl: model.url, apiFormat: 'openai', models };
  // Keeps the other settings and replaces the providers. The name of the parameter is also the key
  // of the entry, which the check of the file looks up.
  await here.page.evaluate(async custom_0 => {
    const config = (await window.desktopBridge.store.get('app_config')) as object;
    await window.desktopBridge.store.set('app_config', { ...config, providers: { custom_0 } });
  }, provider);
  await here.agreeToPrivacy();
  await atHome.press('Settings');
  await atHome.press('Models', 'tab');
  const session = await here.page.createCDPSession();
  await session.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: downloads });
  await atHome.press('Export');
  await atHome.fill('Password', PASSWORD);
  await atHome.key('Enter');
  const file = await until(() => readdirSync(downloads).find(name => name.endsWith('.json')), 'the exported file');
  expect(file).toMatch(/^vudizizad-providers-\d{4}-\d\d-\d\d\.json$/);
  // The name can show up before the content, so the text is waited for by itself.
  const text = await until(() => readFileSync(join(downloads, file), 'utf8'), 'its content');
  expect(JSON.parse(text).providers.custom_0).toMatchObject({ enabled: true, baseUrl: model.url });
  // The address may be readable, but neither the key nor the password may stand in the file or in
  // the log.
  expect(text + here.log()).not.toMatch(new RegExp(`${KEY}|${PASSWORD}`));

  await there.agreeToPrivacy();
  await elsewhere.press('Set up a model');
  const chooser = await there.page.waitForSelector('input[type="file"][accept*="json"]');
  await (chooser as unknown as { uploadFile(path: string): Promise<void> }).uploadFile(join(downloads, file));
  // After the wrong password the dialog has to stay open, so that the right one can follow in the
  // same field.
  await elsewhere.fill('Password', 'a wrong one');
  await elsewhere.key('Enter');
  await elsewhere.see('This password does not open');
  await elsewhere.fill('Password', PASSWORD);
  await elsewhere.key('Enter');
  await elsewhere.see('providers imported');
  await elsewhere.saveSettings();

  model.play('Done.');
  await runTask(there.page, { prompt: 'Say something', cwd: there.userData });
  expect((await model.requested(1)).headers.authorization).toBe(`Bearer ${KEY}`);
  expect(there.log()).not.toMatch(new RegExp(`${KEY}|${PASSWORD}`));
});
