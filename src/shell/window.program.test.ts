/*
 * Drives the shell's windows with a real browser and checks what their owners and pages notice
 * when a window is hidden, closed, resized, killed or kept from navigating. The tests work from
 * two sides: through the window object, and through the page and DevTools sessions reached by
 * `started.look()`. Effects arrive later than the calls that cause them, so the tests poll with
 * `until` or await an event. A listener for such an event has to be registered before the action,
 * or the event could pass unheard.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { connectToBrowser } from '@support/browser';
import { startTestShell, type TestShell } from '@support/shell';
import { until } from '@support/until';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

let started: TestShell;

beforeEach(async () => {
  started = await startTestShell();
});
afterEach(() => started.close());

/**
 * Asks for the page on every call instead of keeping one, so it also works after a window has got
 * a new page.
 */
const type = async (text: string) => (await started.look()).type('#draft', text);
const draft = 'document.querySelector("#draft").value';

/**
 * Finds the browser's main process in the list that the browser itself reports. SIGKILL leaves it
 * no chance to shut down in order. The signal doesn't wait for the end, so callers register their
 * listeners first.
 */
async function killBrowser() {
  const browser = (await started.look()).browser();
  const cdp = await browser.target().createCDPSession();
  const { processInfo } = await cdp.send('SystemInfo.getProcessInfo');
  process.kill(processInfo.find(info => info.type === 'browser')!.id, 'SIGKILL');
}

test('closing a window asks its owner: hidden it keeps its page, else it is gone', async () => {
  const window = await started.open();
  await type('half a thought');
  const closed = vi.fn();
  window.on('closed', closed);
  // `on` returns a function that removes the listener. It is kept so that the second half of the
  // test can close the same window without an objection.
  const off = window.on('close', cancel => {
    cancel();
    window.hide();
  });
  const page = await started.look();
  // With `runBeforeUnload` the page is asked before it closes, and puppeteer doesn't wait for the
  // outcome, so the test polls the window's state instead.
  page.close({ runBeforeUnload: true });
  await until(() => window.minimised, 'the window to hide');
  expect(window.visible).toBe(false);

  window.show();
  await until(() => !window.minimised && window.visible, 'the window to be back');
  // The typed text lives only in the document, so finding it again shows that the page was kept
  // and not loaded anew.
  expect(await window.page.run(draft)).toBe('half a thought');
  expect(closed).not.toHaveBeenCalled();

  off();
  const allClosed = vi.fn();
  started.shell.app.on('allWindowsClosed', allClosed);
  page.close({ runBeforeUnload: true });
  await until(() => window.destroyed, 'the window to close');
  expect(closed).toHaveBeenCalledOnce();
  expect(allClosed).toHaveBeenCalledOnce();
  expect(started.shell.windows.all()).toEqual([]);
});

test('a page that vanishes while its owner keeps the window comes back when it is shown', async () => {
  const window = await started.open();
  window.on('close', cancel => cancel());
  const page = await started.look();
  // Without `runBeforeUnload` the page goes at once, whatever the listener above cancels. What is
  // left is a window without a page, which counts as hidden but not as destroyed.
  await page.close({ runBeforeUnload: false });
  await until(() => !window.visible, 'the window to count as hidden');
  expect(window.destroyed).toBe(false);

  const loaded = new Promise<void>(resolve => window.page.on('loaded', resolve));
  window.show();
  await loaded;
  // The handler is added after the new page has loaded. The answer shows that the replacement page
  // is connected to the shell, not merely displayed.
  started.shell.handle('ping', () => 'pong');
  expect(await window.page.run('link.invoke("ping")')).toBe('pong');
});

test('a reload is no close', async () => {
  const window = await started.open();
  const asked = vi.fn();
  window.on('close', asked);
  await type('x');
  const loaded = new Promise<void>(resolve => window.page.on('loaded', resolve));
  window.page.reload();
  await loaded;
  // An empty draft proves that the document was really replaced, as the `x` typed before would
  // otherwise still be there.
  expect(await window.page.run(draft)).toBe('');
  expect(asked).not.toHaveBeenCalled();
});

