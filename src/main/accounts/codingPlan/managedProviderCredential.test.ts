import { ProviderRegistry } from '@shared/providers';
import { afterEach, expect, test, vi } from 'vitest';
import { injectManagedProviderCredential } from './managedProviderCredential';

const BASE = 'https://plan.example/api/v1';
const readCredential = vi.fn((): string | null => ' plan-key ');

afterEach(() => void vi.restoreAllMocks());

function inject(more: Partial<Parameters<typeof injectManagedProviderCredential>[0]> = {}, defaultBaseUrl = BASE) {
  vi.spyOn(ProviderRegistry, 'get').mockReturnValue({ defaultBaseUrl } as never);
  return injectManagedProviderCredential({
    url: `${BASE}/chat/completions`,
    headers: {},
    credentialRef: 'coding-plan-account-key',
    credentialIsActive: true,
    readCredential,
    ...more,
  });
}

test('puts the key in place of whatever the window sent', () => {
  const headers = { AUTHORIZATION: 'Bearer own', 'X-Api-Key': 'own', 'x-goog-api-key': 'own', Accept: '*/*' };
  expect(inject({ headers })).toEqual({ Accept: '*/*', Authorization: 'Bearer plan-key' });
  expect(inject({ headers, credentialRef: undefined })).toBe(headers);
});

test.each([
  [BASE, BASE],
  [BASE, `${BASE}/?a=1#b`],
  [`${BASE}//`, `${BASE}/models`],
  ['https://plan.example', 'https://plan.example/any'],
])('with the address %s, %s gets the key', (defaultBaseUrl, url) => {
  expect(inject({ url }, defaultBaseUrl)).toHaveProperty('Authorization');
});

const NOT_THERE = 'Managed provider credential target is not allowed.';
const NOT_THAT_PATH = 'Managed provider credential path is not allowed.';

test.each([
  ['http://plan.example/api/v1/models', NOT_THERE],
  ['https://plan.example:444/api/v1/models', NOT_THERE],
  ['https://me:pw@plan.example/api/v1/models', NOT_THERE],
  ['https://plan.example.evil/api/v1/models', NOT_THERE],
  ['https://plan.example/api/v1x/models', NOT_THAT_PATH],
  ['https://plan.example/api', NOT_THAT_PATH],
  ['https://plan.example/api/v1/../keys', NOT_THAT_PATH],
  ['nowhere', 'Invalid URL'],
])('%s never gets it', (url, message) => {
  readCredential.mockClear();
  expect(() => inject({ url })).toThrow(message);
  expect(readCredential).not.toHaveBeenCalled();
});

test.each([
  [{ credentialRef: 'other', credentialIsActive: false }, 'Unknown managed provider credential.'],
  [{ credentialIsActive: false, url: 'nowhere' }, 'Coding Plan credential is not active.'],
  [{ readCredential: () => ' ' }, 'Coding Plan credential is unavailable.'],
  [{ readCredential: () => null }, 'Coding Plan credential is unavailable.'],
])('%j is refused', (more, message) => {
  expect(() => inject(more)).toThrow(message);
});
