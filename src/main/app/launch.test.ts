/*
 * Checks how the program chooses its user data directory, finds a link among launch arguments,
 * shortens links for the log and reacts to a second launch. No real desktop shell is needed,
 * because small fake objects provide just the members that these paths touch. Console spies
 * silence the expected output and are restored after each test.
 */
import path from 'node:path';
import type { Shell } from '@shell/types';
import { afterEach, expect, test, vi } from 'vitest';
import { configureUserDataPath, findAppDeepLink, receiveLaunches, withoutLinkSecrets } from './launch';
import type { MainWindow } from './window/mainWindow';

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
  // `/data` is already in use, so no call may happen. A blank variable counts as unset and passes
  // an empty object; otherwise the resolved path is passed on in the variable.
  expect(setUserData.mock.calls).toEqual(
    expected ? [[expected, value?.trim() ? { VORLO_CODE_USER_DATA_DIR: expected } : {}]] : [],
  );
});

test('finds the deep link among the arguments', () => {
  expect(findAppDeepLink(['node', 'x', 'crubelai://a', 'vudizizad://b'])).toBe('crubelai://a');
  // A wrong case, a lacking `//` and a prefix before the scheme each prevent a match.
  expect(findAppDeepLink(['Vudizizad://a', 'vudizizad:a', 'xvudizizad://a'])).toBeUndefined();
});

test('a logged command line keeps no sign-in code', () => {
  expect(withoutLinkSecrets(['--a=b?c', 'vudizizad://auth/callback?code=x#y', 'VUDIZIZAD://auth#code'])).toEqual([
    '--a=b?c',
    'vudizizad://auth/callback',
    'VUDIZIZAD://auth',
  ]);
});

test('a program that is ending starts again when the user asks for it', () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  let launch = (_argv: string[], _cwd: string) => {};
  const app = {
    on: (event: string, listener: typeof launch) => {
      if (event === 'secondInstance') launch = listener;
    },
    relaunch: vi.fn(),
  };
  // This promise never settles, so the registration of links doesn't run and the fake app needs no
  // `deepLinks`.
  const mainWindow = { ready: new Promise(() => {}), focus: vi.fn() } as unknown as MainWindow;
  const lifecycle = { isQuitting: false, isDataMigrationRestoreInProgress: false };
  receiveLaunches({ app } as unknown as Shell, lifecycle, mainWindow, () => {});
  launch([], '/');
  expect(mainWindow.focus).toHaveBeenCalledOnce();
  expect(app.relaunch).not.toHaveBeenCalled();
  // The listener reads the flag at each launch, so changing the same object is enough.
  lifecycle.isQuitting = true;
  launch([], '/');
  expect(app.relaunch).toHaveBeenCalledOnce();
});