test('the first load arrives, however often it is broken off', async () => {
  // Not awaited yet, because the interruptions below have to hit the first load while it is under
  // way.
  const opened = started.open();
  const browser = await connectToBrowser(started.userData);
  for (let stops = 0; stops < 30; stops++) {
    for (const target of browser.targets().filter(target => target.type() === 'page')) {
      const session = await target.createCDPSession();
      // Fails between two documents.
      await session.send('Page.stopLoading').catch(() => undefined);
      await session.detach();
    }
  }
  await browser.disconnect();
  const window = await opened;
  // `typeof` binds tighter than `+`, so this joins "object" and "draft". One string thus checks
  // both the bridge and the finished document.
  expect(await window.page.run('typeof link + document.querySelector("#draft").id')).toBe('objectdraft');
});

test('a killed browser ends the page, and a reload brings both back', async () => {
  const window = await started.open();
  const reasons: string[] = [];
  // The owner itself asks for the new page here. The list must end with a single reason, so the
  // recovery may not report another end.
  window.page.on('ended', reason => {
    reasons.push(reason);
    window.page.reload();
  });
  const loaded = new Promise<void>(resolve => window.page.on('loaded', resolve));
  await killBrowser();
  await loaded;
  expect(reasons).toEqual(['crashed']);
  expect(window.destroyed).toBe(false);
  expect(await window.page.run('1 + 1')).toBe(2);
});

test('a window whose browser was killed opens again when it is shown', async () => {
  const window = await started.open();
  const ended = new Promise<string>(resolve => window.page.on('ended', resolve));
  await killBrowser();
  await ended;
  const loaded = new Promise<void>(resolve => window.page.on('loaded', resolve));
  // No listener reloads the page in this test, so it is `show` alone that has to bring the browser
  // back.
  window.show();
  await loaded;
});

test('a window that is shown while its browser ends comes back with the next one', async () => {
  const window = await started.open();
  window.on('close', cancel => {
    cancel();
    window.hide();
  });
  const loaded = new Promise<void>(resolve => window.page.on('loaded', resolve));
  // An orderly end, unlike `killBrowser`. The listener above cancels a close and hides the window,
  // so the final check makes sure that the later `show` wins.
  await (await started.look()).browser().close();
  // Only the outcome matters, not the script's result: a page that still runs scripts gives false,
  // and a rejected call gives true.
  const isGone = () =>
    window.page.run('').then(
      () => false,
      () => true,
    );
  await until(isGone, 'the end of the page');
  window.show();
  await loaded;
  expect([window.visible, window.minimised]).toEqual([true, false]);
});

test('a crashed page is there again when its window is shown', async () => {
  const window = await started.open();
  const ended = new Promise<string>(resolve => window.page.on('ended', resolve));
  const session = await (await started.look()).createCDPSession();
  // Not awaited, because the page that should answer is the one that crashes. The `catch` keeps a
  // late rejection from failing the run as unhandled.
  session.send('Page.crash').catch(() => undefined);
  expect(await ended).toBe('crashed');
  const loaded = new Promise<void>(resolve => window.page.on('loaded', resolve));
  window.show();
  await loaded;
  expect(await window.page.run('typeof link')).toBe('object');
});

test('a hidden window whose browser was killed comes back hidden', async () => {
  const window = await started.open();
  window.page.on('ended', () => window.page.reload());
  window.hide();
  await until(() => window.minimised, 'the window to hide');
  const loaded = new Promise<void>(resolve => window.page.on('loaded', resolve));
  await killBrowser();
  await loaded;
  // The page can be loaded before its window has been minimised, so `loaded` alone is no proof
  // that the window is hidden.
  await until(() => window.minimised, 'the new window to hide');
  expect(window.visible).toBe(false);
});

