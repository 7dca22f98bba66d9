/*
 * Takes a fresh program through its first screens by keyboard, from consent and model settings to
 * a streamed answer, then restarts it and looks for what was kept. A scripted model plays the
 * server whose address is typed into the settings. The single test is one long path, so a step
 * relies on the screen that the step before has left.
 */
import { arrowTo, tabTo } from '@support/keyboard';
import { type ScriptedModel, startScriptedModel } from '@support/scriptedModel';
import { userOf } from '@support/user';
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

/**
 * The page is passed as a function because workbench has no value until beforeAll has run.
 */
const { see, key, isFocused, go, pressFocused, write, isComposing } = userOf(() => workbench.page);

test('from the first screen to an answer without a mouse, and all of it is there after a restart', async () => {
  await pressFocused('Accept');
  await pressFocused('Set up a model');

  await isFocused('API key');
  await write('sk-of-the-user');
  await tabTo(workbench.page, 'Address');
  await write(model.url);
  // The reply is queued before the button is pressed, since testing the connection sends a request
  // to the model.
  model.play('Hi');
  await go('Test connection');
  await see('Connection successful');
  await key('Escape');
  await tabTo(workbench.page, 'Models');
  await arrowTo(workbench.page, 'Appearance', 'ArrowUp');
  await go('Light', 'ArrowRight');
  await workbench.page.waitForSelector('html.dark');
  await key('Escape');

  await isComposing();
  model.play({ text: 'Your list is ready: bread, butter and tea.', pieces: 9 });
  await write('Write a shopping list');
  await key('Enter');
  await see('bread, butter and tea.');
  expect(model.requests.at(-1)?.headers.authorization).toBe('Bearer sk-of-the-user');

  await workbench.restart();
  // The dark look chosen before the restart has to come back without being chosen again.
  await workbench.page.waitForSelector('html.dark');
  await see('Write a shopping list');
  await go('Hide sidebar');
  await pressFocused('Show sidebar');
  await isFocused('Hide sidebar');
  await go('Write a shopping list');
  await see('bread, butter and tea.');
  expect(await workbench.page.evaluate(() => document.documentElement.lang)).toBe('en');
});
