/*
 * Applies the stored settings to the language, the proxy, the periodic snapshots, the title bar
 * and the tray menu. It does so once at the start, then the store's change listener compares old
 * with new settings and acts on the parts that differ. The title bar is the exception: each
 * notification refreshes it. A changed proxy goes first to the proxy preference and then to the
 * running engine.
 */
import { type Language, setLanguage } from '@main/ground/i18n';
import { gwDiagTs } from '@main/ground/localTime';
import { APP_CONFIG_KEY, type AppConfig } from '@shared/app/appConfig';
import type { SqliteStore } from '../../storage';
import type { ApplyProxyPreference } from './proxyPreference';
import type { EngineSettings } from './types';

type Config = Partial<AppConfig> | undefined;

export interface SettingsWatcherDeps {
  store: Pick<SqliteStore, 'get' | 'onDidChange'>;
  engine: EngineSettings;
  applyProxyPreference: ApplyProxyPreference;
  snapshots: { start(): Promise<void>; stop(): void };
  updateTitleBar(): void;
  updateTrayMenu(): void;
}

/**
 * Only a literal true counts as on. Missing settings, a missing field and other values mean off,
 * so a first write that leaves the field out is no change.
 */
export const usesSystemProxy = (config: Config) => config?.useSystemProxy === true;
const wantsSnapshots = (config: Config) => config?.sqliteAutoBackupEnabled === true;
const languageOf = (config: Config): Language => (config?.language === 'en' ? 'en' : 'zh');

/**
 * Brings the program in step with the stored settings, now and at every change, whoever makes it. Settles when the
 * proxy of the first settings is known: children inherit it.
 */
export async function watchAppConfig(deps: SettingsWatcherDeps): Promise<void> {
  const { store, engine, applyProxyPreference } = deps;
  let last = store.get<AppConfig>(APP_CONFIG_KEY) as Config;
  setLanguage(languageOf(last));
  const proxyApplied = applyProxyPreference(usesSystemProxy(last));
  if (wantsSnapshots(last)) startSnapshots(deps);

  store.onDidChange<AppConfig>(APP_CONFIG_KEY, (next, previous) => {
    // When the store reports no previous value, the settings seen last take its place.
    const before = previous ?? last;
    // This compares the raw values: going from no language to 'zh' counts as a change, though both
    // give 'zh', and costs just one more menu update.
    const languageChanged = next?.language !== last?.language;
    last = next;

    deps.updateTitleBar();
    if (languageChanged) {
      setLanguage(languageOf(next));
      deps.updateTrayMenu();
    }
    if (usesSystemProxy(before) !== usesSystemProxy(next)) {
      console.log(
        `${gwDiagTs()} proxy setting changed: ${usesSystemProxy(before)} -> ${usesSystemProxy(next)}, will restart gateway if running`,
      );
      void changeProxy(usesSystemProxy(next), applyProxyPreference, engine);
    }
    if (wantsSnapshots(before) === wantsSnapshots(next)) return;
    if (wantsSnapshots(next)) startSnapshots(deps);
    else deps.snapshots.stop();
  });
  // Awaited only after the listener is registered, so a change made while the proxy is being
  // applied is noticed too.
  await proxyApplied;
}

function startSnapshots({ snapshots }: SettingsWatcherDeps) {
  snapshots.start().catch(error => console.error('[SqliteBackup] Failed to enable periodic backup loop:', error));
}

async function changeProxy(useSystemProxy: boolean, apply: ApplyProxyPreference, engine: EngineSettings) {
  // The preference must be in place before the restart is requested. The phase is read after this
  // wait, so an engine that is no longer running by then is left alone.
  await apply(useSystemProxy);
  if (engine.getPhase() !== 'running') return;
  const result = await engine.syncOpenClawConfig({ reason: 'system-proxy-changed', restartGatewayIfRunning: true });
  if (!result.success) console.error('[OpenClaw] Failed to sync config after system proxy change:', result.error);
}
