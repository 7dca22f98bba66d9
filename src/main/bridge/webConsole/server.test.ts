/*
 * Runs a real console server on a temporary folder and talks to it through `fetch`, raw sockets
 * and WebSockets. The server, its origin and the cookie of one paired browser are shared by the
 * tests, and the remote calls end in a mock. Uploads are judged by what they leave on disk. The
 * last test stops and restarts the server, after which the shared cookie is no longer valid, so
 * tests that need it must come earlier.
 */
import { once } from 'node:events';
import fs from 'node:fs';
import net from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { setLanguage } from '@main/ground/i18n';
import { WEB_CONSOLE_CAPABILITIES } from '@shared/app/webConsole';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { ZipFile } from 'yazl';
import { WebConsoleServer } from './server';

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'console-'));
const uploadsRoot = path.join(folder, 'uploads');
/**
 * Echoes the method and its parameters, so an answer shows exactly what arrived.
 */
const invokeRpc = vi.fn(async (method: string, params: unknown[]): Promise<unknown> => [method, ...params]);
const server = new WebConsoleServer({
  staticRoot: folder,
  uploadsRoot,
  invokeRpc,
  getWorkspaceRoots: () => [folder],
  maxUploadBytes: 1_000_000,
});
let origin = '';
let cookie = '';

beforeAll(async () => {
  fs.writeFileSync(path.join(folder, 'index.html'), '<p>page</p><script>go()</script>');
  fs.writeFileSync(path.join(folder, 'app.js'), 'script');
  origin = (await server.start()).url!;
  // The whole `Set-Cookie` line is sent back as the cookie. Its attributes do no harm, because the
  // server looks up the session by name among the pieces.
  cookie = (await pair(tokenOf(server.createPairingUrl()))).headers.getSetCookie()[0]!;
});
afterAll(async () => {
  await server.stop();
  fs.rmSync(folder, { recursive: true });
});
beforeEach(() => {
  setLanguage('zh');
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
});

/**
 * The token is in the part after `#`, which browsers do not send to the server when they load the
 * page.
 */
const tokenOf = (url: string) => new URLSearchParams(new URL(url).hash.slice(1)).get('pair')!;

/**
 * A string is sent unchanged, which lets tests post broken JSON or a handmade form. Headers that
 * are passed replace the default ones, so the cookie must then be repeated.
 */
function post(route: string, body: unknown, headers: Record<string, string> = { cookie }) {
  return fetch(origin + route, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: typeof body === 'string' ? body : JSON.stringify(body),
  });
}
const pair = (token: unknown, headers = {}) => post('/api/pair', { token }, headers);
const call = (body: unknown, headers?: Record<string, string>) => post('/api/rpc', body, headers);
const read = async (answer: Response) => [answer.status, await answer.json()];

test('a link pairs one browser, within a minute', async () => {
  // All three tokens are made before `now` is read, so each has expired at `now + 60_001` if it
  // lasts a minute.
  const [used, late, exact] = [1, 2, 3].map(() => tokenOf(server.createPairingUrl()));
  const answer = await pair(used);
  // 32 random bytes are 256 bits, which take 43 characters at 6 bits each.
  expect(answer.headers.getSetCookie()).toEqual([
    expect.stringMatching(/^vudizizad_web_session=[\w-]{43}; HttpOnly; SameSite=Strict; Path=\/$/),
  ]);
  const refused = [401, { error: 'Pairing token is invalid or expired' }];
  expect(await read(await pair(used))).toEqual(refused);
  expect(await read(await pair(7))).toEqual([400, { error: 'Missing pairing token' }]);
  // The refusal for the foreign origin must not spend the token, which is still redeemed after 50
  // seconds below.
  expect(await read(await pair(exact, { Origin: 'http://evil.example' }))).toEqual([403, { error: 'Origin rejected' }]);
  const now = Date.now();
  // The server runs in this process, so replacing `Date.now` moves its clock too.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now + 50_000);
  expect((await pair(exact)).status).toBe(200);
  clock.mockReturnValue(now + 60_001);
  expect(await read(await pair(late))).toEqual(refused);
  clock.mockRestore();
});

