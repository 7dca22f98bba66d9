/*
 * Runs the helpers that prepare a runtime directory against real files, and looks at what they
 * return and leave on the disk. Each test builds a small tree with `write`, calls a helper and
 * often adds or changes a file before it calls again. The order of statements therefore matters: a
 * later file is meant to change the answer for the same directory. All tests share the variable
 * `directory`, which names a new temporary directory for each of them.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { create } from 'tar';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ensureBareEntryFiles } from './bareEntryFiles';
import { findGatewayClientEntryFromDistRoot, resolveCommandEntry } from './entry';
import { RuntimeExtensions } from './extensions';
import { readRuntimeVersion } from './runtimeDirectory';
import { ensureBundledCliShims } from './shims';
import { ensureOpenClawWorkerShims } from './workerShims';

let directory: string;
beforeEach(() => {
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'installation-'));
});
afterEach(() => fs.rmSync(directory, { recursive: true, force: true }));

/**
 * Creates missing parent directories, so a test can name a nested file at once, and replaces a
 * file that is there. The returned absolute path can be compared with the result of a lookup.
 * Empty content is enough where only existence counts.
 */
function write(name: string, content = '') {
  const file = path.join(directory, name);
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, content);
  return file;
}

test('the version comes from the first file that names one', () => {
  // A version of blanks counts as none: after trimming nothing is left, the search goes on, and
  // without another source it ends with null.
  write('package.json', '{"version":" "}');
  expect(readRuntimeVersion(directory)).toBeNull();
  // This is the last of the three sources, reached only because the one in `package.json` is blank
  // and the middle one doesn't exist yet.
  write('runtime-build-info.json', '{"version":"3"}');
  expect(readRuntimeVersion(directory)).toBe('3');
  // The middle source now comes before the build info, so `2` replaces `3`, without its blanks.
  write('node_modules/openclaw/package.json', '{"version":" 2 "}');
  expect(readRuntimeVersion(directory)).toBe('2');
});

test('entry and client are the first that exist', () => {
  expect(resolveCommandEntry(directory)).toBeNull();
  const entry = write('dist/entry.js');
  expect(resolveCommandEntry(directory)).toBe(entry);
  const dist = path.join(directory, 'dist');
  expect(findGatewayClientEntryFromDistRoot(dist)).toBeNull();
  // The expected file is written last of the three, so the result can't come from the order of
  // creation.
  write('dist/client-b.js');
  write('dist/clients.js');
  const hashed = write('dist/Client-a.js');
  expect(findGatewayClientEntryFromDistRoot(dist)).toBe(hashed);
  // Both files are added before the next lookup, which shows that the one in `plugin-sdk` wins
  // over the plain name as well as over the hashed one.
  write('dist/client.js');
  const official = write('dist/plugin-sdk/gateway-runtime.js');
  expect(findGatewayClientEntryFromDistRoot(dist)).toBe(official);
});

test('the agent can call the runtime, and an edited shim is restored', () => {
  const entry = write('entry.mjs', 'console.log(process.argv.slice(2).join("+"))');
  const shim = path.join(ensureBundledCliShims(directory, 'linux')!, 'claw');
  // The Node that runs the tests stands in for Electron, so the shim takes its first `exec`
  // branch. `PATH` is still needed, because the first line of the shim finds bash through `env`.
  const env = { PATH: process.env.PATH, CRUBELAI_OPENCLAW_ENTRY: entry, CRUBELAI_ELECTRON_PATH: process.execPath };
  // The shim passes on `"$@"` in quotes, so `a b` stays one argument and the script joins two, not
  // three.
  expect(execFileSync(shim, ['a b', 'c'], { env, encoding: 'utf8' })).toBe('a b+c\n');
  // Uses `spawnSync`, because `execFileSync` would throw on the exit code 127. The shim checks the
  // entry before it looks for a program to run it with.
  const unset = spawnSync(shim, { env: { PATH: process.env.PATH }, encoding: 'utf8' });
  expect([unset.status, unset.stderr]).toEqual([127, 'CRUBELAI_OPENCLAW_ENTRY is not set\n']);

  // An unchanged time of modification shows that a shim with the right content isn't written
  // again. Different content, as below, has to be replaced.
  const { mtimeMs } = fs.statSync(shim);
  ensureBundledCliShims(directory, 'linux');
  expect(fs.statSync(shim).mtimeMs).toBe(mtimeMs);
  fs.writeFileSync(shim, 'changed');
  ensureBundledCliShims(directory, 'linux');
  expect(fs.readFileSync(shim, 'utf8')).toContain('CRUBELAI_OPENCLAW_ENTRY');
});

test('Windows has batch files for its own shell', () => {
  // The platform is an argument, so the batch files can be made and read on any system.
  ensureBundledCliShims(directory, 'win32');
  const script = fs.readFileSync(path.join(directory, 'bin/openclaw.cmd'), 'utf8');
  // Splitting at CRLF and looking for the whole line checks the line ending together with the
  // command.
  expect(script.split('\r\n')).toContain('node "%CRUBELAI_OPENCLAW_ENTRY%" %*');
  // Once each CRLF is taken out, a line feed that is left would belong to a line with the wrong
  // ending.
  expect(script.replaceAll('\r\n', '')).not.toContain('\n');
  // In a block, it would be the value from before the call, and each failure a success.
  expect(script).not.toMatch(/\([^)]*%ERRORLEVEL%/);
});

