/*
 * Runs a real shell against a local site that forbids framing, and checks how a view shows it
 * inside a frame of the window. One server, one window and its frames serve the whole file: a test
 * loads what it needs into a named frame, and the site reads from the address how to behave. The
 * tests cover custom schemes, cookies, guest scripts, captures, failed loads, pages that reach for
 * the window, and pages that hang or crash. They run in order, and later ones use the frame `two`
 * that an earlier one adds.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { startTestShell, type TestShell } from '@support/shell';
import { until } from '@support/until';
import type { CDPSession } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ShellWindow } from './types';

const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

let started: TestShell;
let window: ShellWindow;
let site: Server;
let address: string;
/**
 * The cookie header of each request to the site, the newest last; undefined where a request had
 * none.
 */
const cookies: (string | undefined)[] = [];

beforeAll(async () => {
  site = createServer((request, response) => {
    cookies.push(request.headers.cookie);
    response.setHeader('Content-Type', 'text/html');
    // Either of these two headers makes a browser refuse the page in an ordinary frame.
    response.setHeader('X-Frame-Options', 'DENY');
    response.setHeader('Content-Security-Policy', "frame-ancestors 'none'; img-src *");
    response.setHeader('Set-Cookie', 'session=abc; Path=/; HttpOnly; SameSite=Lax; Max-Age=3600');
    const { searchParams } = new URL(request.url!, address);
    // `does` carries a script for the page to run, so a test can bring the behaviour it needs in
    // the address.
    if (searchParams.has('does')) {
      response.end(`<title>Ready</title><body><script>${searchParams.get('does')}</script>`);
      return;
    }
    // The repeated text takes ten bytes in UTF-8, two megabytes in all. A lost piece or a
    // character cut in two would change the count in the title.
    if (request.url === '/long') {
      response.end(`<meta charset="utf-8"><script type="text/plain">${'长文🙂'.repeat(200_000)}</script>
        <script>document.title = document.scripts[0].text.split('长文🙂').length</script>`);
      return;
    }
    response.end(`<title>Site ${request.url}</title><body style="margin:0;background:#0a0">
      <script>window.seen = typeof guestHost; new Image().src = 'picture:///one.png';</script>`);
  });
  // Port 0 lets the system choose a free one, so the address is known only once the server
  // listens.
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve));
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  started = await startTestShell(
    '<!doctype html><title>Test</title><iframe name="one" width="300" height="200"></iframe>',
  );
  window = await started.open();
});
afterAll(async () => {
  await started.close();
  site.close();
});

test('addresses of a custom scheme are answered for our page alone', async () => {
  const asked: Request[] = [];
  const off = started.shell.scheme('picture', async request => {
    asked.push(request);
    return new Response(PNG, { headers: { 'Content-Type': 'image/png' } });
  });
  const width = await window.page.run(`new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image.naturalWidth);
    image.onerror = () => reject(new Error('The picture did not load.'));
    image.src = 'picture:///a%20b.png?v=1';
  })`);
  expect(width).toBe(1);
  // The handler gets the address as written: `%20` is not decoded and the query is kept.
  expect(asked.map(({ url, method }) => [method, url])).toEqual([['GET', 'picture:///a%20b.png?v=1']]);

  const view = await window.page.view('one');
  // The site asks for a picture of the same scheme, but the handler must not hear of it: the count
  // stays at the one request of our page.
  await view.load(`${address}/tries-the-disk`);
  await until(() => view.title === 'Site /tries-the-disk', 'the site');
  expect(asked).toHaveLength(1);
  off();
});

