/*
 * Puts the dreaming switch above three tabs and feeds them from one hook. The switch and the
 * schedule are owned by the parent, so a change travels up through the callbacks and returns as
 * props, from which the hook completes the status. The tabs receive that status or the diary and
 * load nothing themselves.
 */
import { t } from '@window/services/i18n';
import { SegmentedChoice, SettingRow, Switch } from '@window/widgets';
import { CircleAlert } from 'lucide-react';
import { useState } from 'react';
import { AdvancedMemorySignals } from './AdvancedMemorySignals';
import { AdvancedSettingsPanel } from './AdvancedSettingsPanel';
import { DiaryTab } from './DiaryTab';
import { SceneTab } from './SceneTab';
import { useDreaming } from './useDreaming';

interface DreamingSettingsSectionProps {
  /**
   * Both the switch and the hook follow this value; while it is false the hook starts no loading
   * on its own.
   */
  dreamingEnabled: boolean;
  /** A cron expression. */
  dreamingFrequency: string;
  onDreamingEnabledChange(enabled: boolean): void;
  onDreamingFrequencyChange(frequency: string): void;
}

type SubTab = 'scene' | 'diary' | 'advanced';

/** How the agent's memory is sorted while nobody works with it. */
export function DreamingSettingsSection(props: DreamingSettingsSectionProps) {
  const { dreamingEnabled, dreamingFrequency, onDreamingEnabledChange, onDreamingFrequencyChange } = props;
  // Only the chosen tab is mounted. Leaving one drops its local state, such as the selected diary
  // entry or the sort order of the waiting list.
  const [tab, setTab] = useState<SubTab>('scene');
  // Called here and not inside the tabs, so that status and diary outlive a change of tab and are
  // not loaded again by it.
  const { status, diary, isLoadingDiary, loadError, loadDiary } = useDreaming(dreamingEnabled, dreamingFrequency);
  // A load error is shown above whichever tab is open; an empty text means that there is none.
  return (
    <div className="flex flex-col gap-3 py-1">
      <SettingRow label={t('coworkDreamingHeaderTitle')} hint={t('coworkDreamingHeaderSubtitle')}>
        <Switch label={t('coworkDreamingHeaderTitle')} checked={dreamingEnabled} onChange={onDreamingEnabledChange} />
      </SettingRow>
      <div>
        <SegmentedChoice<SubTab>
          label={t('coworkMemoryTabDreaming')}
          value={tab}
          options={[
            { value: 'scene', label: t('coworkDreamingSubTabScene') },
            { value: 'diary', label: t('coworkDreamingSubTabDiary') },
            { value: 'advanced', label: t('coworkDreamingSubTabAdvanced') },
          ]}
          onChange={setTab}
        />
      </div>
      {loadError && (
        <p role="alert" className="flex items-center gap-2 rounded-lg bg-danger/8 px-3 py-2 text-danger">
          <CircleAlert size={15} />
          {loadError}
        </p>
      )}
      {tab === 'scene' && <SceneTab status={status} fallbackCron={dreamingFrequency} />}
      {tab === 'diary' && <DiaryTab diary={diary} isLoading={isLoadingDiary} onRefresh={loadDiary} />}
      {tab === 'advanced' && (
        <>
          <AdvancedSettingsPanel frequency={dreamingFrequency} onFrequencyChange={onDreamingFrequencyChange} />
          <AdvancedMemorySignals status={status} />
        </>
      )}
    </div>
  );
}
