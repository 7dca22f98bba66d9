/*
 * Edits when the user is notified: on completed tasks, on permission requests and on questions.
 * The stored value is normalized for display, and a change to one field is merged into the whole,
 * normalized again and handed to onChange; nothing is kept here. On macOS and Windows a further
 * row opens the notification settings of the system, and its failures go to the banners of the
 * dialog.
 */
import type { AppConfig } from '@shared/app/appConfig';
import { normalizeNotificationSettings, TaskCompletionNotificationMode } from '@shared/app/notificationSettings';
import { t } from '@window/services/i18n';
import { Button, SegmentedChoice, SettingRow, Switch } from '@window/widgets';
import { useSettingsDialog } from '../page';

interface NotificationSettingsProps {
  /**
   * As it is stored; the component normalizes it before use.
   */
  value: AppConfig['notificationSettings'];
  onChange(value: AppConfig['notificationSettings']): void;
}

export function NotificationSettings({ value, onChange }: NotificationSettingsProps) {
  const settings = normalizeNotificationSettings(value);
  // The owner gets the complete settings, not just the changed field. Turning questions off, for
  // example, passes on the completion mode and the permission switch as they are displayed.
  const change = (wanted: Partial<typeof settings>) =>
    onChange(normalizeNotificationSettings({ ...settings, ...wanted }));
  // Elsewhere there is no page of the system that we could open.
  const hasSystemSettings = ['darwin', 'win32'].includes(window.desktopBridge.platform);
  return (
    <>
      <SettingRow label={t('notifyCompletion')}>
        <SegmentedChoice
          label={t('notifyCompletion')}
          value={settings.taskCompletionNotificationMode}
          options={[
            { value: TaskCompletionNotificationMode.Always, label: t('notifyAlways') },
            { value: TaskCompletionNotificationMode.Unfocused, label: t('notifyUnfocused') },
            { value: TaskCompletionNotificationMode.Off, label: t('notifyNever') },
          ]}
          onChange={taskCompletionNotificationMode => change({ taskCompletionNotificationMode })}
        />
      </SettingRow>
      <SettingRow label={t('notifyPermission')}>
        <Switch
          label={t('notifyPermission')}
          checked={settings.permissionNotificationsEnabled}
          onChange={permissionNotificationsEnabled => change({ permissionNotificationsEnabled })}
        />
      </SettingRow>
      <SettingRow label={t('notifyQuestion')}>
        <Switch
          label={t('notifyQuestion')}
          checked={settings.questionNotificationsEnabled}
          onChange={questionNotificationsEnabled => change({ questionNotificationsEnabled })}
        />
      </SettingRow>
      {hasSystemSettings && <SystemNotificationSettings />}
    </>
  );
}

/**
 * A component of its own, so that the dialog's banners are used just where this row is shown.
 */
function SystemNotificationSettings() {
  const { fail, clearBanners } = useSettingsDialog();
  const open = async () => {
    clearBanners();
    const answer = await window.desktopBridge.appInfo.openSystemNotificationSettings();
    // With || an empty error text also gives way to the general message, so the banner has
    // something to say.
    if (!answer.success) fail(answer.error || t('systemNotificationSettingsFailed'));
  };
  return (
    <SettingRow label={t('systemNotificationSettings')} hint={t('systemNotificationSettingsHint')}>
      <Button onClick={open}>{t('openSystemSettings')}</Button>
    </SettingRow>
  );
}
