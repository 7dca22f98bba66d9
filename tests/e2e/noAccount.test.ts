import { hasFocus, tabTo } from '@support/keyboard';
import { type Services, startServices } from '@support/services';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterEach, beforeEach, expect, test } from 'vitest';

let services: Services;
let workbench: Workbench | undefined;

beforeEach(async () => {
  services = await startServices();
});
afterEach(async () => {
  await workbench?.stop();
  await services.stop();
});

const page = () => workbench!.page;
const seeText = (text: string) => page().locator(`::-p-text(${text})`).setTimeout(15_000).wait();

async function pressFocused(name: string): Promise<void> {
  await hasFocus(page(), name);
  await page().keyboard.press('Enter');
}

test('without an account service, the program only reaches the provider of the user', async () => {
  const { VUDIZIZAD_SERVER_API_URL: _, ...env } = services.env;
  workbench = await startWorkbench({ env });
  await pressFocused('Accept');
  await pressFocused('Set up a model');
  await hasFocus(page(), 'API key');
  expect(await page().evaluate(() => document.body.textContent)).not.toMatch(/coding plan/i);
  await page().keyboard.type('sk-of-the-user');
  services.model.play('Hi');
  await tabTo(page(), 'Test connection');
  await page().keyboard.press('Enter');
  await seeText('Connection successful');
  await page().keyboard.press('Escape');
  await tabTo(page(), 'Save');
  await page().keyboard.press('Enter');
  await until(() => page().evaluate(() => document.activeElement?.tagName === 'TEXTAREA'), 'the composer');
  services.model.play('A first answer.');
  await page().keyboard.type('Hello');
  await page().keyboard.press('Enter');
  await seeText('A first answer.');
  expect(await page().evaluate(() => document.body.textContent)).not.toMatch(/Sign in|My account/);
  expect(new Set(services.requests.map(({ host }) => host))).toEqual(new Set(['api.openai.com']));
});

test('offers the sign-in while the account service is out of reach', async () => {
  workbench = await startWorkbench({ env: { ...services.env, VUDIZIZAD_SERVER_API_URL: 'http://127.0.0.1:1' } });
  await pressFocused('Accept');
  await hasFocus(page(), 'Sign in');
  await tabTo(page(), 'Set up a model');
  await page().keyboard.press('Enter');
  await seeText('Coding plan');
  expect(services.requests).toEqual([]);
});
