import type { IpcResult } from '@shared/bridge/result';
import { errorText } from '@shared/errorText';
import { t } from '@window/services/i18n';
import { SettingRow, Switch } from '@window/widgets';
import { useRef, useState } from 'react';
import { useSettingsDialog } from '../page';
import { reportGeneralSetting } from './reportGeneralSetting';
import { useWheneverSeen } from './useWheneverSeen';

interface SystemAnswer {
  success: boolean;
  /** What the system says now, if it says anything. */
  enabled?: boolean;
  error?: string;
}

interface SystemSwitchProps<Answer extends SystemAnswer> {
  /** For reports. */
  name: string;
  label: string;
  hint?: string;
  setting: {
    get(): Promise<IpcResult<{ enabled: boolean }>>;
    set(enabled: boolean): Promise<Answer>;
  };
  /** Without an answer the request itself has failed. */
  describeFailure(answer?: Answer): string;
}

/** A switch whose state the system keeps. It applies at once, and shows what the system has made of it. */
export function SystemSwitch<Answer extends SystemAnswer>(props: SystemSwitchProps<Answer>) {
  const { name, label, hint, setting, describeFailure } = props;
  const { fail, clearBanners } = useSettingsDialog();
  const [isOn, setIsOn] = useState(false);
  const isBusy = useRef(false);
  /** Beginnings and ends of changes. What was read before one of them may be out of date. */
  const turns = useRef(0);

  useWheneverSeen(async () => {
    const { current } = turns;
    const answer = await setting.get();
    if (answer.success && current === turns.current) setIsOn(answer.enabled);
  });

  const request = async (wanted: boolean) => {
    const answer = await setting.set(wanted);
    const { success, enabled = success ? wanted : isOn, error } = answer;
    setIsOn(enabled);
    if (success) return reportGeneralSetting(name, enabled, isOn);
    const message = describeFailure(answer);
    fail(error ? t('labelled', { label: message, value: error }) : message);
  };
  const change = async (wanted: boolean) => {
    if (isBusy.current) return;
    isBusy.current = true;
    turns.current += 1;
    clearBanners();
    await request(wanted).catch(error => {
      console.error(`[Renderer][Settings] the request to change ${name} failed: ${errorText(error)}`);
      fail(describeFailure());
    });
    turns.current += 1;
    isBusy.current = false;
  };

  return (
    <SettingRow label={label} hint={hint}>
      <Switch label={label} checked={isOn} onChange={change} />
    </SettingRow>
  );
}
