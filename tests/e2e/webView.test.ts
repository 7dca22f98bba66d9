/*
 * Drives the web view through the window's bridge against a small local HTTP server that plays the
 * foreign site. Both tests share this server and one workbench, started before them and stopped
 * after them. The server notes the Cookie header of each request, so the second test can read from
 * the last entry whether a cookie outlived the restart.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let workbench: Workbench;
const cookies: (string | undefined)[] = [];
const site = createServer((request, response) => {
  cookies.push(request.headers.cookie);
  response.setHeader('X-Frame-Options', 'DENY');
  // Max-Age makes the cookie a lasting one. Without it the cookie would belong to the browser's
  // session and could end with it.
  response.setHeader('Set-Cookie', 'session=abc; HttpOnly; SameSite=Lax; Max-Age=3600');
  response.setHeader('Content-Type', 'text/html');
  response.end('<title>A site</title><body style="background: red">');
});

beforeAll(async () => {
  // Port 0 lets the system choose a free port, which `address()` can name only once the server
  // listens.
  await once(site.listen(0, '127.0.0.1'), 'listening');
  workbench = await startWorkbench();
});
afterAll(async () => {
  site.close();
  await workbench.stop();
});

test('the window embeds a site that forbids it, follows it and takes its picture', async () => {
  const { port } = site.address() as AddressInfo;
  const result = await workbench.page.evaluate(async url => {
    const { webView } = window.desktopBridge;
    document.body.append(Object.assign(document.createElement('iframe'), { name: 'site', width: 200, height: 100 }));
    const attached = await webView.attach('site');
    // Listens before the load begins, as the title could otherwise come before anyone waits for
    // it.
    const titled = new Promise(resolve => webView.onEvent(event => event.type === 'title' && resolve(event)));
    const loaded = await webView.load('site', url);
    const event = await titled;
    const picture = await webView.capture('site');
    // A refusal has to come back as a result: a rejected promise would end the whole evaluation
    // here.
    const refused = await webView.load('site', 'file:///etc/passwd');
    await webView.detach('site');
    return { attached, loaded, event, picture, refused, gone: await webView.capture('site') };
  }, `http://127.0.0.1:${port}/`);
  expect(result).toMatchObject({
    attached: { success: true },
    loaded: { success: true },
    event: { frame: 'site', type: 'title', title: 'A site' },
    picture: { success: true, dataUrl: expect.stringMatching(/^data:image\/png;base64,iVBOR/) },
    refused: { success: false },
    gone: { success: false },
  });
});

test('a lasting sign-in is there after a restart', async () => {
  const visit = (url: string) =>
    workbench.page.evaluate(async address => {
      const { webView } = window.desktopBridge;
      document.body.append(Object.assign(document.createElement('iframe'), { name: 'again' }));
      await webView.attach('again');
      const ready = new Promise(resolve => webView.onEvent(event => event.type === 'ready' && resolve(event)));
      await webView.load('again', address);
      await ready;
    }, url);
  const { port } = site.address() as AddressInfo;
  await visit(`http://127.0.0.1:${port}/`);
  await workbench.restart();
  await visit(`http://127.0.0.1:${port}/account`);
  // A Cookie header carries only name and value, so none of the attributes set above appear.
  expect(cookies.at(-1)).toBe('session=abc');
});
