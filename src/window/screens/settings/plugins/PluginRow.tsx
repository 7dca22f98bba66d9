/*
 * Draws one plug-in of the list with its state, version, source and buttons. The row itself holds
 * no state: each click goes to the parent through a callback, and the row changes only with new
 * props. The buttons for update, settings and uninstalling appear only where the plug-in's data
 * allows them.
 */
import type { PluginListItem, PluginUpdateInfo } from '@shared/plugins/records';
import { resolveLocalizedText, t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { ClampedText, classNames, IconButton, Switch } from '@window/widgets';
import { CircleArrowUp, Settings2, Trash2 } from 'lucide-react';

/**
 * The row looks up `plugin.source` here and takes a hit for granted, so a new source needs an
 * entry.
 */
const SOURCE_LABELS: Record<string, TextKey> = {
  npm: 'pluginsSourceNpm',
  clawhub: 'pluginsSourceClawhub',
  git: 'pluginsSourceGit',
  local: 'pluginsSourceLocal',
  openclaw: 'pluginsSourceOpenclaw',
};

interface PluginRowProps {
  plugin: PluginListItem;
  /**
   * Comes apart from `plugin` because the parent may hold a switch that is not saved yet.
   */
  isEnabled: boolean;
  /**
   * Its presence brings both the new version and the update button. With version 1.2.0 and a
   * `latestVersion` of 1.3.0, the row reads "v1.2.0 → v1.3.0".
   */
  update?: PluginUpdateInfo;
  /**
   * Gets back the same update the row was given, so the parent needs no second lookup. In
   * `PluginsSettings` this only opens the question.
   */
  onUpdate(update: PluginUpdateInfo): void;
  onConfigure(): void;
  onUninstall(): void;
  onToggle(enabled: boolean): void;
}

export function PluginRow(props: PluginRowProps) {
  const { plugin, isEnabled, update, onUpdate, onConfigure, onUninstall, onToggle } = props;
  const { pluginId, version, source, description, problem } = plugin;
  return (
    <li className="flex items-center gap-3 px-3 py-2.5">
      <span className={classNames('size-2 shrink-0 rounded-full', isEnabled ? 'bg-success' : 'bg-text-muted/50')} />
      <div className="min-w-0 flex-1">
        <div className="flex min-w-0 items-center gap-2">
          <span title={pluginId} className="truncate font-medium">
            {pluginId}
          </span>
          {version && <span className="shrink-0 text-small text-text-muted">v{version}</span>}
          {update && <span className="shrink-0 text-small text-primary">→ v{update.latestVersion}</span>}
          <span className="shrink-0 rounded-md bg-surface-hover px-1.5 py-0.5 text-small text-text-secondary">
            {t(SOURCE_LABELS[source]!)}
          </span>
        </div>
        {description && <ClampedText text={description} className="text-small text-text-secondary" />}
        {problem && <ClampedText text={resolveLocalizedText(problem)} className="text-small text-danger" />}
      </div>
      <div className="flex shrink-0 items-center gap-1">
        {update && (
          <IconButton label={t('pluginsUpdate')} size="small" onClick={() => onUpdate(update)}>
            <CircleArrowUp size={16} />
          </IconButton>
        )}
        {plugin.hasConfig && (
          <IconButton label={t('pluginsConfigTitle')} size="small" onClick={onConfigure}>
            <Settings2 size={16} />
          </IconButton>
        )}
        {plugin.canUninstall && (
          <IconButton label={t('pluginsUninstall')} size="small" onClick={onUninstall}>
            <Trash2 size={15} />
          </IconButton>
        )}
        <span className="ml-1.5 flex">
          <Switch label={t('pluginsEnable', { name: pluginId })} checked={isEnabled} onChange={onToggle} />
        </span>
      </div>
    </li>
  );
}
