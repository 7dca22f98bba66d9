import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { runProgram } from '@main/ground/runProgram';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { resolveOpenClawEntry } from './launcher';

let root: string;
beforeEach(() => {
  root = fs.mkdtempSync(path.join(os.tmpdir(), 'launcher-'));
  onTestFinished(() => fs.rmSync(root, { recursive: true }));
});

/** A module that names itself and its arguments, as the runtime sees them. */
const write = (name: string, script = 'console.log(NAME, JSON.stringify(process.argv.slice(1))); process.exit()') => {
  fs.mkdirSync(path.dirname(path.join(root, name)), { recursive: true });
  // Only the first `NAME` is replaced, by the name in quotes. The scripts have to exit by
  // themselves, because the timer in the launcher keeps the process alive.
  fs.writeFileSync(path.join(root, name), script.replace('NAME', JSON.stringify(name)));
};
async function launch() {
  const launcher = resolveOpenClawEntry(root, 'win32')!;
  // Makes sure that a launcher is run and not the entry itself, which is returned if the launcher
  // can't be written.
  expect(path.relative(root, launcher)).toBe('gateway-launcher.cjs');
  // The compile cache goes below the state directory, and so into the temporary one.
  const env = { PATH: process.env.PATH, OPENCLAW_STATE_DIR: path.join(root, 'state') };
  return runProgram(process.execPath, [launcher, 'gateway', '--port', '1'], { env, timeoutMs: 20_000 });
}
/**
 * `name` is the file that runs, `entry` the one the arguments must name in place of the launcher.
 */
const seen = (name: string, entry = name) =>
  `${name} ${JSON.stringify([path.join(root, entry), 'gateway', '--port', '1'])}\n`;

test('on Windows a launcher starts the runtime, from a single file if there is one', async () => {
  expect(resolveOpenClawEntry(root, 'win32')).toBeNull();
  write('openclaw.mjs');
  write('dist/entry.js');
  expect(resolveOpenClawEntry(root, 'linux')).toBe(path.join(root, 'openclaw.mjs'));
  // `dist/entry.js` is loaded, but the arguments name `openclaw.mjs`, the entry that was resolved.
  expect(await launch()).toMatchObject({ code: 0, stdout: seen('dist/entry.js', 'openclaw.mjs') });

  // Can't be loaded by require.
  write('package.json', '{"type": "module"}');
  // The wait at the top level makes `require` fail, and the launcher then imports the same file.
  write('dist/entry.js', 'await 0; console.log("later"); process.exit()');
  expect(await launch()).toMatchObject({ code: 0, stdout: 'later\n' });

  // The single files are still there, so this shows that the bundle comes first and is also the
  // file named in the arguments.
  write('gateway-bundle.mjs');
  expect(await launch()).toMatchObject({ code: 0, stdout: seen('gateway-bundle.mjs') });
});

test('a runtime that cannot be loaded ends the launcher with the reason', async () => {
  write('gateway-bundle.mjs', 'throw new Error("broken build")');
  const { code, stderr } = await launch();
  expect(code).toBe(1);
  // The launcher logs other lines before this one, so the pattern has to match at the start of any
  // line.
  expect(stderr).toMatch(/^\[openclaw-launcher\] failed after \d+ms: Error: broken build\n/m);
});