test('a window that starts hidden is ready at once, and needs a browser only when it is shown', async () => {
  // `afterEach` closes only `started`, so this second shell is closed by the test itself.
  const other = await startTestShell();
  const window = other.shell.windows.create({
    ...{ bounds: { x: 0, y: 0, width: 900, height: 700 }, title: 'Test', background: '#ffffff' },
    ...{ bridge: true, hidden: true },
  });
  // The listener is added in the same turn as `create`, before anything asynchronous can emit
  // `ready`.
  await new Promise<void>(ready => window.on('ready', ready));
  // Has to be read before `show`. Until then nothing but `shell` may lie in the folder for user
  // data.
  expect(readdirSync(other.userData).filter(name => name !== 'shell')).toEqual([]);
  const loaded = new Promise<void>(done => window.page.on('loaded', done));
  window.show();
  await loaded;
  expect(window.visible).toBe(true);
  expect(await window.page.run('document.title')).toBe('Test');
  await other.close();
});

test('two windows may open at the same moment, and one that cannot open ends nothing', async () => {
  const [first, second] = await Promise.all([started.open(), started.open()]);
  expect(await Promise.all([first, second].map(window => window.page.run('typeof link')))).toEqual([
    'object',
    'object',
  ]);

  const quitting = vi.fn();
  // Records an attempt to quit and cancels it, so that a failure shows up in the expectation below
  // and doesn't take the shell down first.
  started.shell.app.on('quit', cancel => {
    quitting();
    cancel();
  });
  // Set before `create` and removed only once the window has been given up, because the start runs
  // on after `create` has returned.
  vi.stubEnv('CRUBELAI_BROWSER_ARGS', 'no list');
  const bounds = { x: 0, y: 0, width: 400, height: 300 };
  const third = started.shell.windows.create({ title: 'Third', background: '#ffffff', bounds, profile: 'fresh' });
  await until(() => third.destroyed, 'the third window to be given up');
  vi.unstubAllEnvs();
  expect(quitting).not.toHaveBeenCalled();
});

test('a maximised window that was hidden comes back maximised', async () => {
  const window = await started.open();
  window.maximise(true);
  await until(() => window.maximised, 'the large window');
  window.hide();
  await until(() => window.minimised, 'the window to hide');
  window.show();
  const session = await (await started.look()).createCDPSession();
  // Asks the browser for the state of its real window, so the check doesn't depend on what the
  // shell remembers in `window.maximised`.
  const state = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState;
  await until(async () => (await state()) === 'maximized', 'the large window to be back');
});

test('a window with other colours than the system does not hide those of the system from its page', async () => {
  const window = await started.open({ background: '#0F1117' });
  const preferences = readFileSync(join(started.userData, 'shell/profile/Default/Preferences'), 'utf8');
  // The expected value depends on the machine that runs the test: 0 where the system is dark, 2
  // where it is light. The media query below must follow the system in both cases.
  expect(JSON.parse(preferences).browser.theme.color_scheme2).toBe(started.shell.screen.dark ? 0 : 2);
  expect(await window.page.run('matchMedia("(prefers-color-scheme: dark)").matches')).toBe(started.shell.screen.dark);
});

test('a window tells of its size and never stays below its minimum', async () => {
  const window = await started.open({ minimum: { width: 800, height: 600 } });
  const resized = vi.fn();
  window.on('resize', resized);
  window.setBounds({ x: 60, y: 50, width: 900, height: 640 });
  await until(() => window.bounds.width === 900, 'the new size');
  expect(window.bounds).toEqual({ x: 60, y: 50, width: 900, height: 640 });
  expect(resized).toHaveBeenCalled();

  // Both sides are below the minimum, so 500 × 400 has to become 800 × 600. The 900 × 640 above
  // exceeds it and is kept exactly.
  window.setBounds({ x: 60, y: 50, width: 500, height: 400 });
  await until(() => window.bounds.width === 800 && window.bounds.height === 600, 'the smallest size');
});

