/*
 * Draws the inputs for a provider's name, key, address and API format, leaving out those that
 * don't apply to it. All values come from the active provider in the shared settings object, and
 * each edit goes back through its `changeField`, so nothing is held here. Which fields appear, and
 * whether the address can be edited, follows from the provider's key and its current settings.
 */
import { hasText } from '@shared/cowork/text';
import { ApiFormat, ProviderRegistry } from '@shared/providers';
import { t } from '@window/services/i18n';
import { shouldShowApiFormatSelector } from '@window/services/providers/apiFormat';
import { providerRequiresApiKey } from '@window/services/providers/auth';
import { getCustomProviderDefaultName, isCustomProvider } from '@window/services/providers/keys';
import { Field, SecretInput, Select, SettingRow, Switch, TextInput } from '@window/widgets';
import type { ReactNode } from 'react';
import { getCodingPlanAddress, type ProviderField } from './rules/providerTable';
import type { ProviderSettings } from './useProviderSettings';

/**
 * Joins provider and field, as in "openai-apiKey", so that code elsewhere can address the same
 * input without repeating the pattern.
 */
export const getFieldId = (key: string, field: ProviderField) => `${key}-${field}`;

interface KeyFieldsProps {
  settings: ProviderSettings;
  /** Says why the provider can't be enabled yet. */
  error?: ReactNode;
  /** Leads to another way than the key. */
  alternative?: ReactNode;
}

/** Key, address and format of the provider. */
export function KeyFields({ settings, error, alternative }: KeyFieldsProps) {
  // `changeField` is given strings throughout, which is why the coding plan switch sends "true" or
  // "false" instead of a boolean.
  const { activeKey: key, active: provider, changeField } = settings;
  // Decides the hint and the placeholder of the key field. It also gives that field the focus when
  // a key is needed and none has been entered.
  const needsKey = providerRequiresApiKey(key);
  // When defined, this address is shown in place of the provider's own and the field becomes
  // read-only. The provider's `baseUrl` isn't overwritten here, so it shows again once there is no
  // plan address.
  const planAddress = getCodingPlanAddress(key, provider);

  return (
    <>
      {isCustomProvider(key) && (
        <Field label={t('providerName')}>
          <TextInput
            id={getFieldId(key, 'displayName')}
            value={provider.displayName ?? ''}
            placeholder={getCustomProviderDefaultName(key)}
            onChange={event => changeField('displayName', event.target.value)}
          />
        </Field>
      )}
      <Field label={t('apiKey')} hint={!needsKey && t('apiKeyOptional')} error={error}>
        <SecretInput
          id={getFieldId(key, 'apiKey')}
          aria-label={t('apiKey')}
          value={provider.apiKey}
          placeholder={needsKey ? t('apiKeyPlaceholder') : ''}
          aria-invalid={error !== undefined}
          data-autofocus={needsKey && !hasText(provider.apiKey) ? true : undefined}
          onChange={event => changeField('apiKey', event.target.value)}
        />
      </Field>
      {alternative}
      {ProviderRegistry.supportsCodingPlan(key) && (
        <SettingRow label={t('codingPlan')} hint={t('codingPlanHint')}>
          <Switch
            label={t('codingPlan')}
            checked={provider.codingPlanEnabled === true}
            onChange={isOn => changeField('codingPlanEnabled', String(isOn))}
          />
        </SettingRow>
      )}
      <Field label={t('baseUrl')}>
        <TextInput
          inputMode="url"
          value={planAddress ?? provider.baseUrl}
          readOnly={planAddress !== undefined}
          placeholder={ProviderRegistry.get(key)?.defaultBaseUrl ?? 'https://api.example.com/v1'}
          onChange={event => changeField('baseUrl', event.target.value)}
        />
      </Field>
      {shouldShowApiFormatSelector(key, provider.apiFormat) && (
        <Field label={t('apiFormat')}>
          <Select
            value={provider.apiFormat ?? ApiFormat.Anthropic}
            options={[
              { value: ApiFormat.OpenAI, label: t('apiFormatOpenAI') },
              { value: ApiFormat.Anthropic, label: t('apiFormatAnthropic') },
            ]}
            onChange={format => changeField('apiFormat', format)}
          />
        </Field>
      )}
    </>
  );
}
