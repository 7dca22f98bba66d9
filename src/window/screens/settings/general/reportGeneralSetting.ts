import { reportAnalytics } from '@window/services/analytics';

/** Tells that one of the general switches is now on or off. */
export function reportGeneralSetting(settingName: string, isOn: boolean): void {
  void reportAnalytics({
    action: 'vudizizad_general_setting_changed',
    settingName,
    newValue: isOn,
    previousValue: !isOn,
  });
}
