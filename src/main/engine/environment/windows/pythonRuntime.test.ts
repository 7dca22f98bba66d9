/*
 * Runs `PythonRuntime` on real files in a temporary folder, which serves as application, resources
 * and parent of the user's data. Shell scripts stand in for `python.exe`, so these tests need a
 * system that runs `#!/bin/sh` scripts under that name. The place claims to be Windows and
 * packaged, whatever the tests run on.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { PythonRuntime } from './pythonRuntime';

let folder: string;
let python: PythonRuntime;
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'python-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true }));
  const userData = path.join(folder, 'data');
  python = new PythonRuntime({ platform: 'win32', packaged: true, app: folder, resources: folder, userData });
});

/**
 * The mode makes the scripts executable. Names are relative to the temporary folder, while `read`
 * looks in the user's copy.
 */
const write = (name: string, content = '') => {
  fs.mkdirSync(path.dirname(path.join(folder, name)), { recursive: true });
  fs.writeFileSync(path.join(folder, name), content, { mode: 0o755 });
};
const read = (name: string) => fs.readFileSync(path.join(python.getUserPythonRoot(), name), 'utf8');

/** Installs pip as the real one does, unless it is forbidden. */
const INTERPRETER = `#!/bin/sh
[ -e forbidden ] && echo "no network" >&2 && exit 1
[ "$2" = ensurepip ] && mkdir -p Scripts Lib/site-packages/pip && touch Scripts/pip.exe Lib/site-packages/pip/__init__.py
exit 0
`;
function writeBundled() {
  write('python-win/python.exe', INTERPRETER);
  write('python-win/python3.exe', INTERPRETER);
  // Windows line ends and a disabled `import site`, so that the copy has something to repair.
  write('python-win/python312._pth', 'python312.zip\r\n.\r\n#import site\r\n');
}

test('a sound copy is made once and keeps what the user has installed', async () => {
  expect(await python.ensurePythonRuntimeReady()).toMatchObject({ error: expect.stringContaining('not found') });
  write('python-win/python.exe');
  const incomplete = 'Bundled python runtime is unhealthy (missing: python3.exe)';
  expect(await python.ensurePythonRuntimeReady()).toEqual({ success: false, error: incomplete });

  writeBundled();
  expect(await python.ensurePythonRuntimeReady()).toEqual({ success: true });
  // The disabled line is enabled where it stands, and the missing folder is added at the end.
  expect(read('python312._pth')).toBe('python312.zip\n.\nimport site\nLib\\site-packages\n');
  expect(JSON.parse(read('runtime.json'))).toMatchObject({
    sourceRoot: path.join(folder, 'python-win'),
    signature: expect.stringMatching(/^python\.exe:\d+:\d+\|python3\.exe:\d+:\d+$/),
  });
  // A file that isn't in the bundled folder shows whether the copy was kept or replaced.
  write('data/runtimes/python-win/mine');
  // Damages only the path file. That is repaired in place, so `mine` survives.
  write('data/runtimes/python-win/python312._pth', 'lib/site-packages\n#import site\n');
  expect(await python.ensurePythonRuntimeReady()).toEqual({ success: true });
  expect(read('python312._pth')).toBe('Lib\\site-packages\nimport site\n');
  expect(read('mine')).toBe('');

  // A missing program can't be repaired, so the whole copy is replaced and `mine` is lost.
  fs.rmSync(path.join(python.getUserPythonRoot(), 'python3.exe'));
  expect(await python.ensurePythonRuntimeReady()).toEqual({ success: true });
  // The `.new` and `.old` folders used for the exchange are gone.
  expect(fs.readdirSync(path.join(folder, 'data/runtimes'))).toEqual(['python-win']);
  expect(fs.existsSync(path.join(python.getUserPythonRoot(), 'mine'))).toBe(false);
});

test('pip is restored by Python itself', async () => {
  writeBundled();
  // Copied along with the runtime. The script finds it because commands run with the copy as their
  // working directory.
  write('python-win/forbidden');
  await python.ensurePythonRuntimeReady();
  expect(await python.ensurePythonPipReady()).toEqual({
    success: false,
    error: 'pip is unavailable in bundled runtime (no network)',
  });
  // Now the script gets as far as creating the launcher and the module, and both are needed for
  // success.
  fs.rmSync(path.join(python.getUserPythonRoot(), 'forbidden'));
  expect(await python.ensurePythonPipReady()).toEqual({ success: true });
});

test('commands find the user’s copy first', async () => {
  const env = { PATH: 'C:\\a' };
  expect(python.appendPythonRuntimeToEnv({ ...env })).toEqual(env);
  writeBundled();
  await python.ensurePythonRuntimeReady();
  const [own, bundled] = [python.getUserPythonRoot(), path.join(folder, 'python-win')];
  // The `Scripts` folders are listed although neither exists yet, so programs that pip installs
  // later are found too.
  expect(python.appendPythonRuntimeToEnv({ ...env })).toEqual({
    PATH: [own, `${own}/Scripts`, bundled, `${bundled}/Scripts`, 'C:\\a'].join(';'),
    CRUBELAI_PYTHON_ROOT: own,
  });
});
