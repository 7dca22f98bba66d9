import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let workbench: Workbench;

beforeAll(async () => {
  workbench = await startWorkbench();
});
afterAll(() => workbench.stop());

test('the program keeps its page over a restart, and ends with success', async () => {
  const { page } = workbench;
  const address = page.url();
  const version = await page.evaluate(() => window.desktopBridge.appInfo.getVersion());
  expect(version).toMatch(/^\d+\.\d+\.\d+$/);
  await page.evaluate(() => localStorage.setItem('kept', 'yes'));

  expect(await workbench.stop()).toBe(0);
  await workbench.start();
  expect(workbench.page.url()).toBe(address);
  expect(await workbench.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes');
});
