/*
 * Tests the session manager over real HTTP against a loopback server that plays both the protected
 * service and the refresh endpoint. The variables below are the shared state: the tests change
 * `tokens`, `accepted` and `answerRefresh`, the server reads the last two when a request arrives,
 * and `seen` records the order of the traffic. `beforeEach` sets them up again, with a stored
 * token that the server refuses, so a plain request leads to a refresh unless a test arranges
 * otherwise.
 */
import { AuthRefreshReason } from '@shared/accounts/session';
import { startLoopbackServer } from '@support/loopbackServer';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AuthSessionManager, type AuthSessionManagerOptions, type AuthTokens } from './authSessionManager';

type Answer = { status?: number; body?: string };

/**
 * Code 0 with a token in `data` is what the manager takes for a success.
 */
const renewed = (data: object) => ({ body: JSON.stringify({ code: 0, message: '', data }) });

let tokens: AuthTokens | null;
let url: string;
/** The access tokens of the requests, and "refresh" with the token sent for each refresh. */
let seen: string[];
/** The access tokens that the service accepts. */
let accepted: string[];
let answerRefresh: () => Answer | Promise<Answer>;
const onLifecycleEvent = vi.fn();
const onRefreshSuccess = vi.fn();
const onTerminalFailure = vi.fn();

beforeEach(async () => {
  // Also removes implementations, so a listener that throws in one test cannot disturb another.
  vi.resetAllMocks();
  tokens = { accessToken: 'old', refreshToken: 'r1' };
  seen = [];
  // The stored token `old` is not in this list, so the first request gets a 401.
  accepted = ['new'];
  answerRefresh = () => renewed({ accessToken: 'new' });
  const server = await startLoopbackServer(async (request, response) => {
    if (request.url !== '/refresh') {
      const token = request.headers.authorization!.replace('Bearer ', '');
      seen.push(token);
      response.writeHead(accepted.includes(token) ? 200 : 401).end('answer');
      return;
    }
    let body = '';
    for await (const chunk of request) body += chunk;
    seen.push(`refresh ${body}`);
    const { status = 200, body: text } = await answerRefresh();
    response.writeHead(status).end(text);
  });
  onTestFinished(server.stop);
  url = server.url;
});

const sessionWith = (more: Partial<AuthSessionManagerOptions> = {}) =>
  new AuthSessionManager({
    // Reads the variable at each call, so the manager notices when a test replaces the tokens
    // during a request.
    getTokens: () => tokens,
    saveTokens: pair => {
      tokens = pair;
    },
    getRefreshUrl: () => `${url}/refresh`,
    // Sends the bare token as the body, which is why `seen` shows `refresh r1`.
    buildRefreshRequestBody: token => token,
    fetch,
    onLifecycleEvent,
    onRefreshSuccess,
    onTerminalFailure,
    ...more,
  });

test('renews the token once for all requests that were refused, and sends them again', async () => {
  const session = sessionWith();
  const refresh = vi.spyOn(session, 'refresh');
  answerRefresh = async () => {
    // Holds the answer back until all three requests have asked for a refresh. Otherwise a late
    // one could find the new token already stored and not join.
    await vi.waitFor(() => expect(refresh).toHaveBeenCalledTimes(3), { interval: 1 });
    return renewed({ accessToken: 'new' });
  };
  const ask = async () => {
    const answer = await session.fetchWithAuth(`${url}/a`, { headers: { authorization: 'mine' } });
    return answer.text();
  };
  expect(await Promise.all([ask(), ask(), ask()])).toEqual(['answer', 'answer', 'answer']);
  expect(seen.filter(entry => entry.startsWith('refresh'))).toEqual(['refresh r1']);
  // The answer brought no refresh token, so the old one is kept.
  expect(tokens).toEqual({ accessToken: 'new', refreshToken: 'r1' });
  expect(onLifecycleEvent).toHaveBeenCalledOnce();
  expect(onLifecycleEvent.mock.lastCall![0]).toMatchObject({
    outcome: 'success',
    reason: 'passive',
    joinedRequests: 2,
  });
  // Listeners get the facts of the refresh without the access token.
  expect(JSON.stringify(onLifecycleEvent.mock.calls)).not.toContain('new');
});

test('uses a token that was renewed in the meantime', async () => {
  const session = sessionWith({
    fetch: async (...request) => {
      const response = await fetch(...request);
      // Replaces the tokens after the first answer has arrived. The manager then finds `new`
      // instead of `old` and tries it before any refresh.
      tokens = { accessToken: 'new', refreshToken: 'r1' };
      return response;
    },
  });
  expect((await session.fetchWithAuth(`${url}/a`)).status).toBe(200);
  expect(seen).toEqual(['old', 'new']);
});

