import path from 'node:path';
import type { Shell } from '@shell/types';
import { afterEach, expect, test, vi } from 'vitest';
import { configureUserDataPath, findAppDeepLink, withoutLinkSecrets } from './launch';

afterEach(() => void vi.restoreAllMocks());

test.each([
  [undefined, '/home/me/.config/Kelvra Vorlo Code'],
  ['  ', '/home/me/.config/Kelvra Vorlo Code'],
  [' some/where ', path.resolve('some/where')],
  ['/data', undefined],
])('with %j user data lies in %j', (value, expected) => {
  vi.spyOn(console, 'log').mockReturnValue();
  const setUserData = vi.fn();
  const shell = { app: { paths: { appData: '/home/me/.config', userData: '/data' }, setUserData } };
  configureUserDataPath(shell as unknown as Shell, { VORLO_CODE_USER_DATA_DIR: value });
  expect(setUserData.mock.calls).toEqual(
    expected ? [[expected, value?.trim() ? { VORLO_CODE_USER_DATA_DIR: expected } : {}]] : [],
  );
});

test('finds the deep link among the arguments', () => {
  expect(findAppDeepLink(['node', 'x', 'crubelai://a', 'vudizizad://b'])).toBe('crubelai://a');
  expect(findAppDeepLink(['Vudizizad://a', 'vudizizad:a', 'xvudizizad://a'])).toBeUndefined();
});

test('a logged command line keeps no sign-in code', () => {
  expect(withoutLinkSecrets(['--a=b?c', 'vudizizad://auth/callback?code=x#y', 'VUDIZIZAD://auth#code'])).toEqual([
    '--a=b?c',
    'vudizizad://auth/callback',
    'VUDIZIZAD://auth',
  ]);
});
