/*
 * Connects the stored settings with the parts of the program that go by them, and opens the store
 * to the window's requests. `watchAppConfig` gets small adapters for the engine, the proxy, the
 * snapshots and the title bar, so it does not need to know the objects behind them. The same
 * `engine` adapter also serves the store requests.
 */
import type { Engine, SystemProxy } from '../../engine';
import { SqliteBackupManager } from '../../storage';
import type { Main } from '../main';
import { noNotifications } from '../notifications/types';
import { t } from '../texts';
import { createProxyPreference } from './proxyPreference';
import { watchAppConfig } from './settingsWatcher';
import { registerStoreRequests } from './storeRequests';

/** Lets the window read and write the settings, and the program go by them. Settles when children can be started. */
export function followSettings(
  { shell, store, bridge, mainWindow, onStop }: Main,
  proxy: SystemProxy,
  runtime: Engine,
): Promise<void> {
  const manager = runtime.getOpenClawEngineManager();
  // The methods are bound because they are called as members of this object and would otherwise
  // lose their own `this`. The phase is read from the manager at each call.
  const engine = {
    getPhase: () => manager.getStatus().phase,
    syncOpenClawConfig: runtime.syncOpenClawConfig.bind(runtime),
    restartGateway: manager.restartGateway.bind(manager),
  };
  const snapshots = new SqliteBackupManager(shell.app.paths.userData);
  // Ends the periodic loop at shutdown, whether or not the settings had started it.
  onStop('snapshots', () => snapshots.stopPeriodicBackupLoop());

  const followed = watchAppConfig({
    store,
    engine,
    applyProxyPreference: createProxyPreference(shell.net, proxy),
    snapshots: {
      // The database is passed as a function, so the loop asks the store for it when needed
      // instead of holding on to one handle.
      start: () => snapshots.startPeriodicBackupLoop(() => store.getDatabase()),
      stop: () => snapshots.stopPeriodicBackupLoop(),
    },
    updateTitleBar: () => mainWindow.updateTitleBarOverlay(),
    updateTrayMenu() {},
  });
  store.onUnreadableKept(key => {
    const message = t('settingsUnreadable', { key, file: store.getDbPath() });
    const title = t('settingsUnreadableTitle');
    // Nobody waits for this dialog, so its rejection is caught here; it would otherwise go
    // unhandled.
    shell.dialogs.message({ type: 'warning', title, message, buttons: ['OK'] }).catch(error => {
      console.warn('[Main] The dialog on unreadable settings was not shown:', error);
    });
  });
  registerStoreRequests({ bridge, store, engine, notifications: noNotifications, refreshEndpointsTestMode() {} });
  // Returned only after the requests are registered, so the window's store requests need not wait
  // for it to settle.
  return followed;
}
