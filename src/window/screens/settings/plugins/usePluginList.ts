import type { PluginListItem, PluginUpdateInfo } from '@shared/plugins/records';
import { t } from '@window/services/i18n';
import { useEffect, useState } from 'react';
import { useSettingsDialog } from '../page';
import { reportPluginAction } from './analytics';

/** The user's plug-ins, their updates, and those that came into the agent runtime without the program. */
export function usePluginList() {
  const { fail } = useSettingsDialog();
  const [plugins, setPlugins] = useState<PluginListItem[]>();
  const [updates, setUpdates] = useState<PluginUpdateInfo[]>([]);
  const [detected, setDetected] = useState<string[]>([]);
  const bridge = window.desktopBridge.plugins;

  const load = async () => {
    const answer = await bridge.list();
    if (answer.success) setPlugins(answer.plugins);
    else fail(answer.error || t('pluginsLoadFailed'));
  };
  const checkUpdates = async () => {
    const answer = await bridge.checkUpdates();
    if (answer.success) setUpdates(answer.updates.filter(({ hasUpdate }) => hasUpdate));
  };
  const refresh = () => {
    void load();
    void checkUpdates();
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: loaded when the page opens
  useEffect(() => {
    refresh();
    void bridge.detect().then(found => setDetected(found.plugins));
    // Also says that the reasons why tools are missing have changed.
    return window.desktopBridge.mcp.onChanged(() => void load());
  }, []);

  return {
    plugins,
    detected,
    refresh,
    load,
    updateOf: (id: string) => updates.find(({ pluginId }) => pluginId === id),
    async takeOver() {
      const { synced, error } = await bridge.sync();
      reportPluginAction('sync', !error, { detectedCount: detected.length });
      if (error) return fail(error);
      setDetected(detected.filter(id => !synced.includes(id)));
      await load();
    },
  };
}
