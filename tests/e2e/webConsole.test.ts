/*
 * Works with the web console in a browser page beside the program's own window, with both on one
 * room. The setup opens the console from the window and visits the address that this opens. The
 * resulting `page` is kept for all tests, so its size and its conversation carry over from one to
 * the next. Where the program's side matters, tests go through `room.workbench.page`, and the last
 * one calls the server directly, from a foreign page and from the paired one.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { AppConfig } from '@shared/app/appConfig';
import { webMethods } from '@shared/bridge/webMethods';
import { startLoopbackServer } from '@support/loopbackServer';
import { untilDone } from '@support/scriptedModel/untilDone';
import { type Services, startServices } from '@support/services';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import type { Page } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';

let services: Services;
let room: TaskRoom;
let page: Page;

beforeAll(async () => {
  services = await startServices();
  room = await TaskRoom.open({ env: services.env });
  await room.workbench.page.evaluate(async () => {
    const { store, webConsole } = window.desktopBridge;
    await store.set('privacy_agreed', true);
    const settings = (await store.get('app_config')) as AppConfig;
    // Marks the model as one that takes images, for the photo test below.
    settings.providers!.custom_0!.models![0]!.supportsImage = true;
    await store.set('app_config', settings);
    await webConsole.open();
  });
  await room.workbench.page.reload();
  page = await services.browser.visit(await services.nextOpenedAddress());
});
afterAll(async () => {
  // If the setup failed, these may be unset, and an error here would only add to the first one.
  // The room is closed before the services whose environment it was given.
  await room?.close();
  await services?.stop();
});

test('the privacy notice does not come again once it was accepted in the browser', async () => {
  await page.waitForSelector('textarea'); // the link that pairs this browser works once
  // Taken away through the window, so the notice has to appear in the browser after the reload.
  await room.workbench.page.evaluate(() => window.desktopBridge.store.remove('privacy_agreed'));
  await page.reload();
  await page.locator('::-p-aria(Accept[role="button"])').click();
  const isStored = () => page.evaluate(() => window.desktopBridge.store.get('privacy_agreed'));
  // The click does not wait for the store, and a reload before the write could bring the notice
  // back.
  await until(isStored, 'the agreement');
  await page.reload();
  await page.locator('textarea').click();
});

const { send } = userOf(() => page);
/**
 * Looks only inside `main`, so the same words elsewhere on the page don't count.
 */
const see = (text: string) => page.locator(`main ::-p-text(${text})`).wait();

test('a task is given and followed in the user’s own browser', async () => {
  room.model.play('The answer is 42.');
  await send('What is the answer?');
  await see('The answer is 42.');
  // The pattern covers the whole address, so no path or query of the pairing link may remain.
  expect(page.url()).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/$/);
  await until(
    () =>
      services.requests.some(({ query }) => query.action === 'vudizizad_prompt_submit' && query.os_platform === 'web'),
    'the report of the use',
  );
});

test('a page that the agent wrote is shown beside the conversation, and in a tab of its own if the user wants so', async () => {
  await page.setViewport({ width: 1200, height: 800 });
  room.model.play({ tool: 'write', input: { path: 'page.html', content: '<h1>Welcome</h1>' } }, 'There it is.');
  await send('Write a page');
  const frame = await page.waitForSelector('[data-artifact-panel] iframe');
  await (await frame!.contentFrame()).waitForSelector('::-p-text(Welcome)');
  const browser = page.browser();
  const before = await browser.pages();
  // Listens before the click, so that a tab which opens quickly is not missed.
  const opened = browser.waitForTarget(target => target.url().includes('/page.html'));
  await page.locator('[aria-label="Open it in the browser tab"]').click();
  const own = (await (await opened).page())!;
  await own.waitForSelector('::-p-text(Welcome)');
  expect(before).not.toContain(own);
  await own.close();
  await page.bringToFront();
});

test('the next task can begin in a folder that another works in', async () => {
  room.model.play('First.');
  // Gives the folder a finished task, so that the dialog has it to offer after the reload.
  await room.ended(await room.start('In the project'));
  await page.reload();
  await page.locator('main button[aria-haspopup=dialog]').click();
  await page.locator(`[role=dialog] button[title="${room.folder}"]`).click();
  room.model.play({ tool: 'exec', input: { command: 'pwd' } }, 'There.');
  await send('Where are you?');
  await see('There.');
  // The last message of the latest call is the result of `pwd`, which shows where the command
  // really ran.
  expect(room.model.requests.at(-1)!.body.messages.at(-1).content).toBe(room.folder);
});

test('a question is answered in the browser, and then the window no longer asks', async () => {
  // Here `window` is the page of the program, not the browser global.
  const { page: window } = room.workbench;
  const question = { question: 'Which one?', header: 'Pick', options: [{ label: 'Left' }, { label: 'Right' }] };
  room.model.play([{ tool: 'AskUserQuestion', input: { questions: [question] } }], 'Left it is.');
  await send('Choose');
  await window.waitForSelector('[role=alertdialog] ::-p-text(Which one?)');
  await userOf(() => page).answer('Left');
  await see('Left it is.');
  await window.waitForFunction(() => !document.querySelector('[role=alertdialog]'));
});

