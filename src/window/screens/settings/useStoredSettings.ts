import type { AppConfig } from '@shared/app/appConfig';
import { isSameJson } from '@shared/json';
import { configService } from '@window/services/config';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { onWindowEvent } from '@window/services/windowEvents';
import type { CoworkState } from '@window/state/cowork';
import { useAppSelector } from '@window/state/store';
import { useEffect, useState } from 'react';
import { usePendingChange } from './page';

/**
 * The application's settings, with what a page has changed of them. The changes wait for "Save". `onSaved` takes the
 * settings as they were before and after.
 */
export function useAppSettings(onSaved?: (before: AppConfig, after: AppConfig) => void) {
  // Read after a successful write only: the service also holds what it failed to write.
  const [stored, setStored] = useState(configService.getConfig);
  useEffect(() => onWindowEvent('config-updated', () => setStored(configService.getConfig())), []);
  return useEdits<AppConfig>(stored, async changes => {
    await configService.updateConfig(changes);
    onSaved?.(stored, { ...stored, ...changes });
  });
}

type CoworkSettings = CoworkState['config'];

/** The settings of the agents, in the same way. `onSaved` takes them as they were before and after. */
export function useCoworkSettings(onSaved?: (before: CoworkSettings, after: CoworkSettings) => void) {
  const stored = useAppSelector(({ cowork }) => cowork.config);
  return useEdits<CoworkSettings>(stored, async changes => {
    const { openClawSessionPolicy: policy, ...config } = changes;
    const isStored =
      (!policy || (await coworkService.updateSessionPolicy(policy))) &&
      (Object.keys(config).length === 0 || (await coworkService.updateConfig(config)));
    if (!isStored) throw new Error(t('agentSettingsRefused'));
    onSaved?.(stored, { ...stored, ...changes });
  });
}

interface Edit {
  value: unknown;
  /** What was stored when the field was edited. */
  stored: unknown;
}

function useEdits<Settings extends object>(stored: Settings, save: (changes: Partial<Settings>) => Promise<void>) {
  const [edits, setEdits] = useState<Partial<Record<keyof Settings, Edit>>>({});
  // An edit lasts until another value is stored for its field, by this save or by somebody else.
  const changes = Object.fromEntries(
    (Object.entries(edits) as [keyof Settings, Edit][])
      .filter(([name, edit]) => isSameJson(edit.stored, stored[name]) && !isSameJson(edit.value, edit.stored))
      .map(([name, { value }]) => [name, value]),
  ) as Partial<Settings>;
  usePendingChange(Object.keys(changes).length > 0, () => save(changes));

  const change = (wanted: Partial<Settings>) => {
    const names = Object.keys(wanted) as (keyof Settings)[];
    const added = names.map(name => [name, { value: wanted[name], stored: stored[name] }]);
    setEdits(edits => ({ ...edits, ...Object.fromEntries(added) }));
  };
  return [{ ...stored, ...changes } as Settings, change] as const;
}
