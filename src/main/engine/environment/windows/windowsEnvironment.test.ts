/*
 * Checks how a git-bash is chosen, tested and put into the agent's environment. Most tests
 * describe a Windows machine to `machine` as a list of files and a table of answers, so no Windows
 * is needed. The health check and the UTF-8 script instead run the real `/bin/bash` with small
 * shell scripts in `folder`, which stand first in its PATH. Each test gets a new `folder`, while
 * `log` is shared and cleared between tests.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { runProgram } from '@main/ground/runProgram';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { ensureWindowsBashUtf8InitScript } from './bashInit';
import { checkWindowsGitBashHealth, getWindowsGitToolDirs, resolveWindowsGitBashPath } from './gitBash';
import type { WindowsSystem } from './system';
import { WindowsEnvironment } from './windowsEnvironment';

let folder: string;
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'windows-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true }));
});

const log = vi.fn();
// `void` matters here: `mockClear` returns the mock, and vitest would call a function returned
// from `beforeEach` as a cleanup.
beforeEach(() => void log.mockClear());

/** A machine with these files, whose programs answer by their command line. Others fail. */
function machine(files: string[], answers: Record<string, string>, env: NodeJS.ProcessEnv = {}): WindowsSystem {
  return {
    env,
    log,
    // Compares beginnings without regard to case, so a listed file also makes the folders above it
    // exist: `D:\Git\bin\bash.exe` is enough for `D:\Git\bin`.
    exists: file => files.some(known => known.toLowerCase().startsWith(file.toLowerCase())),
    run: async (program, args) => {
      // The full command line goes first, then the program alone, so an entry for just `GIT`
      // answers whatever its arguments are. An empty answer still counts as success; only a
      // missing one gives code 1.
      const stdout = answers[[program, ...args].join(' ')] ?? answers[program];
      return { code: stdout === undefined ? 1 : 0, stdout: stdout ?? '', stderr: '', durationMs: 0 };
    },
  };
}

const GIT = 'D:\\Git\\bin\\bash.exe';
const LINUX = 'C:\\Windows\\System32\\bash.exe';
/**
 * A usable bash may print a warning first and end its lines with CRLF. What counts is that it
 * turns `C:\Windows` into `/c/Windows`.
 */
const SOUND = 'warning: no home\r\n/c/Windows\r\n';

// The variable names `E:\my\bash.exe` in all three cases, but only in the first does that file
// exist. The others therefore also show that a missing file is passed over. `LINUX` gives the
// Windows path back unchanged, so it is refused even where it is the only bash.
test.each<[string, string[], Record<string, string>, string | null]>([
  [
    'the one that the user names',
    [GIT, 'E:\\my\\bash.exe'],
    { [GIT]: SOUND, 'E:\\my\\bash.exe': SOUND },
    'E:\\my\\bash.exe',
  ],
  ['that of the installed git', [LINUX, GIT], { [LINUX]: 'C:\\Windows', [GIT]: SOUND }, GIT],
  ['none that does not know Windows', [LINUX], { [LINUX]: 'C:\\Windows' }, null],
])('of several, it takes %s', async (_, files, answers, expected) => {
  // `where` finds git in `cmd`, while its bash lies in `bin` beside it.
  const lookups = { 'where bash': `${LINUX}\r\n`, 'where git': 'D:\\Git\\cmd\\git.exe\r\n' };
  const system = machine(
    [...files, 'D:\\Git\\cmd\\git.exe'],
    { ...lookups, ...answers },
    { CLAUDE_CODE_GIT_BASH_PATH: ' E:/my/bash.exe' },
  );
  expect(await resolveWindowsGitBashPath(system, 'D:\\app\\mingit')).toBe(expected);
  if (!expected) expect(log.mock.lastCall![2]).toContain('unexpected cygpath output: C:\\Windows');
});

