/*
 * Shows the coding plan page as a spinner, a retry, a sign-in form or the list of plans, depending
 * on what useCodingPlan knows. That hook holds the account, the running request and the error, and
 * its result is passed down whole, so the parts here call it rather than the service. Which key is
 * in use comes from the stored app settings instead, so a row changes as soon as those settings
 * do.
 */
import { ProviderName } from '@shared/providers';
import { t } from '@window/services/i18n';
import { Button, Field, FormError, SecretInput, Spinner, TextInput, useFocusSuccessor } from '@window/widgets';
import { type FormEvent, useRef, useState } from 'react';
import { useMainButton } from '../page';
import { useAppSettings } from '../useStoredSettings';
import { PlanItem, PlanKeys } from './PlanItem';
import { useCodingPlan } from './useCodingPlan';

/** The user's account at the coding plan, its plans, and which of their keys is in use. */
export function CodingPlanSettingsSection() {
  const plan = useCodingPlan();
  const { snapshot, work, error } = plan;
  const [{ providers }] = useAppSettings();
  const provider = providers?.[ProviderName.KelvraCoding];
  // Before the first answer the snapshot is undefined, which is not null, so the sign-in form does
  // not flash up while the account is still unknown.
  const isSignedOut = snapshot?.account === null;
  useMainButton(isSignedOut);

  // What was pressed is gone after a sign-in or sign-out.
  const content = useRef<HTMLDivElement>(null);
  // The container has tabIndex -1, so it can take the focus by script without becoming a stop for
  // the Tab key.
  useFocusSuccessor(content, [snapshot, work]);

  // Without a snapshot, work decides: a running request shows the spinner, none means that loading
  // failed and offers the retry. With a snapshot, a null account shows the form and any other the
  // plans.
  return (
    <div ref={content} tabIndex={-1} className="flex flex-col gap-5 py-3 outline-none">
      {!snapshot && work && <Spinner />}
      {!snapshot && !work && (
        <div className="flex flex-col items-center gap-3 py-14 text-center">
          <FormError text={error} />
          <Button onClick={plan.load}>{t('tryAgain')}</Button>
        </div>
      )}
      {isSignedOut && <SignInForm plan={plan} />}
      {snapshot?.account && (
        <>
          <div className="flex flex-wrap items-center justify-between gap-3">
            <p className="min-w-0 wrap-anywhere">{t('codingPlanSignedInAs', { name: snapshot.account.name })}</p>
            <Button
              aria-disabled={work === 'signingOut'}
              icon={work === 'signingOut' && <Spinner />}
              onClick={plan.signOut}
            >
              {t(work === 'signingOut' ? 'codingPlanSigningOut' : 'signOut')}
            </Button>
          </div>
          <FormError text={error} />
          <Plans
            plan={plan}
            // Whoever switches the provider off can choose the same key again, for example after it was renewed.
            configuredTokenId={provider?.enabled ? provider.codingPlanTokenId : undefined}
          />
        </>
      )}
    </div>
  );
}

type Plan = ReturnType<typeof useCodingPlan>;

function SignInForm({ plan: { signIn, work, error } }: { plan: Plan }) {
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const isSigningIn = work === 'signingIn';
  const handleLogin = async (event: FormEvent) => {
    event.preventDefault();
    // The button is only marked with aria-disabled and still submits. A second submit would be
    // refused by the hook, yet the password would be cleared while the first is running.
    if (isSigningIn) return;
    // True means that the service was asked, not that the sign-in worked. A wrong password is
    // therefore cleared, while one typed without an email address stays in its field.
    if (await signIn(email, password)) setPassword('');
  };
  return (
    <form className="flex max-w-sm flex-col gap-4" onSubmit={handleLogin}>
      <p className="text-text-secondary">{t('codingPlanIntro')}</p>
      <Field label={t('codingPlanEmail')}>
        <TextInput type="email" value={email} onChange={event => setEmail(event.target.value)} />
      </Field>
      <Field label={t('codingPlanPassword')}>
        <SecretInput
          aria-label={t('codingPlanPassword')}
          value={password}
          onChange={event => setPassword(event.target.value)}
        />
      </Field>
      <FormError text={error} />
      {/* Never disabled: the focus would be lost with it. */}
      <Button
        type="submit"
        look="primary"
        className="self-start"
        aria-disabled={isSigningIn}
        icon={isSigningIn && <Spinner />}
      >
        {t(isSigningIn ? 'codingPlanSigningIn' : 'login')}
      </Button>
    </form>
  );
}

function Plans({ plan, configuredTokenId }: { plan: Plan; configuredTokenId?: number }) {
  const { snapshot, configuringTokenId, configure } = plan;
  // The overview can be null, which the empty object covers. The two defaults then make both lists
  // empty.
  const { plans = [], unboundKeys = [] } = snapshot?.overview ?? {};
  // Plans and keys without a plan get the same choice, so one key in use is marked wherever it is
  // listed.
  const choice = { configuredTokenId, configuringTokenId, onConfigure: configure };
  return (
    <>
      {plans.length === 0 && <p className="py-8 text-center text-text-muted">{t('codingPlanNoPlans')}</p>}
      <ul className="flex flex-col gap-3">
        {plans.map((each, position) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: plans have no id, and two can have the same name
          <PlanItem key={position} plan={each} {...choice} />
        ))}
      </ul>
      {unboundKeys.length > 0 && (
        <section className="flex flex-col gap-2">
          <h4 className="font-semibold">{t('codingPlanUnboundKeys')}</h4>
          <PlanKeys keys={unboundKeys} planName={t('codingPlanUnboundKeys')} {...choice} />
        </section>
      )}
    </>
  );
}