test('only the paired browser is answered, and only its own page', async () => {
  const ask = (headers: Record<string, string>) => fetch(`${origin}/api/capabilities`, { headers }).then(read);
  expect(await ask({ cookie })).toEqual([200, WEB_CONSOLE_CAPABILITIES]);
  // Pieces without a name or an equals sign are skipped. Of two cookies with the same name the
  // later one counts, so the outdated session does not hide the valid one.
  expect(await ask({ cookie: `a; =b; vudizizad_web_session=old; ${cookie}`, Origin: origin })).toHaveProperty('0', 200);
  expect(await ask({})).toEqual([401, { error: 'Pairing required' }]);
  // The value is no valid percent-encoding, so decoding it throws. The browser must get 401 for
  // that, not a server error.
  expect(await ask({ cookie: 'vudizizad_web_session=%E0%A4%A' })).toHaveProperty('0', 401);
  // This name reaches the same machine, but as an origin it is a different one.
  const elsewhere = origin.replace('127.0.0.1', 'localhost');
  expect(await ask({ cookie, Origin: elsewhere })).toEqual([403, { error: 'Origin rejected' }]);
});

test('a call returns what its handler returns, or why there is no answer', async () => {
  expect(await read(await call({ id: '1', method: 'a.b', params: [2] }))).toEqual([
    200,
    { id: '1', ok: true, result: ['a.b', 2] },
  ]);
  const malformed = { id: '', ok: false, error: { code: 'BAD_REQUEST', message: 'RPC 请求格式错误' } };
  // The id is one character above the limit of 128, the second body has a record for its
  // parameters, and the third is no JSON and fails before `readCall`. All three must look alike to
  // the browser.
  for (const body of [{ id: 'x'.repeat(129), method: 'a', params: [] }, { id: '1', method: 'a', params: {} }, '{']) {
    expect(await read(await call(body))).toEqual([400, malformed]);
  }
  invokeRpc.mockRejectedValueOnce(new Error('WEB_RPC_METHOD_NOT_FOUND:a'));
  expect(await read(await call({ id: '1', method: 'a', params: [] }))).toEqual([
    404,
    { id: '1', ok: false, error: { code: 'METHOD_NOT_FOUND', message: '该功能尚未开放到 Web 端' } },
  ]);
  expect(console.error).not.toHaveBeenCalled();
  invokeRpc.mockRejectedValueOnce(new Error('broken'));
  expect(await read(await call({ id: '1', method: 'a', params: [] }))).toEqual([
    500,
    { id: '1', ok: false, error: { code: 'INTERNAL_ERROR', message: 'broken' } },
  ]);
  // `2 << 20` makes 2,097,152 characters, which exceeds the limit for a body. The status must stay
  // 413 and not become the 400 of a malformed call.
  expect((await call({ id: '1', method: 'a', params: ['x'.repeat(2 << 20)] })).status).toBe(413);
});

test('every path without a file shows the page, with a policy for its own scripts', async () => {
  const page = await fetch(`${origin}/sessions/abc`);
  expect([page.status, await page.text()]).toEqual([200, '<p>page</p><script>go()</script>']);
  expect(page.headers.get('cache-control')).toBe('no-store');
  expect(page.headers.get('content-security-policy')).toMatch(
    /^default-src 'self'; .*; script-src 'self' 'sha256-[^;]+; .*; frame-ancestors 'none'; base-uri 'self'$/,
  );
  const script = await fetch(`${origin}/app.js`);
  expect([await script.text(), script.headers.get('cache-control')]).toEqual(['script', 'public, max-age=3600']);
  // Below `/api`, an unknown path must not show the page, or a script would get HTML where it
  // expects JSON. The events route counts as unknown without an upgrade.
  for (const route of ['/api/nothing', '/api/events']) {
    const missing = await fetch(origin + route);
    expect(missing.headers.get('x-frame-options')).toBe('DENY');
    expect(await read(missing)).toEqual([404, { error: 'Not found' }]);
  }
  // `fetch` would resolve a plain `../` itself, so the slashes are encoded to let the path reach
  // the server as written.
  expect((await fetch(`${origin}/..%2f..%2fetc/passwd`)).headers.get('x-content-type-options')).toBe('nosniff');
});

async function upload(name: string, content: Uint8Array | string, type = '') {
  const form = new FormData();
  form.append('file', new Blob([content as BlobPart], { type }), name);
  return read(await fetch(`${origin}/api/workspaces/upload`, { method: 'POST', headers: { cookie }, body: form }));
}

// Only the last part of the name survives, and characters such as blanks and brackets become
// underscores: `a b(1).txt` turns into `a_b_1_.txt`. A name of which nothing is left gets a
// default.
test.each([
  ['../../notes/a b(1).txt', 'a_b_1_.txt'],
  ['..', 'upload.bin'],
  ['报告.pdf', expect.stringMatching(/^_+\.pdf$/)],
])('a file sent as %j is stored as %s', async (name, stored) => {
  const [status, answer] = await upload(name, 'text');
  expect([status, answer]).toMatchObject([200, { success: true, fileName: stored, sizeBytes: 4 }]);
  expect(path.dirname(answer.filePath)).toBe(answer.workspacePath);
  // Each upload has a folder of its own directly below the root, so equal names can't collide.
  expect(path.dirname(answer.workspacePath)).toBe(uploadsRoot);
  expect(fs.readFileSync(answer.filePath, 'utf8')).toBe('text');
  // The mask drops the bits for the file type. What remains lets the owner read and write, and
  // nobody else.
  expect(fs.statSync(answer.filePath).mode & 0o777).toBe(0o600);
});

