/*
 * Drives the `browser` tool with a real headless browser against a small web server on this
 * machine. The tests share one run and one browser and depend on their order: the second works in
 * the tab that the first has opened, and the fourth expects to hear that earlier tabs are gone.
 * Later tests change the configuration, which ends the browser, so that the next call has to start
 * another. Since a page reports some things late, several checks poll instead of looking once.
 */
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { startToolRun } from '@support/toolRun';
import { until } from '@support/until';
import { afterAll, beforeAll, expect, test } from 'vitest';

let run: Awaited<ReturnType<typeof startToolRun>>;
let address: string;
const paths: string[] = [];

/**
 * Each control of the page serves one action of the tool, and its script causes a console error
 * and a 404 on every load. Any other path, "/other" included, gives the same page.
 */
const site = createServer((request, response) => {
  paths.push(`${request.headers.host!.split(':')[0]}${request.url}`);
  if (request.url === '/file.txt') {
    response.setHeader('Content-Disposition', 'attachment; filename="notes.txt"');
    response.end('saved');
    return;
  }
  if (request.url === '/missing') return response.writeHead(404).end();
  response.setHeader('Content-Type', 'text/html');
  response.end(`<title>Shop</title><h1>Shop</h1><input aria-label="Name"><select aria-label="Size"><option>S<option>L</select>
    <input type="file" aria-label="Picture"><a href="/file.txt">Notes</a><a href="/other" target="_blank">Other</a>
    <button onclick="document.querySelector('p').textContent = 'Hello ' + document.querySelector('input').value">Greet</button>
    <button onclick="document.querySelector('p').textContent = confirm('Sure?') ? 'Deleted' : 'Kept'">Delete</button><p></p>
    <script>console.error('It broke'); fetch('/missing')</script>`);
});

const browse = (input: object, context?: object) => run.call('browser', input, context);

/** Returns the ref of an element by its role and name. */
async function refOf(name: string): Promise<string> {
  // A new snapshot is taken for each lookup, and the first line with the name wins: `button
  // "Greet" [ref=e9]` would give "e9".
  const { text } = await browse({ action: 'snapshot' });
  const ref = text
    .split('\n')
    .find(line => line.includes(name))
    ?.match(/\[ref=(\w+)\]/)?.[1];
  if (!ref) throw new Error(`"${name}" is not in:\n${text}`);
  return ref;
}

