/*
 * Runs a small main program as real processes and checks from outside how starts, ends and
 * relaunches behave. The program is bundled once into a shared folder, and each start names the
 * user data directory below it that it wants to use. A child reports by printing JSON lines, which
 * the tests wait for and read back, while page checks connect to the browser that the child has
 * opened. Each test uses directory names of its own, so a program left over from one test can't
 * take the launches of another.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { connectToBrowser, findWindowPage, OPEN_TO_TESTS } from '@support/browser';
import { buildPageScripts, removeFolder } from '@support/shell';
import { until } from '@support/until';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';

// A main process of a few lines, which prints what the shell tells it.
const MAIN = `
import { createShell } from '@shell/index';
const folder = process.env.FOLDER;
const shell = createShell({
  id: 'test', name: 'Test', version: '1', root: folder, windowRoot: folder, language: () => 'en',
  bridgeScript: folder + '/bridge.js', frameScript: folder + '/frame.js', proxyFileScript: '',
});
const say = (...words) => console.log(JSON.stringify(words));
shell.app.setUserData(process.env.USER_DATA);
if (!(await shell.app.lock())) {
  say('handed over');
  process.exit(0);
}
shell.app.on('secondInstance', (argv, cwd) => say('second', argv.slice(2), cwd));
const window = shell.windows.create({
  bounds: { x: 0, y: 0, width: 900, height: 700 }, title: 'Test', background: '#ffffff', bridge: true,
});
window.page.on('loaded', () => say('loaded', window.page.url));
shell.handle('end', () => shell.app.quit());
shell.handle('relaunch', () => { shell.app.relaunch(); shell.app.quit(); });
process.once('SIGTERM', () => shell.app.quit());
`;

let folder: string;
/**
 * Every started child is kept here, so that a failed test leaves no process behind.
 */
const children: ChildProcess[] = [];

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'shell-app-'));
  writeFileSync(join(folder, 'index.html'), '<!doctype html><title>Test</title>');
  await buildPageScripts(folder);
  // The bundle keeps its packages as imports, and Node looks for them beside main.mjs and upwards.
  // Without this link, a folder in the temporary directory would have none.
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'));
  await build({
    stdin: { contents: MAIN, resolveDir: process.cwd() },
    outfile: join(folder, 'main.mjs'),
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
});
afterAll(async () => {
  // SIGKILL also ends a child that hangs in its shutdown; for one that has already ended it does
  // nothing.
  for (const child of children) child.kill('SIGKILL');
  await removeFolder(folder);
});

/**
 * Two starts with the same userData compete for one directory; different names give independent
 * programs.
 */
