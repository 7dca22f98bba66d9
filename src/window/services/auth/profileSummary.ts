import { trimmedText } from '@shared/cowork/text';
import { isRecord, recordOf, recordsOf } from '@shared/json';

/** Credits of one kind. */
export interface CreditItem {
  /** "subscription" for the credits of a plan. */
  type: string;
  label: string;
  labelEn: string;
  creditsRemaining: number;
  expiresAt: string;
}

/** Free credits that the user can claim at the end of a campaign. */
export interface FinalCreditsReward {
  campaignCode: string;
  credits: number;
  claimDeadline: string;
  presentation: Partial<Record<'titleZh' | 'titleEn' | 'actionTextZh' | 'actionTextEn' | 'posterUrl', string>>;
}

export interface CreditsResetCampaignStatus {
  campaignCode: string;
  endAt: string;
  resetEntitlements: { campaignCode: string; expiresAt: string }[];
  finalRewards: FinalCreditsReward[];
}

/** What the account menu and its cards show of the user's credits. Moments are ISO texts. */
export interface AuthProfileSummary {
  id: string;
  creditItems: CreditItem[];
  creditsResetCampaign?: CreditsResetCampaignStatus;
  availableResetCount: number;
  availablePromoSubscriptionCount: number;
}

/** Reads the account service's answer. Whatever has a wrong type is missing in the result. */
export function readProfileSummary(data: unknown): AuthProfileSummary {
  const { id, creditItems, creditsResetCampaign: campaign, ...counts } = recordOf(data);
  return {
    id: typeof id === 'number' ? String(id) : trimmedText(id),
    creditItems: recordsOf(creditItems).map(item => ({
      type: trimmedText(item.type),
      label: trimmedText(item.label) || trimmedText(item.labelEn),
      labelEn: trimmedText(item.labelEn) || trimmedText(item.label),
      creditsRemaining: readPositiveNumber(item.creditsRemaining) ?? 0,
      expiresAt: trimmedText(item.expiresAt),
    })),
    ...(isRecord(campaign) && { creditsResetCampaign: readCampaign(campaign) }),
    availableResetCount: readPositiveNumber(counts.availableResetCount) ?? 0,
    availablePromoSubscriptionCount: readPositiveNumber(counts.availablePromoSubscriptionCount) ?? 0,
  };
}

function readCampaign(campaign: Record<string, unknown>): CreditsResetCampaignStatus {
  const { freeCreditsRewards, freeCreditsReward } = campaign;
  const rewards = recordsOf(freeCreditsRewards);
  return {
    campaignCode: trimmedText(campaign.campaignCode),
    endAt: trimmedText(campaign.endAt),
    resetEntitlements: recordsOf(campaign.resetEntitlements).map(({ campaignCode, expiresAt }) => ({
      campaignCode: trimmedText(campaignCode),
      expiresAt: trimmedText(expiresAt),
    })),
    // Earlier versions of the service know only one reward.
    finalRewards: (rewards.length > 0 ? rewards : recordsOf([freeCreditsReward])).map(reward => ({
      campaignCode: trimmedText(reward.campaignCode),
      credits: readPositiveNumber(reward.credits) ?? 0,
      claimDeadline: trimmedText(reward.claimDeadline),
      presentation: Object.fromEntries(
        Object.entries(recordOf(reward.presentation)).map(([name, text]) => [name, trimmedText(text)]),
      ),
    })),
  };
}

export const readPositiveNumber = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined;
