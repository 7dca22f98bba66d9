/*
 * Tests the browser in the window, where the user views and marks pages, and the separate one that
 * the agent drives. A small local server provides the page, and a scripted model decides what the
 * agent does. All tests share one room and run in order: later ones use the session, the browser
 * history and the request numbers left by earlier ones. Rules for web access are changed in the
 * middle of a task, and the processes of the agent's browser are watched to see it end.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { hasFocus, keepsFocus } from '@support/keyboard';
import type { Turn } from '@support/scriptedModel/turns';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;
let address: string;
/**
 * Answers every request with the same page. Its button changes the title from "Shop" to "Bought",
 * which tells whether a click reached the application.
 */
const application = createServer((_request, response) => {
  response.setHeader('Content-Type', 'text/html');
  response.end(`<!doctype html><title>Shop</title><style>body { font: 16px sans-serif; margin: 40px }</style>
    <h1>Shop</h1><p id="text">Everything that you need.</p><button id="buy" onclick="document.title = 'Bought'">Buy</button>`);
});

beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the address is known only once the server
  // listens.
  await once(application.listen(0, '127.0.0.1'), 'listening');
  address = `http://127.0.0.1:${(application.address() as AddressInfo).port}/`;
  room = await TaskRoom.open();
  const { page } = room.workbench;
  page.setDefaultTimeout(10_000);
  await page.setViewport({ width: 1440, height: 900 });
  await room.workbench.agreeToPrivacy();
});
afterAll(async () => {
  await room.close();
  application.close();
});

/**
 * The folder above the user data appears in the command lines of this workbench's processes and
 * sets them apart from other programs on the machine.
 */
const listProcesses = () =>
  execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
    .split('\n')
    .filter(command => command.includes(path.dirname(room.workbench.userData)));

const listBrowsers = () => listProcesses().filter(command => command.includes('/browser/openclaw'));

/**
 * The address is compared as a whole, so its final slash matters: the browser reports the root of
 * a site with one.
 */
const shownPage = () =>
  until(() => room.workbench.page.frames().find(frame => frame.url() === address), 'the application');

