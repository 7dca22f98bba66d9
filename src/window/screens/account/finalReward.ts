import type { CreditsResetCampaignStatus, FinalCreditsReward } from '@window/services/auth/profileSummary';
import { getLanguage, t } from '@window/services/i18n';
import { formatCredits } from './format';

/** The rewards that the user can claim, the one that ends first at the front. */
export const getFinalRewards = (status?: CreditsResetCampaignStatus): FinalCreditsReward[] =>
  (status?.finalRewards ?? []).toSorted((a, b) => compare(a.claimDeadline, b.claimDeadline));

export function getFinalRewardText({ credits, presentation }: FinalCreditsReward) {
  const creditsText = formatCredits(credits);
  const { titleEn, titleZh, actionTextEn, actionTextZh } = presentation;
  const [title, actionText] = getLanguage() === 'en' ? [titleEn, actionTextEn] : [titleZh, actionTextZh];
  return {
    creditsText,
    title: title || t('authFinalRewardAlt', { credits: creditsText }),
    actionText: actionText || t('authFinalRewardAction', { credits: creditsText }),
  };
}

/** For ISO texts, whose order is that of their letters. */
export const compare = (a: string, b: string) => Number(a > b) - Number(a < b);
