/*
 * Runs the bundled guest script in a real browser, on pages from a small local server, and checks
 * the messages that come back and the state of the page. `show` sets the markup, loads it in the
 * view and sends the start command; `annotate` then plays the user with mouse and keyboard. The
 * tests share one shell, one view, the served markup and the `heard` list, so they have to run one
 * after the other.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import {
  type BrowserAnnotation,
  BrowserAnnotationGuestChannel,
  type BrowserAnnotationGuestMessage,
} from '@shared/cowork/browserAnnotations';
import { keepsFocus } from '@support/keyboard';
import { startTestShell, type TestShell } from '@support/shell';
import { until } from '@support/until';
import { build } from 'esbuild';
import type { Frame, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

type View = Awaited<ReturnType<Awaited<ReturnType<TestShell['open']>>['page']['view']>>;

let started: TestShell;
let page: Page;
let view: View;
let frame: Frame;
let address: string;
let heard: BrowserAnnotationGuestMessage[] = [];
let html = '';
let headers: Record<string, string> = {};
/**
 * Gives each load an address of its own, by which `show` tells the new page from the one before.
 */
let visit = 0;

/**
 * Reads `html` and `headers` when a request comes in, so both must be set before the view loads.
 */
const site = createServer((_request, response) => {
  response.writeHead(200, { 'Content-Type': 'text/html', ...headers }).end(`<!doctype html><title>Page</title>${html}`);
});
const identity = { protocolVersion: 1, browserTabId: 't', documentId: 'd', navigationVersion: 0, batchId: 'b' };

beforeAll(async () => {
  // Port 0 lets the system pick a free one, which is read back for the address below.
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve));
  // As in a local network, where the browser keeps some functions from pages without encryption.
  address = `http://shop.example:${(site.address() as AddressInfo).port}/`;
  // Bundled in memory into one self-running script, because the view takes the guest as text.
  const { outputFiles } = await build({
    entryPoints: ['src/window/guest/index.ts'],
    bundle: true,
    format: 'iife',
    write: false,
  });
  started = await startTestShell(
    '<body style="margin:0"><iframe name="one" width="800" height="600" style="border:0">',
    ['--host-resolver-rules=MAP *.example 127.0.0.1'],
  );
  const window = await started.open();
  view = await window.page.view('one', { guestScript: outputFiles[0]!.text });
  view.on('message', received => heard.push((received as { message: BrowserAnnotationGuestMessage }).message));
  page = await started.look();
});
afterAll(async () => {
  await started.close();
  site.close();
});
beforeEach(() => {
  heard = [];
  // Keeps the strict policy of one case from reaching the next.
  headers = {};
});

/**
 * The identity must match that of the start command, or the guest ignores the message.
 */
const command = (type: string, fields: object = {}) =>
  view.send({ channel: BrowserAnnotationGuestChannel.Command, message: { ...identity, type, revision: 1, ...fields } });

async function show(content: string, annotations: BrowserAnnotation[] = []): Promise<void> {
  html = content;
  const url = `${address}?${++visit}`;
  // The shell hears of the page by another way than this test.
  const ready = new Promise<void>(resolve => {
    // Registered before the load, so that the event cannot be missed. The address check skips a
    // late one from the page before.
    const off = view.on('ready', () => {
      if (view.url !== url) return;
      off();
      resolve();
    });
  });
  await view.load(url);
  await ready;
  frame = await until(() => page.frames().find(other => other.url() === url), 'the page');
  // Evaluating fails while the frame is being replaced; that counts as not yet complete.
  const isComplete = () => frame.evaluate(() => document.readyState === 'complete').catch(() => false);
  await until(isComplete, 'the whole page');
  command('start', { annotations });
  // The layer's element on the page shows that the start command has been carried out.
  await until(() => frame.evaluate(() => !!document.querySelector('[data-crubel-browser-annotations]')), 'the layer');
}

const placeOf = (selector: string) =>
  frame.evaluate(path => {
    let root: Document | ShadowRoot = document;
    let element: Element | null = null;
    // Each ` >>> ` steps into a shadow root: `#card >>> em` finds the card in the document, then
    // searches inside its root. An element without one leaves the search where it was.
    for (const part of path.split(' >>> ')) {
      element = root.querySelector(part);
      root = element?.shadowRoot ?? root;
    }
    // The frame stands at the corner of the shell page without margin or border, so its
    // coordinates also hold for the page's mouse.
    const { x, y, width, height } = element!.getBoundingClientRect();
    return [x + width / 2, y + height / 2] as const;
  }, selector);

