/*
 * Puts one PreviewServer in front of a temporary folder and checks over HTTP what it serves and
 * what it refuses. The folder holds two sites, a secret file beside them and links that lead
 * inside and outside the first site. Requests for that site go through openSite, which opens a
 * fresh session and returns a function for asking paths under it. The instance is shared, so a
 * test may meet servers that an earlier one started. The last hook stops them before it deletes
 * the folder.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { PreviewServer } from './previewServer';

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'preview-'));
/**
 * The space and the hash stand in the folder's name, which never appears in an address. Only the
 * session id and the file's own name do.
 */
const site = path.join(folder, 'My site #1');
const previews = new PreviewServer(path.join(folder, 'renderer.js'));

beforeAll(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  const files = {
    'secret.txt': 'secret',
    'renderer.js': 'renderer',
    'My site #1/index.html': 'page',
    'My site #1/ä b.js': 'script',
    'My site #1/sub/film.mp4': '0123456789',
    'other/index.html': 'other',
  };
  // Parent folders are created first. With recursive set, mkdirSync accepts a folder that an
  // earlier entry has already made.
  for (const [name, content] of Object.entries(files)) {
    fs.mkdirSync(path.dirname(path.join(folder, name)), { recursive: true });
    fs.writeFileSync(path.join(folder, name), content);
  }
  // Leads out of the site, so a request for it must be refused although the link itself lies
  // inside. The next link stays within the site and must work.
  fs.symlinkSync(path.join(folder, 'secret.txt'), path.join(site, 'leak.txt'));
  fs.symlinkSync(path.join(site, 'sub/film.mp4'), path.join(site, 'link.mp4'));
});
afterAll(async () => {
  await previews.stop();
  fs.rmSync(folder, { recursive: true });
});

/** A session for the page, and how to ask for what lies beside it. */
async function openSite() {
  const { url, sessionId } = await previews.createPreviewSession(path.join(site, 'index.html'));
  const { origin, searchParams } = new URL(url);
  const token = searchParams.get('token')!;
  // The route follows the session id directly, so an empty route asks for the session without a
  // final slash. No token is added, which leaves each test to choose how it is passed.
  const ask = async (route: string, headers: Record<string, string> = {}) => {
    const answer = await fetch(`${origin}/${sessionId}${route}`, { headers });
    return { status: answer.status, text: await answer.text(), headers: answer.headers };
  };
  return { url, origin, sessionId, token, ask };
}

// The slash in the routes with two dots is written as %2F, because fetch would resolve a plain
// /../ before sending it. Leaving the site, or naming its root as sub%2F.. does, gives 403. A
// folder, a missing file and the presentation route in a session for a page give 404.
test.each([
  ['', 200, 'page'],
  ['/', 200, 'page'],
  ['//index.html', 200, 'page'],
  ['/%C3%A4%20b.js', 200, 'script'],
  ['/sub%2Ffilm.mp4', 200, '0123456789'],
  ['/link.mp4', 200, '0123456789'],
  ['/leak.txt', 403, 'Forbidden'],
  ['/..%2Fsecret.txt', 403, 'Forbidden'],
  ['/sub%2F..', 403, 'Forbidden'],
  ['/sub', 404, 'Not Found'],
  ['/none.js', 404, 'Not Found'],
  ['/__office_preview__/index.html', 404, 'Not Found'],
])('%s gives %d', async (route, status, text) => {
  const { ask, token } = await openSite();
  expect(await ask(`${route}?token=${token}`)).toMatchObject({ status, text });
});

test('a token comes with the address, with that of the page, or in a cookie', async () => {
  const { url, ask } = await openSite();
  expect((await ask('/sub/film.mp4')).status).toBe(403);
  // A Referer only helps if the token in its query is right.
  expect((await ask('/sub/film.mp4', { referer: 'http://127.0.0.1/?token=wrong' })).status).toBe(403);
  // The page's address contains the token, as it does when a browser loads something for that
  // page.
  const admitted = await ask('/sub/film.mp4', { referer: url });
  expect(admitted.status).toBe(200);
  expect(admitted.headers.get('cache-control')).toBe('no-cache, no-store, must-revalidate');
  const [cookie = ''] = admitted.headers.getSetCookie();
  // The 32 hex digits are the session id, made from 16 random bytes. The path keeps the cookie to
  // this one session.
  expect(cookie).toMatch(/; Path=\/[\da-f]{32}\/; HttpOnly; SameSite=None; Secure; Partitioned$/);
  // Only the part before the first semicolon goes back, as a browser would send it. There is no
  // Referer here, so the cookie alone must be enough.
  expect((await ask('/sub/film.mp4', { cookie: cookie.split(';')[0]! })).status).toBe(200);
});

