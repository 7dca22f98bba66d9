/*
 * Loads one plug-in's settings with their schema and lets the user edit them in a form made from
 * it. Nothing is stored here: the loaded settings, and after each edit the whole changed config,
 * go up to the parent. The plug-in is read only when the page mounts, so the parent has to give
 * the page a new `key` for another plug-in.
 */
import type { PluginConfig, PluginConfigSchema } from '@shared/plugins/records';
import { t } from '@window/services/i18n';
import { IconButton, SchemaForm } from '@window/widgets';
import { ArrowLeft } from 'lucide-react';
import { useEffect, useState } from 'react';
import { deepSet } from './deepSet';

interface PluginConfigPageProps {
  pluginId: string;
  /** What was changed and not saved yet. */
  initialConfig?: PluginConfig;
  onBack(): void;
  onConfigLoaded(pluginId: string, config: PluginConfig): void;
  onConfigChange(pluginId: string, config: PluginConfig): void;
}

/**
 * Unset while loading. A `schema` of `null` is a valid answer and not an error: the page then says
 * that there is nothing to set.
 */
type Loaded = { schema: PluginConfigSchema | null } | { error: string };

/** The settings of one plug-in, as its schema describes them. */
export function PluginConfigPage(props: PluginConfigPageProps) {
  const { pluginId, initialConfig, onBack, onConfigLoaded, onConfigChange } = props;
  const [loaded, setLoaded] = useState<Loaded>();
  const [config, setConfig] = useState<PluginConfig>(initialConfig ?? {});

  // biome-ignore lint/correctness/useExhaustiveDependencies: loaded once, or the fields would lose the focus with each key
  useEffect(() => {
    const load = async () => {
      const answer = await window.desktopBridge.plugins.getConfigSchema(pluginId);
      if (!answer.success) return setLoaded({ error: answer.error || t('pluginsConfigLoadError') });
      const stored = answer.config ?? {};
      // Unsaved edits win over the stored settings in the fields, yet the parent still gets the
      // stored ones below.
      if (!initialConfig) setConfig(stored);
      onConfigLoaded(pluginId, stored);
      // Comes last because the form appears with the schema and each edit builds on `config`.
      // Shown any earlier, the form could start an edit from an empty object.
      setLoaded({ schema: answer.schema });
    };
    load().catch(() => setLoaded({ error: t('pluginsConfigLoadError') }));
  }, []);

  const change = (path: string, value: unknown) => {
    const changed = deepSet(config, path, value);
    setConfig(changed);
    onConfigChange(pluginId, changed);
  };

  return (
    <section className="flex flex-col gap-4 py-2">
      <header className="flex items-center gap-2">
        <IconButton label={t('back')} size="small" data-autofocus onClick={onBack}>
          <ArrowLeft size={16} />
        </IconButton>
        <div className="min-w-0">
          <h4 className="font-medium">{t('pluginsConfigTitle')}</h4>
          <p className="truncate text-small text-text-muted">{pluginId}</p>
        </div>
      </header>
      {!loaded && <p className="text-text-muted">{t('loading')}</p>}
      {loaded && 'error' in loaded && (
        <p role="alert" className="text-danger">
          {loaded.error}
        </p>
      )}
      {loaded && 'schema' in loaded && !loaded.schema && (
        <p className="text-text-muted">{t('pluginsConfigNoSchema')}</p>
      )}
      {loaded && 'schema' in loaded && loaded.schema && (
        <SchemaForm
          schema={loaded.schema.configSchema}
          hints={loaded.schema.uiHints}
          value={config}
          onChange={change}
        />
      )}
    </section>
  );
}
