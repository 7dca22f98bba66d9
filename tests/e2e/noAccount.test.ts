/*
 * Walks through the first setup by keyboard, with the account service left out or out of reach.
 * The services start anew before a test, while the test starts the program itself, since the two
 * pass different environments. The page text and the requests that the services recorded decide
 * the outcome.
 */
import { type Services, startServices } from '@support/services';
import { userOf } from '@support/user';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterEach, beforeEach, expect, test } from 'vitest';

let services: Services;
let workbench: Workbench | undefined;

beforeEach(async () => {
  services = await startServices();
});
afterEach(async () => {
  // The program stops before the services it may still call. It is undefined if a test failed
  // before starting it.
  await workbench?.stop();
  await services.stop();
});

const page = () => workbench!.page;
const { see, key, isFocused, go, pressFocused, isComposing } = userOf(page);

test('without an account service, the program only reaches the provider of the user', async () => {
  // Takes this one variable out and leaves the rest of the environment as it was.
  const { VUDIZIZAD_SERVER_API_URL: _, ...env } = services.env;
  workbench = await startWorkbench({ env });
  await pressFocused('Accept');
  await pressFocused('Set up a model');
  await isFocused('API key');
  expect(await page().evaluate(() => document.body.textContent)).not.toMatch(/coding plan/i);
  await page().keyboard.type('sk-of-the-user');
  services.model.play('Hi');
  await go('Test connection');
  await see('Connection successful');
  await key('Escape');
  await go('Save');
  await isComposing();
  services.model.play('A first answer.');
  await page().keyboard.type('Hello');
  await key('Enter');
  await see('A first answer.');
  expect(await page().evaluate(() => document.body.textContent)).not.toMatch(/Sign in|My account/);
  // In a set, repeated calls to one host count once, but a single call to another host fails the
  // test.
  expect(new Set(services.requests.map(({ host }) => host))).toEqual(new Set(['api.openai.com']));
});

test('offers the sign-in while the account service is out of reach', async () => {
  workbench = await startWorkbench({ env: { ...services.env, VUDIZIZAD_SERVER_API_URL: 'http://127.0.0.1:1' } });
  await pressFocused('Accept');
  await isFocused('Sign in');
  await go('Set up a model');
  await see('Coding plan');
  expect(services.requests).toEqual([]);
});