test('a bash is asked as it will be used', async () => {
  const write = (name: string, script: string) =>
    fs.writeFileSync(path.join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const check = () => {
    // `BASH_ENV` names a script that ends the shell with 1. If the tested bash read it, no path
    // would be printed and the check could not return null.
    const env = { PATH: `${folder}:/usr/bin:/bin`, BASH_ENV: path.join(folder, 'noise') };
    return checkWindowsGitBashHealth({ env, run: runProgram, exists: fs.existsSync, log }, '/bin/bash');
  };
  write('noise', 'exit 1');
  // Answers only if its second argument is exactly `C:\Windows`, so the backslash has to survive
  // all quoting on the way.
  write('cygpath', '[ "$2" = "C:\\\\Windows" ] && echo /c/Windows');
  expect(await check()).toBeNull();
  write('cygpath', 'echo odd >&2; echo /mnt/c/Windows');
  expect(await check()).toBe('unexpected cygpath output: /mnt/c/Windows, stderr: odd');
});

test('the programs of a git-bash lie in its own folders', () => {
  // The `cmd` folder is missing from the result because `exists` denies it. The root `D:\Git` is
  // found although this bash lies two folders deeper, in `usr\bin`.
  expect(getWindowsGitToolDirs('D:/Git/usr/bin/bash.exe', file => !file.endsWith('cmd'))).toEqual([
    'D:\\Git\\mingw64\\bin',
    'D:\\Git\\usr\\bin',
    'D:\\Git\\bin',
  ]);
  // Outside a `bin` folder no git root is assumed, even though every folder would exist.
  expect(getWindowsGitToolDirs('D:\\tools\\bash.exe', () => true)).toEqual(['D:\\tools']);
});

test('each bash switches its console to UTF-8 first', async () => {
  const script = ensureWindowsBashUtf8InitScript(folder, log)!;
  // Both prints and records the code page. The script has to hide what is printed, or it would end
  // up in the output of each command.
  fs.writeFileSync(path.join(folder, 'chcp.com'), `#!/bin/sh\necho "$1" | tee ${folder}/page\n`, { mode: 0o755 });
  const env = { PATH: `${folder}:/usr/bin:/bin`, BASH_ENV: script };
  const { stdout } = await runProgram('/bin/bash', ['-c', 'echo hello'], { env, timeoutMs: 5_000 });
  expect([stdout, fs.readFileSync(path.join(folder, 'page'), 'utf8')]).toEqual(['hello\n', '65001\n']);
  // A file stands where the folder should be, so the script can't be written. The result is null,
  // and `complete` then leaves `BASH_ENV` alone.
  fs.writeFileSync(path.join(folder, 'file'), '');
  expect(ensureWindowsBashUtf8InitScript(path.join(folder, 'file'), log)).toBeNull();
});

test('the agent finds git-bash before all others, and what was installed since the login after the user’s own', async () => {
  const registry = (value: string) => `\r\nHKEY_…\r\n    Path    REG_EXPAND_SZ    ${value}\r\n`;
  const system = machine([GIT, 'D:\\Git\\usr\\bin', LINUX], {
    'where git': 'D:\\Git\\bin\\git.exe',
    [GIT]: SOUND,
    'reg query HKLM\\SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment /v Path':
      registry('C:\\new tool'),
    'reg query HKCU\\Environment /v Path': registry('c:\\NEW tool\\;C:\\mine\\'),
    'reg query HKLM\\Software\\GitForWindows /v InstallPath': '    InstallPath    REG_SZ    D:\\Git',
  });
  const place = { platform: 'win32', packaged: true, app: folder, resources: folder, userData: folder } as const;
  const env: Record<string, string> = {
    PATH: 'C:\\Windows\\System32;C:\\mine',
    APPDATA: 'C:\\r',
    LOCALAPPDATA: 'C:\\l',
  };
  await new WindowsEnvironment(place, system).complete(env);
  // The user's registry entries differ from `C:\new tool` and `C:\mine` only in case and a final
  // backslash, so they add nothing. The Node.js folders are listed without a check that they
  // exist. `C:\windows\System32` is already there in another case, which leaves `C:\windows` as
  // the last addition.
  expect(env.PATH!.split(';')).toEqual([
    '/usr/bin:/bin',
    'D:\\Git\\usr\\bin',
    'D:\\Git\\bin',
    'C:\\Windows\\System32',
    'C:\\mine',
    'C:\\new tool',
    'C:\\Program Files\\nodejs',
    'C:\\Program Files (x86)\\nodejs',
    'C:\\r\\npm',
    'C:\\l\\Programs\\nodejs',
    'C:\\windows',
  ]);
  expect(env.ORIGINAL_PATH).toMatch(/^\/usr\/bin:\/bin:\/d\/Git\/usr\/bin:.*:\/c\/mine:/);
  expect(env.BASH_ENV).toBe(path.join(folder, 'cowork/bin/bash_utf8_init.sh'));
});
