/*
 * Tests the sign-in that brings the servers of a company data service into the program. A small
 * HTTP service on a free local port plays the other side, and it has to listen before the
 * workbench starts, because the workbench gets its address from the environment. The connect
 * function drives one sign-in from the call in the page to the end of its window. The test runs it
 * three times, and each run goes on from what the last one left.
 */
import { once } from 'node:events';
import fs from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { connectToBrowser } from '@support/browser';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

/**
 * The button leaves the token 'login' in the page's local storage, and the service below gives its
 * key just to requests that carry this token.
 */
const SIGN_IN_PAGE = `<title>Sign in</title><button onclick="localStorage.setItem('auth-storage', JSON.stringify({
  state: { token: 'login' } }))">Sign in</button>`;

let workbench: Workbench;
let service: ReturnType<typeof createServer>;
/**
 * Read afresh for each request, so a test can hand out another key without a new service.
 */
let key = 'key-1';

beforeAll(async () => {
  service = createServer((request, response) => {
    const json = (value: object) => response.setHeader('content-type', 'application/json').end(JSON.stringify(value));
    const { pathname } = new URL(request.url!, 'http://service');
    if (pathname === '/oauth/register') return json({ client_id: ' client ' });
    if (pathname === '/oauth/authorize') return response.setHeader('content-type', 'text/html').end(SIGN_IN_PAGE);
    const isSignedIn = request.headers.authorization === 'Bearer login';
    // The key goes out with a space on both sides, while the test expects 'Bearer key-1', so the
    // program has to trim it.
    if (pathname === '/api/user-credit/credit' && isSignedIn) return json({ data: { token: ` ${key} ` } });
    return json({ data: {} });
  });
  await once(service.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  workbench = await startWorkbench({ env: { CRUBELAI_QICHACHA_URL: url } });
});
afterAll(async () => {
  await workbench.stop();
  service.closeAllConnections();
  service.close();
});

/** Opens the sign-in, lets the user do something in its window, and returns the answer. */
async function connect(act: 'sign in' | 'close') {
  // Not awaited yet, because the answer comes after the click or the closing below; waiting here
  // would block the test.
  const answer = workbench.page.evaluate(() => window.desktopBridge.mcp.connectQichacha());
  const isFresh = (name: string) => name.startsWith('profile-');
  const shell = path.join(workbench.userData, 'shell');
  const profile = await until(() => fs.readdirSync(shell).find(isFresh), 'the window of the sign-in');
  const browser = await connectToBrowser(workbench.userData, profile);
  const page = await until(async () => {
    const pages = await browser.pages();
    return pages.find(page => page.url().includes('/oauth/authorize'));
  }, 'the sign-in');
  if (act === 'close') await page.close();
  else await page.locator('button').click();
  await browser.disconnect();
  const result = await answer;
  // The next sign-in takes the first directory with this prefix, so the old one has to be gone by
  // then.
  await until(() => !fs.readdirSync(shell).some(isFresh), 'the end of the sign-in');
  return result;
}

test('a sign-in brings six servers, another one only changes their key, and a closed window changes nothing', async () => {
  expect(await connect('close')).toMatchObject({ success: false, error: expect.stringContaining('was closed') });
  const first = await connect('sign in');
  if (!first.success) throw new Error(first.error);
  expect(first.servers).toHaveLength(6);
  expect(first.servers[1]).toMatchObject({
    name: 'qcc-risk',
    enabled: true,
    headers: { Authorization: 'Bearer key-1' },
  });

  const { id } = first.servers[1]!;
  await workbench.page.evaluate(id => window.desktopBridge.mcp.setEnabled({ id, enabled: false }), id);
  key = 'key-2';
  const second = await connect('sign in');
  if (!second.success) throw new Error(second.error);
  expect(second.servers).toHaveLength(6);
  expect(second.servers[1]).toMatchObject({ id, enabled: false, headers: { Authorization: 'Bearer key-2' } });
});
