/*
 * Shows the switches for memory and for searching by embeddings, with the provider fields visible
 * while embeddings are on. Values come from the stored settings laid over the defaults here, and
 * each control hands back just the field it changes. The reporting function is given to the
 * settings hook, and it compares two states of the settings and sends one usage event for the
 * fields that differ. Texts the user typed are reduced to whether they are filled in.
 */
import type { CoworkConfig } from '@shared/cowork/records';
import { EMBEDDING_PROVIDERS } from '@shared/memory/embeddingProviders';
import { reportAnalytics } from '@window/services/analytics';
import { t } from '@window/services/i18n';
import { Field, SecretInput, Select, SettingRow, Switch, TextInput } from '@window/widgets';
import { Slider } from 'radix-ui';
import { useCoworkSettings } from '../useStoredSettings';

/**
 * Turns the table of names by provider id into the value and label pairs that the select takes.
 */
const PROVIDERS = Object.entries(EMBEDDING_PROVIDERS).map(([value, label]) => ({ value, label }));

/**
 * Used for drawing and for reporting alike, so that an absent field means the same in both.
 * `satisfies` checks the values against the config but keeps the exact set of keys, which
 * `REPORTED` must then cover: a field added here without a reported name is a type error.
 */
const DEFAULTS = {
  memoryEnabled: true,
  memoryLlmJudgeEnabled: false,
  embeddingEnabled: false,
  embeddingProvider: 'openai',
  embeddingModel: '',
  embeddingRemoteBaseUrl: '',
  embeddingRemoteApiKey: '',
  embeddingVectorWeight: 0.7,
} satisfies Partial<CoworkConfig>;

/** How each field is called in the usage event. */
const REPORTED: Record<keyof typeof DEFAULTS, string> = {
  memoryEnabled: 'memory_enabled',
  memoryLlmJudgeEnabled: 'llm_judge_enabled',
  embeddingEnabled: 'embedding_enabled',
  embeddingProvider: 'embedding_provider',
  embeddingModel: 'embedding_model',
  embeddingRemoteBaseUrl: 'embedding_base_url',
  embeddingRemoteApiKey: 'embedding_api_key',
  embeddingVectorWeight: 'embedding_vector_weight',
};

/** Whether agents remember, and how they search their notes. */
export function MemorySettings() {
  // The function is declared at the end of the module and hoisted. It keeps the same identity
  // across renders because it needs nothing from the component.
  const [stored, change] = useCoworkSettings(reportMemorySettings);
  // The order matters: stored values come last and win over the defaults.
  const settings = { ...DEFAULTS, ...stored };
  return (
    <div className="divide-y border-t">
      <SettingRow label={t('coworkMemoryEnabled')} hint={t('coworkMemoryEnabledHint')}>
        <Switch
          label={t('coworkMemoryEnabled')}
          checked={settings.memoryEnabled}
          onChange={memoryEnabled => change({ memoryEnabled })}
        />
      </SettingRow>
      <div>
        <SettingRow label={t('embeddingEnabled')} hint={t('embeddingEnabledHint')}>
          <Switch
            label={t('embeddingEnabled')}
            checked={settings.embeddingEnabled}
            onChange={embeddingEnabled => change({ embeddingEnabled })}
          />
        </SettingRow>
        {settings.embeddingEnabled && (
          <div className="grid gap-4 pb-4 sm:grid-cols-2">
            <Field label={t('embeddingProvider')}>
              <Select
                value={settings.embeddingProvider}
                options={PROVIDERS}
                onChange={embeddingProvider => change({ embeddingProvider })}
              />
            </Field>
            <Field label={t('embeddingModel')} hint={!settings.embeddingModel.trim() && t('embeddingModelHint')}>
              <TextInput
                value={settings.embeddingModel}
                onChange={event => change({ embeddingModel: event.target.value })}
              />
            </Field>
            <Field label={t('embeddingRemoteApiKey')}>
              <SecretInput
                value={settings.embeddingRemoteApiKey}
                onChange={event => change({ embeddingRemoteApiKey: event.target.value })}
              />
            </Field>
            <Field label={t('embeddingRemoteBaseUrl')}>
              <TextInput
                value={settings.embeddingRemoteBaseUrl}
                placeholder={t('embeddingRemoteBaseUrlPlaceholder')}
                onChange={event => change({ embeddingRemoteBaseUrl: event.target.value })}
              />
            </Field>
            <VectorWeight
              value={settings.embeddingVectorWeight}
              onChange={embeddingVectorWeight => change({ embeddingVectorWeight })}
            />
          </div>
        )}
      </div>
    </div>
  );
}

/**
 * A slider from 0 to 1 in steps of 0.1. Radix works with a list of thumbs, so the single number is
 * wrapped on the way in and taken out of the list again on the way out.
 */
function VectorWeight({ value, onChange }: { value: number; onChange(value: number): void }) {
  return (
    <div className="sm:col-span-2">
      <span className="font-medium">{t('embeddingVectorWeight')}</span>
      <Slider.Root
        value={[value]}
        max={1}
        step={0.1}
        onValueChange={([to]) => onChange(to!)}
        className="relative mt-2 flex h-5 touch-none items-center"
      >
        <Slider.Track className="relative h-1 flex-1 rounded-full bg-text-muted/35">
          <Slider.Range className="absolute h-full rounded-full bg-primary" />
        </Slider.Track>
        <Slider.Thumb
          aria-label={t('embeddingVectorWeight')}
          className="block size-4 rounded-full border-2 border-primary bg-surface-raised"
        />
      </Slider.Root>
      <div aria-hidden="true" className="flex justify-between text-caption text-text-muted">
        <span>{t('embeddingVectorWeightWords')}</span>
        <span>{t('embeddingVectorWeightMeaning')}</span>
      </div>
    </div>
  );
}

/**
 * Sends nothing if no listed field differs. Turning embeddings on and moving the weight from 0.7
 * to 0.5 gives one event whose changed keys are "embedding_enabled,embedding_vector_weight".
 */
function reportMemorySettings(before: Partial<CoworkConfig>, after: Partial<CoworkConfig>): void {
  // Both sides get the defaults, so storing a default for the first time is no change: `{}` and `{
  // memoryEnabled: true }` compare as equal.
  const [old, current] = [
    { ...DEFAULTS, ...before },
    { ...DEFAULTS, ...after },
  ];
  // Plain comparison is enough as long as the fields are booleans, strings and numbers. A list or
  // an object would count as changed whenever it was rebuilt.
  const changed = (Object.keys(REPORTED) as (keyof typeof REPORTED)[]).filter(name => old[name] !== current[name]);
  if (changed.length === 0) return;
  // These are sent with their values. The model, address and key are left out here on purpose and
  // appear below just as flags.
  const { memoryEnabled, memoryLlmJudgeEnabled, embeddingEnabled, embeddingProvider, embeddingVectorWeight } = current;
  reportAnalytics({
    action: 'vudizizad_memory_setting_changed',
    changedKeys: changed
      .map(name => REPORTED[name])
      .sort()
      .join(','),
    ...{ memoryEnabled, memoryLlmJudgeEnabled, embeddingEnabled, embeddingProvider, embeddingVectorWeight },
    // Never the texts: one of them is a key.
    hasEmbeddingModel: !!current.embeddingModel.trim(),
    hasEmbeddingBaseUrl: !!current.embeddingRemoteBaseUrl.trim(),
    hasEmbeddingApiKey: !!current.embeddingRemoteApiKey.trim(),
  });
}
