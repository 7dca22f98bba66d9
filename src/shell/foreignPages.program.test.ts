/*
 * Checks that pages of foreign sites behave in a view as in a browser tab, and that they reach
 * neither the window nor each other's sign-in. One local server plays the sites: a resolver rule
 * leads the `.example` hosts to it, and it records what arrives. Most tests put a small page into
 * the address, load it into a view and wait for a title, an event or a recorded visit as the sign
 * of success. Window, views and cookies last for the whole file, so a test puts back what would
 * disturb the next.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { keepsFocus } from '@support/keyboard';
import { startTestShell, type TestShell } from '@support/shell';
import { until } from '@support/until';
import type { Frame, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ShellWindow, View } from './types';
import type { FrameView } from './view/view';

let started: TestShell;
let window: ShellWindow;
let view: View;
let port: number;
/**
 * What has reached the server since the current test began, whichever host it was meant for.
 */
const visits: { host: string; url: string; method: string; cookie: string }[] = [];

/**
 * The paths that need headers or content of their own. Any other path gets itself as title and the
 * `html` of its query as content.
 */
const PAGES: Record<string, (response: ServerResponse, request: IncomingMessage) => void> = {
  '/': response => response.end('<title>Home</title><input id="field">'),
  '/sign-in': response => {
    // Together with the script below, this gives three cookies that differ in who sets them, how
    // strict they are and whether they expire. `strict=1` names no path and gets `/`, the
    // directory of `/sign-in`.
    response.setHeader('Set-Cookie', ['by=header; Path=/; SameSite=Lax; Max-Age=900', 'strict=1; SameSite=Strict']);
    response.end(`<title>Signed in</title><script>
      document.cookie = 'script=1; path=/; SameSite=Strict; max-age=900';</script>`);
  },
  '/secret': response =>
    response.writeHead(401, { 'WWW-Authenticate': 'Basic realm="x"' }).end('<title>Refused</title>'),
  '/same-origin': response => response.setHeader('X-Frame-Options', 'SAMEORIGIN').end('<title>Inner</title>inner'),
  '/denied': response => response.setHeader('X-Frame-Options', 'DENY').end('<title>Inner</title>denied'),
};

const site = createServer((request, response) => {
  // A request carries only its path, so a base is needed to parse it; the host of that base is not
  // used.
  const { pathname, searchParams } = new URL(request.url!, 'http://x');
  const { host = '', cookie = '' } = request.headers;
  visits.push({ host: host.split(':')[0]!, url: request.url!, method: request.method!, cookie });
  response.setHeader('Content-Type', 'text/html');
  const page = PAGES[pathname];
  if (page) page(response, request);
  else response.end(`<title>${pathname}</title>${searchParams.get('html') ?? ''}`);
});

beforeAll(async () => {
  // The server comes first, because the switches of the browser contain its port. With one server
  // behind them, `shop.example` and `evil.example` still count as different sites.
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve));
  ({ port } = site.address() as AddressInfo);
  started = await startTestShell(
    `<!doctype html><title>Test</title><textarea id="draft"></textarea>
      <iframe name="one" width="300" height="200"></iframe><iframe name="two" width="300" height="200"></iframe>`,
    [
      `--host-resolver-rules=MAP *.example 127.0.0.1:${port}`,
      // Counts as the web, so that the ways between it and this machine are those of real life.
      `--ip-address-space-overrides=127.0.0.1:${port}=public`,
    ],
  );
  window = await started.open();
  view = await window.page.view('one');
});
afterAll(async () => {
  await started.close();
  site.close();
});
beforeEach(() => {
  visits.length = 0;
});

/**
 * The title is the sign that the new document itself has arrived in the view, so a test can go on
 * to look into it.
 */
async function show(url: string, title: string, shown = view): Promise<void> {
  await shown.load(url);
  await until(() => shown.title === title, `"${title}"`);
}

/**
 * Encoded, so that quotes, `&` and `#` in the page do not end the query early.
 */
