/*
 * Shows four general settings: language, coding optimization, system proxy and database snapshots.
 * The language is read from useLanguage and set through i18nService, while the other three come
 * from the settings object that the owner passes in. The component keeps no state of its own, so a
 * switch moves when the owner hands down new settings.
 */
import { i18nService, type Language, t, useLanguage } from '@window/services/i18n';
import { SegmentedChoice, SettingRow, Switch } from '@window/widgets';
import type { AppSettings } from '../useAppSettings';

/** Each in its own language, so that everybody finds theirs. */
const LANGUAGES: { value: Language; label: string }[] = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: 'English' },
];

export function GeneralTab({ settings }: { settings: AppSettings }) {
  // Takes a partial configuration: the rows below pass just the field that they change.
  const { config, change } = settings;
  const language = useLanguage();
  // A missing sqliteAutoBackupEnabled shows as off, because the switch compares with true.
  return (
    <div className="divide-y">
      <SettingRow label={t('language')}>
        <SegmentedChoice
          label={t('language')}
          value={language}
          options={LANGUAGES}
          onChange={chosen => i18nService.setLanguage(chosen)}
        />
      </SettingRow>
      <SettingRow label={t('coworkCodingOptimization')} hint={t('codingOptimizationSettingHint')}>
        <Switch
          label={t('coworkCodingOptimization')}
          checked={settings.codingOptimization}
          onChange={settings.setCodingOptimization}
        />
      </SettingRow>
      <SettingRow label={t('useSystemProxy')} hint={t('useSystemProxyHint')}>
        <Switch
          label={t('useSystemProxy')}
          checked={config.useSystemProxy}
          onChange={useSystemProxy => change({ useSystemProxy })}
        />
      </SettingRow>
      <SettingRow label={t('databaseSnapshots')} hint={t('databaseSnapshotsHint')}>
        <Switch
          label={t('databaseSnapshots')}
          checked={config.sqliteAutoBackupEnabled === true}
          onChange={sqliteAutoBackupEnabled => change({ sqliteAutoBackupEnabled })}
        />
      </SettingRow>
    </div>
  );
}