test('a player gets the ranges that it asks for', async () => {
  const ranges: (string | null)[] = [];
  // At 8,000 samples a second, this sound lasts 7,500 seconds. It is so long that a jump to its
  // end calls for a new range.
  const sound = wave(60_000_000);
  started.shell.scheme('sound', async request => {
    const range = request.headers.get('range');
    ranges.push(range);
    // `bytes=1000-` gives 1000, and a request without a range starts at 0. The answer runs to the
    // end of the sound.
    const start = Number(/bytes=(\d+)-/.exec(range ?? '')?.[1] ?? 0);
    // The last position in `Content-Range` is inclusive, hence the length less one.
    const headers = {
      'Content-Type': 'audio/wav',
      'Accept-Ranges': 'bytes',
      'Content-Length': String(sound.length - start),
      'Content-Range': `bytes ${start}-${sound.length - 1}/${sound.length}`,
    };
    return new Response(new Uint8Array(sound.subarray(start)), { status: range ? 206 : 200, headers });
  });
  const reached = await window.page.run(`new Promise((resolve, reject) => {
    const audio = new Audio('sound:///long.wav');
    audio.onerror = () => reject(new Error(audio.error.message));
    audio.onloadedmetadata = () => { audio.currentTime = audio.duration - 1; };
    audio.onseeked = () => resolve(Math.round(audio.duration - audio.currentTime));
  })`);
  expect(reached).toBe(1);
  expect(ranges[0]).toBe('bytes=0-');
  // The first number of a range is its start. A high one shows that the player jumped there and
  // did not read on from the front.
  expect(Number(/\d+/.exec(ranges.at(-1)!)![0])).toBeGreaterThan(1_000_000);
});

test('a view shows a site that forbids framing, keeps its sign-in and hears its guest script', async () => {
  // Sends one word at each load and answers what it hears together with the path, which shows the
  // page it runs in.
  const guestScript = "guestHost.listen(word => guestHost.send([word, location.pathname])); guestHost.send('here');";
  const frame = `document.body.insertAdjacentHTML('beforeend', '<iframe name="two" width="300" height="200"></iframe>')`;
  // The frame has to be in the document before `view` looks for its name; an unknown name is
  // rejected.
  await window.page.run(frame);
  const view = await window.page.view('two', { guestScript });
  const messages = vi.fn();
  const navigated = vi.fn();
  view.on('message', messages);
  view.on('navigated', navigated);
  let ready = 0;
  view.on('ready', () => ready++);

  cookies.length = 0;
  await view.load(`${address}/first`);
  await until(() => ready === 1 && view.title, 'the first page');
  expect(view.title).toBe('Site /first');
  expect(navigated).toHaveBeenLastCalledWith(`${address}/first`, false);
  expect(messages).toHaveBeenCalledWith('here');

  view.send('hello');
  // The first message was `here`, so the second is the answer.
  await until(() => messages.mock.calls.length === 2, 'the answer of the guest script');
  expect(messages).toHaveBeenLastCalledWith(['hello', '/first']);

  view.reload();
  await until(() => ready === 2, 'the reload');
  // Browsers keep a `SameSite=Lax` cookie from frames within another site, yet the reload has to
  // bring it.
  expect(cookies.at(-1)).toBe('session=abc');

  const picture = await view.capture();
  // The page decodes the picture, since Node has no decoder for it. The size is that of the frame,
  // and the background `#0a0` is 0, 170, 0 and opaque.
  const corner = await window.page.run(`(async () => {
    const bytes = Uint8Array.from(atob('${Buffer.from(picture).toString('base64')}'), sign => sign.charCodeAt(0));
    const bitmap = await createImageBitmap(new Blob([bytes]));
    const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d');
    context.drawImage(bitmap, 0, 0);
    return [bitmap.width, bitmap.height, ...context.getImageData(5, 5, 1, 1).data];
  })()`);
  expect(corner).toEqual([300, 200, 0, 170, 0, 255]);
});

test('a view tells of a load that failed', async () => {
  const view = await window.page.view('two');
  // The browser refuses this port by itself, so the failure needs no server and no waiting.
  await expect(view.load('http://127.0.0.1:9/')).rejects.toThrow('ERR_UNSAFE_PORT');
  await expect(window.page.view('nowhere')).rejects.toThrow('no frame "nowhere"');
});