test('the window shows no page but its own', async () => {
  const window = await started.open({ popup: () => undefined });
  const { url } = window.page;
  // Whoever hears of a navigation takes the page for lost.
  const navigations: unknown[] = [];
  window.page.on('navigating', navigation => navigations.push(navigation));
  // A script that tries to navigate can lose its context before it answers. The rejection is
  // dropped, since the checks below look at the page and not at these results.
  const run = (script: string) => window.page.run(script).catch(() => undefined);
  await run('location.href = "http://127.0.0.1:9/elsewhere"');
  // Neither scheme reaches the system: such addresses can run programs.
  await run('window.open("file:///etc/passwd")');
  await run('window.open("vudizizad://auth")');
  const page = await started.look();
  await page.mouse.click(300, 300);
  // The timer runs inside the page, so it gives a stray navigation time to happen, and would
  // itself fail if the document were replaced meanwhile.
  await page.evaluate('new Promise(resolve => setTimeout(resolve, 300))');
  expect(window.page.url).toBe(url);
  expect(await window.page.run('document.title')).toBe('Test');
  const pages = await page.browser().pages();
  expect(pages.map(other => other.url())).toEqual([url]);
  expect(navigations).toEqual([]);

  // Shows that the listener does hear navigations. Without this, the empty list above would also
  // pass if no event were ever emitted.
  window.page.reload();
  await until(() => navigations.length > 0, 'the reload');
  expect(navigations[0]).toEqual({ isMainFrame: true, isInPlace: false });
});

test('a page may open what its window allows, in a window that may not go elsewhere', async () => {
  const other = await startTestShell('<!doctype html><title>Sign in</title>');
  const allowed = await other.open();
  const window = await started.open({
    // Allows exactly one address and returns undefined for others. `mayNavigate` then holds the
    // new window to that same address.
    popup: url =>
      url === allowed.page.url
        ? { width: 950, height: 640, title: 'Sign in', mayNavigate: to => to === url }
        : undefined,
  });
  await window.page.run(`window.open(${JSON.stringify(allowed.page.url)})`);
  const popup = await until(() => started.shell.windows.all().find(open => open !== window), 'the second window');
  await until(() => popup.page.url === allowed.page.url, 'its page');
  expect(popup.bounds).toMatchObject({ width: 950, height: 640 });
  // The bridge isn't passed on: the opened page has no `link`, although the page that opened it
  // does.
  expect(await popup.page.run('typeof link')).toBe('undefined');
  await popup.page.run('location.href = "http://127.0.0.1:9/"').catch(() => undefined);
  // That nothing happens can't be polled for, so a fixed time has to pass before the address is
  // compared.
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(popup.page.url).toBe(allowed.page.url);

  // The opened window belongs to its opener and has to be gone as soon as `destroy` resolves, with
  // no further waiting.
  await window.destroy();
  expect(popup.destroyed).toBe(true);
  await other.close();
});

test('the clipboard takes texts and images', async () => {
  const window = await started.open();
  await started.shell.clipboard.text('a "quoted" text');
  const cdp = await (await started.look()).createCDPSession();
  // Reading the clipboard from a script needs a permission and a focused document. Both are
  // provided through DevTools, as no user is there to grant or focus anything.
  await cdp.send('Browser.grantPermissions', { permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite'] });
  await cdp.send('Emulation.setFocusEmulationEnabled', { enabled: true });
  expect(await window.page.run('navigator.clipboard.readText()')).toBe('a "quoted" text');
  await started.shell.clipboard.image(await window.page.capture({ x: 0, y: 0, width: 30, height: 20 }));
  // Decodes the image that the page reads back. A capture of 30 × 20 must give exactly [30, 20],
  // so scaling on the way would be noticed.
  const size = await window.page.run(`(async () => {
    const [item] = await navigator.clipboard.read();
    const { width, height } = await createImageBitmap(await item.getType('image/png'));
    return [width, height];
  })()`);
  expect(size).toEqual([30, 20]);
});