test('returns the answer if the renewed token is refused too', async () => {
  accepted = [];
  expect((await sessionWith().fetchWithAuth(`${url}/a`)).status).toBe(401);
  // The request goes out once with each token; the second 401 is returned, not thrown, and starts
  // no further refresh.
  expect(seen).toEqual(['old', 'refresh r1', 'new']);
});

// The columns are the name, the service's answer, the expected result of `refresh` and the status
// of the error from `fetchWithAuth`.
test.each<[string, Answer, object, string]>([
  ['status 401', { status: 401 }, { outcome: 'terminal_failure', failureKind: 'rejected' }, 'expired'],
  [
    'a code for a refused token',
    { body: '{"code":40101}' },
    { outcome: 'terminal_failure', failureKind: 'rejected', errorCode: 40101 },
    'expired',
  ],
  [
    'a blank token',
    renewed({ accessToken: ' ' }),
    { outcome: 'transient_failure', failureKind: 'invalid_response', errorCode: 0 },
    'temporarily_unavailable',
  ],
  [
    'a web page',
    { body: '<html>' },
    { outcome: 'transient_failure', failureKind: 'invalid_response' },
    'temporarily_unavailable',
  ],
  [
    'status 502',
    { status: 502 },
    { outcome: 'transient_failure', failureKind: 'http_error', httpStatus: 502 },
    'temporarily_unavailable',
  ],
])('keeps the tokens when the refresh is answered with %s', async (_name, answer, result, status) => {
  answerRefresh = () => answer;
  const session = sessionWith();
  expect(await session.refresh(AuthRefreshReason.Manual)).toMatchObject(result);
  await expect(session.fetchWithAuth(`${url}/a`)).rejects.toMatchObject({ status });
  expect(tokens).toEqual({ accessToken: 'old', refreshToken: 'r1' });
  // Both the direct refresh and the one caused by the refused request report the rejection, hence
  // two calls.
  expect(onTerminalFailure).toHaveBeenCalledTimes(status === 'expired' ? 2 : 0);
  expect(onRefreshSuccess).not.toHaveBeenCalled();
});

test('ignores a renewed token after the user has signed out or signed in again', async () => {
  const session = sessionWith();
  answerRefresh = () => {
    // The sign-out happens while the refresh is under way, so the manager finds no tokens when the
    // answer arrives and drops `late`.
    tokens = null;
    return renewed({ accessToken: 'late' });
  };
  await expect(session.fetchWithAuth(`${url}/a`)).rejects.toThrow('Auth tokens were cleared before refresh');
  expect(tokens).toBeNull();
  await expect(session.fetchWithAuth(`${url}/a`)).rejects.toMatchObject({ status: 'unauthenticated' });
  expect(await session.refresh(AuthRefreshReason.Manual)).toMatchObject({ outcome: 'no_tokens' });

  tokens = { accessToken: 'old', refreshToken: 'r1' };
  answerRefresh = () => {
    // Another refresh token marks another session. The manager drops `late` and repeats the
    // request with `new`, but reports no renewal of its own.
    tokens = { accessToken: 'new', refreshToken: 'r2' };
    return renewed({ accessToken: 'late' });
  };
  expect((await session.fetchWithAuth(`${url}/a`)).status).toBe(200);
  expect(tokens).toEqual({ accessToken: 'new', refreshToken: 'r2' });
  expect(onRefreshSuccess).not.toHaveBeenCalled();
});

test('gives up a refresh that takes too long, and survives a listener that fails', async () => {
  const warn = vi.fn();
  onLifecycleEvent.mockImplementation(() => {
    throw new Error('broken');
  });
  // This answer never comes, so only the 30 ms limit can end the refresh.
  answerRefresh = () => new Promise(() => {});
  const session = sessionWith({ timeoutMs: 30, log: { info: () => {}, warn } });
  const refresh = session.refresh(AuthRefreshReason.Manual);
  await session.waitForPendingRefresh();
  expect(await refresh).toMatchObject({ outcome: 'transient_failure', failureKind: 'timeout' });
  // The timeout itself is logged first; the broken listener is the last warning and leaves the
  // result unchanged.
  expect(warn).toHaveBeenLastCalledWith('[Auth] lifecycle callback failed', expect.any(Error));

  // Here the request itself fails without any answer, so no refresh is tried and the error is
  // marked as a network failure.
  url = 'http://127.0.0.1:1';
  await expect(session.fetchWithAuth(url)).rejects.toMatchObject({ failureKind: 'network' });
});