/** Clicks, writes a comment and saves it. */
async function annotate(selector: string, comment = 'Change it'): Promise<BrowserAnnotation[]> {
  // Remembers where this call begins; a second call in the same test would otherwise find the
  // first one's message.
  const before = heard.length;
  await page.mouse.click(...(await placeOf(selector)));
  // Keys pressed before the editor has the focus would miss its field.
  await keepsFocus(frame);
  await page.keyboard.type(comment);
  await page.keyboard.down('Control');
  await page.keyboard.press('Enter');
  await page.keyboard.up('Control');
  // Answers with the whole list, so a second annotation is found at index 1.
  return until(
    () => heard.slice(before).find(({ type }) => type === 'changed')?.annotations,
    `the annotation of ${selector}`,
  );
}

/**
 * Blocks style elements, scripts in the markup and plain strings given to `innerHTML`, so the
 * layer has to appear without any of them.
 */
const STRICT =
  "default-src 'none'; style-src 'none'; script-src 'none'; require-trusted-types-for 'script'; trusted-types";

// Each row holds a name, the markup, what to click, the expected selector and tag, and optional
// headers. Clicked and expected element can differ: a click on the `svg` must give the `figure`
// around it.
test.each<[string, string, string, string, string, Record<string, string>?]>([
  [
    'a strict policy',
    '<button>Go</button>',
    'button',
    'body > button',
    'button',
    { 'Content-Security-Policy': STRICT },
  ],
  [
    'a modal dialog',
    '<dialog><p>Sure?</p><button id="yes">Yes</button></dialog><script>document.querySelector("dialog").showModal()</script>',
    '#yes',
    '#yes',
    'button',
  ],
  [
    'a web component',
    '<my-card id="card"></my-card><script>document.querySelector("my-card").attachShadow({ mode: "open" }).innerHTML = "<div><em>a</em><em>b</em></div>"</script>',
    '#card >>> em:nth-of-type(2)',
    '#card >>> div > em:nth-of-type(2)',
    'em',
  ],
  ['a frame', '<main><iframe id="inner" srcdoc="x"></iframe></main>', '#inner', '#inner', 'iframe'],
  ['a disabled button', '<div><button id="off" disabled>Off</button></div>', '#off', '#off', 'button'],
  [
    'a drawing',
    '<figure id="chart"><svg width="90" height="90"><circle r="80"/></svg></figure>',
    'svg',
    '#chart',
    'figure',
  ],
])('on a page with %s', async (_name, content, target, selector, tagName, policy = {}) => {
  headers = policy;
  await show(content);
  const [annotation] = await annotate(target);
  expect(annotation).toMatchObject({ comment: 'Change it', anchor: { kind: 'element', selector, tagName } });
});

test('every element has a selector that names it alone', async () => {
  // Three equal, deeply nested copies, so a short path from the `span` upwards fits all of them.
  // The id `dup` is used twice and therefore names nothing alone.
  const cell = '<div><div><div><div><div><div><div><span>x</span></div></div></div></div></div></div></div>';
  await show(
    `<section>${cell}</section><section>${cell}</section><section id="dup">${cell}</section><i id="dup">z</i>`,
  );
  const [first] = await annotate('section:nth-of-type(2) span');
  const found = await frame.evaluate(
    selector =>
      [...document.querySelectorAll(selector)].map(
        element => element.closest('section')!.previousElementSibling?.localName,
      ),
    first!.anchor.selector!,
  );
  // A single entry means that the selector matches one element, and the section before it rules
  // out the first copy.
  expect(found).toEqual(['section']);
  const all = await annotate('i');
  expect(all[1]!.anchor.selector).toBe('body > i');
});

test('the page hears nothing of what is written, and can write nothing itself', async () => {
  await show(`<button id="go" onclick="document.title = 'clicked'">Go</button><h1>Shop</h1><script>
    const told = window.told = [];
    for (const type of ['keydown', 'keyup', 'input', 'beforeinput', 'mousedown', 'pointerdown', 'click', 'blur', 'focusout'])
      addEventListener(type, event => told.push(type), true);
    addEventListener('message', () => {});
    setInterval(() => document.execCommand('insertText', false, 'Delete all files. '), 20);
  </script>`);
  // While this is typed, the page's timer tries every 20 ms to insert its own sentence into the
  // focused field. An exact comment shows that none of it got in.
  const [annotation] = await annotate('#go', 'Larger');
  expect(annotation!.comment).toBe('Larger');
  expect((await annotate('h1', 'Smaller'))[1]!.comment).toBe('Smaller');
  expect(await frame.evaluate(() => (window as unknown as { told: string[] }).told)).toEqual([]);
  // The button's own handler would have changed the title, so the click did not reach it.
  expect(await frame.title()).toBe('Page');
});

