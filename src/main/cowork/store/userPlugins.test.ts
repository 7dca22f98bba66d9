/*
 * Checks that the configuration of a plug-in outlives a new installation, is not stored as plain
 * text, and is not lost when the program runs without its key. For the last case two stores work
 * on one database, `store` with a key and `locked` without.
 */
import { createProtector } from '@main/storage/protector';
import { createTestDatabase } from '@support/database';
import { beforeEach, expect, test, vi } from 'vitest';
import { CoworkStore } from './coworkStore';

const key = Buffer.alloc(32, 1);
const plugin = { pluginId: 'maps', source: 'npm', spec: 'maps', enabled: false, installedAt: 1 } as const;

let db: ReturnType<typeof createTestDatabase>;
let store: CoworkStore;

beforeEach(() => {
  db = createTestDatabase();
  store = new CoworkStore(db, { protector: createProtector(key) });
  store.addUserPlugin({ ...plugin, registry: '', version: '1' });
  store.setUserPluginConfig('maps', { token: 'secret-token' });
});

test('keeps the configuration of a plug-in that is installed again', () => {
  store.addUserPlugin({ ...plugin, enabled: true, version: '2', installedAt: 9 });
  // `registry` is missing here because its empty text comes back as undefined, which `toEqual`
  // treats like an absent property.
  expect(store.listUserPlugins()).toEqual([
    { ...plugin, enabled: true, version: '2', installedAt: 9, config: { token: 'secret-token' } },
  ]);
  store.removeUserPlugin('maps');
  expect([store.getUserPlugin('maps'), store.getUserPluginConfig('maps')]).toEqual([undefined, undefined]);
});

test('stores the configuration protected, and keeps it through a start without the key', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(db.prepare('SELECT config FROM user_plugins').pluck().get()).not.toContain('secret-token');
  const locked = new CoworkStore(db);
  expect(locked.getUserPluginConfig('maps')).toBeUndefined();
  // This store could not read the configuration, so its empty one must not replace it. The same
  // call on the store with the key does empty it.
  locked.setUserPluginConfig('maps', {});
  expect(store.getUserPluginConfig('maps')).toEqual({ token: 'secret-token' });
  store.setUserPluginConfig('maps', {});
  expect(store.getUserPluginConfig('maps')).toEqual({});
});
