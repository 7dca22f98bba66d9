/*
 * Shows the active provider: its credentials, a connection test and its models. The credentials
 * take one of three forms, which are a special panel for the coding plan, an account panel or the
 * key fields; sign-in state and a local preference decide between the last two. All three get the
 * same hint when the user tried to enable the provider without credentials. Submitting the form
 * runs the test, while the model list stands outside it and reports straight to the parent.
 */
import type { ProviderModel } from '@shared/app/appConfig';
import { hasText } from '@shared/cowork/text';
import { ProviderName } from '@shared/providers';
import { t } from '@window/services/i18n';
import { hasProviderAuthConfigured } from '@window/services/providers/auth';
import { getProviderDisplayName, isCustomProvider } from '@window/services/providers/keys';
import { Button, getProviderIcon, Spinner } from '@window/widgets';
import { type RefObject, useState } from 'react';
import { CodingPlanKey } from './CodingPlanKey';
import { getFieldId, KeyFields } from './KeyFields';
import { ModelList } from './ModelList';
import type { Attention } from './ModelSettingsSection';
import { describeRequirement } from './ProviderList';
import { isProviderOn } from './rules/providerTable';
import { AccountPanel } from './signIn/AccountPanel';
import type { ProviderSettings } from './useProviderSettings';

interface ProviderDetailProps {
  settings: ProviderSettings;
  /** Set after the user tried to enable this provider without a key or account. */
  attention?: Attention;
  /**
   * Focuses after a short delay, because the field may only appear with the next render.
   */
  focusSoon(fieldId: string): void;
  addModelRef: RefObject<HTMLButtonElement | null>;
  onAddModel(): void;
  onEditModel(model: ProviderModel): void;
  onDeleteModel(id: string): void;
}

/**
 * What is left in the rest object are the props of the model list, passed through untouched. A new
 * prop that is not taken out here ends up there too.
 */
export function ProviderDetail({ settings, attention, focusSoon, ...models }: ProviderDetailProps) {
  const { activeKey: key, active: provider, signIns, isTesting, test } = settings;
  // Records that the user asked for the account view before any account is in use. The parent
  // gives this component the active key as its React key, so the choice starts at false for each
  // provider.
  const [prefersAccount, setPrefersAccount] = useState(false);
  const signIn = signIns.find(key);
  // Without a sign-in there is no account view, whatever the preference says. The check for
  // undefined also lets the code below use the sign-in without testing it again.
  const showsAccount = signIn !== undefined && (prefersAccount || signIns.isByAccount(key, provider));
  // Decides whether the test button appears for the coding plan, and for a provider shown by its
  // account that takes no key. With the key fields the button is there regardless.
  const hasAuth = hasProviderAuthConfigured(key, provider);
  const isCodingPlan = key === ProviderName.KelvraCoding;
  // The tokens of other accounts are not at hand for a test.
  const canTest = isCodingPlan ? hasAuth : !showsAccount || (!signIn.takesKey && hasAuth);
  // Names what a custom provider lacks for a test. For built-in providers the list stays empty and
  // no such line is shown.
  const missing = isCustomProvider(key) ? listMissing(provider) : [];
  // The nonce as React key makes a new element with each try, so the animation plays again
  // although the text is the same.
  const requirement = attention && (
    <span key={attention.nonce} className="animate-rise">
      {describeRequirement(showsAccount, signIn)}
    </span>
  );

  return (
    <section aria-label={getProviderDisplayName(key, provider)} className="min-w-0 flex-1 p-5 sm:overflow-y-auto">
      <h3 className="mb-4 flex items-center gap-2.5 text-title font-semibold">
        <span aria-hidden="true">{getProviderIcon(key)}</span>
        <span className="truncate">{getProviderDisplayName(key, provider)}</span>
      </h3>
      <form
        className="flex flex-col gap-4"
        onSubmit={event => {
          // Keeps the browser from submitting the form itself, which would reload the page.
          event.preventDefault();
          test();
        }}
      >
        {isCodingPlan ? (
          <CodingPlanKey hasKey={hasAuth} requirement={requirement} buttonId={getFieldId(key, 'apiKey')} />
        ) : showsAccount ? (
          <AccountPanel
            providerKey={key}
            provider={provider}
            signIn={signIn}
            signIns={signIns}
            requirement={requirement}
            buttonId={getFieldId(key, 'apiKey')}
            onUseKey={() => {
              // The view switches back to the key fields first, if the provider is no longer seen
              // as using an account.
              setPrefersAccount(false);
              // Not awaited, so the focus request below is made right away.
              void signIns.chooseKey(key, provider);
              // The account panel was given this same id for its button. The delay lets the key
              // fields take its place before the id is looked up.
              focusSoon(getFieldId(key, 'apiKey'));
            }}
          />
        ) : (
          <KeyFields
            settings={settings}
            error={requirement}
            alternative={
              signIn && (
                <Button
                  look="quiet"
                  className="-mt-2 -ml-3.5 self-start"
                  onClick={async () => setPrefersAccount(!(await signIns.resume(key, provider)))}
                >
                  {t('signInInstead', { account: signIn.account })}
                </Button>
              )
            }
          />
        )}
        {canTest && (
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
        )}
      </form>
      <ModelList models={provider.models ?? []} {...models} />
    </section>
  );
}

/**
 * Returns translated names in a fixed order. A provider with a base URL but no key and an empty or
 * absent model list gives the names for the key and for one model. An empty result means that
 * nothing is missing.
 */
function listMissing({ baseUrl, apiKey, models }: ProviderSettings['active']): string[] {
  return [!hasText(baseUrl) && t('baseUrl'), !hasText(apiKey) && t('apiKey'), !models?.length && t('oneModel')].filter(
    what => what !== false,
  );
}
