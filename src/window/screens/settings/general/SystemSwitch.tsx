import { SettingRow, Switch } from '@window/widgets';
import { useRef, useState } from 'react';
import { useSettingsDialog } from '../page';
import { reportGeneralSetting } from './reportGeneralSetting';
import { useWheneverSeen } from './useWheneverSeen';

export interface SystemAnswer {
  success: boolean;
  /** What the system says now, if it says anything. */
  enabled?: boolean;
  /** Why it has refused. */
  problem: string;
}

interface SystemSwitchProps {
  /** For reports. */
  name: string;
  label: string;
  hint: string;
  /** Returns undefined if the system does not tell. */
  read(): Promise<boolean | undefined>;
  /** Never throws. */
  write(enabled: boolean): Promise<SystemAnswer>;
}

/** A switch whose state the system keeps. It applies at once, and shows what the system has made of it. */
export function SystemSwitch({ name, label, hint, read, write }: SystemSwitchProps) {
  const { fail, clearBanners } = useSettingsDialog();
  const [isOn, setIsOn] = useState(false);
  const isBusy = useRef(false);

  useWheneverSeen(async () => {
    const enabled = await read().catch(() => undefined);
    if (enabled !== undefined && !isBusy.current) setIsOn(enabled);
  });

  const change = async (wanted: boolean) => {
    if (isBusy.current) return;
    isBusy.current = true;
    clearBanners();
    const { success, enabled = success ? wanted : isOn, problem } = await write(wanted);
    isBusy.current = false;
    setIsOn(enabled);
    if (success) reportGeneralSetting(name, enabled, isOn);
    else fail(problem);
  };

  return (
    <SettingRow label={label} hint={hint}>
      <Switch label={label} checked={isOn} onChange={change} />
    </SettingRow>
  );
}