/** Names that the library would refuse are written over ones of the same length. */
async function zip(entries: Record<string, { mode?: number; name?: string }>): Promise<Buffer> {
  const archive = new ZipFile();
  for (const [name, { mode }] of Object.entries(entries)) {
    archive.addBuffer(Buffer.from('hello'), name, { compress: false, mode });
  }
  archive.end();
  // In latin1 every byte is one character, so the archive survives the way to a string and back.
  let bytes = (await buffer(archive.outputStream)).toString('latin1');
  // A name occurs both before its data and in the directory at the end, hence `replaceAll`. Equal
  // lengths, as in `a/bb/x` and `a\..\x`, keep the stored offsets right.
  for (const [name, { name: wanted }] of Object.entries(entries)) if (wanted) bytes = bytes.replaceAll(name, wanted);
  return Buffer.from(bytes, 'latin1');
}

test('an archive becomes a folder, whatever its name', async () => {
  // The name ends in `.bin`, so the type that is sent along must be what marks it as an archive.
  const [, answer] = await upload('data.bin', await zip({ 'a/文.txt': {}, '空.txt': {} }), 'application/zip');
  expect(answer).toMatchObject({ success: true, fileName: 'data.bin', extracted: true });
  expect(fs.readFileSync(path.join(answer.workspacePath, 'a/文.txt'), 'utf8')).toBe('hello');
  // The uploaded archive itself must not remain beside the folder it was unpacked into.
  expect(fs.readdirSync(path.dirname(answer.workspacePath))).toEqual(['workspace']);
});

test.each([
  ['leads out', { 'a/bb/bb/x': { name: 'a/../../x' } }, 'ZIP 包含越界路径'],
  ['leads out for Windows', { 'a/bb/x': { name: 'a\\..\\x' } }, 'ZIP 包含越界路径'],
  ['names a drive', { 'aa/x': { name: 'C:/x' } }, 'ZIP 包含越界路径'],
  ['names a folder of the system', { 'aa/x': { name: '/a/x' } }, 'ZIP 包含越界路径'],
  ['holds a link', { link: { mode: 0o120777 } }, 'ZIP 不允许包含符号链接'],
  [
    'holds 5,001 files',
    Object.fromEntries(Array.from({ length: 5_001 }, (_, i) => [`${i}`, {}])),
    'ZIP 文件数量超过 5000 个',
  ],
])('an archive that %s leaves nothing behind', async (_, entries, error) => {
  // Earlier tests leave their uploads in this folder, so the listing is compared with the one from
  // before, not with an empty one.
  const before = fs.readdirSync(uploadsRoot);
  expect(await upload('a.zip', await zip(entries))).toEqual([400, { error }]);
  expect(fs.readdirSync(uploadsRoot)).toEqual(before);
});

test('other uploads that fail leave nothing behind either', async () => {
  const before = fs.readdirSync(uploadsRoot);
  // One byte more than `maxUploadBytes` allows.
  expect(await upload('a.txt', 'x'.repeat(1_000_001))).toEqual([413, { error: '上传文件超过体积限制' }]);
  expect(await upload('a.zip', 'no archive')).toHaveProperty('0', 400);
  const truthful = await zip({ 'a.txt': {} });
  const lying = Buffer.from(truthful);
  lying.writeUInt32LE(1, lying.lastIndexOf('PK\u0001\u0002') + 24);
  expect(await upload('a.zip', lying)).toHaveProperty('0', 400);
  expect(await read(await post('/api/workspaces/upload', {}))).toEqual([400, { error: 'Missing upload file' }]);

  // The closing boundary `--x--` is missing, as when a connection breaks off. The half that was
  // stored must be removed.
  const cut = '--x\r\nContent-Disposition: form-data; name="file"; filename="a.txt"\r\n\r\nhalf of';
  const answer = await post('/api/workspaces/upload', cut, {
    cookie,
    'Content-Type': 'multipart/form-data; boundary=x',
  });
  expect(answer.status).toBe(400);
  expect(fs.readdirSync(uploadsRoot)).toEqual(before);
});

