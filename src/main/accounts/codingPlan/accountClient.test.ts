/*
 * Tests the account client against a fake service made of a table from method and path to status
 * and body. The mocked fetch notes each request before answering, so a test can check the results
 * as well as which requests went out and in what order. `beforeEach` fills the table with a
 * service where all goes well, and a test replaces the entries it is about. One client serves all
 * tests, so what they share has to be reset there.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { CodingPlanAccountClient } from './accountClient';

type Answer = [status: number, body: unknown];

const LOGIN = 'POST /api/v1/user/auth/login';
const CALLBACK = 'POST /api/auth/callback/credentials';
const CSRF = 'GET /api/auth/csrf';
const SESSION = 'GET /api/auth/session';
const KEYS = 'GET /api/v1/user/plan-keys';
const MODELS = 'GET /v1/models';

const ANN = { id: '42', email: 'ann@a.example', name: 'Ann' };
/**
 * `keyFull` and `x` are fields that must not show up in an overview.
 */
const secretKey = (tokenId: number, keyFull = `key ${tokenId}`) => ({
  tokenId,
  name: 'n',
  keyMasked: '*',
  boundAt: 't',
  keyFull,
  x: 1,
});
/**
 * Mixes good entries with bad ones: key 2 has a blank whole key, 0 is no usable id, and one plan
 * is null.
 */
const OVERVIEW = {
  plans: [{ planName: 'Pro', extra: 1, keys: [secretKey(1), secretKey(2, ' '), secretKey(0)] }, null],
  unboundKeys: [secretKey(3)],
};

let answers: Record<string, Answer>;
let requests: string[];
const fetch = vi.fn(async (url: string, { method }: RequestInit) => {
  const path = `${method} ${new URL(url).pathname}`;
  // Noted before the answer is looked up, so a request that fails counts too.
  requests.push(path);
  const answer = answers[path];
  // A path without an answer fails with the error that the built-in fetch throws when the network
  // is down.
  if (!answer) throw new TypeError('fetch failed');
  const [status, body] = answer;
  return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });
});
/**
 * The spaces and double slash check that the base address is tidied: the paths below match only if
 * it is.
 */
const client = new CodingPlanAccountClient({ fetch, getBaseUrl: () => ' https://plan.example// ' });

beforeEach(() => {
  // Drops the recorded calls but keeps the implementation, so `mock.calls` starts at 0 in each
  // test.
  fetch.mockClear();
  requests = [];
  answers = {
    [CSRF]: [200, { csrfToken: 'csrf' }],
    [LOGIN]: [200, { code: 0 }],
    [CALLBACK]: [200, { url: 'https://plan.example/' }],
    [SESSION]: [200, { user: { ...ANN, id: 42 } }],
    [KEYS]: [200, { code: 0, data: OVERVIEW }],
    [MODELS]: [200, { data: [{ id: ' m ', display_name: ' ', context_length: 0 }, { id: ' ' }, 7] }],
    'POST /api/auth/signout': [302, ''],
  };
});

const refused = (errorCode: string, more = {}) => ({ success: false, errorCode, ...more });

test('signs in with the password as it was typed', async () => {
  // The session gives the id as the number 42, and the account has it as a string.
  expect(await client.login(' ann@a.example ', ' pw ')).toEqual({ success: true, data: ANN });
  expect(requests).toEqual([CSRF, LOGIN, CALLBACK, SESSION]);
  // Call 1 is the login, after the CSRF request. The e-mail is trimmed, but spaces in a password
  // belong to it.
  expect(JSON.parse(String(fetch.mock.calls[1]![1].body))).toEqual({ email: 'ann@a.example', password: ' pw ' });
  // This request is form-encoded, so the spaces around the password become "+" and "@" becomes
  // "%40".
  expect(fetch.mock.calls[2]![1].body).toBe(
    'csrfToken=csrf&email=ann%40a.example&password=+pw+&callbackUrl=https%3A%2F%2Fplan.example%2F',
  );
});

// The last number counts the requests sent. A step that fails ends the sign-in, so a bad login
// stops at 2 and the callback is never tried. The callback can refuse with status 200, by an
// address that carries an error or is not a valid one.
test.each<[string, Answer | undefined, string, number]>([
  [CSRF, [200, {}], 'server_error', 1],
  [CSRF, [200, '<html>'], 'server_error', 1],
  [LOGIN, [200, { code: 1 }], 'invalid_credentials', 2],
  [LOGIN, [401, {}], 'invalid_credentials', 2],
  [LOGIN, [502, 'bad gateway'], 'server_error', 2],
  [CALLBACK, [200, { url: 'https://plan.example/?error=x' }], 'invalid_credentials', 3],
  [CALLBACK, [200, { url: 'nowhere' }], 'invalid_credentials', 3],
  [CALLBACK, [500, {}], 'server_error', 3],
  [SESSION, [200, {}], 'invalid_credentials', 4],
  [SESSION, undefined, 'network_error', 4],
])('a sign-in where %s answers %j ends as %s', async (path, answer, errorCode, count) => {
  answers[path] = answer!;
  expect(await client.login('a', 'b')).toEqual(refused(errorCode));
  expect(requests).toHaveLength(count);
});