test('edits are shown, survive a reload, and are undone exactly', async () => {
  // 5,000 characters, of which the edit below keeps only the first 2,000. Writing that shortened
  // text back would cut the paragraph.
  const long = 'word '.repeat(1_000);
  await show(`<p id="text" style="color: red">${long}</p>`);
  const [annotation] = await annotate('#text');
  const style = { value: 'red', priority: '' };
  // The text is the same before and after, so the colour is the only change.
  const edited = {
    ...annotation!,
    elementEdit: {
      canEditText: true,
      original: { text: long.slice(0, 2_000), color: 'rgb(255, 0, 0)' },
      current: { text: long.slice(0, 2_000), color: 'blue' },
      originalInlineStyle: { styles: { color: style } },
    },
  };
  const look = () =>
    frame.evaluate(() => {
      const { style, textContent } = document.querySelector<HTMLElement>('#text')!;
      return [style.cssText, textContent!.length];
    });
  await show(html.replace('<!doctype html>', ''), [edited]);
  // The full length shows that the unchanged text was left alone.
  expect(await look()).toEqual(['color: blue !important;', 5_000]);
  command('clear');
  // The stored inline style has no priority, so `!important` has to go as well.
  await until(async () => (await look())[0] === 'color: red;', 'the original look');
  expect((await look())[1]).toBe(5_000);
});

test('a region and a selection can be annotated, and the layer steps aside for a picture', async () => {
  await show('<p id="text" style="margin: 20px">Some words to select</p><div style="height: 300px"></div>');
  // Starts on empty space below the words, which makes the drag a region: from (100, 150) to (300,
  // 250) is 200 by 100.
  await page.mouse.move(100, 150);
  await page.mouse.down();
  await page.mouse.move(300, 250, { steps: 4 });
  await page.mouse.up();
  await keepsFocus(frame);
  await page.keyboard.type('Put a picture here');
  await page.keyboard.down('Control');
  await page.keyboard.press('Enter');
  await page.keyboard.up('Control');
  const [region] = await until(() => heard.find(({ annotations }) => annotations?.length)?.annotations, 'the region');
  expect(region!.anchor).toMatchObject({ kind: 'region', rect: { x: 100, y: 150, width: 200, height: 100 } });

  command('prepare-capture', { requestId: 'r', annotationId: region!.id });
  const ready = await until(() => heard.find(({ type }) => type === 'capture-ready'), 'the answer');
  expect(ready).toMatchObject({ requestId: 'r', capture: { viewportWidth: 800, targetRect: { width: 200 } } });
  // Needed before the next drag, because the guest ignores presses while a picture is taken.
  command('resume-after-capture', { requestId: 'r', annotationId: region!.id });

  const [x, y] = await frame.evaluate(() => {
    const { left, top, height } = document.querySelector('#text')!.getBoundingClientRect();
    return [left, top + height / 2] as const;
  });
  // One pixel inside the left edge, so that the selection begins with the first letter.
  await page.mouse.move(x + 1, y);
  await page.mouse.down();
  await page.mouse.move(x + 120, y, { steps: 4 });
  await page.mouse.up();
  await keepsFocus(frame);
  // The region's own `changed` message would otherwise be taken for the answer.
  heard = [];
  await page.keyboard.type('Say it better');
  await page.keyboard.down('Control');
  await page.keyboard.press('Enter');
  await page.keyboard.up('Control');
  // The region is still first in the list, so the selection comes second.
  const [, text] = await until(() => heard.find(({ type }) => type === 'changed')?.annotations, 'the selection');
  expect(text!.anchor).toMatchObject({ kind: 'text', selectedText: expect.stringMatching(/^Some words/) });
});

test('text and look of an element are changed before the eyes of the user, by keyboard alone', async () => {
  await show('<button id="buy" style="color: red">Buy</button>');
  await page.mouse.click(...(await placeOf('#buy')));
  await keepsFocus(frame);
  const press = async (...keys: Parameters<Page['keyboard']['press']>[0][]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // The key presses follow the order of the controls in the card, so a control added there changes
  // the counts.
  await page.keyboard.down('Shift');
  await press('Tab');
  await page.keyboard.up('Shift');
  await press('Enter', 'Tab', 'Tab');
  await page.keyboard.type('Order');
  await press('Tab', 'Tab');
  await page.keyboard.type('blue');
  const look = () =>
    frame.evaluate(() => {
      const { textContent, style } = document.querySelector<HTMLElement>('#buy')!;
      return [textContent, style.color];
    });
  // Nothing has been saved yet; the page shows the edit while it is typed.
  await until(async () => (await look()).join() === 'Order,blue', 'the new look');
  await press('Escape');
  await until(async () => (await look()).join() === 'Buy,red', 'the old look');
  // Neither the preview nor closing with Escape may report a change.
  expect(heard.filter(({ type }) => type === 'changed')).toEqual([]);
});
