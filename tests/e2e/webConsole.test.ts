import { type Services, startServices } from '@support/services';
import { TaskRoom } from '@support/taskRoom';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let services: Services;
let room: TaskRoom;
let page: Page;

beforeAll(async () => {
  services = await startServices();
  room = await TaskRoom.open({ env: services.env });
  await room.workbench.page.evaluate(async () => {
    await window.desktopBridge.store.set('privacy_agreed', true);
    await window.desktopBridge.webConsole.open();
  });
  page = await services.browser.visit(await services.nextOpenedAddress());
});
afterAll(async () => {
  await room?.close();
  await services?.stop();
});

const see = (text: string) => page.locator(`main ::-p-text(${text})`).wait();

test('a task is given and followed in the user’s own browser', async () => {
  room.model.play('The answer is 42.');
  await page.locator('textarea').fill('What is the answer?');
  await page.keyboard.press('Enter');
  await see('The answer is 42.');
  expect(page.url()).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/$/);
});
