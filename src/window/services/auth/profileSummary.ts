import { isRecord } from '@shared/json';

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
    id: typeof id === 'number' ? String(id) : readString(id),
    creditItems: recordsOf(creditItems).map(item => ({
      type: readString(item.type),
      label: readString(item.label) || readString(item.labelEn),
      labelEn: readString(item.labelEn) || readString(item.label),
      creditsRemaining: readPositiveNumber(item.creditsRemaining) ?? 0,
      expiresAt: readString(item.expiresAt),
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
    campaignCode: readString(campaign.campaignCode),
    endAt: readString(campaign.endAt),
    resetEntitlements: recordsOf(campaign.resetEntitlements).map(({ campaignCode, expiresAt }) => ({
      campaignCode: readString(campaignCode),
      expiresAt: readString(expiresAt),
    })),
    // Earlier versions of the service know only one reward.
    finalRewards: (rewards.length > 0 ? rewards : recordsOf([freeCreditsReward])).map(reward => ({
      campaignCode: readString(reward.campaignCode),
      credits: readPositiveNumber(reward.credits) ?? 0,
      claimDeadline: readString(reward.claimDeadline),
      presentation: Object.fromEntries(
        Object.entries(recordOf(reward.presentation)).map(([name, text]) => [name, readString(text)]),
      ),
    })),
  };
}

const recordOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});

export const recordsOf = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : [];

export const readString = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

export const readPositiveNumber = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined;
