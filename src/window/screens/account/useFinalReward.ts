/*
 * Picks the reward with the earliest deadline from the profile summary in the store and keeps
 * track of its offer: whether it is open and whether a claim is running. A key made of user and
 * campaign ties this together, as each change of it decides anew whether to open. Drawing the
 * offer is left to the caller.
 */
import { errorText } from '@shared/errorText';
import { authService } from '@window/services/auth';
import type { FinalCreditsReward } from '@window/services/auth/profileSummary';
import { t } from '@window/services/i18n';
import { sessionPageStorage } from '@window/services/pageStorage';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import { useEffect, useState } from 'react';
import { getFinalRewards } from './finalReward';
import { formatCredits, formatDate } from './format';
import { getUserKey } from './userKey';

const DISMISSED = '1';

/** Offers the user's free credits once in each run of the program, until they are claimed. */
export function useFinalReward() {
  const auth = useAppSelector(state => state.auth);
  const reward: FinalCreditsReward | undefined = getFinalRewards(auth.profileSummary?.creditsResetCampaign)[0];
  const userKey = getUserKey(auth);
  const key =
    auth.isLoggedIn && reward && userKey
      ? `credits_final_reward_session_dismissed.${userKey}.${reward.campaignCode}`
      : undefined;
  const [isOpen, setIsOpen] = useState(false);
  const [isClaiming, setIsClaiming] = useState(false);
  // Depends on the key alone, so a refreshed summary with the same user and campaign does not
  // reopen an offer that was closed. Without a key the offer is shut.
  useEffect(() => setIsOpen(key !== undefined && sessionPageStorage.read(key) !== DISMISSED), [key]);

  const close = () => {
    if (key) sessionPageStorage.write(key, DISMISSED);
    setIsOpen(false);
  };
  const claim = async () => {
    if (!reward || isClaiming) return;
    setIsClaiming(true);
    try {
      const { creditsGranted, expiresAt } = await authService.claimCreditsFinalReward(reward.campaignCode);
      setIsOpen(false);
      // A granted amount that is absent, zero or not a number falls back to the amount that was
      // offered.
      const credits = formatCredits(Number(creditsGranted) || reward.credits);
      showToast(t('authFinalRewardClaimSuccess', { credits, date: formatDate(String(expiresAt ?? '')) }));
    } catch (error) {
      await authService.fetchProfileSummary();
      showErrorToast(errorText(error) || t('authFinalRewardClaimFailed'));
    } finally {
      setIsClaiming(false);
    }
  };
  return { reward, isOpen, isClaiming, open: () => setIsOpen(true), close, claim };
}
