// What the browser tab costs: a page of many modules, marking on a large page, its pictures, and typing beside it.
import { createServer } from 'node:http';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { build } from 'esbuild';
import puppeteer from 'puppeteer-core';
import { compare, timed } from './support/compare.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const MODULES = 1_500;
const ELEMENTS = 100_000;

/**
 * `/m/12.js` answers `export default 12;`, as parseInt stops at the dot. Paths not named here get
 * the page of 100,000 elements. `no-store` makes each round fetch the modules again instead of
 * taking them from the cache.
 */
const site = createServer((request, response) => {
  const { pathname } = new URL(request.url, 'http://x');
  const send = (type, text) => response.writeHead(200, { 'Content-Type': type, 'Cache-Control': 'no-store' }).end(text);
  if (pathname.startsWith('/m/')) return send('text/javascript', `export default ${parseInt(pathname.slice(3), 10)};`);
  if (pathname === '/modules') {
    const imports = Array.from({ length: MODULES }, (_, index) => `import m${index} from '/m/${index}.js';`).join('\n');
    // A module script runs after its imports have loaded and run, so the message to the parent
    // marks the arrival of all 1,500 modules.
    return send('text/html', `<script type="module">${imports}\nparent.postMessage('loaded', '*');</script>`);
  }
  if (pathname === '/moving') {
    return send(
      'text/html',
      '<script>(function go() { document.body.style.opacity = Math.random(); requestAnimationFrame(go); })()</script><body>x',
    );
  }
  send('text/html', `<style>i { float: left; width: 3px; height: 3px }</style>${'<i></i>'.repeat(ELEMENTS)}`);
});
await new Promise(resolve => site.listen(0, '127.0.0.1', resolve));
const address = `http://127.0.0.1:${site.address().port}`;

const { startTestShell, BrowserAnnotationAssetStore } = await loadSources(`
  export { startTestShell } from '@support/shell';
  export { BrowserAnnotationAssetStore } from '@main/browser';`);
/**
 * Bundled in memory as a self-contained script, because the view takes the guest script as text
 * and not as a file.
 */
const { outputFiles } = await build({
  entryPoints: ['src/window/guest/index.ts'],
  bundle: true,
  format: 'iife',
  minify: true,
  write: false,
});
const frame = name => `<iframe name="${name}" width="800" height="500"></iframe>`;
const started = await startTestShell(`<!doctype html><textarea></textarea>${frame('view')}${frame('bare')}`);
const window = await started.open({ bounds: { x: 0, y: 0, width: 1000, height: 1200 } });
const view = await window.page.view('view', { guestScript: outputFiles[0].text });
const page = await started.look();

/**
 * Resolves to 1 in place of the message event, which could not be carried back from the page as a
 * plain value.
 */
const loaded = () =>
  window.page.run(`new Promise(resolve => addEventListener('message', resolve, { once: true })).then(() => 1)`);
// A frame that nobody watches is one of another browser.
const plain = await puppeteer.launch({
  executablePath: process.env.CHROME_PATH ?? '/usr/bin/chromium',
  args: ['--no-sandbox'],
});
const plainPage = await plain.newPage();
await plainPage.goto(`${address}/moving`);
await compare({
  name: `page of ${MODULES} modules`,
  limit: 1.6,
  rounds: 5,
  // The listener is requested before the load, or a quick page could send its message to nobody.
  // The random query gives each round an address of its own.
  ours: () => timed(() => Promise.all([loaded(), view.load(`${address}/modules?${Math.random()}`)])),
  bare: () =>
    timed(() =>
      plainPage.evaluate(
        url =>
          new Promise(resolve => {
            addEventListener('message', resolve, { once: true });
            const frame =
              document.querySelector('iframe') ?? document.body.appendChild(document.createElement('iframe'));
            frame.src = url;
          }).then(() => 1),
        `${address.replace('127.0.0.1', 'localhost')}/modules?${Math.random()}`,
      ),
    ),
});

/**
 * Looks again every 20 ms until a frame's address contains the part. There is no time limit: a
 * part that never turns up makes the bench wait forever.
 */
const frameOf = async part => {
  for (;;) {
    const frame = page.frames().find(one => one.url().includes(part));
    if (frame) return frame;
    await sleep(20);
  }
};
const identity = { protocolVersion: 1, browserTabId: 't', documentId: 'd', navigationVersion: 0, batchId: 'b' };
/**
 * `fields` is spread last, so a caller can replace the revision or the empty list of annotations.
 */
const command = (type, fields = {}) =>
  view.send({
    channel: 'crubel:browser-annotation:command',
    message: { ...identity, type, revision: 1, annotations: [], ...fields },
  });

await view.load(`${address}/large`);
await frameOf('/large');
// A frame with the right address may still be laying out its 100,000 elements. The pause keeps
// that work out of the first round.
await sleep(1_500);
/**
 * Sixty moves, each awaited before the next, along a line from (60, 120) to (591, 356).
 */
const movePointer = () =>
  timed(async () => {
    for (let step = 0; step < 60; step++) await page.mouse.move(60 + step * 9, 120 + step * 4);
  });
await compare({
  name: `pointer over ${ELEMENTS} elements while marking`,
  limit: 1.3,
  // Each side sends its own command every round, because the other may have switched the mode just
  // before. The 200 ms let the change take effect before the clock starts.
  async ours() {
    command('start');
    await sleep(200);
    return movePointer();
  },
  async bare() {
    command('stop');
    await sleep(200);
    return movePointer();
  },
});
// Leaves marking off for the measurements below, whichever side ran last.
command('stop');

const screenshots = new BrowserAnnotationAssetStore(join(temporaryFolder(), 'screenshots'));
const session = await page.createCDPSession();
await compare({
  name: 'picture of a mark, until it is stored',
  limit: 2.5,
  // The time covers the capture, the encoding as a data URL and the store's save. The plain side
  // ends once the browser has handed over a picture.
  ours: () =>
    timed(async () => {
      const picture = Buffer.from(await view.capture()).toString('base64');
      await screenshots.save({
        ...{ draftKey: 's', batchId: 'b', annotationId: 'a', imageDataUrl: `data:image/png;base64,${picture}` },
        ...{ viewportWidth: 800, viewportHeight: 500, targetRect: { x: 100, y: 100, width: 200, height: 60 } },
        markerViewportPoint: { x: 116, y: 116 },
      });
    }),
  bare: () => timed(() => session.send('Page.captureScreenshot', { format: 'png' })),
});

/**
 * Adds one character at a time and waits for an animation frame plus a timeout. The frame's
 * callback runs before painting, the timeout after it, so the wait spans the paint.
 */
const type = async () => {
  await page.focus('textarea');
  return page.evaluate(async () => {
    const field = document.querySelector('textarea');
    const times = [];
    for (let index = 0; index < 40; index++) {
      const started = performance.now();
      field.value += 'x';
      await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
      times.push(performance.now() - started);
    }
    // Takes the 21st of 40 sorted times, about the median, so one slow frame doesn't decide the
    // result. Without the comparison function, sort would order as text and put 10 before 9.
    return times.sort((a, b) => a - b)[20];
  });
};
await compare({
  name: 'key press to paint beside a page that moves',
  limit: 1.2,
  // Window and text area are the same on both sides; what changes is the page in the frame beside
  // them, which gets 200 ms before typing begins.
  async ours() {
    await view.load(`${address}/moving`);
    await sleep(200);
    return type();
  },
  async bare() {
    await view.load('about:blank');
    await sleep(200);
    return type();
  },
});

await plain.close();
await started.close();
process.exit();
