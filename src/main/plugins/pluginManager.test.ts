/*
 * Runs the plug-in manager on real files in a temporary directory and a store on a test database.
 * Before each test that directory is rebuilt with a channel and a bundled plug-in, which must both
 * stay hidden. The first two tests then write manifests and a runtime configuration below it, call
 * the manager and compare its lists, the stored settings and the files that remain. The last one
 * needs no manager and checks the generated hints alone.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { CoworkStore } from '@main/cowork/store/coworkStore';
import { createTestDatabase } from '@support/database';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { generateHintsFromSchema } from './manifest';
import { PluginManager } from './pluginManager';
import type { PluginDeps } from './types';

let userData: string;
let manager: PluginManager;
/**
 * Takes paths relative to userData and makes missing parent directories, so a test can name a deep
 * file straight away.
 */
const write = (file: string, value: object) => {
  fs.mkdirSync(path.dirname(path.join(userData, file)), { recursive: true });
  fs.writeFileSync(path.join(userData, file), JSON.stringify(value));
};

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  userData = fs.mkdtempSync(path.join(os.tmpdir(), 'plugin-manager-'));
  fs.mkdirSync(path.join(userData, 'own'));
  write('app/package.json', { openclaw: { plugins: [{ id: 'channel' }] } });
  const extensions = {
    findThirdPartyExtensionsDir: () => path.join(userData, 'own'),
    listBundledOpenClawExtensionManifests: () => [{ pluginId: 'bundled' }],
  };
  // Only what these tests reach is supplied, hence the cast. An install would find no fetch or
  // node here.
  manager = new PluginManager({
    store: new CoworkStore(createTestDatabase()),
    places: { app: path.join(userData, 'app'), userData, stateDir: path.join(userData, 'state'), extensions },
    getProblem: (id: string) => (id === 'found' ? 'no key given' : undefined),
  } as unknown as PluginDeps);
});
afterEach(() => fs.rmSync(userData, { recursive: true }));

test('plug-ins that the runtime has on its own are found, and taken over with their settings', async () => {
  write('state/extensions/found/openclaw.plugin.json', { id: 'found', name: 'Found' });
  write('state/extensions/found/package.json', { version: '3.0.0' });
  write('state/extensions/channel/openclaw.plugin.json', { id: 'channel' });
  write('own/nameless/package.json', {});
  // Both texts with a placeholder must vanish on takeover: key goes entirely, and list shrinks to
  // ['a'].
  const config = { url: 'https://a.example', key: '${CRUBEL_USER_1}', list: ['a', '${B}'] };
  const entries = { found: { enabled: true, config }, written: { enabled: false }, browser: {}, bundled: {} };
  write('state/openclaw.json', { plugins: { entries } });

  // The entry nameless has no manifest and takes its directory's name, while written comes from
  // the configuration alone. The user's own directory is read first and the configuration last,
  // which gives this order.
  expect(manager.detectPluginsFromOpenClaw()).toEqual(['nameless', 'found', 'written']);
  expect(manager.syncPluginsFromOpenClaw()).toEqual(['nameless', 'found', 'written']);
  expect(manager.detectPluginsFromOpenClaw()).toEqual([]);
  const list = manager.listPlugins();
  expect(list.map(({ pluginId, enabled }) => [pluginId, enabled])).toEqual([
    ['nameless', true],
    ['found', true],
    ['written', false],
  ]);
  expect(list[1]).toMatchObject({
    version: '3.0.0',
    description: 'Found',
    source: 'openclaw',
    problem: 'no key given',
  });
  expect(manager.deps.store.getUserPluginConfig('found')).toEqual({ url: 'https://a.example', list: ['a'] });

  // Joined to the directory own, this id would lead back to own itself, so the whole directory
  // would be deleted.
  expect(await manager.uninstallPlugin('../own')).toMatchObject({ ok: false });
  expect(await manager.uninstallPlugin('found')).toEqual({ ok: true });
  // Holds only if the configuration entry is gone as well as the directory, because either one
  // would bring the plug-in back.
  expect(manager.detectPluginsFromOpenClaw()).toEqual([]);
  expect(fs.existsSync(path.join(userData, 'state/extensions/found'))).toBe(false);
});

test('texts of a wrong type in a manifest are left out, because the window would fail to show them', () => {
  const wrong = { text: 'nonsense' };
  write('own/odd/openclaw.plugin.json', {
    id: 'odd',
    name: 'Odd',
    description: wrong,
    configSchema: { properties: { a: { type: 'string' }, b: { type: 'string' }, c: null } },
    uiHints: { a: { label: wrong, placeholder: wrong, order: 1 }, b: 'no hint' },
  });
  manager.syncPluginsFromOpenClaw();
  expect(manager.listPlugins()).toMatchObject([{ pluginId: 'odd', description: 'Odd', hasConfig: true }]);
  // The wrong label and placeholder of a are dropped while its order survives. The hint of b is no
  // record, so a generated one replaces it, and c gets none because its property is null.
  expect(manager.getPluginConfigSchema('odd')!.uiHints).toEqual({
    a: { order: 1, sensitive: false },
    b: { label: 'B' },
  });
});

test('fields get labels, and secrets are marked by their names', () => {
  const properties = {
    apiKey: { type: 'string' },
    base_url: { type: 'string', default: 30 },
    embedding: { type: 'object', properties: { maxTokens: { type: 'number' } } },
    free: { type: 'object' },
    given: { type: 'string' },
  };
  // The default 30 becomes the text '30', a nested field is keyed by its dotted path, and an
  // object without properties gets no hint. A given hint wins over the generated label, which
  // would be 'Given'.
  expect(generateHintsFromSchema({ properties }, { given: { label: 'Own' } })).toEqual({
    apiKey: { label: 'Api Key', sensitive: true },
    base_url: { label: 'Base Url', placeholder: '30' },
    embedding: { label: 'Embedding' },
    'embedding.maxTokens': { label: 'Max Tokens', sensitive: true },
    given: { label: 'Own' },
  });
});
