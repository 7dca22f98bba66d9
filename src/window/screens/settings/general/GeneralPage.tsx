/*
 * Shows the general settings as a list of rows that apply at once. They have different keepers:
 * the language goes to i18nService, most switches to the app configuration through changeApp,
 * coding optimization to the cowork settings, and the system's own switches to the desktop bridge.
 * Changes of the app configuration also pass through reportAppSwitches, which compares the old
 * values with the new ones and reports the differences.
 */
import type { AppConfig } from '@shared/app/appConfig';
import { normalizeNotificationSettings } from '@shared/app/notificationSettings';
import { reportAnalytics } from '@window/services/analytics';
import { i18nService, type Language, t, useLanguage } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { SegmentedChoice, SettingRow, Switch } from '@window/widgets';
import { useAppSettings, useCoworkSettings } from '../useStoredSettings';
import { NotificationSettings } from './NotificationSettings';
import { reportGeneralSetting } from './reportGeneralSetting';
import { StartAtLogin } from './StartAtLogin';
import { SystemSwitch } from './SystemSwitch';
import { TempStorage } from './TempStorage';
import { WebConsole } from './WebConsole';

/** Each in its own language, so that everybody finds theirs. */
const LANGUAGES: { value: Language; label: string }[] = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: 'English' },
];

/**
 * Fields of the notification settings that are compared and reported one by one, under these
 * names.
 */
const NOTIFICATION_SETTINGS = [
  'taskCompletionNotificationMode',
  'permissionNotificationsEnabled',
  'questionNotificationsEnabled',
] as const;

export function GeneralPage() {
  // The callback gets the configuration before and after a change, so the rows themselves need not
  // report anything.
  const [app, changeApp] = useAppSettings(reportAppSwitches);
  // Without an account service the row for usage analytics is left out.
  const hasAccountService = useAppSelector(({ auth }) => auth.service !== null);
  // A value that was never stored counts as on.
  const [{ codingOptimizationEnabled = true }, changeCowork] = useCoworkSettings();
  const language = useLanguage();
  // The two optional switches treat a missing value differently: database snapshots are on just
  // for a stored true, usage analytics are off just for a stored false.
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
      <StartAtLogin />
      <SystemSwitch
        name="preventSleep"
        label={t('preventSleep')}
        hint={t('preventSleepHint')}
        setting={window.desktopBridge.preventSleep}
        describeFailure={() => t('preventSleepUpdateFailed')}
      />
      <NotificationSettings
        value={app.notificationSettings}
        onChange={notificationSettings => changeApp({ notificationSettings })}
      />
      <WebConsole />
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
      <TempStorage />
      {hasAccountService && (
        <SettingRow label={t('usageAnalytics')} hint={t('usageAnalyticsHint')}>
          <Switch
            label={t('usageAnalytics')}
            checked={app.usageAnalyticsEnabled !== false}
            onChange={usageAnalyticsEnabled => changeApp({ usageAnalyticsEnabled })}
          />
        </SettingRow>
      )}
    </div>
  );
}

function reportAppSwitches(before: AppConfig, after: AppConfig): void {
  for (const name of ['useSystemProxy', 'sqliteAutoBackupEnabled'] as const) {
    // Missing counts as false here, so a step from undefined to false is no change, and
    // reportGeneralSetting drops it.
    reportGeneralSetting(name, !!after[name], !!before[name]);
  }
  // Both sides are normalized before the comparison, so that a difference in how they are stored
  // is not taken for a choice of the user.
  const old = normalizeNotificationSettings(before.notificationSettings);
  const current = normalizeNotificationSettings(after.notificationSettings);
  for (const name of NOTIFICATION_SETTINGS) reportGeneralSetting(name, current[name], old[name]);
  // Nothing can be reported of the opposite: then no event leaves the program any more.
  if (before.usageAnalyticsEnabled === false && after.usageAnalyticsEnabled) {
    // Sent for a step from false to true. From undefined to true nothing is sent, since the switch
    // already stood at on.
    void reportAnalytics({ action: 'vudizizad_usage_analytics_enabled' });
  }
}