function start(userData: string, ...args: string[]) {
  const child = spawn(process.execPath, [join(folder, 'main.mjs'), ...args], {
    env: {
      ...process.env,
      FOLDER: folder,
      USER_DATA: join(folder, userData),
      CRUBELAI_HEADLESS: '1',
      CRUBELAI_BROWSER_ARGS: OPEN_TO_TESTS,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  children.push(child);
  // A chunk may end in the middle of a line, so the text is joined first and split into lines on
  // each look.
  let output = '';
  child.stdout.setEncoding('utf8').on('data', text => {
    output += text;
  });
  // Listens from the start, so an early exit is not missed. The code is null after a death by
  // signal, so a 0 after SIGTERM shows that the program shut itself down.
  const ended = new Promise<number | null>(resolve => child.once('exit', resolve));
  // The closing quote belongs to the prefix, so "second" would not match a longer word. The word
  // stays the first element: ["loaded", url] is read with [, url].
  const said = (word: string) => {
    const lines = output.split('\n').filter(line => line.startsWith(`["${word}"`));
    return lines.map(line => JSON.parse(line) as any[]);
  };
  // Gives the latest such line, not the first.
  const hear = (word: string) => until(() => said(word).at(-1), `"${word}"`);
  return { child, ended, hear, said };
}

const look = async (userData: string) => findWindowPage(await connectToBrowser(join(folder, userData)));

test('a second start hands its arguments over, another directory starts beside', async () => {
  const first = start('a');
  await first.hear('loaded');
  const second = start('a', 'vudizizad://auth/callback?code=x');
  // The 0 comes from the program's own process.exit after lock() returned false; no window was
  // created.
  expect(await second.ended).toBe(0);
  expect(second.said('handed over')).toHaveLength(1);
  expect(await first.hear('second')).toEqual(['second', ['vudizizad://auth/callback?code=x'], process.cwd()]);

  const other = start('b');
  const [, url] = await other.hear('loaded');
  expect(url).not.toBe((await first.hear('loaded'))[1]);
  other.child.kill('SIGTERM');
  first.child.kill('SIGTERM');
  expect(await Promise.all([first.ended, other.ended])).toEqual([0, 0]);
});

test('of several starts at the same moment one gets the window', async () => {
  const starts = [start('c'), start('c'), start('c')];
  // Which start wins is open, so the test counts the losers first and then takes the one that is
  // left.
  await until(() => starts.filter(({ said }) => said('handed over').length).length === 2, 'two to hand over');
  const holder = starts.find(({ said }) => !said('handed over').length)!;
  await holder.hear('loaded');
  // A loser may hand over before the winner listens. App holds such launches back until then, so
  // both must still arrive.
  await until(() => holder.said('second').length === 2, 'both launches');
  holder.child.kill('SIGTERM');
  await holder.ended;
});

test('another program on our port changes neither address nor storage', async () => {
  const first = start('d');
  const [, url] = await first.hear('loaded');
  // Browser storage belongs to an origin, port included. The value can be read later only if the
  // address stays the same.
  await (await look('d')).evaluate(() => localStorage.setItem('kept', 'yes'));
  first.child.kill('SIGTERM');
  await first.ended;

  const stranger = createServer((_request, response) => response.end('{"proof":"none","challenge":"x"}'));
  // Works only after the first program has ended and given up the port.
  await new Promise<void>(resolve => stranger.listen(Number(new URL(url).port), '127.0.0.1', resolve));
  const second = start('d');
  expect((await second.hear('loaded'))[1]).toBe(url);
  expect(await (await look('d')).evaluate(() => localStorage.getItem('kept'))).toBe('yes');

  // The port is free again, but the running program is still the one.
  await new Promise(resolve => stranger.close(resolve));
  const third = start('d');
  expect(await third.ended).toBe(0);
  expect(third.said('handed over')).toHaveLength(1);
  second.child.kill('SIGTERM');
  await second.ended;
});

test('a killed program takes its browser along, and the next start works', async () => {
  const first = start('e');
  await first.hear('loaded');
  const browser = await connectToBrowser(join(folder, 'e'));
  // Set up before the kill, or the disconnection could pass unnoticed.
  const gone = new Promise(resolve => browser.once('disconnected', resolve));
  // No handler can run on SIGKILL, so the orderly release in App.exit is skipped.
  first.child.kill('SIGKILL');
  await gone;
  const second = start('e');
  await second.hear('loaded');
  second.child.kill('SIGTERM');
  expect(await second.ended).toBe(0);
});

test('a relaunch starts the program again once it has ended', async () => {
  const first = start('f');
  await first.hear('loaded');
  const page = await look('f');
  // Not awaited, and a failure is ignored: the program quits during the call, so its answer may
  // never arrive.
  page.evaluate('link.invoke("relaunch")').catch(() => undefined);
  expect(await first.ended).toBe(0);
  // The new process was started by a helper of the old one, not by start(), so there is no output
  // to read and only its browser can be reached.
  const again = await look('f');
  expect(again.url()).toBe(page.url());
  const { port } = JSON.parse(readFileSync(join(folder, 'f/shell/address.json'), 'utf8'));
  expect(new URL(again.url()).port).toBe(String(port));
  // It belongs to nobody now, so it is ended through its page.
  const ended = new Promise(resolve => again.browser().once('disconnected', resolve));
  // Like the relaunch call, this one may lose its page before it is answered.
  again.evaluate('link.invoke("end")').catch(() => undefined);
  await ended;
});
