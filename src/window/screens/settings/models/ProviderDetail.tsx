import type { ProviderModel } from '@shared/app/appConfig';
import { hasText } from '@shared/cowork/text';
import { ApiFormat, ProviderRegistry } from '@shared/providers';
import { t } from '@window/services/i18n';
import { shouldShowApiFormatSelector } from '@window/services/providers/apiFormat';
import { providerRequiresApiKey } from '@window/services/providers/auth';
import {
  getCustomProviderDefaultName,
  getProviderDisplayName,
  isCustomProvider,
} from '@window/services/providers/keys';
import {
  Button,
  Field,
  getProviderIcon,
  SecretInput,
  Select,
  SettingRow,
  Spinner,
  Switch,
  TextInput,
} from '@window/widgets';
import type { RefObject } from 'react';
import { ModelList } from './ModelList';
import type { Attention } from './ModelSettingsSection';
import { getCodingPlanAddress, isProviderOn, type ProviderField } from './rules/providerTable';
import type { ProviderSettings } from './useProviderSettings';

export const getFieldId = (key: string, field: ProviderField) => `${key}-${field}`;

interface ProviderDetailProps {
  settings: ProviderSettings;
  /** Set after the user tried to enable this provider without a key. */
  attention?: Attention;
  addModelRef: RefObject<HTMLButtonElement | null>;
  onAddModel(): void;
  onEditModel(model: ProviderModel): void;
  onDeleteModel(id: string): void;
}

export function ProviderDetail({ settings, attention, ...models }: ProviderDetailProps) {
  const { activeKey: key, active: provider, changeField, isTesting, test } = settings;
  const isCustom = isCustomProvider(key);
  const needsKey = providerRequiresApiKey(key);
  const planAddress = getCodingPlanAddress(key, provider);
  const missing = isCustom ? listMissing(provider) : [];

  return (
    <section aria-label={getProviderDisplayName(key, provider)} className="min-w-0 flex-1 p-5 sm:overflow-y-auto">
      <h3 className="mb-4 flex items-center gap-2.5 text-title font-semibold">
        <span aria-hidden="true">{getProviderIcon(key)}</span>
        <span className="truncate">{getProviderDisplayName(key, provider)}</span>
      </h3>
      <form
        className="flex flex-col gap-4"
        onSubmit={event => {
          event.preventDefault();
          test();
        }}
      >
        {isCustom && (
          <Field label={t('providerName')}>
            <TextInput
              id={getFieldId(key, 'displayName')}
              value={provider.displayName ?? ''}
              placeholder={getCustomProviderDefaultName(key)}
              onChange={event => changeField('displayName', event.target.value)}
            />
          </Field>
        )}
        <Field
          label={t('apiKey')}
          hint={!needsKey && t('apiKeyOptional')}
          error={
            attention && (
              <span key={attention.nonce} className="animate-rise">
                {t('enableRequiresApiKey')}
              </span>
            )
          }
        >
          <SecretInput
            id={getFieldId(key, 'apiKey')}
            aria-label={t('apiKey')}
            value={provider.apiKey}
            placeholder={needsKey ? t('apiKeyPlaceholder') : ''}
            aria-invalid={attention !== undefined}
            data-autofocus={needsKey && !hasText(provider.apiKey) ? true : undefined}
            onChange={event => changeField('apiKey', event.target.value)}
          />
        </Field>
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
        <div className="flex flex-wrap items-center gap-3">
          {/* Never disabled: the focus would be lost with it. */}
          <Button
            type="submit"
            look={isProviderOn(key, provider) ? 'plain' : 'primary'}
            aria-disabled={isTesting}
            icon={isTesting && <Spinner />}
          >
            {t(isTesting ? 'testingConnection' : 'testConnection')}
          </Button>
          {missing.length > 0 && (
            <p className="text-small text-text-muted">{t('testNeeds', { what: missing.join(t('listSeparator')) })}</p>
          )}
        </div>
      </form>
      <ModelList models={provider.models ?? []} {...models} />
    </section>
  );
}

function listMissing({ baseUrl, apiKey, models }: ProviderSettings['active']): string[] {
  return [!hasText(baseUrl) && t('baseUrl'), !hasText(apiKey) && t('apiKey'), !models?.length && t('oneModel')].filter(
    what => what !== false,
  );
}
