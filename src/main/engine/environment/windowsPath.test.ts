/*
 * Checks that differently named search paths become one `PATH`, and that registry and Node.js
 * folders are appended to it without duplicates.
 */
import { expect, test } from 'vitest';
import { addInstalledPaths, normalizePathKey, resolveWindowsRegistryPath } from './windowsPath';

// `c:\b` is dropped because `C:\B\` came first, and the first spelling stays. A lone `Path` is
// renamed too.
test.each([
  [{ Path: 'C:\\a;C:\\B\\', PATH: 'c:\\b;C:\\c' }, { PATH: 'C:\\a;C:\\B\\;C:\\c' }],
  [{ PATH: 'C:\\a', Path: '' }, { PATH: 'C:\\a' }],
  [{ Path: 'C:\\a;C:\\a' }, { PATH: 'C:\\a' }],
])('%j becomes %j', (env: Record<string, string>, expected) => {
  normalizePathKey(env);
  expect(env).toEqual(expected);
});

test('adds what was installed since the user logged in, once', async () => {
  const answers: Record<string, string> = {
    HKLM: '\r\nHKEY_LOCAL_MACHINE\\…\r\n    Path    REG_EXPAND_SZ    C:\\Windows\\;C:\\new tool\r\n',
    HKCU: '    Path    REG_SZ    C:\\New Tool\\;C:\\mine\r\n',
  };
  // The second argument is the registry key, whose first four letters choose the answer.
  const registry = await resolveWindowsRegistryPath(async (_program, args) => answers[args[1]!.slice(0, 4)]!);
  const env = { PATH: 'c:\\windows;C:\\Program Files\\nodejs', APPDATA: 'C:\\r', LOCALAPPDATA: 'C:\\l' };
  addInstalledPaths(env, registry);
  expect(env.PATH.split(';')).toEqual([
    'c:\\windows',
    'C:\\Program Files\\nodejs',
    'C:\\new tool',
    'C:\\mine',
    'C:\\Program Files (x86)\\nodejs',
    'C:\\r\\npm',
    'C:\\l\\Programs\\nodejs',
  ]);
  // A failed query counts as empty, so two failures give null instead of an error.
  expect(await resolveWindowsRegistryPath(() => Promise.reject(new Error('no such value')))).toBeNull();
});
