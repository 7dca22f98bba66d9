import { reportAnalytics } from '@window/services/analytics';

/** Tells that one of the general settings now has another value. */
export function reportGeneralSetting<Value extends boolean | string>(
  settingName: string,
  newValue: Value,
  previousValue: Value,
): void {
  if (newValue === previousValue) return;
  void reportAnalytics({ action: 'vudizizad_general_setting_changed', settingName, newValue, previousValue });
}
