/*
 * Shows the installed plug-ins and carries out what the user asks of them. `usePluginList`
 * supplies the list, `usePendingPlugins` holds the unsaved switches and settings, and the
 * component joins the two for each row. Uninstalling and updating first open a question, and only
 * its confirmation calls the desktop bridge. One plug-in's settings take the place of the whole
 * list, while the pending edits are held out here and so outlive the way back.
 */
import type { PluginUpdateInfo } from '@shared/plugins/records';
import { t } from '@window/services/i18n';
import { Button, ConfirmDialog, Spinner } from '@window/widgets';
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useSettingsDialog } from '../page';
import { reportPluginAction } from './analytics';
import { InstallDialog } from './InstallDialog';
import { PluginConfigPage } from './PluginConfigPage';
import { PluginRow } from './PluginRow';
import { usePendingPlugins } from './usePendingPlugins';
import { usePluginList } from './usePluginList';

/** Plug-ins come and go at once. Switches and settings wait for "Save". */
export function PluginsSettings() {
  const { fail, clearBanners } = useSettingsDialog();
  const list = usePluginList();
  // Missing until the list is loaded. The default spares the rows a check, but the text for an
  // empty list asks `list.plugins` itself, so it does not flash up during loading.
  const { plugins = [], detected } = list;
  const pending = usePendingPlugins(plugins, list.load);
  // The plug-in whose settings stand in place of the list.
  const [configured, setConfigured] = useState<string>();
  const [isAdding, setIsAdding] = useState(false);
  // The plug-in the user is being asked about, which is still installed.
  const [uninstalled, setUninstalled] = useState<string>();
  // The offer being confirmed, while `updating` below names the plug-in whose update is already
  // running.
  const [update, setUpdate] = useState<PluginUpdateInfo>();
  const [updating, setUpdating] = useState<string>();

  const uninstall = async (pluginId: string) => {
    // Closes the question before the wait, so it cannot be confirmed twice.
    setUninstalled(undefined);
    clearBanners();
    const answer = await window.desktopBridge.plugins.uninstall(pluginId);
    reportPluginAction('uninstall', answer.ok);
    if (!answer.ok) return fail(answer.error || t('pluginsUninstallFailed'));
    // Not reached after a failure, so a plug-in that is still there keeps its unsaved changes.
    pending.forget(pluginId);
    await list.load();
  };
  const carryOutUpdate = async ({ pluginId }: PluginUpdateInfo) => {
    setUpdate(undefined);
    // One update at a time, since `updating` has room for a single id. Another one confirmed
    // meanwhile is dropped, not queued, and has to be asked for again.
    if (updating) return;
    clearBanners();
    setUpdating(pluginId);
    const answer = await window.desktopBridge.plugins.update(pluginId);
    setUpdating(undefined);
    reportPluginAction('update', answer.ok, { updateCount: 1 });
    if (!answer.ok) return fail(answer.error || t('pluginsInstallFailed'));
    list.refresh();
  };

  // All hooks have to stand above this return, or their number would change between renders when a
  // plug-in's settings open.
  if (configured !== undefined) {
    return (
      <PluginConfigPage
        key={configured}
        pluginId={configured}
        initialConfig={pending.configOf(configured)}
        onBack={() => setConfigured(undefined)}
        onConfigLoaded={pending.rememberStored}
        onConfigChange={pending.changeConfig}
      />
    );
  }
  return (
    <div className="flex flex-col gap-4 py-2">
      <div className="flex items-center justify-between gap-3">
        <p className="text-text-secondary">{t('pluginsIntro')}</p>
        <Button icon={<Plus size={15} />} onClick={() => setIsAdding(true)}>
          {t('pluginsInstall')}
        </Button>
      </div>
      {updating && (
        <p role="status" className="flex items-center gap-2 text-text-secondary">
          <Spinner />
          {t('pluginsUpdating', { name: updating })}
        </p>
      )}
      {detected.length > 0 && (
        <div className="flex items-center justify-between gap-3 rounded-lg bg-surface px-3 py-2">
          <p className="min-w-0 text-text-secondary wrap-anywhere">
            {t('pluginsDetected', { names: detected.join(', ') })}
          </p>
          <Button size="small" onClick={list.takeOver}>
            {t('pluginsTakeOver')}
          </Button>
        </div>
      )}
      {list.plugins?.length === 0 && <p className="py-10 text-center text-text-muted">{t('pluginsEmpty')}</p>}
      {plugins.length > 0 && (
        <ul className="divide-y rounded-lg border">
          {plugins.map(plugin => (
            <PluginRow
              key={plugin.pluginId}
              plugin={plugin}
              isEnabled={pending.isEnabled(plugin)}
              update={list.updateOf(plugin.pluginId)}
              onUpdate={setUpdate}
              onConfigure={() => setConfigured(plugin.pluginId)}
              onUninstall={() => setUninstalled(plugin.pluginId)}
              onToggle={enabled => pending.toggle(plugin.pluginId, enabled)}
            />
          ))}
        </ul>
      )}
      {isAdding && <InstallDialog onInstalled={list.refresh} onClose={() => setIsAdding(false)} />}
      {update && (
        <ConfirmDialog
          title={t('pluginsUpdateTitle', { name: update.pluginId })}
          message={t('pluginsUpdateMessage', { version: update.latestVersion ?? '' })}
          confirmLabel={t('pluginsUpdate')}
          onConfirm={() => carryOutUpdate(update)}
          onCancel={() => setUpdate(undefined)}
        />
      )}
      {uninstalled !== undefined && (
        <ConfirmDialog
          title={t('pluginsUninstallTitle', { name: uninstalled })}
          message={t('pluginsUninstallMessage')}
          confirmLabel={t('pluginsUninstall')}
          isDangerous
          onConfirm={() => uninstall(uninstalled)}
          onCancel={() => setUninstalled(undefined)}
        />
      )}
    </div>
  );
}