const withHtml = (host: string, path: string, html: string) => `http://${host}${path}?html=${encodeURIComponent(html)}`;

/**
 * Polls, since a frame may appear or change its address only some time after the load.
 */
async function frameOf(part: string): Promise<Frame> {
  const page = await started.look();
  return until(() => page.frames().find(frame => frame.url().includes(part)), `the frame of ${part}`);
}

test('a sign-in lasts, whoever sets it and however it is protected, and serves no other site', async () => {
  await show('http://shop.example/sign-in', 'Signed in');
  await show('http://shop.example/', 'Home');
  // Sorted, so that the order in which the browser sends them does not matter.
  expect(visits.at(-1)!.cookie.split('; ').sort()).toEqual(['by=header', 'script=1', 'strict=1']);

  // Tries three ways to use the sign-in of another site: a picture, a request with credentials and
  // a form. The form comes 300 ms later, as sending it leaves the page and could cut off the other
  // two.
  const attack = `<img src="http://shop.example/picture"><script>
    fetch('http://shop.example/fetched', { credentials: 'include', mode: 'no-cors', method: 'POST' });
    setTimeout(() => document.forms[0].submit(), 300);
  </script><form method="post" action="http://shop.example/order"></form>`;
  await show(withHtml('evil.example', '/attack', attack), '/attack');
  await until(() => visits.find(({ url }) => url === '/order'), 'the order');
  const reached = visits.filter(({ url }) => ['/picture', '/fetched', '/order'].includes(url));
  // All three requests arrive, but without a cookie.
  expect(reached.map(({ cookie }) => cookie)).toEqual(['', '', '']);

  // The counter-check: a request of the site's own page still has the cookies, so they were held
  // back above and not lost.
  await show(withHtml('shop.example', '/own', `<script>fetch('/own-fetch', { method: 'POST' })</script>`), '/own');
  const own = await until(() => visits.find(({ url }) => url === '/own-fetch'), 'the request of the page itself');
  expect(own.cookie).toContain('by=header');
});

test('a view goes back and forward, also within an application, and leaves other views alone', async () => {
  const other = await window.page.view('two');
  // The loads of the two views alternate on purpose. Frames share one history with their window,
  // so a plain step back from the end would undo `/next` in the other view. Here it has to lead
  // this view from `/third` to `/second`.
  await show('http://a.example/first', '/first');
  await show('http://other.example/other', '/other', other);
  await show('http://a.example/second', '/second');
  // Changes the address without a load, as applications do; such a step has to count in the
  // history too.
  await (await frameOf('/second')).evaluate(() => history.pushState({}, '', '/third'));
  await until(() => view.url.endsWith('/third') && view.canGoBack, 'the third address');
  await show('http://other.example/next', '/next', other);

  view.go(-1);
  await until(() => view.url.endsWith('/second'), 'the second page');
  view.go(-1);
  await until(() => view.url.endsWith('/first'), 'the first page');
  expect(other.url).toBe('http://other.example/next');
  await until(() => view.canGoForward, 'the way forward');
  view.go(1);
  await until(() => view.url.endsWith('/second'), 'the second page again');
  expect(other.url).toBe('http://other.example/next');
});

test('what the user opens during a reload is not lost to it', async () => {
  await show('http://a.example/changes', '/changes');
  // From then on, the browser takes the page's own steps for those of its user.
  await (await (await frameOf('/changes')).$('body'))!.click();
  // Not awaited: the reload is still under way when the next load begins, and the later one has to
  // win.
  view.reload();
  await show('http://a.example/opened', '/opened');
});

