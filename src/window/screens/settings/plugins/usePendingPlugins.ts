/*
 * Keeps edited switches and configurations in component state until the settings are saved. The
 * edits are compared with the listed plug-ins and the remembered stored configurations, and just
 * the differences count as a pending change. A save sends them in one batch, reports them and
 * makes the saved configurations the new basis for comparison.
 */
import { isSameJson } from '@shared/json';
import type { PluginConfig, PluginListItem, PluginPendingChanges } from '@shared/plugins/records';
import { t } from '@window/services/i18n';
import { useState } from 'react';
import { usePendingChange } from '../page';
import { reportPluginsSaved } from './analytics';

/** Switches and settings wait for "Save", because each change restarts the agent runtime. */
export function usePendingPlugins(plugins: PluginListItem[], onSaved: () => void) {
  const [toggles, setToggles] = useState<Record<string, boolean>>({});
  const [configs, setConfigs] = useState<Record<string, PluginConfig>>({});
  const [storedConfigs, setStoredConfigs] = useState<Record<string, PluginConfig>>({});

  // A switch turned on and then off again equals the listed value and is left out. A configuration
  // without a remembered stored one is compared with an empty object.
  const changes: Required<PluginPendingChanges> = {
    toggles: plugins
      .filter(({ pluginId, enabled }) => toggles[pluginId] !== undefined && toggles[pluginId] !== enabled)
      .map(({ pluginId }) => ({ pluginId, enabled: toggles[pluginId]! })),
    configs: Object.entries(configs)
      .filter(([pluginId, config]) => !isSameJson(config, storedConfigs[pluginId] ?? {}))
      .map(([pluginId, config]) => ({ pluginId, config })),
  };

  usePendingChange(changes.toggles.length + changes.configs.length > 0, async () => {
    const answer = await window.desktopBridge.plugins.batchSave(changes);
    // Thrown before any state is touched, so the edits stay pending after a refused save.
    if (!answer.ok) throw new Error(answer.error || t('pluginsSaveFailed'));
    reportPluginsSaved(changes);
    setStoredConfigs({ ...storedConfigs, ...configs });
    // The toggles are kept: they stop counting as changes once the list that is passed in has the
    // same values.
    setConfigs({});
    onSaved();
  });

  return {
    isEnabled: ({ pluginId, enabled }: PluginListItem) => toggles[pluginId] ?? enabled,
    toggle: (pluginId: string, enabled: boolean) => setToggles({ ...toggles, [pluginId]: enabled }),
    configOf: (pluginId: string) => configs[pluginId],
    changeConfig: (pluginId: string, config: PluginConfig) => setConfigs({ ...configs, [pluginId]: config }),
    // The updater form keeps the results of several calls between two renders, where a spread of
    // the captured record would keep the last one only.
    rememberStored: (pluginId: string, config: PluginConfig) =>
      setStoredConfigs(stored => ({ ...stored, [pluginId]: config })),
    // Drops both kinds of edits of one plug-in, so that a later save does not send them.
    forget(pluginId: string) {
      const { [pluginId]: _toggle, ...otherToggles } = toggles;
      const { [pluginId]: _config, ...otherConfigs } = configs;
      setToggles(otherToggles);
      setConfigs(otherConfigs);
    },
  };
}
