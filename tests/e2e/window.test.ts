/*
 * Tests how the window and its processes live and end: what a restart keeps, what a second start
 * does, and what happens when the browser or the program is lost. Each test starts its own
 * workbench, and `kill()` follows even where the test has already stopped it. The evidence comes
 * from the page through the bridge, from the log, and from the process table, which `descendants`
 * and `isAlive` read.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import net from 'node:net';
import path from 'node:path';
import { connectToBrowser, findWindowPage, OPEN_TO_TESTS } from '@support/browser';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterEach, beforeEach, expect, test } from 'vitest';

/** Without a screen of its own the browser has one that is smaller than our window. */
const BROWSER_ARGS = [...JSON.parse(OPEN_TO_TESTS), '--screen-info={1920x1080}'];

let workbench: Workbench;

beforeEach(async () => {
  // The first test relies on this locale: it expects `zh` before any language has been set.
  const env = { CRUBELAI_BROWSER_ARGS: JSON.stringify(BROWSER_ARGS), LC_ALL: 'zh_CN.UTF-8' };
  workbench = await startWorkbench({ env });
});
afterEach(() => workbench.kill());

/**
 * Takes one picture of the process table and walks down from `pid`, which is itself left out. A
 * process whose parent has ended hangs under another one and is missed, so callers take the list
 * while the program still runs.
 */
function descendants(pid: number): number[] {
  const table = execFileSync('ps', ['-eo', 'pid=,ppid='], { encoding: 'utf8' })
    .trim()
    .split('\n')
    .map(line => line.trim().split(/\s+/).map(Number));
  // With the rows [11, 10] and [12, 11], `below(10)` gives 11 and then `below(11)`, so [11, 12]: a
  // parent stands before its own children.
  const below = (parent: number): number[] =>
    table.filter(([, ppid]) => ppid === parent).flatMap(([child]) => [child!, ...below(child!)]);
  return below(pid);
}

/**
 * Signal 0 delivers nothing and throws if the process is gone. One that has ended but was not yet
 * collected by its parent still passes, so its state is read as well.
 */
function isAlive(pid: number) {
  try {
    process.kill(pid, 0);
    // The state follows the name in parentheses: `12 (node) Z 1` is a zombie and counts as ended.
    return !fs.readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') Z ');
  } catch {
    return false;
  }
}

const getVersion = () => workbench.page.evaluate(() => window.desktopBridge.appInfo.getVersion());
/** The same, in the window of a browser that was started since. */
async function versionInNewWindow() {
  // `workbench.page` belongs to the browser that has ended, so the new one is found through the
  // user data directory.
  const page = await findWindowPage(await connectToBrowser(workbench.userData));
  await page.waitForFunction(() => 'desktopBridge' in window);
  return page.evaluate(() => window.desktopBridge.appInfo.getVersion());
}
/**
 * The command closes the page that it is sent through, so its answer may fail to arrive. Callers
 * wait for the log instead.
 */
const closeWindow = async () => (await workbench.page.createCDPSession()).send('Page.close').catch(() => {});

const get = (key: string) => workbench.page.evaluate(name => window.desktopBridge.store.get(name), key);

test('language, theme and place are as they were left', async () => {
  expect(await get('app_config')).toMatchObject({ language: 'zh', theme: 'light' });
  const bounds = { left: 40, top: 30, width: 900, height: 650 };
  const session = await workbench.page.createCDPSession();
  const { windowId } = await session.send('Browser.getWindowForTarget');
  await session.send('Browser.setWindowBounds', { windowId, bounds });
  await workbench.page.evaluate(async () => {
    const config = (await window.desktopBridge.store.get('app_config')) as object;
    await window.desktopBridge.store.set('app_config', { ...config, language: 'en', theme: 'dark' });
  });
  await workbench.page.reload();
  await workbench.page.waitForSelector('html.dark[lang=en]');
  // A restart before the new width is stored would bring back the earlier place, so the store is
  // asked until it says 900.
  const isNoted = async () => ((await get('app_window_state')) as { width?: number } | undefined)?.width === 900;
  await until(isNoted, 'the new place');

  await workbench.restart();
  await workbench.page.waitForSelector('html.dark[lang=en]');
  // The first session ended with its browser; the bounds need one from the new page.
  const again = await workbench.page.createCDPSession();
  expect((await again.send('Browser.getWindowForTarget')).bounds).toMatchObject(bounds);
});

