/*
 * Fixes how Windows search paths and variables are merged, completed and translated for git-bash.
 * Several of the functions change the given environment in place, so the tests compare the object
 * afterwards.
 */
import { expect, test } from 'vitest';
import {
  convertWindowsPathToMsys,
  ensureWindowsBashBootstrapPath,
  ensureWindowsSystemEnvVars,
  ensureWindowsSystemPathEntries,
  mergeWindowsPath,
  normalizePathKey,
  singleWindowsPathToPosix,
} from './searchPath';

type Env = Record<string, string>;

// Differently spelled keys end up as one `PATH`. In the first case `c:\b` is dropped as a
// duplicate of `C:\B\`, whose spelling stays because it came first.
test.each<[Env, Env]>([
  [{ Path: 'C:\\a;C:\\B\\', PATH: 'c:\\b;C:\\c' }, { PATH: 'C:\\a;C:\\B\\;C:\\c' }],
  [{ Path: 'C:\\a', PATH: '' }, { PATH: 'C:\\a' }],
  [{ Path: 'C:\\a;C:\\a' }, { PATH: 'C:\\a' }],
])('%j becomes %j', (env, expected) => {
  normalizePathKey(env);
  expect(env).toEqual(expected);
});

test('each folder is listed once, where it comes first', () => {
  // Spaces, case and a final backslash don't make a folder different, but the kept entry retains
  // its own ending, as `C:\a/` shows.
  expect(mergeWindowsPath('C:\\b', null, ' c:\\B\\ ;;%TOOLS%\\x', 'C:\\a/')).toBe('C:\\b;%TOOLS%\\x;C:\\a/');
});

test('the system comes last, and only with folders that exist', () => {
  const env: Env = { PATH: 'C:\\mine;c:\\windows\\system32', SYSTEMROOT: 'C:\\Windows' };
  // Only the OpenSSH folder is reported as absent. System32 isn't added again, because the path
  // has it in lower case.
  ensureWindowsSystemPathEntries(env, folder => !folder.includes('OpenSSH'));
  const added = 'C:\\Windows\\System32\\Wbem;C:\\Windows\\System32\\WindowsPowerShell\\v1.0;C:\\Windows';
  expect(env.PATH).toBe(`C:\\mine;c:\\windows\\system32;${added}`);
});

test('variables without which nothing starts are added', () => {
  const env: Env = { SYSTEMROOT: 'D:\\Win', COMSPEC: 'mine.exe' };
  // An existing `COMSPEC` is kept. The drive is `C:` although Windows is on `D:`, as the second
  // argument names no drive.
  ensureWindowsSystemEnvVars(env, { SYSTEMROOT: 'D:\\Win' });
  const added = { SystemRoot: 'D:\\Win', windir: 'D:\\Win', SYSTEMDRIVE: 'C:' };
  expect(env).toEqual({ SYSTEMROOT: 'D:\\Win', COMSPEC: 'mine.exe', ...added });
});

test('git-bash gets its own programs first, and paths as it writes them', () => {
  const env: Env = { PATH: 'a;b' };
  // The second call must not add the two folders again.
  for (let time = 0; time < 2; time++) ensureWindowsBashBootstrapPath(env);
  expect(env.PATH).toBe('/usr/bin:/bin;a;b');
  // The empty entry disappears, and a path that is already in the other form passes through
  // unchanged.
  expect(convertWindowsPathToMsys('C:\\Program Files\\Git\\cmd;D:\\tools\\;;/usr/local/bin;rel\\dir')).toBe(
    '/c/Program Files/Git/cmd:/d/tools:/usr/local/bin:rel/dir',
  );
  // A drive is translated only when a slash follows it; `C:` alone stays as it is.
  expect(['C:\\', 'C:', ''].map(singleWindowsPathToPosix)).toEqual(['/c', 'C:', '']);
});
