/*
 * Starts the real local callback server and visits it with fetch, as a browser would after a
 * login. The tests follow one server through its life: it is shared while a login is open, takes a
 * single callback, good or bad, and then stops listening. They also pin down which return
 * addresses reach the answer page and how parameters are added to a login address. A visit that
 * fails with 'fetch failed' is the proof that the server is gone.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AuthLocalCallback, appendCallbackReturnTo, appendLoginParams } from './authLocalCallback';

const onCode = vi.fn();
let callback: AuthLocalCallback;

beforeEach(() => {
  for (const method of ['log', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  onCode.mockReset();
  callback = new AuthLocalCallback();
  // Ends a server that a failed test may have left listening, along with its timeout.
  onTestFinished(() => callback.dispose());
});

async function visit(address: string, params: Record<string, string>, init?: RequestInit) {
  // Uses the function under test to add the query, so state and code are encoded as they are for a
  // login page.
  const response = await fetch(appendLoginParams(address, params), init);
  return { status: response.status, page: await response.text() };
}

test('shares one server between clicks, takes one code and ends', async () => {
  // Two starts at the same moment must share one server, and so must a third one that comes when
  // it is already listening.
  const [first, second] = await Promise.all([
    callback.startAuthLocalCallback(onCode),
    callback.startAuthLocalCallback(onCode),
  ]);
  const { redirectUri, state } = await callback.startAuthLocalCallback(onCode);
  expect([first.redirectUri, second.redirectUri]).toEqual([redirectUri, redirectUri]);
  expect(state).toMatch(/^[\w-]{32}$/);

  // A wrong method or path is answered but doesn't end the login, as the proper visit below shows.
  expect((await visit(redirectUri, { code: 'a', state }, { method: 'POST' })).status).toBe(405);
  expect(await visit(new URL('/other', redirectUri).href, {})).toEqual({ status: 404, page: 'Not found' });
  const withReturn = appendCallbackReturnTo(redirectUri, 'https://a.www.kelvra.invalid/login?a=1&b=2');
  // The code arrives as ' a ' and is handed on as 'a'.
  const { status, page } = await visit(withReturn, { code: ' a ', state });
  expect(status).toBe(200);
  // The address appears twice with different escaping: & becomes &amp; in the attribute but stays
  // as it is inside the script.
  expect(page).toContain('href="https://a.www.kelvra.invalid/login?a=1&amp;b=2"');
  expect(page).toContain('location.replace("https://a.www.kelvra.invalid/login?a=1&b=2")');
  expect(onCode.mock.calls).toEqual([['a']]);

  // Waits until the server has closed, so that the next visit can't still reach it.
  await first.close();
  await expect(visit(redirectUri, { code: 'a', state })).rejects.toThrow('fetch failed');
  // The next login gets a state of its own, so the old one can't be used for it.
  expect((await callback.startAuthLocalCallback(onCode)).state).not.toBe(state);
});

test.each([
  ['a foreign state', { code: 'a', state: 'foreign' }, 400, '登录状态校验失败'],
  ['no code', { code: ' ' }, 400, '登录回调缺少授权码'],
  ['a window that fails', { code: 'broken' }, 500, '登录回调处理失败'],
])('refuses a callback with %s, and ends', async (_name, params, status, text) => {
  onCode.mockImplementation(() => {
    throw new Error('no window');
  });
  const { redirectUri, state, close } = await callback.startAuthLocalCallback(onCode);
  // The params come last, so the first row replaces the right state with a foreign one while the
  // other rows keep it.
  const answer = await visit(redirectUri, { state, ...params });
  expect(answer.status).toBe(status);
  expect(answer.page).toContain(text);
  // State and code are checked before the callback is called, so only the row with the failing
  // window gets that far.
  expect(onCode).toHaveBeenCalledTimes(status === 500 ? 1 : 0);
  await close();
  await expect(visit(redirectUri, { code: 'a', state })).rejects.toThrow('fetch failed');
});

// The first address merely begins with the known host name; its host really ends in evil.example.
// The login itself still succeeds with 200, but the page has neither link nor script.
test.each(['https://www.kelvra.invalid.evil.example/', 'javascript:alert(1)', 'https://evil.example/'])(
  'does not send the browser to %s',
  async address => {
    const { redirectUri, state } = await callback.startAuthLocalCallback(onCode);
    const { status, page } = await visit(appendCallbackReturnTo(redirectUri, address), { code: 'a', state });
    expect(status).toBe(200);
    expect(page).not.toMatch(/href|<script|evil|alert/);
  },
);

test('ends when nobody comes back', async () => {
  // The second argument is the time limit in milliseconds, kept short so that the test needn't
  // wait.
  const { redirectUri, state } = await callback.startAuthLocalCallback(onCode, 10);
  const warning = `[AuthLocalCallback] login callback timed out at ${redirectUri}`;
  // The warning marks the timeout, so the visit after it must find the server closed.
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalledWith(warning), { interval: 5 });
  await expect(visit(redirectUri, { code: 'a', state })).rejects.toThrow('fetch failed');
});

// An existing source is replaced, not doubled. When the address has a route after the #, the
// parameter goes into that route, and the query before the # stays unchanged.
test.each([
  ['https://a.example/login?source=web', 'https://a.example/login?source=electron'],
  ['https://a.example/?x=1#/login?a=1', 'https://a.example/?x=1#/login?a=1&source=electron'],
  ['https://a.example/#/login', 'https://a.example/#/login?source=electron'],
])('adds parameters to the login page %s', (address, expected) => {
  expect(appendLoginParams(address, { source: 'electron' })).toBe(expected);
});
