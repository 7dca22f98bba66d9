import { type Services, startServices } from '@support/services';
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

test('signs in through the browser, and stays signed in after a restart', async () => {
  await workbench.page.evaluate(() => window.desktopBridge.auth.login(''));
  const page = await services.browser.visit(await services.nextOpenedAddress());
  await page.click('button');
  await page.waitForFunction(() => document.body.textContent.includes('Signed in'));
  const exchanged = await workbench.page.evaluate(async () => {
    const { auth } = window.desktopBridge;
    return auth.exchange((await auth.getPendingCallback())!);
  });
  expect(exchanged).toMatchObject({ success: true, user: { nickname: 'Ann' }, quota: { creditsRemaining: 750 } });

  await workbench.restart();
  const user = await workbench.page.evaluate(() => window.desktopBridge.auth.getUser());
  expect(user).toMatchObject({ success: true, status: 'authenticated' });
});
