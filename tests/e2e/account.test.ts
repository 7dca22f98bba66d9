import { focusedName } from '@support/keyboard';
import { type Services, startServices } from '@support/services';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let services: Services;
let workbench: Workbench;

beforeAll(async () => {
  services = await startServices();
  workbench = await startWorkbench({ env: services.env });
});
afterAll(async () => {
  await workbench?.stop();
  await services?.stop();
});

const seeText = (text: string) => workbench.page.locator(`::-p-text(${text})`).setTimeout(15_000).wait();

async function pressFocused(name: string): Promise<void> {
  await until(async () => (await focusedName(workbench.page)) === name, `the focus on "${name}"`);
  await workbench.page.keyboard.press('Enter');
}

test('signs in through the browser, and stays signed in after a restart', async () => {
  await pressFocused('Accept');
  await pressFocused('Sign in');
  const login = await services.browser.visit(await services.nextOpenedAddress());
  await login.click('button');
  await seeText('My account');

  await workbench.restart();
  await seeText('My account');
  expect(services.requests.filter(({ path }) => path === '/api/auth/exchange')).toHaveLength(1);
});