test.each([
  ['take its place with an empty page', 'onclick = () => { top.location = "about:blank"; }'],
  [
    'take its place with a page of its own',
    'onclick = () => { top.location = URL.createObjectURL(new Blob(["x"], { type: "text/html" })); }',
  ],
  ['close it', 'onclick = () => { top.close(); }'],
  ['close it by asking to stay', 'onbeforeunload = event => event.preventDefault()'],
])('an embedded page tries in vain to do something to the window: %s', async (_name, does) => {
  // Cancels as well as counts, so that the window survives for the tests after this one even if a
  // page gets through to it.
  const closing = vi.fn();
  const off = window.on('close', cancel => {
    closing();
    cancel();
  });
  const { url } = window.page;
  const view = await window.page.view('one');
  await view.load(`${address}/?does=${encodeURIComponent(does)}`);
  await until(() => view.title === 'Ready', 'the page');
  // The mouse works in the coordinates of the window, so the place of the frame is added to a
  // point 20 pixels inside it.
  const place = await window.page.run(`(({ x, y }) => [x + 20, y + 20])(
    document.querySelector('[name=one]').getBoundingClientRect())`);
  const [x, y] = place as [number, number];
  // A real click counts as a step of the user, after which browsers allow a frame more, such as
  // leading the top page elsewhere.
  await (await started.look()).mouse.click(x, y);
  // The page that asks to stay is put to the test here: the next one has to load all the same.
  await view.load(`${address}/next`);
  await until(() => view.title === 'Site /next', 'the next page');
  expect(window.page.url).toBe(url);
  expect(await window.page.run('document.title')).toBe('Test');
  expect(closing).not.toHaveBeenCalled();
  off();
});

test('a page that hangs can be left, and one that crashed can be loaded again', async () => {
  const view = await window.page.view('one');
  // The delay of 100 ms lets the title arrive before the loop blocks the page.
  await view.load(`${address}/?does=${encodeURIComponent('setTimeout(() => { for (;;); }, 100)')}`);
  await until(() => view.title === 'Ready', 'the page');
  // Twice the delay of the page, so that the loop is running when the next load begins.
  await new Promise(resolve => setTimeout(resolve, 200));
  await view.load(`${address}/after`);
  await until(() => view.title === 'Site /after', 'the page after it');

  const frame = (await started.look()).frames().find(frame => frame.url() === `${address}/after`);
  // The session of the frame is not in the public types of puppeteer, hence the cast. Through it,
  // the crash hits the process of the frame.
  const { client } = frame as unknown as { client: CDPSession };
  const crashed = new Promise(resolve => client.once('Inspector.targetCrashed', resolve));
  // Not awaited, because a crashed page may never answer; the event tells when it is done.
  client.send('Page.crash').catch(() => undefined);
  await crashed;
  // Listens before the reload, or `ready` could be missed.
  const ready = new Promise<void>(resolve => view.on('ready', resolve));
  view.reload();
  await ready;
  expect(view.url).toBe(`${address}/after`);
});

test('a long page that forbids framing arrives whole', async () => {
  const view = await window.page.view('one');
  await view.load(`${address}/long`);
  // Splitting at 200,000 separators gives 200,001 pieces.
  await until(() => view.title === '200001', 'the page');
});

/** A silent sound of eight bits at 8 kHz. */
function wave(samples: number): Buffer {
  // The dashes hold the place of the numbers written below. `latin1` keeps one byte for each
  // character, so the header has 44 bytes and the offsets fit.
  const header = Buffer.from('RIFF----WAVEfmt \x10\0\0\0\x01\0\x01\0--------\x01\0\x08\0data----', 'latin1');
  // The size counts from byte 8 on: 36 bytes of header and the samples.
  header.writeUInt32LE(36 + samples, 4);
  header.writeUInt32LE(8_000, 24);
  // Bytes per second equal samples per second, as a sample of the one channel takes one byte.
  header.writeUInt32LE(8_000, 28);
  header.writeUInt32LE(samples, 40);
  // Samples of eight bits are unsigned, so silence lies at 128 and not at 0.
  return Buffer.concat([header, Buffer.alloc(samples, 128)]);
}
