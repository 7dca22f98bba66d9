import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runTask } from '@support/runTask';
import { type ScriptedModel, startScriptedModel } from '@support/scriptedModel';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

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

const press = ({ page }: Workbench, name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
const fillPassword = ({ page }: Workbench, text: string) =>
  page.locator('::-p-aria(Password[role="textbox"])').fill(text);

test('providers move to another installation in a file that only the password opens', async () => {
  const models = [{ id: 'scripted', name: 'Scripted' }];
  const provider = { enabled: true, apiKey: KEY, baseUrl: model.url, apiFormat: 'openai', models };
  await here.page.evaluate(async custom_0 => {
    const config = (await window.desktopBridge.store.get('app_config')) as object;
    await window.desktopBridge.store.set('app_config', { ...config, providers: { custom_0 } });
  }, provider);
  await here.agreeToPrivacy();
  await press(here, 'Settings');
  await here.page.locator('::-p-aria(Models[role="tab"])').click();
  const session = await here.page.createCDPSession();
  await session.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: downloads });
  await press(here, 'Export');
  await fillPassword(here, PASSWORD);
  await here.page.keyboard.press('Enter');
  const file = await until(() => readdirSync(downloads).find(name => name.endsWith('.json')), 'the exported file');
  expect(file).toMatch(/^vudizizad-providers-\d{4}-\d\d-\d\d\.json$/);
  const text = await until(() => readFileSync(join(downloads, file), 'utf8'), 'its content');
  expect(JSON.parse(text).providers.custom_0).toMatchObject({ enabled: true, baseUrl: model.url });
  expect(text + here.log()).not.toMatch(new RegExp(`${KEY}|${PASSWORD}`));

  await there.agreeToPrivacy();
  await press(there, 'Set up a model');
  const chooser = await there.page.waitForSelector('input[type="file"][accept*="json"]');
  await (chooser as unknown as { uploadFile(path: string): Promise<void> }).uploadFile(join(downloads, file));
  await fillPassword(there, 'a wrong one');
  await there.page.keyboard.press('Enter');
  await there.page.locator('::-p-text(This password does not open)').wait();
  await fillPassword(there, PASSWORD);
  await there.page.keyboard.press('Enter');
  await there.page.locator('::-p-text(providers imported)').wait();
  await there.page.locator('[role="dialog"] footer ::-p-text(Save)').click();
  await until(() => there.page.evaluate(() => !document.querySelector('[role="dialog"]')), 'the end of the save');

  model.play('Done.');
  await runTask(there.page, { prompt: 'Say something', cwd: there.userData });
  expect((await model.requested(1)).headers.authorization).toBe(`Bearer ${KEY}`);
  expect(there.log()).not.toMatch(new RegExp(`${KEY}|${PASSWORD}`));
});
