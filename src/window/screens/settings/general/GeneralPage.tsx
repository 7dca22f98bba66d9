import { i18nService, type Language, t, useLanguage } from '@window/services/i18n';
import { SegmentedChoice, SettingRow, Switch } from '@window/widgets';
import { useAppSettings, useCoworkSettings } from '../useStoredSettings';

/** Each in its own language, so that everybody finds theirs. */
const LANGUAGES: { value: Language; label: string }[] = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: 'English' },
];

export function GeneralPage() {
  const [app, changeApp] = useAppSettings();
  const [{ codingOptimizationEnabled = true }, changeCowork] = useCoworkSettings();
  const language = useLanguage();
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
          checked={codingOptimizationEnabled}
          onChange={codingOptimizationEnabled => changeCowork({ codingOptimizationEnabled })}
        />
      </SettingRow>
      <SettingRow label={t('useSystemProxy')} hint={t('useSystemProxyHint')}>
        <Switch
          label={t('useSystemProxy')}
          checked={app.useSystemProxy}
          onChange={useSystemProxy => changeApp({ useSystemProxy })}
        />
      </SettingRow>
      <SettingRow label={t('databaseSnapshots')} hint={t('databaseSnapshotsHint')}>
        <Switch
          label={t('databaseSnapshots')}
          checked={app.sqliteAutoBackupEnabled === true}
          onChange={sqliteAutoBackupEnabled => changeApp({ sqliteAutoBackupEnabled })}
        />
      </SettingRow>
    </div>
  );
}