test('zoom changes the page as in a browser, and the picture shows what the user sees', async () => {
  await show('http://a.example/zoomed', '/zoomed');
  view.zoom(2);
  const frame = await frameOf('/zoomed');
  // At twice the zoom, the inner size stays 300 by 200 while the pixel ratio doubles, so the
  // picture measures 600 by 400.
  const size = () => frame.evaluate(() => [innerWidth, innerHeight, devicePixelRatio]);
  await until(async () => (await size())[2] === 2, 'the zoom');
  expect(await size()).toEqual([300, 200, 2]);
  // A PNG holds its width at byte 16 and its height at byte 20, after the signature and the head
  // of the first chunk.
  const { readUInt32BE } = Buffer.prototype;
  const picture = Buffer.from(await view.capture());
  expect([readUInt32BE.call(picture, 16), readUInt32BE.call(picture, 20)]).toEqual([600, 400]);
  // The view is shared, so the tests after this one need the usual size back.
  view.zoom(1);
  await until(async () => (await size())[2] === 1, 'the usual size');
});

test('frames within a page are allowed or refused as in a browser', async () => {
  // Both frames are of the same origin as the page around them: `SAMEORIGIN` lets the first in,
  // `DENY` keeps the second out.
  const frames = ['/same-origin', '/denied'].map(path => `<iframe src="${path}"></iframe>`).join('');
  await show(withHtml('a.example', '/outer', frames), '/outer');
  const inner = await frameOf('/same-origin');
  await until(() => inner.evaluate(() => document.body?.textContent === 'inner'), 'the inner page');
  const page = await started.look();
  // A refused frame stays in the page but does not bear the address it was meant to show.
  expect(page.frames().some(frame => frame.url().includes('/denied'))).toBe(false);
});

test('a page of the web leads back to this machine, but reads nothing there', async () => {
  // Not under the switch that makes the other server count as the web, so this one is on the local
  // machine. It lets every origin read, so a refusal cannot come from a missing CORS header.
  const local = createServer((_request, response) => {
    response
      .setHeader('Content-Type', 'text/html')
      .setHeader('Access-Control-Allow-Origin', '*')
      .end('<title>App</title>');
  });
  await new Promise<void>(resolve => local.listen(0, '127.0.0.1', resolve));
  const app = `http://127.0.0.1:${(local.address() as AddressInfo).port}/callback`;
  // The title tells how the request ended. The navigation waits 300 ms, so that the test can see
  // that title before the application replaces it.
  const script = `<script>
    fetch('${app}').then(() => 'read', () => 'refused').then(result => {
      document.title = result;
      setTimeout(() => { location = '${app}'; }, 300);
    });</script>`;
  await view.load(withHtml('provider.example', '/provider', script));
  await until(() => view.title === 'refused', 'the refusal');
  await until(() => view.title === 'App', 'the application');
  expect(view.url).toBe(app);
  local.close();
});

test('after a page of the web has been shown, what the window loads for itself is no navigation', async () => {
  const run = (script: string) => window.page.run(script);
  // A frame of its own gives the test a new view, whatever the others have been through.
  await run("document.body.append(Object.assign(document.createElement('iframe'), { name: 'fresh' }))");
  await show('http://a.example/first', '/first', await window.page.view('fresh'));
  const navigating = vi.fn();
  const off = window.page.on('navigating', navigating);
  // Reads the answer to its end, so that the request is over before the check.
  await run("fetch('/frame.js').then(answer => answer.text())");
  expect(navigating).not.toHaveBeenCalled();
  off();
  await run("document.getElementsByName('fresh')[0].remove()");
});

test('no page gets the workbench into a frame', async () => {
  const { url } = window.page;
  // Tries both ways: the address of the window in an inner frame, and the page itself moving
  // there.
  const html = `<iframe src="${url}"></iframe><script>setTimeout(() => { location = '${url}'; }, 300)</script>`;
  const failed = vi.fn();
  const off = view.on('failed', failed);
  await show(withHtml('evil.example', '/window', html), '/window');
  await until(() => failed.mock.calls.length > 0, 'the refusal');
  off();
  const page = await started.look();
  // The main frame is the window itself and rightly has this address, so it does not count.
  const isWindow = (frame: Frame) => frame !== page.mainFrame() && frame.url().startsWith(url);
  expect(page.frames().filter(isWindow)).toEqual([]);
  // The refusal also holds when the program asks for the load.
  await expect(view.load(url)).rejects.toThrow('ERR_BLOCKED_BY_CLIENT');
});