// The ending counts in either case, and then both marks must be there: the second file lacks the
// one at the end, the third the one at the start.
test.each([
  ['whole.PDF', '%PDF-1.4\n…\n%%EOF\n', true],
  ['cut.pdf', '%PDF-1.4\n…', false],
  ['picture.pdf', 'GIF89a %%EOF', false],
])('the browser is given %s: %s', async (name, content, isServed) => {
  const file = path.join(folder, name);
  fs.writeFileSync(file, content);
  const opening = previews.createPreviewSession(file);
  await (isServed ? expect(opening).resolves.toBeTruthy() : expect(opening).rejects.toThrow('not a whole PDF'));
});

test('a film can be moved', async () => {
  const { url, ask } = await openSite();
  // Both ends of a range are included, so 4-5 of the ten digits is "45". A start of 99 lies beyond
  // the end and gives 416 with the real size.
  const part = await ask('/sub/film.mp4', { referer: url, range: 'bytes=4-5' });
  expect([part.status, part.text, part.headers.get('content-range')]).toEqual([206, '45', 'bytes 4-5/10']);
  const beyond = await ask('/sub/film.mp4', { referer: url, range: 'bytes=99-' });
  expect([beyond.status, beyond.headers.get('content-range')]).toEqual([416, 'bytes */10']);
});

test('folders are sites of their own, and a session ends for good', async () => {
  const [first, second] = await Promise.all([openSite(), openSite()]);
  expect(first.origin).toBe(second.origin);
  const other = await previews.createPreviewSession(path.join(folder, 'other/index.html'));
  const { origin } = new URL(other.url);
  expect(origin).not.toBe(first.origin);
  // Id and token are right, but the port belongs to the other folder, so the session is unknown
  // there.
  expect((await fetch(`${origin}/${first.sessionId}/?token=${first.token}`)).status).toBe(404);
  // A token opens its own session only, even if both sessions share a server.
  expect((await first.ask(`/?token=${second.token}`)).status).toBe(403);
  expect([first.url, other.url, 'http://localhost/', 'x'].map(url => previews.isPreviewServerUrl(url))).toEqual([
    true,
    true,
    false,
    false,
  ]);

  previews.destroyPreviewSession(first.sessionId);
  // Ending a session twice must do no harm.
  previews.destroyPreviewSession(first.sessionId);
  expect(await first.ask(`/?token=${first.token}`)).toMatchObject({ status: 404, text: 'Session Not Found' });
  expect((await second.ask(`/?token=${second.token}`)).status).toBe(200);
});

test('what cannot be shown is refused', async () => {
  await expect(previews.createPreviewSession(site)).rejects.toThrow('Preview target is not a file');
  await expect(previews.createPreviewSession(path.join(site, 'none.html'))).rejects.toThrow('ENOENT');
});

test('a presentation has a page of its own, even before it exists', async () => {
  const { url } = await previews.createOfficePreviewSession(path.join(site, 'a "b" <c>.pptx'));
  const page = await fetch(url);
  expect(page.headers.get('content-security-policy')).toMatch(/^default-src 'self'; script-src /);
  expect(await page.text()).toContain('<title>a &quot;b&quot; &lt;c&gt;.pptx</title>');
  // The script comes from the renderer.js written at the start. The presentation doesn't exist, so
  // its source is 404, just like an unknown route.
  const routes = ['slides.js', 'source.pptx', 'other'].map(route => url.replace('index.html', route));
  expect(await Promise.all(routes.map(async route => (await fetch(route)).status))).toEqual([200, 404, 404]);
});

test('the end does not wait for an open connection, and the next session starts anew', async () => {
  // 32 << 20 is 33,554,432 bytes, so much that the answer is still under way when the server
  // stops. Its body is not read until then.
  fs.writeFileSync(path.join(site, 'long.mp4'), Buffer.alloc(32 << 20));
  const { origin, sessionId, token, url } = await openSite();
  const paused = await fetch(`${origin}/${sessionId}/long.mp4?token=${token}`);
  await previews.stop();
  expect(previews.isPreviewServerUrl(url)).toBe(false);
  await expect(paused.arrayBuffer()).rejects.toThrow();
  // The 403 shows that a new server answers and knows the session: the token is missing, and that
  // is noticed before the missing file.
  expect((await (await openSite()).ask('/none')).status).toBe(403);
});
