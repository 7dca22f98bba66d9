/*
 * Keeps the account and plans for the settings page and runs the requests that change them.
 * Loading, signing in and signing out share one runner, which tracks the running request and turns
 * error codes into texts. Choosing a key has its own state and reports through the dialog's
 * banners instead. A lost session ends in the signed-out snapshot on either path.
 */
import { CodingPlanAccountErrorCode } from '@shared/codingPlanAccount/constants';
import type { CodingPlanAccountResult, CodingPlanSnapshot } from '@shared/codingPlanAccount/records';
import { t } from '@window/services/i18n';
import { authSlice } from '@window/state/authSlice';
import { store } from '@window/state/store';
import type { TextKey } from '@window/texts';
import { useEffect, useRef, useState } from 'react';
import { useSettingsDialog } from '../page';
import { configureCodingPlanKey } from './configureKey';

const { InvalidCredentials, InvalidRequest, Network, NotAuthenticated, SecureStorageUnavailable } =
  CodingPlanAccountErrorCode;

const ERRORS: Partial<Record<CodingPlanAccountErrorCode, TextKey>> = {
  [InvalidCredentials]: 'codingPlanInvalidCredentials',
  [InvalidRequest]: 'codingPlanLoginRequiredFields',
  [Network]: 'codingPlanNetworkError',
  [NotAuthenticated]: 'codingPlanSessionExpired',
  [SecureStorageUnavailable]: 'codingPlanSecureStorageUnavailable',
};
const getErrorMessage = (code: CodingPlanAccountErrorCode): TextKey => ERRORS[code] ?? 'codingPlanLoadFailed';

/**
 * Known to be signed out, unlike an undefined snapshot, where nothing is known yet.
 */
const SIGNED_OUT: CodingPlanSnapshot = { account: null, overview: null };

type Work = 'loading' | 'signingIn' | 'signingOut';

/** The coding plan's account as the page shows it. Only one request about it runs at a time. */
export function useCodingPlan() {
  const { fail, notify, clearBanners } = useSettingsDialog();
  /** Missing until the plans have been read. */
  const [snapshot, setSnapshot] = useState<CodingPlanSnapshot>();
  // Starts as loading because the effect runs only after the first render, which would otherwise
  // offer a retry.
  const [work, setWork] = useState<Work | undefined>('loading');
  const [error, setError] = useState<TextKey>();
  const [configuringTokenId, setConfiguringTokenId] = useState<number>();
  // A ref changes at once, whereas state would still look idle to a second call from the same
  // render.
  const isBusy = useRef(false);

  /** Returns nothing if the request failed, or if another one is running. */
  const run = async <Data>(name: Work, request: () => Promise<CodingPlanAccountResult<Data>>) => {
    if (isBusy.current) return undefined;
    isBusy.current = true;
    setWork(name);
    setError(undefined);
    // A rejected promise becomes a network error, so the lines below always run and free the page
    // for the next request.
    const answer = await request().catch(() => ({ success: false as const, errorCode: Network }));
    isBusy.current = false;
    setWork(undefined);
    if (answer.success) return answer;
    setError(getErrorMessage(answer.errorCode));
    if (answer.errorCode === NotAuthenticated) show(SIGNED_OUT);
    return undefined;
  };
  // Sets the page and the shared store together, so that both name the same account.
  const show = (next: CodingPlanSnapshot) => {
    setSnapshot(next);
    store.dispatch(authSlice.actions.setCodingPlanAccount(next.account));
  };

  const load = async () => {
    const answer = await run('loading', () => window.desktopBridge.codingPlan.getOverview());
    if (answer) show(answer.data);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page is opened
  useEffect(() => void load(), []);

  return {
    snapshot,
    work,
    error: error && t(error),
    configuringTokenId,
    load,

    /** Returns false if the service was not asked. */
    signIn: async (email: string, password: string): Promise<boolean> => {
      // Spaces alone do not count as an address, but the address is sent as it was typed.
      if (!email.trim() || !password) {
        setError('codingPlanLoginRequiredFields');
        return false;
      }
      if (await run('signingIn', () => window.desktopBridge.codingPlan.login(email, password))) {
        // The login answer is not used as a snapshot. Clearing the old one brings back the spinner
        // until load has read the account and its plans.
        setSnapshot(undefined);
        void load();
      }
      return true;
    },
    signOut: async () => {
      if (await run('signingOut', () => window.desktopBridge.codingPlan.logout())) show(SIGNED_OUT);
    },
    configure: async (tokenId: number, planName: string) => {
      // One key at a time: a press on another row is ignored until this one is done.
      if (configuringTokenId !== undefined) return;
      clearBanners();
      setConfiguringTokenId(tokenId);
      const failure = await configureCodingPlanKey(tokenId);
      // This is reached after a failure too, because configureCodingPlanKey returns its errors and
      // does not throw them.
      setConfiguringTokenId(undefined);
      if (failure === 'codingPlanSessionExpired') show(SIGNED_OUT);
      if (failure) fail(t(failure));
      else notify(`${t('codingPlanConfigureSuccess')} (${planName})`);
    },
  };
}