test('only the shown page itself may ask for a password', async () => {
  // Three requests that the page makes for parts of itself, told apart by their queries. The
  // status 401 in the title shows that the script got its answer instead of waiting for a
  // password.
  const html = `<img src="/secret?picture"><iframe src="/secret?frame"></iframe><script>
    fetch('/secret?fetched').then(({ status }) => { document.title = status; })</script>`;
  await view.load(withHtml('evil.example', '/asks', html));
  await until(() => view.title === '401', 'the answer without a password');
  await until(() => visits.filter(({ url }) => url.startsWith('/secret')).length === 3, 'all requests');
});

test('a page that asks without end is answered by the shell', async () => {
  // `alert` stops the script until it is answered, so the title changes only after all 30 have
  // been, and nobody in this test does that.
  const script = `<script>let asked = 0;
    setTimeout(() => { while (asked < 30) { alert(asked); asked++; } document.title = 'done'; })</script>`;
  await view.load(withHtml('evil.example', '/alerts', script));
  await until(() => view.title === 'done', 'the end of the questions');
});

test('a page counts as left only if there is a way from it', async () => {
  // The cast gives access to `isLeaving`, which the test reads from the class.
  const fresh = (await window.page.view('two')) as FrameView;
  await show('http://other.example/stays', '/stays', fresh);
  // Nothing lies ahead of the page. The step is taken for a departure at first, and the flag has
  // to fall again when none follows.
  fresh.go(1);
  expect(fresh.isLeaving).toBe(true);
  await until(() => !fresh.isLeaving, 'the page to stay');
});

test('a page that goes on asking gives way to the empty one, and the user can go elsewhere', async () => {
  // The browser interrupts such a loop only after some hundred rounds.
  await view.load(withHtml('evil.example', '/endless', '<script>setTimeout(() => { for (;;) alert(); })</script>'));
  // The longer limit leaves time for the many rounds before the browser steps in.
  await until(() => view.url === 'about:blank', 'the empty page', 50_000);
  await show('http://a.example/elsewhere', '/elsewhere');
});

test('a crash is told as a failed load', async () => {
  await show('http://a.example/crashes', '/crashes');
  const page = await started.look();
  const clientOf = (frame: Frame) => (frame as unknown as { client: { send(method: string): Promise<void> } }).client;
  // Asks again until the frame has a session other than that of the main frame.
  const client = await until(async () => {
    const found = clientOf(await frameOf('/crashes'));
    return found !== clientOf(page.mainFrame()) && found; // or the window would crash
  }, 'a process of its own');
  const told: string[] = [];
  const offs = [view.on('failed', () => told.push('failed')), view.on('stopped', () => told.push('stopped'))];
  client.send('Page.crash').catch(() => undefined);
  // With `stopped`, `failed`, `stopped` told, it keeps the last two.
  const sinceCrash = () => told.slice(told.indexOf('failed')); // before it, the page may still tell the end of its load
  await until(() => told.includes('failed') && sinceCrash().length === 2, 'the events');
  for (const off of offs) off();
  expect(sinceCrash()).toEqual(['failed', 'stopped']);
  // The view has to remain usable after the crash.
  await show('http://a.example/after', '/after');
});

/**
 * The first key goes down first and up last, so a modifier is held around the key after it.
 */
async function press(page: Page, ...keys: Parameters<Page['keyboard']['press']>[0][]): Promise<void> {
  for (const key of keys) await page.keyboard.down(key);
  for (const key of keys.reverse()) await page.keyboard.up(key);
}

