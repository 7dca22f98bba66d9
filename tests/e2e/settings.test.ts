/*
 * Enters a provider of one's own in the settings, tests the connection and lets a task use it. The
 * model server and the workbench are started separately, so address and key reach the program only
 * through the form.
 */
import { focusedName } from '@support/keyboard';
import { runTask } from '@support/runTask';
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

const { see, press, fill, saveSettings, key, isFocused } = userOf(() => workbench.page);

async function openSettings(): Promise<void> {
  await workbench.agreeToPrivacy();
  await press('Set up a model');
}

test('a key that was entered and tested answers the next task', async () => {
  await openSettings();
  await press('Add your own provider');
  await isFocused('Name');
  await workbench.page.mouse.click(1, 1); // beside the settings
  expect(await focusedName(workbench.page)).toBe('Name');
  await fill('API key', 'sk-of-the-user');
  await fill('Address', model.url);
  await press('Add model');
  await fill('Model ID', 'scripted');
  await key('Enter');

  // Two replies for two tests of the connection: the first is refused, the second succeeds.
  model.play({ status: 401, message: 'Wrong key' }, 'Hi');
  await press('Test connection');
  await see('Wrong key');
  // Closes only the result of the test; the settings stay open and the button can be pressed
  // again.
  await key('Escape');
  await press('Test connection');
  await see('Connection successful');
  await key('Enter');
  await saveSettings();

  model.play('Done.');
  await runTask(workbench.page, { prompt: 'Say something', cwd: workbench.userData });
  // Requests 1 and 2 were the connection tests, so the task makes the third.
  const { headers, model: asked } = await model.requested(3);
  expect([headers.authorization, asked]).toEqual(['Bearer sk-of-the-user', 'scripted']);
  // The key must go to the provider and must not be written to the log.
  expect(workbench.log()).not.toContain('sk-of-the-user');
});