test('an upload that can’t be stored is read to its end, before which browsers hear no answer', async () => {
  const away = `${uploadsRoot}-away`;
  // Without its parent folder the upload can't be stored, which gives the ENOENT expected below.
  fs.renameSync(uploadsRoot, away);
  const part = '--x\r\nContent-Disposition: form-data; name="file"; filename="a.txt"\r\n\r\n';
  const body = Buffer.concat([Buffer.from(part), Buffer.alloc(20_000_000)]);
  const socket = net.connect(Number(new URL(origin).port), '127.0.0.1');
  const head = `Host: a\r\nCookie: ${cookie}\r\nContent-Type: multipart/form-data; boundary=x`;
  socket.write(`POST /api/workspaces/upload HTTP/1.1\r\n${head}\r\nContent-Length: ${body.length}\r\n\r\n`);
  // 20 MB do not fit into the buffers between the two ends, so this write finishes only if the
  // server goes on reading after its failure. Otherwise the test would hang here.
  await new Promise(resolve => socket.write(body, resolve));
  const [answer] = await once(socket, 'data');
  expect(String(answer)).toMatch(/^HTTP\/1.1 400 .*ENOENT/s);
  socket.destroy();
  // Later tests and the clean-up expect the folder in its place.
  fs.renameSync(away, uploadsRoot);
});

function listen(headers = {}) {
  const socket = new WebSocket(`${origin.replace('http', 'ws')}/api/events`, { headers });
  const frames: { sequence: number; topic: string }[] = [];
  socket.on('message', data => frames.push(JSON.parse(String(data))));
  const closed = new Promise(resolve => socket.on('close', (code, reason) => resolve([code, String(reason)])));
  return { socket, frames, closed };
}

test('events reach all open pages with the same number, until the server stops', async () => {
  expect(await listen().closed).toEqual([1008, 'unauthorized']);
  expect(await listen({ cookie, Origin: 'http://127.0.0.1:1' }).closed).toEqual([1008, 'unauthorized']);

  const pages = [listen({ cookie }), listen({ cookie, Origin: origin })];
  await vi.waitFor(() => expect(pages.map(({ frames }) => frames.length)).toEqual([1, 1]));
  expect(server.getStatus()).toEqual({ running: true, url: origin, clients: 2 });
  server.publish('a', { b: 1 });
  server.publish('c');
  await vi.waitFor(() => expect(pages.map(({ frames }) => frames.length)).toEqual([3, 3]));
  const [ready, first, second] = pages[0]!.frames;
  expect(ready).toMatchObject({ topic: 'web.ready', payload: WEB_CONSOLE_CAPABILITIES });
  // The greeting of each page also takes a number from the shared sequence, so the two pages used
  // 1 and 2. The refused sockets were never added and took none.
  expect(first).toEqual({ sequence: 3, topic: 'a', payload: { b: 1 } });
  expect(second).toEqual({ sequence: 4, topic: 'c' });
  expect(pages[1]!.frames.slice(1)).toEqual([first, second]);

  const [frozen, hanging] = [listen({ cookie }), listen({ cookie })];
  await vi.waitFor(() => expect([frozen, hanging].map(({ frames }) => frames.length)).toEqual([1, 1]));
  // A paused socket reads nothing, so frames pile up on the server. Above 16 MiB unsent, the next
  // event cuts the connection, and the count falls from 4 to 3.
  frozen.socket.pause();
  const fillUp = () => {
    server.publish('text', 'x'.repeat(1_000_000));
    expect(server.getStatus().clients).toBe(3);
  };
  await vi.waitFor(fillUp, { interval: 10, timeout: 10_000 });
  // This page will not answer the closing handshake, so the server has to cut it off after its
  // patience ends for `stop` to finish in time.
  hanging.socket.pause();
  const stoppedAt = Date.now();
  await server.stop();
  expect(Date.now() - stoppedAt).toBeLessThan(10_000);
  expect(await Promise.all(pages.map(({ closed }) => closed))).toEqual([
    [1001, 'server stopping'],
    [1001, 'server stopping'],
  ]);
  expect(server.getStatus()).toEqual({ running: false, clients: 0 });
  expect(() => server.createPairingUrl()).toThrow('本地 Web 服务尚未启动');

  // Two starts at once must share one server, so both report the same address.
  const [again, joined] = await Promise.all([server.start(), server.start()]);
  expect(joined).toEqual(again);
  origin = again.url!;
  // Sessions end with the server, so the cookie from before the stop is refused.
  expect((await fetch(`${origin}/api/capabilities`, { headers: { cookie } })).status).toBe(401);
});