test('asks nobody without e-mail or password', async () => {
  expect(await client.login('  ', 'b')).toEqual(refused('invalid_request'));
  expect(await client.login('a', '')).toEqual(refused('invalid_request'));
  expect(requests).toEqual([]);
});

// A missing id or blank name is filled from the e-mail, and a missing e-mail from the user name.
// With neither there is no account, even if there is an id.
test.each([
  [
    { username: ' ann ', id: 42 },
    { id: '42', email: 'ann', name: 'ann' },
  ],
  [
    { email: 'a', name: ' ' },
    { id: 'a', email: 'a', name: 'a' },
  ],
  [{ email: ' ', id: 1 }, null],
  ['ann', null],
])('the user %j is %j', async (user, data) => {
  answers[SESSION] = [200, { user }];
  expect(await client.getAccount()).toEqual({ success: true, data });
});

test('shows the plans without the whole keys', async () => {
  const answer = await client.getOverview();
  // Key 2 is listed although its whole key is blank, since the overview does not show that. Key 0
  // and the null plan are gone.
  const key = (tokenId: number) => ({ tokenId, name: 'n', keyMasked: '*', boundAt: 't' });
  expect(answer).toEqual({
    success: true,
    data: {
      account: ANN,
      overview: { plans: [{ planName: 'Pro', extra: 1, keys: [key(1), key(2)] }], unboundKeys: [key(3)] },
    },
  });

  // Being signed out is a normal result for the overview, but an error for a configuration, which
  // needs a key.
  answers[SESSION] = [401, {}];
  expect(await client.getOverview()).toEqual({ success: true, data: { account: null, overview: null } });
  expect(await client.prepareConfiguration(1)).toEqual(refused('not_authenticated'));
});

// A refused session can come as HTTP 401 or as a code inside a 200 answer. Other codes are server
// errors that keep the service's message.
test.each<[Answer, object]>([
  [[401, {}], refused('not_authenticated')],
  [[200, { code: 40100 }], refused('not_authenticated')],
  [[200, { code: 7, message: 'why' }], refused('server_error', { message: 'why' })],
  [[200, '<html>'], refused('server_error')],
])('plans that come as %j are %j', async (answer, result) => {
  answers[KEYS] = answer;
  expect(await client.getOverview()).toEqual(result);
});

test('takes a key only if it opens models', async () => {
  // What is left of the three models in the table: the id is trimmed and stands in for the blank
  // name, while the blank id and the 7 are dropped.
  const models = [{ id: 'm', name: 'm' }];
  const configured = (tokenId: number) => ({ success: true, data: { apiKey: `key ${tokenId}`, models, tokenId } });
  expect(await client.prepareConfiguration(1)).toEqual(configured(1));
  // Key 3 belongs to no plan, so unbound keys have to be searched too.
  expect(await client.prepareConfiguration(3)).toEqual(configured(3));
  // The models are requested with the key alone, without the cookies of the session.
  expect(fetch.mock.lastCall![1]).toMatchObject({ credentials: 'omit', headers: { Authorization: 'Bearer key 3' } });
  // Key 2 has a blank whole key and 4 does not exist; both end the same way.
  for (const tokenId of [2, 4])
    expect(await client.prepareConfiguration(tokenId)).toEqual(refused('plan_key_rejected'));

  // A refusal, a list that is no array, and a model without an id all mean that the key opens
  // nothing.
  for (const answer of [
    [401, {}],
    [200, { data: {} }],
    [200, { data: [{ name: 'm' }] }],
  ] as Answer[]) {
    answers[MODELS] = answer;
    expect(await client.getModelsForKey('key')).toEqual(refused('plan_key_rejected'));
  }
  requests = [];
  // Zero, negative, fractional, beyond the safe integers, and a string: each is turned down before
  // a request goes out.
  for (const tokenId of [0, -1, 1.5, 2 ** 53, '1' as never]) {
    expect(await client.prepareConfiguration(tokenId)).toEqual(refused('invalid_request'));
  }
  expect(requests).toEqual([]);
});

test('a sign-out counts when nobody is signed in any more', async () => {
  // The sign-out request went through, but the session still names a user, so it does not count.
  expect(await client.logout()).toEqual(refused('server_error'));
  expect(requests).toEqual([CSRF, 'POST /api/auth/signout', SESSION]);
  answers[SESSION] = [200, {}];
  // Without a CSRF token the sign-out request is skipped. The session is still checked, and as it
  // is empty, the result is a success.
  answers[CSRF] = [500, {}];
  requests = [];
  expect(await client.logout()).toEqual({ success: true, data: null });
  expect(requests).toEqual([CSRF, SESSION]);
});
