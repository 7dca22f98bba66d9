// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { beforeEach, expect, test, vi } from 'vitest';

// The service is a module-level singleton that keeps its config and its hasRead flag, so without a
// reset one test would start with what the previous one had read.
beforeEach(() => void vi.resetModules());

/**
 * The bridge has to be in place before the import and init(). The writes and record helpers look
 * at the bridge when called, so they show the store as it is at that moment.
 */
async function load(stored?: object, handlers = {}) {
  const bridge = installTestBridge(handlers, stored ? { app_config: stored } : {});
  const { configService, defaultConfig } = await import('.');
  await configService.init();
  const writes = () => bridge.calls.filter(call => call.channel === 'store:set').length;
  const record = () => bridge.stored.app_config as Record<string, any>;
  return { configService, defaultConfig, bridge, writes, record };
}

test('a fresh store gives the defaults and is left empty', async () => {
  const { configService, defaultConfig, writes } = await load();
  // toBe checks identity: init returns before hydrating when nothing is stored, so the shared
  // object itself is handed out.
  expect(configService.getConfig()).toBe(defaultConfig);
  expect(writes()).toBe(0);
  expect(Object.keys(defaultConfig.shortcuts!)).toHaveLength(38);
  expect(Object.values(defaultConfig.shortcuts!).filter(binding => binding === '')).toHaveLength(24);
  expect(Object.values(defaultConfig.providers!).some(provider => provider.enabled)).toBe(false);
});

test('an old record is completed and written back once', async () => {
  // This covers a field to drop, a size out of range (99 becomes 20), a missing size (filled with
  // 13) and objects that are only partly filled.
  const old = {
    voiceInput: {},
    language: 'en',
    uiFontSize: 99,
    api: { key: 'k' },
    shortcuts: { newChat: 'Alt+N' },
    providers: {},
  };
  const first = await load(old);
  expect(first.writes()).toBe(1);
  expect(first.record()).toMatchObject({ language: 'en', uiFontSize: 20, codeFontSize: 13, api: { key: 'k' } });
  expect(first.record().api.baseUrl).toBe(first.defaultConfig.api.baseUrl);
  expect(first.record().shortcuts).toMatchObject({ newChat: 'Alt+N', search: 'CommandOrControl+F' });
  expect(first.record()).not.toHaveProperty('voiceInput');

  // The completed record must hydrate to the same JSON, key order included, or init would write at
  // each start.
  vi.resetModules();
  expect((await load(first.record())).writes()).toBe(0);
});

test('an update keeps what the main process wrote meanwhile, and overlapping updates keep each other', async () => {
  const { configService, record } = await load({ language: 'zh' });
  // Changing the stored record directly leaves the service's own copy outdated, so the imported
  // key survives only if updateConfig reads the store again.
  record().api = { key: 'imported', baseUrl: 'https://example.com' };
  const announced = vi.fn();
  window.addEventListener('config-updated', announced);
  // Both calls start before either has finished. The second must wait for the first one's write,
  // or it would merge into a record without language 'en'.
  await Promise.all([
    configService.updateConfig({ language: 'en' }),
    configService.updateConfig({ useSystemProxy: true }),
  ]);
  expect(record()).toMatchObject({ language: 'en', useSystemProxy: true, api: { key: 'imported' } });
  expect(configService.getApiConfig()).toEqual({ apiKey: 'imported', baseUrl: 'https://example.com' });
  expect(announced).toHaveBeenCalledTimes(2);
});

test('settings that could not be read are never overwritten by defaults', async () => {
  const unreadable = () => {
    throw new Error('busy');
  };
  // The failing read also hits init, which logs it and leaves hasRead false. That is why the later
  // update rejects instead of building on defaults.
  const { configService, writes } = await load({ language: 'en' }, { 'store:get': unreadable });
  await expect(configService.updateConfig({ language: 'zh' })).rejects.toThrow('could not be read');
  expect(writes()).toBe(0);
});

test('model lists are brought up to date once, and a removed model stays away', async () => {
  const old = { providers: { deepseek: { enabled: true, apiKey: 'k', models: [{ id: 'mine', name: 'Mine' }] } } };
  const first = await load(old);
  const logged = first.bridge.calls.find(call => call.channel === 'log:fromRenderer');
  // The comma after deepseek is expected because the providers filled in from the defaults are
  // migrated in the same run.
  expect(logged?.args[2]).toMatch(/^applied provider model migrations for deepseek, /);
  const ids = () => first.record().providers.deepseek.models.map((model: { id: string }) => model.id);
  expect(ids()).toEqual(['deepseek-v4-flash', 'deepseek-v4-pro', 'mine']);

  const { deepseek, ...others } = first.configService.getConfig().providers!;
  // Dropping the first entry removes deepseek-v4-flash. The second init reads the record again and
  // must find the version already marked.
  const models = deepseek!.models!.slice(1);
  await first.configService.updateConfig({ providers: { ...others, deepseek: { ...deepseek!, models } } });
  await first.configService.init();
  expect(ids()).toEqual(['deepseek-v4-pro', 'mine']);
});