/** Key by key, as the page may change the field while it is empty. */
async function enterAddress(text: string): Promise<void> {
  const { page } = room.workbench;
  // Three clicks select the whole old address, so that typing replaces it.
  await page.locator('[aria-label="Address"]').click({ count: 3 });
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

async function clickInPage(frame: Frame, selector: string): Promise<void> {
  const element = (await frame.waitForSelector(selector))!;
  // As a hand does it. The window trusts a click in a page only where the pointer is.
  await element.hover();
  await new Promise(resolve => setTimeout(resolve, 200));
  await element.click();
  // Callers type right after the click, so the focus has to settle before this returns.
  await keepsFocus(frame);
}

/** Starts a task that does nothing before its user looks at it: only then, a result opens by itself. */
async function startBeforeEyes(prompt: string, first: Turn, ...turns: Turn[]): Promise<string> {
  const { page } = room.workbench;
  // The executor of a promise runs at once, so the real function is in place before anything can
  // call this empty one.
  let go = () => {};
  const isSeen = new Promise<void>(resolve => {
    go = resolve;
  });
  // The first turn is a function that waits, so the model's answer is held back until the session
  // is open in the window.
  room.model.play(() => isSeen.then(() => first), ...turns);
  const sessionId = await room.start(prompt);
  await page.locator(`nav ::-p-text(${prompt})`).click();
  await page.locator(`main ::-p-text(${prompt})`).wait();
  go();
  return sessionId;
}

test('the user marks on the running application what should change, and the next prompt carries it', async () => {
  const { page } = room.workbench;
  const sessionId = await startBeforeEyes('Build a shop', `The shop runs at ${address}`, 'Done.');
  const frame = await shownPage();
  await page.locator('[aria-label="Mark what should change"]').click();
  await clickInPage(frame, '#buy');
  await page.keyboard.type('Make it larger');
  await page.keyboard.down('Control');
  await page.keyboard.press('Enter');
  // Without the release, Control would still be held during the following input.
  await page.keyboard.up('Control');
  await page.locator('::-p-text(Marks: 1)').click();
  await page.waitForSelector('img[src^="data:image/png"]');
  // The title is unchanged: the click marked the button and did not press it.
  expect(await frame.title()).toBe('Shop');
  await page.locator('[aria-label="Send"]').click();
  // The first request built the shop, the second carries the mark and the third must be free of
  // it. These numbers hold only while this test is the first to use the model.
  const { body } = await room.model.requested(2);
  const sent = JSON.stringify(body.messages.at(-1));
  expect(sent).toContain('[Browser annotations]');
  expect(sent).toContain('> Make it larger');
  expect(sent).toContain('Selector: #buy');
  await room.ended(sessionId);

  await page.locator('textarea').fill('And now?');
  room.model.play('Nothing more.');
  await page.keyboard.press('Enter');
  const next = await room.model.requested(3);
  expect(JSON.stringify(next.body.messages.at(-1))).not.toContain('[Browser annotations]');
  await room.ended(sessionId);
});

test('a page of the disk is shown by its path, and follows its file', async () => {
  const { page } = room.workbench;
  const file = path.join(room.folder, 'my page.html');
  writeFileSync(file, '<h1>First</h1>');
  await enterAddress(file);
  const shows = (text: string) =>
    until(async () => {
      // The space in the file name appears as %20 in the address of the frame.
      const frame = page.frames().find(one => one.url().includes('/my%20page.html'));
      // While the page reloads, the evaluation can fail. That counts as "not yet" and the waiting
      // goes on; without a frame the result is undefined, with the same effect.
      return frame
        ?.evaluate(() => document.body.textContent)
        .then(
          shown => shown === text,
          () => false,
        );
    }, text);
  await page.locator('[aria-label="Address"]').click();
  await shows('First');
  expect(await page.$eval('[aria-label="Address"]', field => (field as HTMLInputElement).value)).toBe(file);
  // Nothing is pressed after this, so the new text can only appear if the page follows the file.
  writeFileSync(file, '<h1>Second</h1>');
  await shows('Second');

  const other = path.join(room.folder, 'other.html');
  writeFileSync(other, '<h1>Other</h1>');
  await enterAddress(other);
  await until(() => page.frames().some(frame => frame.url().includes('/other.html')), 'the other page');
  // The history is walked backwards: from the other page to "my page.html" with its latest text,
  // then to the shop that the first test opened.
  await page.locator('[aria-label="Back"]').click();
  await shows('Second');
  await page.locator('[aria-label="Back"]').click();
  await shownPage();
});

test('a web page that the agent wrote opens in the browser, by itself and from its card', async () => {
  const { page } = room.workbench;
  const file = path.join(room.folder, 'menu.html');
  const write = { tool: 'write', input: { path: file, content: '<title>Menu</title><h1>Soup</h1>' } };
  await startBeforeEyes('Write a menu', write, 'The menu is written.');
  const isShown = async () => {
    await until(() => page.frames().find(frame => frame.url().includes('/menu.html')), 'the menu');
    const address = await page.$eval('[aria-label="Address"]', field => (field as HTMLInputElement).value);
    expect(address).toBe(file);
  };
  await isShown();
  await page.locator('[role=tab][aria-selected=true] ~ [aria-label^="Close"]').click();
  // The old frame must be gone, or the second check would find it and pass without the card having
  // opened anything.
  await until(() => !page.frames().some(frame => frame.url().includes('/menu.html')), 'the end of the browser tab');
  await page.locator('button[title$="menu.html"]').click();
  await isShown();
});

test('sent messages show their marks after a restart', async () => {
  await room.workbench.restart();
  // Read after the restart, to get the page of the program that now runs.
  const { page } = room.workbench;
  // The start of the engine covers the window.
  await room.engineRuns();
  await page.waitForFunction(() => !document.querySelector('.splash'));
  await page.locator('nav ::-p-text(Build a shop)').click();
  await page.locator('::-p-text(Marks: 1)').click();
  await page.waitForSelector('img[src^="data:image/png"]');
});

test('the user who opens the browser types an address at once', async () => {
  const { page } = room.workbench;
  room.model.play('Hello.');
  await room.ended(await room.start('Say hello'));
  await page.locator('nav ::-p-text(Say hello)').click();
  await page.locator('[aria-label="Show the file panel"]').click();
  await page.locator('[aria-label="Open a tab"]').click();
  await page.locator('[role="menuitem"]::-p-text(Browser)').click();
  await hasFocus(page, 'Address');
});

test('new rules for the web hold at once, also for an agent at work', async () => {
  const go = (url: string) => ({ tool: 'browser', input: { action: 'navigate', url } });
  const change = async (browserWebAccess: object) => {
    await room.workbench.page.evaluate(async access => {
      // The other settings are kept, but the rules for the web are replaced as a whole. A second
      // change therefore drops what the first one set.
      const config = (await window.desktopBridge.store.get('app_config')) as object;
      await window.desktopBridge.store.set('app_config', { ...config, browserWebAccess: access });
    }, browserWebAccess);
    await until(() => listBrowsers().length === 0, 'the end of the browser with the old rules');
  };
  const byName = address.replace('127.0.0.1', 'localhost');
  // Turns that are functions run when the model is asked, between two steps of the agent, so the
  // rules change during the task. The name works, is then blocked, the number works, and under
  // "strict" the number is refused too.
  room.model.play(
    go(byName),
    () => change({ blockedHostnames: ['localhost'] }).then(() => go(byName)),
    go(address),
    () => change({ networkMode: 'strict' }).then(() => go(address)),
    'Done.',
  );
  const sessionId = await room.start('Visit the shop');
  const { messages } = await room.ended(sessionId, 60_000);
  const results = messages.filter(({ type }) => type === 'tool_result').map(({ content }) => content);
  expect(results).toEqual([
    expect.stringContaining('heading "Shop"'),
    expect.stringContaining('localhost is blocked in the settings'),
    expect.stringContaining('heading "Shop"'),
    expect.stringContaining('the setting "strict"'),
  ]);
  // Removes the rules again, since the next test visits the same address.
  await change({});
});

test('the agent looks at its work in a browser of its own, which ends with the gateway', async () => {
  const read = (action: object) => ({ tool: 'browser', input: action });
  room.model.play(
    read({ action: 'open', url: address }),
    request => {
      // The message is searched as JSON, where quotes inside a text carry a backslash; hence the
      // optional backslashes. From button \"Buy\" [ref=e5] this takes "e5", which the click needs
      // to name its target.
      const ref = /button \\?"Buy\\?" \[ref=(\w+)\]/.exec(JSON.stringify(request.body.messages.at(-1)))?.[1];
      return read({ action: 'click', ref });
    },
    'It sells.',
  );
  const sessionId = await room.start('Try the shop');
  await room.ended(sessionId);
  const { messages } = await room.session(sessionId);
  const results = messages.filter(({ type }) => type === 'tool_result').map(({ content }) => content);
  expect(results[0]).toContain('heading "Shop"');
  expect(results[1]).toContain('Bought');

  // Makes sure that there is a browser to end; otherwise the wait below would succeed at once.
  expect(listBrowsers().length).toBeGreaterThan(0);
  // SIGKILL leaves the gateway no chance to close the browser itself, so the browser must end
  // without its help.
  for (const pid of room.gatewayPids) process.kill(pid, 'SIGKILL');
  await until(() => listBrowsers().length === 0, 'the end of the browser');
});
