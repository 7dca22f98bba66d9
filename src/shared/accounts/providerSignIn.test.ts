import { expect, test } from 'vitest';
import { getProviderSignIns, isOffered } from './providerSignIn';

test('a release fills in what its sign-ins need', () => {
  const asBuilt = getProviderSignIns({});
  expect(isOffered(asBuilt.openai)).toBe(true);
  expect(isOffered(asBuilt.xai)).toBe(false);
  expect(isOffered(asBuilt.minimax)).toBe(false);

  const released = getProviderSignIns({ CRUBELAI_SIGN_IN: '{"xai": {"clientId": "ours", "scope": "offline_access"}}' });
  expect(isOffered(released.xai)).toBe(true);
  expect(released).toEqual({ ...asBuilt, xai: { ...asBuilt.xai, clientId: 'ours', scope: 'offline_access' } });
});

test('a setting that is no JSON object is named', () => {
  expect(() => getProviderSignIns({ CRUBELAI_SIGN_IN: 'ours' })).toThrow('CRUBELAI_SIGN_IN must be a JSON object.');
});
