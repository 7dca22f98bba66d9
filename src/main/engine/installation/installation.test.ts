import { execFileSync, spawnSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findGatewayClientEntryFromDistRoot, resolveOpenClawEntry } from './entry';
import { RuntimeExtensions } from './extensions';
import { readRuntimeVersion } from './runtimeDirectory';
import { ensureBundledCliShims } from './shims';

let directory: string;
beforeEach(() => {
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'installation-'));
});
afterEach(() => fs.rmSync(directory, { recursive: true, force: true }));

function write(name: string, content = '') {
  const file = path.join(directory, name);
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, content);
  return file;
}

test('the version comes from the first file that names one', () => {
  write('package.json', '{"version":" "}');
  expect(readRuntimeVersion(directory)).toBeNull();
  write('runtime-build-info.json', '{"version":"3"}');
  expect(readRuntimeVersion(directory)).toBe('3');
  write('node_modules/openclaw/package.json', '{"version":" 2 "}');
  expect(readRuntimeVersion(directory)).toBe('2');
});

test('entry and client are the first that exist', () => {
  expect(resolveOpenClawEntry(directory)).toBeNull();
  const entry = write('dist/entry.js');
  expect(resolveOpenClawEntry(directory)).toBe(entry);
  const dist = path.join(directory, 'dist');
  expect(findGatewayClientEntryFromDistRoot(dist)).toBeNull();
  write('dist/client-b.js');
  write('dist/clients.js');
  const hashed = write('dist/Client-a.js');
  expect(findGatewayClientEntryFromDistRoot(dist)).toBe(hashed);
  write('dist/client.js');
  const official = write('dist/plugin-sdk/gateway-runtime.js');
  expect(findGatewayClientEntryFromDistRoot(dist)).toBe(official);
});

test('the agent can call the runtime, and an edited shim is restored', () => {
  const entry = write('entry.mjs', 'console.log(process.argv.slice(2).join("+"))');
  const shim = path.join(ensureBundledCliShims(directory)!, 'claw');
  const env = { PATH: process.env.PATH, CRUBELAI_OPENCLAW_ENTRY: entry, CRUBELAI_ELECTRON_PATH: process.execPath };
  expect(execFileSync(shim, ['a b', 'c'], { env, encoding: 'utf8' })).toBe('a b+c\n');
  const unset = spawnSync(shim, { env: { PATH: process.env.PATH }, encoding: 'utf8' });
  expect([unset.status, unset.stderr]).toEqual([127, 'CRUBELAI_OPENCLAW_ENTRY is not set\n']);

  const { mtimeMs } = fs.statSync(shim);
  ensureBundledCliShims(directory);
  expect(fs.statSync(shim).mtimeMs).toBe(mtimeMs);
  fs.writeFileSync(shim, 'changed');
  ensureBundledCliShims(directory);
  expect(fs.readFileSync(shim, 'utf8')).toContain('CRUBELAI_OPENCLAW_ENTRY');
});

test('extensions are known by directory and by plug-in id, the shipped one first', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const root = 'vendor/openclaw-runtime/current';
  write(`${root}/third-party-extensions/mail/openclaw.plugin.json`, '{"id":" mail-plugin "}');
  write(`${root}/third-party-extensions/blank/openclaw.plugin.json`, '{"id":" "}');
  write('openclaw-extensions/mail/openclaw.plugin.json', '{"id":"local-mail"}');
  write('openclaw-extensions/bare/readme.md');
  write(`${root}/dist/extensions/feishu-openclaw-plugin/index.js`);
  write(`${root}/extensions/declared/index.js`);
  write('package.json', '{"openclaw":{"plugins":[{"id":"declared"},{"id":".."},{"id":7}]}}');
  const userData = path.join(directory, 'data');
  const extensions = new RuntimeExtensions({ packaged: false, app: directory, resources: directory, userData });

  expect(extensions.resolveOpenClawExtensionPluginId(' mail ')).toBe('mail-plugin');
  expect(extensions.resolveOpenClawExtensionPluginId('mail-plugin')).toBe('mail-plugin');
  expect(extensions.hasBundledOpenClawExtension('blank')).toBe(false);
  expect(extensions.hasBundledOpenClawExtension('')).toBe(false);
  expect(extensions.findThirdPartyExtensionsDir()).toBe(path.join(userData, 'third-party-extensions'));

  extensions.prepareRuntime(path.join(directory, root));
  const at = (name: string) => fs.existsSync(path.join(directory, root, name));
  expect(at('third-party-extensions/bare/readme.md')).toBe(true);
  expect(at('dist/extensions/feishu-openclaw-plugin')).toBe(false);
  expect(at('extensions/declared')).toBe(false);
  expect(at('extensions')).toBe(true);
});
