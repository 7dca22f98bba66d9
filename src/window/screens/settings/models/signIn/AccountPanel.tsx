/*
 * Shows the account side of a provider as one of three views: a sign-in under way, a usable
 * account, or the offer to sign in. The phase comes from signIns, which also receives the button
 * presses, while the panel itself keeps only the chosen region and the last account status. That
 * status is asked for once an account is present and can turn the signed-in view back into the
 * offer. Errors and the requirement appear below whichever view is shown.
 */
import type { ProviderConfig } from '@shared/app/appConfig';
import { ProviderAuthType } from '@shared/providers';
import { t } from '@window/services/i18n';
import { hasProviderAuthConfigured } from '@window/services/providers/auth';
import { Button, FormError, ignoringDoubleClick, SegmentedChoice, Spinner, useFocusSuccessor } from '@window/widgets';
import { CircleCheck } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { DeviceCodeCard } from './DeviceCodeCard';
import { PageAddress } from './PageAddress';
import type { AccountStatus, ProviderSignIn, Region } from './providerSignIn';
import { getUsualRegion, isRunning, type SignIns } from './useSignIns';

interface AccountPanelProps {
  providerKey: string;
  provider: ProviderConfig;
  signIn: ProviderSignIn;
  signIns: SignIns;
  /** Says why the provider can't be enabled yet. */
  requirement?: ReactNode;
  /** Id of the button that signs in. */
  buttonId: string;
  onUseKey(): void;
}

/** Stands in place of key and address while a provider is used with an account. */
export function AccountPanel({
  providerKey,
  provider,
  signIn,
  signIns,
  requirement,
  buttonId,
  onUseKey,
}: AccountPanelProps) {
  const { account } = signIn;
  // The function itself is passed, so React calls it for the first state only and later renders
  // keep the user's choice.
  const [region, setRegion] = useState<Region>(getUsualRegion);
  const phase = signIns.getPhase(providerKey);
  const isWaiting = isRunning(phase);
  // A running sign-in hides an account that is already stored. When it ends, this value turns true
  // again, which makes the status be asked for anew.
  const hasAccount =
    provider.authType === ProviderAuthType.OAuth && hasProviderAuthConfigured(providerKey, provider) && !isWaiting;
  const status = useAccountStatus(signIn, provider, hasAccount);
  // Only a clear no counts. While the answer is pending or after a failed request the status is
  // undefined, and the account is still shown as signed in.
  const hasEnded = status?.loggedIn === false;
  const isSignedIn = hasAccount && !hasEnded;

  // The button that was pressed is gone. Its successor does the opposite, so it is another one.
  const button = useRef<HTMLButtonElement>(null);
  // Both flags together tell which of the three views is shown, so a change of either means that
  // the focused button has been replaced.
  useFocusSuccessor(button, [isWaiting, isSignedIn]);

  const keyButton = signIn.takesKey && (
    <Button look="quiet" onClick={onUseKey}>
      {t('useKeyInstead')}
    </Button>
  );

  // At most one view is rendered at a time, so the three main buttons can share one ref. Their
  // different keys mark them as separate elements.
  return (
    <div className="flex flex-col items-start gap-4">
      {isWaiting && (
        <>
          {phase.kind === 'device_code' && <DeviceCodeCard {...phase} />}
          <p role="status" className="flex items-center gap-2 text-text-secondary">
            <Spinner />
            {t(phase.kind === 'device_code' ? 'signInWaiting' : 'signInPending')}
          </p>
          {phase.kind === 'pending' && phase.address && (
            <div className="flex flex-col gap-1 text-text-secondary">
              <p>{t('signInNoPage')}</p>
              <PageAddress address={phase.address} />
            </div>
          )}
          <div className="flex flex-wrap gap-2">
            <Button key="cancel" ref={button} onClick={ignoringDoubleClick(() => signIns.cancel(providerKey))}>
              {t('cancel')}
            </Button>
            {phase.kind === 'pending' && (
              <Button look="quiet" onClick={() => signIns.restart(providerKey, region)}>
                {t('signInReopen')}
              </Button>
            )}
          </div>
        </>
      )}
      {isSignedIn && (
        <>
          <p role="status" className="flex items-center gap-2 wrap-anywhere">
            <CircleCheck size={16} className="shrink-0 text-success" />
            {status?.account ? t('signedInAs', { account, name: status.account }) : t('signedIn', { account })}
          </p>
          <div className="flex flex-wrap gap-2">
            <Button key="signOut" ref={button} onClick={ignoringDoubleClick(() => signIns.signOut(providerKey))}>
              {t('signOut')}
            </Button>
            {keyButton}
          </div>
        </>
      )}
      {!isWaiting && !isSignedIn && (
        <>
          <p className="text-text-secondary">{t('signInHint', { account })}</p>
          {signIn.hasRegions && (
            <SegmentedChoice<Region>
              label={t('signInRegion')}
              value={region}
              options={[
                { value: 'cn', label: t('signInRegionChina') },
                { value: 'global', label: t('signInRegionGlobal') },
              ]}
              onChange={setRegion}
            />
          )}
          <div className="flex flex-wrap gap-2">
            <Button
              key="signIn"
              ref={button}
              id={buttonId}
              look="primary"
              onClick={ignoringDoubleClick(() => signIns.signIn(providerKey, region))}
            >
              {t('signInWith', { account })}
            </Button>
            {keyButton}
          </div>
        </>
      )}
      <FormError text={phase.kind === 'error' ? phase.message : hasEnded ? t('signInEnded') : undefined} />
      {requirement && phase.kind === 'idle' && !hasEnded && (
        <p role="alert" className="text-danger">
          {requirement}
        </p>
      )}
    </div>
  );
}

/** Asks whose account it is, and whether it can still be used. */
function useAccountStatus(signIn: ProviderSignIn, provider: ProviderConfig, hasAccount: boolean) {
  const [status, setStatus] = useState<AccountStatus>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: other settings of the provider have no effect
  useEffect(() => {
    // Drops the former answer first, so that an old name or an ended session isn't shown for a new
    // account.
    setStatus(undefined);
    if (!hasAccount) return;
    // The cleanup clears this flag, so an answer that arrives after the account is gone or the
    // panel has closed is ignored.
    let isWanted = true;
    // A failed request is only logged and leaves the last known status in place.
    const ask = () =>
      signIn.getStatus(provider).then(
        answer => isWanted && setStatus(answer),
        error => console.warn('[Settings] failed to read the account:', error),
      );
    void ask();
    // A task may have found out that the account can't be used any more.
    const stopListening = window.desktopBridge.cowork.onStreamError(ask);
    // Runs before the next effect and on unmounting; without it each new account would add another
    // listener.
    return () => {
      isWanted = false;
      stopListening();
    };
  }, [hasAccount]);
  return status;
}