test('extensions are known by directory and by plug-in id, the shipped one first', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // The place that `listRuntimeRootCandidates` names first for a program that isn't packaged, seen
  // from `app`.
  const root = 'vendor/openclaw-runtime/current';
  // The blanks around the id must not become part of it: the lookups below expect `mail-plugin`.
  write(`${root}/third-party-extensions/mail/openclaw.plugin.json`, '{"id":" mail-plugin "}');
  write(`${root}/third-party-extensions/blank/openclaw.plugin.json`, '{"id":" "}');
  // Has the same directory name as the shipped extension but another id, so the lookup of `mail`
  // shows which of the two wins.
  write('openclaw-extensions/mail/openclaw.plugin.json', '{"id":"local-mail"}');
  // Has no manifest, and is still expected in the runtime after `prepareRuntime`.
  write('openclaw-extensions/bare/readme.md');
  write(`${root}/dist/extensions/feishu-openclaw-plugin/index.js`);
  write(`${root}/extensions/declared/index.js`);
  // Only `declared` can name a directory of its own. Joined to the path of the extensions, `..`
  // would lead to the runtime itself, and 7 is no text. The last check, that `extensions` is still
  // there, depends on both being passed over.
  write('package.json', '{"openclaw":{"plugins":[{"id":"declared"},{"id":".."},{"id":7}]}}');
  const userData = path.join(directory, 'data');
  const extensions = new RuntimeExtensions({
    platform: process.platform,
    packaged: false,
    app: directory,
    resources: directory,
    userData,
  });

  expect(extensions.resolveOpenClawExtensionPluginId(' mail ')).toBe('mail-plugin');
  expect(extensions.resolveOpenClawExtensionPluginId('mail-plugin')).toBe('mail-plugin');
  // Its manifest has an id of blanks only, which doesn't make it a known extension.
  expect(extensions.hasBundledOpenClawExtension('blank')).toBe(false);
  expect(extensions.hasBundledOpenClawExtension('')).toBe(false);
  expect(extensions.findThirdPartyExtensionsDir()).toBe(path.join(userData, 'third-party-extensions'));

  // Works in both directions: the local extension is copied into the runtime, while the old copies
  // of the Feishu plug-in and of the declared plug-in are removed from it.
  extensions.prepareRuntime(path.join(directory, root));
  const at = (name: string) => fs.existsSync(path.join(directory, root, name));
  expect(at('third-party-extensions/bare/readme.md')).toBe(true);
  expect(at('dist/extensions/feishu-openclaw-plugin')).toBe(false);
  expect(at('extensions/declared')).toBe(false);
  expect(at('extensions')).toBe(true);
});

test('the workers of a bundle are found beside it, and files of others stay', () => {
  const read = (name: string) => fs.readFileSync(path.join(directory, name), 'utf8');
  const [auth, code, planning] = ['model-provider-auth', 'code-mode', 'compaction-planning'].map(
    name => `${name}.worker.mjs`,
  );
  // Only two of the three workers get a target, so `compaction-planning` must later be reported as
  // missing.
  for (const name of ['model-provider-auth', 'code-mode']) write(`dist/agents/${name}.worker.js`);
  // Without `gateway-bundle.mjs` nothing may be created, although two targets are there.
  expect(ensureOpenClawWorkerShims(directory)).toMatchObject({ skippedBecauseBundleMissing: true, created: [] });
  write('gateway-bundle.mjs');
  // Has the name of a shim but foreign content, so it must be reported as protected and keep its
  // text.
  write(code!, 'theirs');
  const first = { created: [auth], protectedExisting: [code], missingTargets: [planning], updated: [] };
  expect(ensureOpenClawWorkerShims(directory)).toMatchObject(first);
  const shim = read(auth!);
  // The first line is cut off and not compared. The empty string at the end stands for the final
  // line feed.
  expect(shim.split('\n').slice(1)).toEqual(["import './dist/agents/model-provider-auth.worker.js';", '']);
  expect(read(code!)).toBe('theirs');
  expect(ensureOpenClawWorkerShims(directory)).toMatchObject({ unchanged: [auth], created: [] });
  // Changes only the path of the import and keeps the first line. Unlike `theirs`, the file is
  // still taken for a shim and brought up to date.
  write(auth!, shim.replace('./dist', './old'));
  expect(ensureOpenClawWorkerShims(directory)).toMatchObject({ updated: [auth] });
  expect(read(auth!)).toBe(shim);
});

test('a packed runtime is unpacked as far as its files are missing', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  for (const name of [
    'openclaw.mjs',
    'dist/entry.js',
    'dist/control-ui/index.html',
    'dist/plugin-sdk/gateway-runtime.js',
  ])
    write(name, 'packed');
  // Packs only the named items, so the archive doesn't contain itself although it lies in the same
  // directory.
  await create({ file: path.join(directory, 'gateway.tar'), cwd: directory }, ['openclaw.mjs', 'dist']);
  // From here on `dist` can only come from the archive, while `openclaw.mjs` exists with other
  // content and shows whether files are overwritten.
  fs.rmSync(path.join(directory, 'dist'), { recursive: true });
  write('openclaw.mjs', 'mine');
  const bundle = write('gateway-bundle.mjs');
  await ensureBareEntryFiles(directory, 'win32');
  const files = () => fs.readdirSync(path.join(directory, 'dist')).sort();
  // Beside a bundle `dist/entry.js` isn't unpacked, but the control UI and the plug-in SDK are.
  expect(files()).toEqual(['control-ui', 'plugin-sdk']);
  // Without the bundle the entry is needed, so a second run has to add it although the rest of
  // `dist` is already there.
  fs.rmSync(bundle);
  await ensureBareEntryFiles(directory, 'win32');
  expect(files()).toEqual(['control-ui', 'entry.js', 'plugin-sdk']);
  expect(fs.readFileSync(path.join(directory, 'openclaw.mjs'), 'utf8')).toBe('mine');
});