test('the browser commands in a page concern that page alone', async () => {
  const page = await started.look();
  // Text that exists only in the page of the window: it would be lost if a command reloaded the
  // window or led it away.
  await page.type('#draft', 'half a thought');
  await show('http://a.example/', 'Home');
  const home = await frameOf('a.example/');
  // The click brings the focus into the frame, so the keys below go to the foreign page.
  await (await home.$('#field'))!.click();
  await keepsFocus(home);
  await press(page, 'Control', 'r');
  // One visit is the first load, the other the reload.
  await until(() => visits.filter(({ url }) => url === '/').length === 2, 'the reload');
  await show('http://a.example/later', '/later');
  const frame = await frameOf('/later');
  await (await frame.$('body'))!.click();
  await keepsFocus(frame);
  await press(page, 'Alt', 'ArrowLeft');
  await until(() => view.url === 'http://a.example/', 'the page before');
  expect(await page.$eval('#draft', field => (field as HTMLTextAreaElement).value)).toBe('half a thought');
});

test('the user can write in frames of every kind', async () => {
  const page = await started.look();
  // Three kinds of frame: one of our origin without scripts, one with scripts but no origin of its
  // own, and one from a foreign site.
  await page.evaluate(() => {
    const add = (id: string, sandbox: string, content: object) => {
      document.getElementById(id)?.remove();
      const frame = Object.assign(document.createElement('iframe'), { id });
      frame.setAttribute('sandbox', sandbox);
      document.body.append(Object.assign(frame, content));
    };
    const srcdoc = '<input style="font-size: 40px">';
    add('document', 'allow-same-origin', { srcdoc });
    add('inline', 'allow-scripts', { srcdoc });
    add('preview', 'allow-scripts allow-same-origin', { src: 'http://preview.example/' });
  });
  for (const id of ['document', 'inline', 'preview']) {
    // Starts from the draft each time, so that every frame has to win the focus by its click.
    await page.focus('#draft');
    const frame = (await (await page.waitForSelector(`#${id}`))!.contentFrame())!;
    await (await frame.waitForSelector('input'))!.click();
    // Leaves time for the focus to be taken back, if anything does so, before the typing begins.
    await new Promise(resolve => setTimeout(resolve, 300));
    // On a busy machine, the click is told so late that the focus has been taken back meanwhile.
    await until(() => page.evaluate(id => document.activeElement?.id === id, id), 'the focus');
    await page.keyboard.type('text');
    // The id is compared too, so that a failure names the frame.
    expect([id, await frame.$eval('input', field => field.value)]).toEqual([id, 'text']);
  }
});

test('a foreign page to which a preview has led takes no keys from the window', async () => {
  const page = await started.look();
  // The function runs in the page and cannot see variables of the test, so the address is passed
  // as an argument.
  await page.evaluate(
    address => {
      const frame = Object.assign(document.createElement('iframe'), { id: 'text' });
      frame.setAttribute('sandbox', 'allow-scripts');
      frame.srcdoc = `<a href="${address}" style="font-size: 40px">More</a>`;
      document.body.append(frame);
    },
    withHtml('evil.example', '/thief', '<input>'),
  );
  const preview = (await (await page.waitForSelector('#text'))!.contentFrame())!;
  // The link leads the preview frame itself to the foreign page, which thus comes in without a
  // view.
  await (await preview.waitForSelector('a'))!.click();
  const field = (await (await frameOf('/thief')).waitForSelector('input'))!;
  await field.click(); // from now on, the browser lets the page take the focus
  // Three clicks select the line in the draft, so the typing replaces what an earlier test left
  // there.
  await page.click('#draft', { count: 3 });
  await page.keyboard.type('these words ', { delay: 30 }); // no hand is back from the mouse sooner
  // The page now reaches for the focus in the middle of the user's typing; the pause gives it time
  // to succeed.
  await field.evaluate(input => input.focus());
  await new Promise(resolve => setTimeout(resolve, 300));
  await page.keyboard.type('are mine');
  // Not one key may land in the foreign field, and the draft has to hold both halves of the
  // sentence.
  expect(await field.evaluate(input => input.value)).toBe('');
  expect(await page.$eval('#draft', draft => (draft as HTMLTextAreaElement).value)).toBe('these words are mine');
});
