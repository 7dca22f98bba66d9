/*
 * Connects the stored cowork settings to the dreaming section and reports changes to analytics.
 * Values flow down from the settings hook, and each callback hands back just the one field that
 * changed.
 */
import type { CoworkConfig } from '@shared/cowork/records';
import { reportAnalytics } from '@window/services/analytics';
import { useCoworkSettings } from '../useStoredSettings';
import { DreamingSettingsSection } from './DreamingSettingsSection';
import { findPreset } from './rules/frequency';

export function DreamingPage() {
  // The defaults apply where a setting is undefined: switched off, and daily at 3:00.
  const [{ dreamingEnabled = false, dreamingFrequency = '0 3 * * *' }, change] = useCoworkSettings(reportDreaming);
  return (
    <DreamingSettingsSection
      dreamingEnabled={dreamingEnabled}
      dreamingFrequency={dreamingFrequency}
      onDreamingEnabledChange={dreamingEnabled => change({ dreamingEnabled })}
      onDreamingFrequencyChange={dreamingFrequency => change({ dreamingFrequency })}
    />
  );
}

function reportDreaming(before: Partial<CoworkConfig>, after: Partial<CoworkConfig>): void {
  const changedKeys = [
    before.dreamingEnabled !== after.dreamingEnabled && 'dreaming_enabled',
    before.dreamingFrequency !== after.dreamingFrequency && 'dreaming_frequency',
  ].filter(Boolean);
  // Settings that leave both dreaming fields alone send no event. If both differ, changedKeys
  // reads "dreaming_enabled,dreaming_frequency".
  if (changedKeys.length === 0) return;
  reportAnalytics({
    action: 'vudizizad_dreaming_setting_changed',
    changedKeys: changedKeys.join(','),
    dreamingEnabled: after.dreamingEnabled,
    frequencyType: findPreset(after.dreamingFrequency ?? '')?.type ?? 'custom',
  });
}