test('a closed window keeps its page, and a second start brings it back', async () => {
  // The draft lives in the page's elements alone. Finding it later proves that the page was kept
  // and not loaded again.
  await workbench.page.evaluate(() =>
    document.body.append(Object.assign(document.createElement('input'), { id: 'x', value: 'a draft' })),
  );
  await closeWindow();
  await until(() => workbench.log().includes('hiding main window for close'), 'the hidden window');

  const { output, code } = await workbench.startAgain('vudizizad://auth/callback?code=secret');
  expect([output, code]).toEqual([expect.stringContaining('Already running'), 0]);
  await until(() => workbench.log().includes('focused main window after second instance activation'), 'the window');
  expect(await workbench.page.$eval('#x', input => (input as HTMLInputElement).value)).toBe('a draft');
  expect(workbench.log()).not.toContain('code=secret');
});

test('a hidden window whose browser was ended opens anew', async () => {
  await closeWindow();
  await until(() => workbench.log().includes('hiding main window for close'), 'the hidden window');
  await workbench.page.browser().close();
  await workbench.startAgain('vudizizad://auth/callback?code=secret');
  expect(await versionInNewWindow()).toMatch(/^\d/);
});

test('the end leaves no process behind, and no part outlives what it needs', async () => {
  // Listed before the stop, since afterwards nothing leads from the program's pid to its children.
  const children = descendants(workbench.pid);
  // With an empty list the last check would pass without having looked at anything.
  expect(children.length).toBeGreaterThan(1);
  expect(await workbench.stop()).toBe(0);
  expect(workbench.log()).not.toMatch(/A listener of .* failed/);
  await until(() => !children.some(isAlive), 'the end of all children', 3000);
});

test('two user data directories are two programs', async () => {
  const other = await startWorkbench({ userData: path.join(workbench.userData, '..', 'other') });
  expect(new URL(other.page.url()).port).not.toBe(new URL(workbench.page.url()).port);
  await workbench.page.evaluate(() => window.desktopBridge.store.set('whose', 'first'));
  expect(await other.page.evaluate(() => window.desktopBridge.store.get('whose'))).toBeFalsy();
  expect(await other.stop()).toBe(0);
});

test('another program at the kept port does not cost the storage', async () => {
  const address = new URL(workbench.page.url());
  await workbench.page.evaluate(() => localStorage.setItem('kept', 'yes'));
  await workbench.stop();
  // localStorage belongs to an origin, and the port is part of it. The page must therefore keep
  // its address although a stranger holds the port, or the entry would be out of reach.
  const stranger = net.createServer(socket => socket.destroy()).listen(Number(address.port), '127.0.0.1');
  await once(stranger, 'listening');
  try {
    await workbench.start();
    expect(workbench.page.url()).toBe(address.href);
    expect(await workbench.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes');
    expect(await getVersion()).toMatch(/^\d/);
  } finally {
    stranger.close();
  }
});

test('a killed browser comes back; a killed program takes its browser along', async () => {
  const browsers = () => descendants(workbench.pid).filter(pid => commandOf(pid).includes('--user-data-dir='));
  const commandOf = (pid: number) => {
    try {
      return fs.readFileSync(`/proc/${pid}/cmdline`, 'utf8');
    } catch {
      return '';
    }
  };
  // The browser stands before the helpers that it has started, even if their command lines carry
  // the same argument.
  const [first] = browsers();
  process.kill(first!, 'SIGKILL');
  expect(await versionInNewWindow()).toMatch(/^\d/);

  // Listed anew, because the first browser has been replaced, and before the kill, because orphans
  // are no longer found below the program.
  const rest = browsers();
  await workbench.kill();
  await until(() => !rest.some(isAlive), 'the end of the browser', 3000);
  await workbench.start();
  expect(await getVersion()).toMatch(/^\d/);
});
