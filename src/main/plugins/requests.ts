/*
 * Connects the settings page to the plug-in manager and its store. Requests that only read are
 * answered straight from them. Those that install, remove, toggle or configure first make their
 * change and then have the runtime's configuration synced, which restarts a running gateway. Two
 * helpers keep that order: one for plain store writes, the other for installs and updates that
 * report progress to the page.
 */
import { type MainBridge, sendTo } from '@main/bridge';
import { errorText } from '@shared/errorText';
import { plugins as members } from '@shared/plugins/bridge';
import type { PluginInstallResult } from '@shared/plugins/records';
import type { Page } from '@shell/types';
import { checkPluginUpdates } from './checkUpdates';
import type { PluginManager } from './pluginManager';

export interface PluginRequestDeps {
  bridge: MainBridge;
  plugins: PluginManager;
  /** Never throws; the result contains errors. */
  syncOpenClawConfig(options: { reason: string; restartGatewayIfRunning: true }): Promise<unknown>;
}

/** What the settings page asks about plug-ins. The agent runtime has to restart for each change. */
export function registerPluginHandlers({ bridge, plugins, syncOpenClawConfig }: PluginRequestDeps): void {
  const { handle, answer, answerFrom } = bridge;
  const { store } = plugins.deps;
  const apply = (reason: string) => syncOpenClawConfig({ reason, restartGatewayIfRunning: true });
  // Runs the work before the sync, so the new configuration already contains the change. If the
  // work throws, no sync happens and the error becomes the answer, with the text in otherwise as a
  // fallback.
  const change = async (reason: string, otherwise: string, work: () => void) => {
    try {
      work();
      await apply(reason);
      return { ok: true } as const;
    } catch (error) {
      return { ok: false, error: errorText(error, otherwise) } as const;
    }
  };
  const install = async (
    page: Page,
    reason: string,
    work: (onProgress: (text: string) => void) => Promise<PluginInstallResult>,
  ) => {
    // Progress goes only to the page that asked for the install.
    const tell = (text: string) => sendTo(page, members.onInstallLog, text);
    const result = await work(tell);
    // A failed install or update ends here, so the gateway is not restarted for nothing.
    if (!result.ok) return result;
    tell('Syncing gateway config...\n');
    await apply(reason);
    tell('Gateway config synced.\n');
    return result;
  };

  handle(members.list, 'Failed to list plugins', () => ({ plugins: plugins.listPlugins() }));
  // Catches errors itself so that the answer still has a plugins list, though an empty one, next
  // to the error.
  answer(members.detect, () => {
    try {
      return { plugins: plugins.detectPluginsFromOpenClaw() };
    } catch (error) {
      console.error('[plugins:detect] error:', error);
      return { plugins: [], error: errorText(error, 'Failed to detect plugins') };
    }
  });
  // Changes the user's list without calling apply. The plug-ins taken over were already in the
  // runtime's directories or configuration.
  answer(members.sync, () => {
    try {
      return { synced: plugins.syncPluginsFromOpenClaw() };
    } catch (error) {
      console.error('[plugins:sync] error:', error);
      return { synced: [], error: errorText(error, 'Failed to sync plugins') };
    }
  });
  answerFrom(members.install, (page, params) =>
    install(page, 'plugin-install', onProgress => plugins.installPlugin(params, onProgress)),
  );
  answerFrom(members.update, (page, pluginId) =>
    install(page, 'plugin-update', onProgress => plugins.updatePlugin(pluginId, onProgress)),
  );
  answer(members.uninstall, async pluginId => {
    const result = await plugins.uninstallPlugin(pluginId);
    // Waits for the sync, so the page hears of the success only once the runtime's configuration
    // has been dealt with.
    if (result.ok) await apply('plugin-uninstall');
    return result;
  });
  answer(members.setEnabled, (pluginId, enabled) =>
    change('plugin-toggle', 'Failed to toggle plugin', () => store.setUserPluginEnabled(pluginId, enabled)),
  );
  // A plug-in without settings gives schema null rather than undefined.
  handle(members.getConfigSchema, 'Failed to get config schema', pluginId => ({
    schema: plugins.getPluginConfigSchema(pluginId) ?? null,
    config: store.getUserPluginConfig(pluginId),
  }));
  answer(members.saveConfig, (pluginId, config) =>
    change('plugin-config', 'Failed to save plugin config', () => store.setUserPluginConfig(pluginId, config)),
  );
  answer(members.batchSave, async ({ toggles = [], configs = [] }) => {
    // Nothing to save means no restart either. A missing list counts as empty.
    if (toggles.length + configs.length === 0) return { ok: true };
    // All writes share one sync: two toggles and three configs make five writes but a single
    // restart, where separate requests would cause five.
    return change('plugin-batch-save', 'Failed to batch save plugin changes', () => {
      for (const { pluginId, enabled } of toggles) store.setUserPluginEnabled(pluginId, enabled);
      for (const { pluginId, config } of configs) store.setUserPluginConfig(pluginId, config);
    });
  });
  handle(members.checkUpdates, 'Failed to check plugin updates', async pluginIds => ({
    updates: await checkPluginUpdates(plugins.deps, pluginIds),
  }));
}
