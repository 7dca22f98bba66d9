/*
 * Runs the QR login helpers on sample answers, from the text of the code to the bot's credentials.
 */
import { expect, test } from 'vitest';
import { buildQrPayload, isPendingBindResult, normalizeBindResult } from './yaviQr';

test.each([
  [undefined, 'id'],
  [' yavi://{uuid}?again={uuid} ', 'yavi://id?again=id'],
  [' yavi://bind/ ', 'yavi://bind/id'],
])('the template %j gives the code %j', (template, payload) => {
  expect(buildQrPayload('id', template)).toBe(payload);
});

// The waiting text counts in `data` with code 200 but in `msg` with 404.
test.each([
  [{ code: 200, data: 'not found' }, true],
  [{ code: 404, msg: 'not found' }, true],
  [{ code: 404, data: 'not found' }, false],
  [null, false],
])('%j is still waiting: %s', (answer, pending) => {
  expect(isPendingBindResult(answer)).toBe(pending);
});

test('takes the credentials of a bound bot', () => {
  const data = { appkey: ' k ', accid: 42, token: 't' };
  expect(normalizeBindResult({ code: 200, data })).toEqual({ appKey: 'k', account: '42', token: 't' });
});

// The code is compared strictly, so the string `'200'` fails even with full credentials. Given an
// `Error`, `toThrow` compares the whole message, where a string would also match a part of it.
test.each([
  [{ code: 200, data: 'invalid user-agent' }, 'invalid_user_agent'],
  [{ code: 500, msg: 'busy' }, 'busy'],
  [{ code: '200', data: { appkey: 'k', accid: 'a', token: 't' } }, 'request_failed'],
  [{ code: 200, data: { appkey: 'k', accid: 'a' } }, 'invalid_payload'],
  [undefined, 'request_failed'],
])('%j fails with %s', (answer, message) => {
  expect(() => normalizeBindResult(answer)).toThrow(new Error(message));
});
