/*
 * Answers the window's requests to read, remove and write stored values. A write to the app
 * settings has consequences: notifications that were just switched off are closed, the endpoints'
 * test mode is refreshed, and the engine's configuration is synced if the change concerns it. A
 * changed system proxy is left to the settings watcher while the engine runs, so that one write
 * does not cause two syncs.
 */
import { gwDiagTs } from '@main/ground/localTime';
import { APP_CONFIG_KEY, type AppConfig } from '@shared/app/appConfig';
import { store as members } from '@shared/app/bridge';
import {
  normalizeNotificationSettings,
  TaskCompletionNotificationMode,
  WaitingNotificationKind,
} from '@shared/app/notificationSettings';
import { normalizeBrowserWebAccessConfig } from '@shared/browser';
import type { MainBridge } from '../../bridge';
import {
  classifyAppConfigChange,
  OpenClawConfigImpact,
  OpenClawConfigImpactReason,
  removeImpactDecisionReasons,
} from '../../engine';
import { SECURE_CREDENTIAL_STORE_KEY, type SqliteStore } from '../../storage';
import type { Notifications } from '../notifications/types';
import { usesSystemProxy } from './settingsWatcher';
import type { EngineSettings } from './types';

const PROXY_REASON = OpenClawConfigImpactReason.AppUseSystemProxy;

type Config = Partial<AppConfig> | undefined;

export interface StoreRequestDeps {
  bridge: MainBridge;
  store: Pick<SqliteStore, 'get' | 'set' | 'delete'>;
  engine: EngineSettings;
  notifications: Notifications;
  refreshEndpointsTestMode(): void;
}

/** The window's way to the stored settings, and what follows when it changes them. */
export function registerStoreRequests(deps: StoreRequestDeps) {
  const { store } = deps;
  const { answer } = deps.bridge;
  answer(members.get, key => store.get(key));
  answer(members.remove, key => {
    // Comes before the store is touched, so a refused key changes nothing.
    refuseCredentials(key);
    store.delete(key);
  });
  answer(members.set, async (key, value) => {
    refuseCredentials(key);
    // Other keys are just stored; nothing below concerns them.
    if (key !== APP_CONFIG_KEY) {
      store.set(key, value);
      return;
    }
    // Must be read before the write, because all the steps after it compare the old settings with
    // the new.
    const previous = store.get<AppConfig>(key);
    const next = value as Config;
    // Whoever watches the settings has run to its end when this returns.
    store.set(key, next);
    closeUnwantedNotifications(previous, next, deps.notifications);
    deps.refreshEndpointsTestMode();
    // The request settles once the sync is over. A sync that reports failure is logged and does
    // not reject the request; the settings are stored by then.
    await bringToRuntime(previous, next, deps.engine);
  });
}

function refuseCredentials(key: unknown) {
  if (key === SECURE_CREDENTIAL_STORE_KEY) throw new Error('This store key is not writable from the renderer.');
}

function closeUnwantedNotifications(previous: Config, next: Config, notifications: Notifications) {
  const before = normalizeNotificationSettings(previous?.notificationSettings);
  const after = normalizeNotificationSettings(next?.notificationSettings);
  const { Off } = TaskCompletionNotificationMode;
  // Only the step from on to off closes anything. Saving settings in which the mode was off
  // already leaves the notifications alone.
  if (before.taskCompletionNotificationMode !== Off && after.taskCompletionNotificationMode === Off) {
    notifications.clearAllCompletions('task completion notifications disabled');
  }
  if (before.permissionNotificationsEnabled && !after.permissionNotificationsEnabled) {
    notifications.closeWaitingNotifications(WaitingNotificationKind.Permission, 'permission notifications disabled');
  }
  if (before.questionNotificationsEnabled && !after.questionNotificationsEnabled) {
    notifications.closeWaitingNotifications(WaitingNotificationKind.Question, 'question notifications disabled');
  }
}

/** Settings without providers hold no keys: what a new user's window stores first must not restart the gateway. */
const withProviders = (config: Config) => ({ providers: {}, ...config });

async function bringToRuntime(previous: Config, next: Config, engine: EngineSettings) {
  // Compares by content: the normalized objects are turned into text, since two separately built
  // objects would never be equal by identity.
  const browserAccess = (config: Config) => JSON.stringify(normalizeBrowserWebAccessConfig(config?.browserWebAccess));
  const browserAccessChanged = browserAccess(previous) !== browserAccess(next);
  const proxyChanged = usesSystemProxy(previous) !== usesSystemProxy(next);

  const decision = classifyAppConfigChange(withProviders(previous), withProviders(next));
  // The listener in watchAppConfig answers this change with a sync that restarts the gateway.
  // Whatever else changed in the same write waits for that sync as well.
  if (decision.reasons.includes(PROXY_REASON) && engine.getPhase() === 'running') {
    console.log('[OpenClaw] Deferred app_config sync to the system proxy watcher.');
    return;
  }
  // A proxy reason gets this far only while the engine is not running. Taken alone it then calls
  // for no sync, whereas other reasons in the same decision still count.
  const { impact } = removeImpactDecisionReasons(decision, [PROXY_REASON]);
  if (impact === OpenClawConfigImpact.None && !browserAccessChanged) return;

  const restarts = impact === OpenClawConfigImpact.Restart;
  const result = await engine.syncOpenClawConfig({ reason: 'app-config-change', restartGatewayIfRunning: restarts });
  if (!result.success) {
    console.error('[OpenClaw] Failed to sync config after app_config update:', result.error);
    return;
  }
  // Covers the case where the sync was not asked to restart. For example, if only the browser
  // access changed and the impact is None, the configuration is synced without a restart and the
  // gateway is restarted here. With impact Restart, the sync has dealt with it. The phase is read
  // again because it may have changed during the sync, and the request does not wait for this
  // restart.
  if (browserAccessChanged && !proxyChanged && !restarts && engine.getPhase() === 'running') {
    console.log(`${gwDiagTs()} browser access settings changed, restarting gateway`);
    void engine.restartGateway('browser-access-settings-change');
  }
}
