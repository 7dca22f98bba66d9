/*
 * Runs withPlugins and installPlugin on real files in a temporary directory that each test gets
 * anew. The helpers lay out plug-in folders below it, and the tests then check the configuration,
 * the error or the installed folders. Empty server scripts are enough, because withPlugins only
 * puts their paths into the configuration.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { create } from 'tar';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installPlugin } from './installPlugin';
import { withPlugins } from './loadPlugins';

let root: string;
let stateDir: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'plugins-'));
  stateDir = join(root, 'state');
});
// Deletes symbolic links without following them, so their targets outside stay untouched.
afterEach(() => rmSync(root, { recursive: true }));

const write = (path: string, text = '') => {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
};
/**
 * Writes the server and the skills whatever the manifest says, so a refusal comes from the
 * manifest's own values.
 */
const plugin = (place: string, manifest: object) => {
  write(`${place}/openclaw.plugin.json`, JSON.stringify(manifest));
  write(`${place}/server.mjs`);
  write(`${place}/skills/forecast/SKILL.md`);
  return join(root, place);
};
/**
 * Throws if the directory is absent. Lists names with a dot too, so the remains of an unfinished
 * installation would show up.
 */
const installed = () => readdirSync(join(stateDir, 'extensions'));

// The configured paths are read before the state directory, so own/weather wins over
// state/extensions/other with the same id. The stranger is enabled but not in the allow list.
test('an enabled plug-in brings its server and its skills', () => {
  plugin('own/weather', { id: 'weather', server: 'server.mjs', skills: 'skills' });
  plugin('own/off', { id: 'off', server: 'server.mjs' });
  plugin('own/stranger', { id: 'stranger', server: 'server.mjs' });
  plugin('own/broken', { id: 'broken', server: '../weather/server.mjs' });
  plugin('state/extensions/other', { id: 'weather', server: 'server.mjs' });
  const entries = {
    weather: { enabled: true, config: { key: 'secret' } },
    off: { enabled: false },
    stranger: { enabled: true },
    browser: { enabled: true },
  };
  const load = { paths: [join(root, 'missing'), join(root, 'own')] };
  const { config, notes } = withPlugins({ plugins: { load, entries, allow: ['weather', 'broken'] } }, stateDir);
  expect(config.mcp!.servers).toEqual({
    'plugin-weather': {
      command: process.execPath,
      args: [join(root, 'own/weather/server.mjs')],
      env: { OPENCLAW_PLUGIN_CONFIG: '{"key":"secret"}' },
      cwd: join(root, 'own/weather'),
    },
  });
  expect(config.skills!.load!.extraDirs).toEqual([join(root, 'own/weather/skills')]);
  // The file behind ../weather/server.mjs exists, so only the check of the real path refuses it.
  // The note appears without an entry for this id, because manifests are read before entries are
  // looked up.
  expect(notes[0]).toMatch(/broken is off: "server" leads out of the plug-in$/);
});

test('a folder or an archive is installed, and replaced only if that is wanted', async () => {
  const source = plugin('source', { id: 'weather', server: 'server.mjs' });
  await create({ gzip: true, file: join(root, 'weather.tgz'), cwd: root }, ['source']);
  expect(await installPlugin(source, stateDir, false)).toBe('weather');
  await expect(installPlugin(join(root, 'weather.tgz'), stateDir, false)).rejects.toThrow('already installed');
  expect(await installPlugin(source, stateDir, true)).toBe('weather');
  expect(installed()).toEqual(['weather']);
});

// Joining puts /etc/passwd below the plug-in's directory, so that case fails as missing and not as
// leading out.
test.each([
  [{ id: '..', server: 'server.mjs' }, 'the id'],
  [{ id: 'a/b', server: 'server.mjs' }, 'the id'],
  [{ id: 'weather' }, 'neither a server nor skills'],
  [{ id: 'weather', server: 'gone.mjs' }, 'does not exist'],
  [{ id: 'weather', server: '/etc/passwd' }, 'does not exist'],
  [{ id: 'weather', skills: 'outside' }, 'leads out'],
])('%j is refused and leaves nothing behind', async (manifest, reason) => {
  const source = plugin('source', manifest);
  symlinkSync(tmpdir(), join(source, 'outside'));
  await expect(installPlugin(source, stateDir, false)).rejects.toThrow(reason);
  expect(installed()).toEqual([]);
});

test('an archive with a link or a way out is refused before anything lands there', async () => {
  plugin('package', { id: 'weather', server: 'server.mjs' });
  symlinkSync('/etc', join(root, 'package/link'));
  await create({ file: join(root, 'link.tgz'), cwd: root }, ['package']);
  write('evil/inner/a');
  const file = join(root, 'out.tgz');
  await create({ file, cwd: join(root, 'evil/inner'), preservePaths: true }, ['../../package/server.mjs']);
  for (const archive of [join(root, 'link.tgz'), file]) {
    await expect(installPlugin(archive, stateDir, false)).rejects.toThrow('the archive contains a link or a path');
  }
  expect(installed()).toEqual([]);
  // From a folder directly in extensions, ../../package is the state directory's package folder,
  // where the second archive's file would land.
  expect(existsSync(join(stateDir, 'package'))).toBe(false);
});
