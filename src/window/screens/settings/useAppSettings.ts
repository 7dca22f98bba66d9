import type { AppConfig } from '@shared/app/appConfig';
import { configService } from '@window/services/config';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { applyTypographyPreferences } from '@window/services/typography';
import { useAppSelector } from '@window/state/store';
import { useEffect, useState } from 'react';

export type AppSettings = ReturnType<typeof useAppSettings>;

/** The settings of the general and the appearance page, with what was changed there and waits for the save. */
export function useAppSettings() {
  const [changes, setChanges] = useState<Partial<AppConfig>>({});
  const config: AppConfig = { ...configService.getConfig(), ...changes };
  const coworkConfig = useAppSelector(state => state.cowork.config);
  const [codingOptimization, setCodingOptimization] = useState<boolean>();

  // What was changed elsewhere meanwhile counts.
  // biome-ignore lint/correctness/useExhaustiveDependencies: any change of the record does
  useEffect(() => setCodingOptimization(undefined), [coworkConfig]);
  // Sizes that were tried and not saved.
  useEffect(() => () => applyTypographyPreferences(configService.getConfig()), []);

  return {
    config,
    changes,
    change: (change: Partial<AppConfig>) => setChanges({ ...changes, ...change }),
    /** Shows the size at once. */
    changeFontSize: (change: Pick<AppConfig, 'uiFontSize' | 'codeFontSize'>) => {
      setChanges({ ...changes, ...change });
      applyTypographyPreferences({ ...config, ...change });
    },

    codingOptimization: codingOptimization ?? coworkConfig.codingOptimizationEnabled ?? true,
    setCodingOptimization,
    /** It lies among the settings of the agents, which are stored apart. */
    saveCodingOptimization: async () => {
      if (codingOptimization === undefined) return;
      const isStored = await coworkService.updateConfig({ codingOptimizationEnabled: codingOptimization });
      if (!isStored) throw new Error(t('coworkCodingOptimizationUpdateFailed'));
    },
  };
}