/** Adds what the tool tells later to what it has told, until these parts are in it. */
const toldWith = (told: string, ...parts: string[]) =>
  until(async () => {
    // Notes are handed out only once, so each answer is added to the earlier ones. Looking at the
    // latest alone could miss a part that was told before.
    told += (await browse({ action: 'wait', seconds: 0.1 })).text;
    return parts.every(part => told.includes(part)) && told;
  }, parts.join(' and '));

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(site.listen(0, '127.0.0.1'), 'listening');
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`;
  run = await startToolRun();
  run.browser.follow({ headless: true });
});
afterAll(async () => {
  await run.browser.close();
  await run.end();
  site.close();
});

test('a page is shown as a tree, with what went wrong in it, and used like by a user', async () => {
  const { text } = await browse({ action: 'open', url: address });
  expect(text).toContain('Shop');
  expect(text).toContain('heading "Shop"');
  // The script's error and the failed fetch may come after the page was shown, so they are waited
  // for.
  await toldWith(text, 'It broke', '/missing: status 404');

  await browse({ action: 'type', ref: await refOf('textbox "Name"'), text: 'Ann' });
  expect((await browse({ action: 'click', ref: await refOf('button "Greet"') })).text).toContain('Hello Ann');
  await browse({ action: 'select', ref: await refOf('combobox "Size"'), values: ['L'] });
  writeFileSync(join(run.cwd, 'a.png'), 'x');
  await browse({ action: 'upload', ref: await refOf('"Picture"'), paths: [join(run.cwd, 'a.png')] });
  const value = await browse({
    action: 'evaluate',
    script: '[document.querySelector("select").value, document.querySelector("[type=file]").files.length]',
  });
  // Read back from the page itself: the option "L" is selected and the file input holds one file.
  expect(value.text).toContain('Result: ["L",1]');
  const picture = await browse({ action: 'screenshot', ref: await refOf('heading "Shop"') });
  expect(picture.content.at(-1)).toMatchObject({ type: 'image', mimeType: 'image/png' });
});

test('questions are answered with no unless told otherwise; downloads and new tabs are reported', async () => {
  const ref = await refOf('button "Delete"');
  // The note about the question and the text "Kept" must both be there: the page really received
  // the no.
  expect((await browse({ action: 'click', ref })).text).toMatch(/"Sure\?"\. Answered with no[\s\S]*Kept/);
  expect((await browse({ action: 'click', ref, accept: true })).text).toContain('Deleted');

  const clicked = await browse({ action: 'click', ref: await refOf('link "Notes"') });
  // The file is saved after the click has returned. The pattern takes the rest of the line as the
  // path.
  const path = /Downloaded: (.*)/.exec(await toldWith(clicked.text, 'Downloaded: '))?.[1] ?? '';
  expect(readFileSync(path, 'utf8')).toBe('saved');

  await browse({ action: 'click', ref: await refOf('link "Other"') });
  const countTabs = async () => (await browse({ action: 'tabs' })).text.match(/^t\d+:/gm)?.length;
  // The popup joins the session's tabs on an event of its own, which may come after the click.
  await until(async () => (await countTabs()) === 2, 'the second tab');
  expect((await browse({ action: 'close' })).text).toMatch(/^Closed t\d+/);
});

test('sessions do not see each other, and a wrong call says what to do', async () => {
  // The default session still has a tab here, but this one has none to show.
  expect(await browse({ action: 'snapshot' }, { sessionKey: 'agent:main:other' })).toMatchObject({ isError: true });
  expect(await browse({ action: 'click', ref: 'e999' })).toMatchObject({ isError: true });
  expect(await browse({ action: 'open', url: 'javascript:alert(1)' })).toMatchObject({ isError: true });
}, 30_000);

test('a blocked host is out of reach as soon as the settings say so', async () => {
  // The changed configuration closes the running browser, hence the notice about earlier tabs in
  // the same answer as the refusal.
  run.browser.follow({ headless: true, ssrfPolicy: { blockedHostnames: ['localhost'] } });
  // The same server under another name, so only the name can make the difference. The last check
  // of the test opens it by its number again.
  const blocked = address.replace('127.0.0.1', 'localhost');
  const { text, isError } = await browse({ action: 'open', url: blocked });
  expect(isError).toBe(true);
  expect(text).toContain('earlier tabs are gone');
  expect(text).toContain('localhost is blocked in the settings');
  expect((await browse({ action: 'navigate', url: address })).text).toContain('heading "Shop"');
});

test('strict settings keep the browser off this machine, also by another name', async () => {
  const policy = { dangerouslyAllowPrivateNetwork: false, allowedHostnames: ['127.0.0.1'] };
  run.browser.follow({ headless: true, ssrfPolicy: policy });
  // Waits until the old browser has ended, so that none of its requests lands in the list after it
  // is emptied.
  await run.browser.close();
  paths.length = 0;
  expect((await browse({ action: 'open', url: address })).text).toContain('heading "Shop"');
  for (const host of ['localhost', 'shop.localhost', '127.0.0.2', '[::1]']) {
    const refused = await browse({ action: 'navigate', url: address.replace('127.0.0.1', host) });
    // Either the tool's own words or a refused request will do, as the list of paths below
    // decides.
    expect(refused.text).toMatch(/setting "strict"|403|Forbidden/i);
  }
  // An error text alone would not prove that nothing was fetched. Here no request may have arrived
  // under another host.
  expect(paths.filter(path => !path.startsWith('127.0.0.1'))).toEqual([]);
});

test('a closed browser starts again, and resetting it deletes its sign-ins', async () => {
  run.browser.follow({ headless: true });
  await browse({ action: 'open', url: address });
  await run.browser.close();
  expect((await browse({ action: 'open', url: address })).text).toContain('earlier tabs are gone');
  const profile = join(run.home, 'browser/openclaw');
  // Without this check, the one after the reset would also pass if the profile had never been
  // there.
  expect(existsSync(profile)).toBe(true);
  await run.browser.reset();
  expect(existsSync(profile)).toBe(false);
  await until(() => !run.browser.isRunning, 'the end of the browser');
});