test('a photo that is too large for a call reaches the agent as a file of the same name', async () => {
  // Noise hardly compresses. The picture has 1300 × 1300 × 3 = 5,070,000 bytes of pixels and stays
  // above the 3,000,000 checked below, while a plain one would shrink to very little.
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
  const photo = path.join(room.folder, '照片.png');
  await sharp({ create: { width: 1300, height: 1300, channels: 3, background: '#fff', noise } }).toFile(photo);
  expect(fs.statSync(photo).size).toBeGreaterThan(3_000_000);
  room.model.play('I see.');
  await page.locator('::-p-text(New task)').click();
  await page.locator('[aria-label="Add"]').click();
  // The wait has to begin together with the click, or the chooser could open before anyone
  // listens.
  const [chooser] = await Promise.all([page.waitForFileChooser(), page.locator('::-p-text(Add files)').click()]);
  await chooser.accept([photo]);
  await page.waitForSelector('[title$="照片.png"] img');
  await send('Look at this');
  await see('I see.');
  const copy = /Input file: (\S+照片\.png)/.exec(JSON.stringify(room.model.requests.at(-1)!.body.messages))![1]!;
  // Equal bytes show that the agent got the photo itself and not a smaller version.
  expect(fs.readFileSync(copy).equals(fs.readFileSync(photo))).toBe(true);
});

test('on a phone, the open sidebar leaves the conversation as wide as it has to be', async () => {
  await page.setViewport({ width: 390, height: 780 });
  await page.locator('[aria-label="Show sidebar"]').click();
  await page.waitForSelector('nav [data-sidebar-toggle]', { visible: true });
  const [conversation, overflow] = await page.evaluate(() => [
    document.querySelector('main')!.clientWidth,
    document.documentElement.scrollWidth - innerWidth,
  ]);
  // Of the 390 pixels, the open sidebar may take at most 70 from the conversation. An overflow of
  // 0 means that the page can't be scrolled sideways.
  expect(conversation).toBeGreaterThanOrEqual(320);
  expect(overflow).toBe(0);
  await page.locator('[aria-label="Hide sidebar"]').click();
});

test('on a phone, a message that waits can be read beside its buttons', async () => {
  // Holds the first answer open, so that the second message has to wait.
  const nearly = untilDone();
  room.model.play([{ text: 'Nearly ' }, nearly, { text: 'there.' }], 'Added.');
  await send('Write a report');
  await see('Nearly');
  await send('Add a table');
  const waiting = await page.waitForSelector('[role=status] ::-p-text(Add a table)');
  const [shown, whole] = await waiting!.evaluate(({ clientWidth, scrollWidth }) => [clientWidth, scrollWidth]);
  // scrollWidth is larger than clientWidth when text is cut off, so equal numbers mean that the
  // message is shown in full.
  expect(shown).toBe(whole);
  nearly.done();
  await see('Added.');
});

test('others on this machine get nothing, and no answer holds a key', async () => {
  const { origin } = new URL(page.url());
  // A browser sends a POST of type text/plain to another origin without a preflight, and `include`
  // adds the cookies it has for it. The call is thus one that any web page could make.
  const call = { method: 'POST', credentials: 'include', headers: { 'Content-Type': 'text/plain' } } as const;
  const body = JSON.stringify({ id: '1', method: 'cowork.listSessions', params: [{}] });
  const stranger = await startLoopbackServer((_request, response) => response.end('<!doctype html>'));
  const strange = await page.browser().newPage();
  await strange.goto(stranger.url);
  const taken = await strange.evaluate(
    (url, options) =>
      fetch(url, options).then(
        answer => answer.text(),
        () => 'nothing',
      ),
    `${origin}/api/rpc`,
    { ...call, body },
  );
  const closed = await strange.evaluate(
    url =>
      new Promise(resolve => {
        // 1008 is the WebSocket code for a broken policy. It comes from the server, whereas a
        // connection that merely failed would give 1006.
        new WebSocket(url).onclose = ({ code }) => resolve(code);
      }),
    `${origin.replace('http', 'ws')}/api/events`,
  );
  expect([taken, closed]).toEqual(['nothing', 1008]);
  await strange.close();
  stranger.stop();

  // Calls the web methods by name with no arguments, except those for restart and logout, which
  // could cut off the calls beside them.
  const answers = await page.evaluate(
    async methods => {
      const ask = async (method: string, params: unknown[]) => {
        const request = { method: 'POST', headers: { 'Content-Type': 'application/json' } };
        return (await fetch('/api/rpc', { ...request, body: JSON.stringify({ id: '1', method, params }) })).text();
      };
      return {
        outside: await ask('dialog.readTextFile', ['/etc/hostname']),
        other: await ask('store.get', ['auth_tokens']),
        all: await Promise.all([ask('store.get', ['app_config']), ...methods.map(method => ask(method, []))]),
      };
    },
    [...webMethods.keys()].filter(name => !/restart|logout/.test(name)),
  );
  expect(answers.outside).toContain('WEB_WORKSPACE_PATH_REJECTED');
  expect(answers.other).toContain('METHOD_NOT_FOUND');
  // Makes sure that there are real answers to search, since a list of errors would pass the check
  // for the key as well.
  expect(answers.all.filter(text => text.includes('"ok":true')).length).toBeGreaterThan(20);
  expect(answers.all.filter(text => text.includes('sk-for-tests'))).toEqual([]);
});
