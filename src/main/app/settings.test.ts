/*
 * Checks which parts of the program react to a change of the settings, and in what order. The real
 * followers are attached to a test main, but what they would act on is replaced by `note`, which
 * writes each call into `calls`. A test changes a key through `set`, as the window would, and
 * compares the list. Since `set` empties the list first, an expectation covers one change only.
 */
import { followNotificationSettings } from '@main/desktop/notifications/followSettings';
import type { ApplyProxyPreference } from '@main/engine/environment/proxyPreference';
import { followSettings } from '@main/engine/followSettings';
import { getLanguage } from '@main/ground/i18n';
import { registerStoreRequests } from '@main/storage/requests';
import type { SqliteStore } from '@main/storage/sqliteStore';
import { followSnapshotSetting } from '@main/storage/start';
import { createTestMain } from '@support/main';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { followAppearance } from './followAppearance';

let testMain: Awaited<ReturnType<typeof createTestMain>>;
let store: SqliteStore;
let calls: string[];
/**
 * The engine's phase as the followers see it; a test may change it before it calls `set`.
 */
let phase: string;
let ask: typeof testMain.ask;
let set: (key: string, value: unknown) => Promise<void>;

beforeEach(async () => {
  for (const method of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  testMain = await createTestMain();
  const { main } = testMain;
  const { settings, bridge, mainWindow } = main;
  ({ store } = main);
  ({ ask } = testMain);
  calls = [];
  phase = 'running';
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push([name, ...args.map(arg => JSON.stringify(arg))].join(' '));

  // Replaced before `followAppearance` runs, so that the title bar's update is recorded from the
  // beginning.
  mainWindow.updateTitleBarOverlay = note('titleBar');
  // The followers are attached in the order in which the tests expect their calls, with the title
  // bar ahead of the tray.
  followAppearance(main);
  settings.follow(
    config => config.language,
    () => note('tray')(),
  );
  followNotificationSettings(settings, {
    clearAllCompletions: note('completions'),
    closeWaitingNotifications: note('waiting'),
  });
  // Uses `followWindow` where the tray uses `follow`. The last test shows the difference: removing
  // the settings through the window calls the tray but not this one.
  settings.followWindow(
    config => config,
    () => note('testMode')(),
  );
  const applyProxy: ApplyProxyPreference = async on => note('proxy')(on);
  const engine = {
    getPhase: () => phase,
    syncOpenClawConfig: async (options: object) => {
      // Records the option values without their names, in the order in which the object lists
      // them, so a change of that order would change the expected text.
      note('sync')(...Object.values(options));
      return { success: true };
    },
  };
  followSettings(settings, engine, applyProxy);
  followSnapshotSetting(settings, {
    start: async () => note('snapshots')('on'),
    stop: () => note('snapshots')('off'),
  });
  registerStoreRequests(bridge, store, settings);
  set = async (key, value) => {
    calls = [];
    await ask('store:set', key, value);
    // Followers may go on after the store request has been answered. Waiting for `setImmediate`
    // lets their pending promise steps run before a test looks at `calls`.
    await new Promise(setImmediate);
  };
});
// The spies on the console are undone before the main stops, so messages from stopping are
// printed.
afterEach(async () => {
  vi.restoreAllMocks();
  await testMain.stop();
});

test('other keys are only stored', async () => {
  await set('a', { b: 1 });
  expect(store.get('a')).toEqual({ b: 1 });
  expect(calls).toEqual([]);
});

const CREDENTIALS = [
  'secure_provider_credentials_v1',
  'auth_tokens',
  'auth_user',
  'github_copilot_github_token',
  'coding_plan_cookies',
];

// Each key is written straight to the store, past the bridge, so the last line can show that the
// refused requests left the value alone.
test.each(CREDENTIALS)('the window can neither read nor change %s', async key => {
  store.set(key, 'secret');
  await expect(ask('store:get', key)).rejects.toThrow('This store key is not readable from the renderer.');
  await expect(set(key, 1)).rejects.toThrow('This store key is not writable from the renderer.');
  await expect(ask('store:delete', key)).rejects.toThrow(/not writable/);
  expect(store.get(key)).toBe('secret');
});

test('the watcher runs before the rest, and the language follows', async () => {
  await set('app_config', { language: 'en' });
  // The title bar comes first and the window's follower last, with the change of language in
  // between.
  expect(calls).toEqual(['titleBar', 'tray', 'testMode']);
  expect(getLanguage()).toBe('en');
  await set('app_config', { language: 'fr' });
  // A language that is not known, here "fr", falls back to "zh".
  expect(getLanguage()).toBe('zh');
  await set('app_config', { language: 'fr' });
  // The same settings a second time call no tray, because the selected language is equal. The
  // title bar and the window's follower run at every write.
  expect(calls).toEqual(['titleBar', 'testMode']);
});

test('switched-off notifications go, compared with the defaults at first', async () => {
  const off = {
    taskCompletionNotificationMode: 'off',
    permissionNotificationsEnabled: false,
    questionNotificationsEnabled: false,
  };
  await set('app_config', { notificationSettings: off });
  // No settings were stored before, so the three calls show that the defaults count these
  // notifications as on. The slice skips the title bar's entry at index 0.
  expect(calls.slice(1, 4)).toEqual([
    'completions "task completion notifications disabled"',
    'waiting "permission" "permission notifications disabled"',
    'waiting "question" "question notifications disabled"',
  ]);
  // They are off already, so writing the same again closes nothing.
  await set('app_config', { notificationSettings: off });
  expect(calls).toEqual(['titleBar', 'testMode']);
});

// Each row gives a name, the engine's phase, the settings to store and the expected calls. The
// last argument of a sync tells whether the gateway is to restart: browser access alone gives
// false, together with an API key it gives true. A proxy change while running leads to one sync
// that also covers the new model, not to two.
test.each<[string, string, object, string[]]>([
  [
    'proxy on while running: the watcher alone restarts, and carries the rest',
    'running',
    { useSystemProxy: true, model: { defaultModel: 'a' } },
    ['proxy true', 'sync "system-proxy-changed" true'],
  ],
  ['proxy on while stopped: no sync', 'ready', { useSystemProxy: true }, ['proxy true']],
  [
    'browser access alone: the running gateway takes it',
    'running',
    { browserWebAccess: { browserEnabled: false } },
    ['sync "app-config-change" false'],
  ],
  [
    'browser access and a secret: the sync restarts, nothing else',
    'running',
    { browserWebAccess: { browserEnabled: false }, providers: { openai: { apiKey: 'k' } } },
    ['sync "app-config-change" true'],
  ],
  ['models', 'ready', { model: { defaultModel: 'a' } }, ['sync "app-config-change" false']],
  [
    'the first settings of a new user: nothing to restart for',
    'running',
    { providers: { openai: { enabled: false, apiKey: '' } } },
    ['sync "app-config-change" false'],
  ],
  ['a theme', 'running', { theme: 'dark' }, []],
])('%s', async (_name, currentPhase, config, expected) => {
  phase = currentPhase;
  await set('app_config', config);
  // Keeps only the calls that concern the engine, as the title bar and others run in these cases
  // too. The word "restart" is in the pattern so that a separate restart would show up and fail
  // the comparison.
  expect(calls.filter(call => /^(proxy|sync|restart)/.test(call))).toEqual(expected);
});

test('removing the settings switches off what they had on', async () => {
  await set('app_config', { useSystemProxy: true, sqliteAutoBackupEnabled: true, language: 'en' });
  expect(calls).toContain('snapshots "on"');
  // This test deletes through `ask` and not through `set`, so it has to empty the list and wait
  // for the followers itself.
  calls = [];
  await ask('store:delete', 'app_config');
  await new Promise(setImmediate);
  // Removal counts as a change back to the defaults: the proxy and the snapshots go off and the
  // language returns. The sync comes last, after the proxy has been switched, and asks for a
  // restart because the phase is "running".
  expect(calls).toEqual(['titleBar', 'tray', 'proxy false', 'snapshots "off"', 'sync "system-proxy-changed" true']);
  expect(getLanguage()).toBe('zh');
});
