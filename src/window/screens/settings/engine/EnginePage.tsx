/*
 * Lets the user repair the engine and change how its sessions and jobs behave. The settings come
 * from useCoworkSettings, and each control passes just its own field to `change`. A repair runs
 * apart from them and reports its outcome through the settings dialog. The status card and the
 * user data section look after themselves.
 */
import type { OpenClawSessionPolicy } from '@shared/openclawEngine/bridge';
import { repairEngine } from '@window/services/engine/repair';
import { t } from '@window/services/i18n';
import { Button, Select, SettingRow, Spinner, Switch } from '@window/widgets';
import { useState } from 'react';
import { useSettingsDialog } from '../page';
import { useCoworkSettings } from '../useStoredSettings';
import { EngineStatusCard } from './EngineStatusCard';
import { UserData } from './UserData';

type KeepAlive = OpenClawSessionPolicy['keepAlive'];

/**
 * `satisfies` makes a new keep-alive value without a label a type error, while `as const` keeps
 * the exact text keys that t() needs. The order here is the order of the choices.
 */
const KEEP_ALIVE_LABELS = {
  '1d': 'sessionKeepAlive1d',
  '7d': 'sessionKeepAlive7d',
  '30d': 'sessionKeepAlive30d',
  '365d': 'sessionKeepAlive365d',
} as const satisfies Record<KeepAlive, string>;

export function EnginePage() {
  const { fail, notify, clearBanners } = useSettingsDialog();
  const [{ openClawSessionPolicy, skipMissedJobs, openClawHeartbeatEnabled }, change] = useCoworkSettings();
  const [isRepairing, setIsRepairing] = useState(false);

  const repair = async () => {
    // The button is only marked as disabled and can still be clicked, so a second repair has to be
    // stopped here.
    if (isRepairing) return;
    // Removes the outcome of an earlier repair, which would otherwise stand there while the new
    // one runs.
    clearBanners();
    setIsRepairing(true);
    const { success, message } = await repairEngine('settings_agent_engine');
    setIsRepairing(false);
    // The message is shown either way; success only decides whether it appears as a notice or as
    // an error.
    (success ? notify : fail)(message);
  };

  // Settings that were never stored show a default: '30d' for the sessions and on for both
  // switches. That is why the switches compare with false, as undefined has to count as on.
  return (
    <div className="flex flex-col gap-2 py-2">
      <EngineStatusCard />
      <div className="divide-y">
        <SettingRow label={t('openClawRepair')} hint={t('openClawRepairHint')}>
          <Button aria-disabled={isRepairing} icon={isRepairing && <Spinner />} onClick={repair}>
            {t(isRepairing ? 'openClawRepairing' : 'openClawRepairStart')}
          </Button>
        </SettingRow>
        <UserData />
        <SettingRow label={t('sessionKeepAlive')} hint={t('sessionKeepAliveHint')}>
          <Select<KeepAlive>
            label={t('sessionKeepAlive')}
            value={openClawSessionPolicy?.keepAlive ?? '30d'}
            options={(Object.keys(KEEP_ALIVE_LABELS) as KeepAlive[]).map(value => ({
              value,
              label: t(KEEP_ALIVE_LABELS[value]),
            }))}
            onChange={keepAlive => change({ openClawSessionPolicy: { keepAlive } })}
          />
        </SettingRow>
        <SettingRow label={t('skipMissedJobs')} hint={t('skipMissedJobsHint')}>
          <Switch
            label={t('skipMissedJobs')}
            checked={skipMissedJobs !== false}
            onChange={isSkipped => change({ skipMissedJobs: isSkipped })}
          />
        </SettingRow>
        <SettingRow label={t('heartbeats')} hint={t('heartbeatsHint')}>
          <Switch
            label={t('heartbeats')}
            checked={openClawHeartbeatEnabled !== false}
            onChange={isEnabled => change({ openClawHeartbeatEnabled: isEnabled })}
          />
        </SettingRow>
      </div>
    </div>
  );
}
