/*
 * Lets the user pick how often dreaming runs, either from the presets or as a cron expression
 * typed by hand. The expression belongs to the parent and comes back through the callback; only
 * the custom mode is kept here, since an expression equal to a preset does not tell whether the
 * user wants the text field.
 */
import { t } from '@window/services/i18n';
import { Field, Select, TextInput } from '@window/widgets';
import { useEffect, useState } from 'react';
import { CUSTOM_VALUE, FREQUENCY_PRESETS, findPreset } from './rules/frequency';

interface AdvancedSettingsPanelProps {
  /** A cron expression. */
  frequency: string;
  onFrequencyChange(frequency: string): void;
}

export function AdvancedSettingsPanel({ frequency, onFrequencyChange }: AdvancedSettingsPanelProps) {
  // Presets match by exact text: "0 3 * * *" is one, the same expression with a trailing space is
  // not.
  const isPreset = !!findPreset(frequency);
  const [isCustom, setIsCustom] = useState(!isPreset);
  // Typing the expression of a preset ends the custom mode; choosing "custom" keeps the expression and the mode.
  useEffect(() => setIsCustom(!isPreset), [isPreset]);

  const handleSelect = (value: string) => {
    setIsCustom(value === CUSTOM_VALUE);
    // The custom option is no cron expression, so it must not reach the parent; picking it just
    // opens the text field with the current expression.
    if (value !== CUSTOM_VALUE) onFrequencyChange(value);
  };
  return (
    <section className="flex flex-col gap-4">
      <div>
        <h4 className="font-medium">{t('coworkDreamingSettingsTitle')}</h4>
        <p className="text-small text-text-muted">{t('coworkMemoryDreamingEnabledHint')}</p>
      </div>
      <Field label={t('coworkMemoryDreamingFrequency')} hint={t('coworkMemoryDreamingFrequencyHint')}>
        <Select
          value={isCustom ? CUSTOM_VALUE : frequency}
          options={[
            ...FREQUENCY_PRESETS.map(({ value, labelKey }) => ({ value: value as string, label: t(labelKey) })),
            { value: CUSTOM_VALUE, label: t('coworkMemoryDreamingFreqCustom') },
          ]}
          onChange={handleSelect}
        />
      </Field>
      {isCustom && (
        <Field label={t('coworkMemoryDreamingFreqCustom')}>
          <TextInput
            className="font-mono"
            value={frequency}
            placeholder={t('coworkMemoryDreamingFreqCustomPlaceholder')}
            onChange={event => onFrequencyChange(event.target.value)}
          />
        </Field>
      )}
    </section>
  );
}
