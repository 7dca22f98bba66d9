/*
 * Checks how a provider's connection is tested, without sending anything: which request is built,
 * which keys are refused beforehand and how an answer is judged. A helper resolves the endpoint
 * and builds the request just as a real test does, starting from the provider's defaults. The
 * answers are made up as tables, where undefined stands for a passed test and a text for the
 * message that the user sees.
 */
import type { ApiFetchResponse } from '@shared/accounts/bridge';
import type { ProviderConfig } from '@shared/app/appConfig';
import { i18nService } from '@window/services/i18n';
import { getDefaultProviders } from '@window/services/providers/defaults';
import { beforeAll, expect, test } from 'vitest';
import { buildTestRequest, findTestFailure, isKeyDamaged, lacksKey, resolveTestEndpoint } from './connectionTest';
import { emptyCustomProvider } from './providerTable';

// The expected messages below are matched by their English words.
beforeAll(() => i18nService.setLanguage('en', { persist: false }));

/**
 * The key has spaces around it, so each case that expects 'k' also proves that it is trimmed. The
 * given fields come last and can override it. Providers without defaults start from an empty
 * custom one.
 */
function request(key: string, fields: Partial<ProviderConfig>, model = 'm') {
  const provider = { ...(getDefaultProviders('')[key] ?? emptyCustomProvider()), apiKey: ' k ', ...fields };
  const { url, headers, body } = buildTestRequest(key, provider, model, resolveTestEndpoint(key, provider));
  return { url, headers, body: JSON.parse(body!) };
}

test('each kind of provider is asked in its own way', () => {
  // The base address ends in a slash, which must not be doubled in the result.
  expect(request('custom_0', { baseUrl: 'https://a.example.com/v1/' })).toEqual({
    url: 'https://a.example.com/v1/chat/completions',
    headers: { 'Content-Type': 'application/json', Authorization: 'Bearer k' },
    body: { model: 'm', messages: [{ role: 'user', content: 'Hi' }], max_tokens: 64 },
  });
  // The character before /v1 must not be a slash, so a doubled one fails here as well.
  expect(request('anthropic', {})).toMatchObject({
    url: expect.stringMatching(/[^/]\/v1\/messages$/),
    headers: { 'x-api-key': 'k', 'anthropic-version': '2023-06-01' },
    body: { model: 'm', max_tokens: 64 },
  });
  // toMatchObject compares the length of arrays, so input must hold exactly one object, whatever
  // its content.
  expect(request('openai', {})).toMatchObject({ url: 'https://api.openai.com/v1/responses', body: { input: [{}] } });
  expect(request('gemini', {}).url).toMatch(/\/v1beta\/openai\/chat\/completions$/);
  // With an empty key the header must be missing altogether, since "Bearer " with nothing after it
  // would still be sent.
  expect(request('ollama', { apiFormat: 'openai', apiKey: '' }).headers).not.toHaveProperty('Authorization');
  // The coding plan replaces the provider's usual address.
  expect(request('moonshot', { codingPlanEnabled: true }).url).toBe('https://api.kimi.com/coding/v1/chat/completions');
  // The stored id is translated to a current one before it is sent.
  expect(request('qwen', {}, 'coder-model').body.model).toMatch(/^qwen/);
});

test('local servers need no key, MiniMax one that was typed, and no header carries a damaged one', () => {
  expect(lacksKey('ollama', emptyCustomProvider())).toBe(false);
  expect(lacksKey('custom_0', emptyCustomProvider())).toBe(true);
  expect(lacksKey('minimax', { ...emptyCustomProvider(), apiKey: 'k', authType: 'apikey' })).toBe(false);
  const isDamaged = (apiKey: string) => isKeyDamaged({ ...emptyCustomProvider(), apiKey });
  // Spaces and line breaks at the ends are trimmed and do no harm. trim() does not remove a
  // zero-width space, so that key counts as damaged, as does one with Chinese characters in front.
  expect(['', ' sk-1_a=\n', 'sk-1\u200b', '密钥：sk-1'].map(isDamaged)).toEqual([false, false, true, true]);
});

/**
 * Many servers answer an unknown path with a web page, even with status 200, so success can't be
 * read from the status alone.
 */
const PAGE = '<!doctype html><html><body>Welcome</body></html>';

// Each row gives only what differs from the failed, empty answer that is filled in below. The same
// page leads to different advice by status: with 200 or 404 the address is doubted, with 502 the
// server is.
test.each<[string, Partial<ApiFetchResponse>, unknown]>([
  ['an answer', { ok: true, status: 200, data: { choices: [] } }, undefined],
  ['an answer without an error', { ok: true, status: 200, data: { output: [], error: null } }, undefined],
  ['a stream', { ok: true, status: 200, data: 'data: {}\n\n' }, undefined],
  ['JSON called text', { ok: true, status: 200, data: '{"id":"1"}' }, undefined],
  ['its own limit', { status: 400, data: { error: { message: 'Model output limit WAS reached.' } } }, undefined],
  ['words in an error', { status: 400, data: { error: { message: 'bad key' }, message: 'no' } }, 'bad key'],
  ['a wrong key', { status: 401, data: { message: 'Fails' } }, expect.stringMatching(/this API key\..*\nFails$/)],
  ['words beside it', { status: 403, data: { message: 'no' } }, 'no'],
  ['words in a list', { status: 400, data: [{ error: { message: 'bad key' } }] }, 'bad key'],
  ['an error with status 200', { ok: true, status: 200, data: { error: 'quota' } }, 'quota'],
  ['other words', { status: 404, data: { detail: 'Not Found' } }, '{"detail":"Not Found"}'],
  ['plain text', { status: 502, data: 'Bad gateway' }, 'Bad gateway'],
  ['a web page', { ok: true, status: 200, data: PAGE }, expect.stringContaining('/v1')],
  ['a page not found', { status: 404, data: PAGE }, expect.stringContaining('/v1')],
  ['a page of a gateway', { status: 502, data: PAGE }, expect.stringMatching(/Try again later\.$/)],
  ['a status without a word', { status: 503, data: '' }, expect.stringMatching(/Try again later\.$/)],
  ['nobody', { status: 0, data: null, error: 'ECONNREFUSED' }, expect.stringMatching(/network\.\nECONNREFUSED$/)],
])('%s is told apart', (_name, answer, failure) => {
  expect(findTestFailure({ ok: false, status: 0, statusText: '', headers: {}, data: null, ...answer })).toEqual(
    failure,
  );
});

// The key is passed with spaces, but the server repeats it without them, so it must be trimmed
// before it is searched for. The two calls take different paths: words found in a JSON error, and
// a plain text body.
test('a key that the server repeats is not shown', () => {
  const refuse = (data: unknown) =>
    findTestFailure({ ok: false, status: 403, statusText: '', headers: {}, data }, ' sk-12345678 ');
  expect(refuse({ error: { message: 'Wrong key sk-12345678' } })).toBe('Wrong key ***');
  expect(refuse('Wrong key sk-12345678')).toBe('Wrong key ***');
});
