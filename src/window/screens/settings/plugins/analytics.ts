/*
 * Reports plugin events of the settings to analytics. One function describes a single action and
 * its outcome, the other sums up a saved batch as counts, without plugin ids or configuration
 * values. Both pass one flat record to reportAnalytics and return nothing.
 */
import type { PluginPendingChanges } from '@shared/plugins/records';
import { reportAnalytics } from '@window/services/analytics';

interface ActionOptions {
  hasRegistry?: boolean;
  hasVersion?: boolean;
  installSource?: string;
  detectedCount?: number;
  updateCount?: number;
}

export function reportPluginAction(actionType: string, isDone: boolean, options: ActionOptions = {}): void {
  console.debug('[PluginsSettings] reporting plugin action analytics');
  const result = isDone ? 'success' : 'failed';
  reportAnalytics({ action: 'vudizizad_plugin_action', source: 'plugins_settings', actionType, result, ...options });
}

export function reportPluginsSaved({ toggles = [], configs = [] }: PluginPendingChanges): void {
  // A length of 0 is falsy and drops out: two toggles and no configs give "toggle", both kinds
  // give "toggle,config".
  const changedKeys = [toggles.length && 'toggle', configs.length && 'config'].filter(Boolean).join(',');
  const enabledToggleCount = toggles.filter(({ enabled }) => enabled).length;
  reportAnalytics({
    action: 'vudizizad_plugin_settings_saved',
    changedKeys,
    configCount: configs.length,
    toggleCount: toggles.length,
    enabledToggleCount,
    disabledToggleCount: toggles.length - enabledToggleCount,
  });
}
