import { arrowTo, hasFocus, tabTo } from '@support/keyboard';
import { type ScriptedModel, startScriptedModel } from '@support/scriptedModel';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let model: ScriptedModel;
let workbench: Workbench;

beforeAll(async () => {
  model = await startScriptedModel();
  workbench = await startWorkbench();
});
afterAll(async () => {
  await workbench.stop();
  await model.stop();
});

const seeText = (text: string) => workbench.page.locator(`::-p-text(${text})`).setTimeout(15_000).wait();
const isFocused = (name: string) => hasFocus(workbench.page, name);

async function press(...keys: string[]) {
  for (const key of keys) await workbench.page.keyboard.press(key as 'Enter');
}

/** In place of what the field holds. */
async function write(text: string) {
  const { keyboard } = workbench.page;
  await keyboard.down('Control');
  await keyboard.press('a');
  await keyboard.up('Control');
  await keyboard.type(text);
}

test('from the first screen to an answer without a mouse, and all of it is there after a restart', async () => {
  await isFocused('Accept');
  await press('Enter');
  await isFocused('Set up a model');
  await press('Enter');

  await isFocused('API key');
  await write('sk-of-the-user');
  await tabTo(workbench.page, 'Address');
  await write(model.url);
  model.play('Hi');
  await tabTo(workbench.page, 'Test connection');
  await press('Enter');
  await seeText('Connection successful');
  await press('Escape');
  await tabTo(workbench.page, 'Models');
  await arrowTo(workbench.page, 'Appearance', 'ArrowUp');
  await tabTo(workbench.page, 'Light');
  await press('ArrowRight');
  await workbench.page.waitForSelector('html.dark');
  await press('Escape');

  await until(() => workbench.page.evaluate(() => document.activeElement?.tagName === 'TEXTAREA'), 'the composer');
  model.play({ text: 'Your list is ready: bread, butter and tea.', pieces: 9 });
  await write('Write a shopping list');
  await press('Enter');
  await seeText('bread, butter and tea.');
  expect(model.requests.at(-1)?.headers.authorization).toBe('Bearer sk-of-the-user');

  await workbench.restart();
  await workbench.page.waitForSelector('html.dark');
  await seeText('Write a shopping list');
  await tabTo(workbench.page, 'Hide sidebar');
  await press('Enter');
  await isFocused('Show sidebar');
  await press('Enter');
  await isFocused('Hide sidebar');
  await tabTo(workbench.page, 'Write a shopping list');
  await press('Enter');
  await seeText('bread, butter and tea.');
  expect(await workbench.page.evaluate(() => document.documentElement.lang)).toBe('en');
});
