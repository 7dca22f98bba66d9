/*
 * Tests the link between a page and the main process in a real window, and the server behind it.
 * Page code runs as text through window.page.run, calls handlers registered on the shell, and
 * brings its result back for comparison. One shell and one window serve all tests, so handlers
 * stay registered from one test to the next, and the order of the tests matters.
 */
import { request } from 'node:http';
import { startTestShell, type TestShell } from '@support/shell';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { ShellWindow } from './types';

let started: TestShell;
let window: ShellWindow;

beforeAll(async () => {
  started = await startTestShell();
  window = await started.open();
});
afterAll(() => started.close());

test('a call reaches its handler with the page that made it, and answers its value or its failure', async () => {
  const { shell } = started;
  const handler = vi.fn((_event, a: number, b: number) => a + b);
  shell.handle('add', handler);
  const off = shell.handle('fail', () => {
    throw new Error('No luck.');
  });
  expect(await window.page.run('link.invoke("add", 1, 2)')).toBe(3);
  // Compared by identity: the handler gets the very page object that the window holds.
  expect(handler.mock.calls[0]![0].sender).toBe(window.page);
  await expect(window.page.run('link.invoke("fail")')).rejects.toThrow('No luck.');
  // The function returned by handle removes the handler, after which the same call fails with
  // another message.
  off();
  await expect(window.page.run('link.invoke("fail")')).rejects.toThrow('No handler for "fail".');
  // "add" is still registered from above, and a name takes only one handler at a time.
  expect(() => shell.handle('add', () => 0)).toThrow('"add"');
});

test('undefined stays undefined on its way to a handler', async () => {
  const received: unknown[] = [];
  // `void` makes the handler answer undefined instead of the new length of the array.
  started.shell.handle('keep', (_event, ...args) => void received.push(...args));
  await window.page.run(
    'link.invoke("keep", undefined, { gone: undefined, none: null, deep: [1, { x: undefined }] }, 5)',
  );
  // Strict equality tells { gone: undefined } from {}. Plain JSON would drop that key, so a looser
  // comparison would hide the loss.
  expect(received).toStrictEqual([undefined, { gone: undefined, none: null, deep: [1, { x: undefined }] }, 5]);
});

test('events and answers arrive in the order in which they were sent', async () => {
  started.shell.handle('burst', ({ sender }) => {
    for (let i = 0; i < 500; i++) sender.send('tick', i);
    return 'done';
  });
  const order = await window.page.run(`(async () => {
    const seen = [];
    const off = link.on('tick', i => seen.push(i));
    link.on('tick', () => { throw new Error('A listener at fault keeps no other from hearing.'); });
    seen.push(await link.invoke('burst'));
    off();
    await link.invoke('burst');
    return seen;
  })()`);
  // The first burst gives 0 to 499 and then its answer, 501 entries. The second adds nothing,
  // since off() has removed the listener.
  expect(order).toEqual([...Array(500).keys(), 'done']);
});

test('a lost link rejects what is open, comes back and says so', async () => {
  const { shell } = started;
  shell.handle('never', () => new Promise(() => undefined));
  shell.handle('echo', (_event, value) => value);
  // The replaced send puts the original back and closes the socket instead of sending, so "cut"
  // breaks the link exactly once. "never" is open at that moment and must fail, while "echo" is
  // called after that failure and must wait for the new connection.
  const outcome = await window.page.run(`(async () => {
    const back = new Promise(resolve => link.on('bridge:reconnected', resolve));
    const open = link.invoke('never').catch(error => error.message);
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function () {
      WebSocket.prototype.send = send;
      this.close();
    };
    link.invoke('cut').catch(() => undefined);
    const during = await open;
    const queued = link.invoke('echo', 'sent while away');
    await back;
    return [during, await queued];
  })()`);
  expect(outcome).toEqual(['The connection to the main process was lost.', 'sent while away']);
});

test('nobody else gets to the bridge', async () => {
  const origin = new URL(window.page.url).origin;
  const { host, port } = new URL(origin);
  const url = `ws://127.0.0.1:${port}/bridge`;
  const closed = (socket: WebSocket) =>
    new Promise<string>(resolve => {
      // A refused handshake reports an error before it closes, so the first resolve keeps the
      // status text.
      socket.on('error', error => resolve(error.message));
      socket.on('close', () => resolve('closed'));
    });

  // One header is wrong at a time, here the origin and next the host, so each check has to refuse
  // by itself.
  expect(await closed(new WebSocket(url, { origin: 'http://evil.example', headers: { host } }))).toContain('403');
  expect(await closed(new WebSocket(url, { origin, headers: { host: 'evil.example' } }))).toContain('403');
  // Both headers are right now, so the connection opens and it is the first message that ends it.
  const guessing = new WebSocket(url, { origin, headers: { host } });
  guessing.on('open', () => guessing.send('a guess'));
  expect(await closed(guessing)).toBe('closed');
  // The window's own link still works. This needs the "echo" handler from the reconnection test.
  expect(await window.page.run('link.invoke("echo", 1)')).toBe(1);
});

test('the server answers to its own name, from its own folder', async () => {
  const { port, host } = new URL(window.page.url);
  const status = (path: string, name = host) =>
    new Promise(resolve => {
      // Connects by number while the Host header varies. The path is given as an option because a
      // parsed URL would resolve the %2e%2e parts before sending.
      const options = { host: '127.0.0.1', port, path, headers: { host: name } };
      request(options, answer => resolve(answer.resume().statusCode)).end();
    });
  expect(await status('/')).toBe(200);
  // Even the address it listens on is refused as a name.
  expect(await status('/', '127.0.0.1')).toBe(403);
  expect(await status('/..%2fetc%2fpasswd')).toBe(404);
  expect(await status('/%2e%2e/%2e%2e/%2e%2e/%2e%2e/etc/passwd')).toBe(404);
  expect(await status('/scheme/guess/localfile%3A%2F%2F%2Fetc%2Fpasswd')).toBe(404);
});
