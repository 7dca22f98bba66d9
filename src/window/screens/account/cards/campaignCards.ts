import type { AuthProfileSummary } from '@window/services/auth/profileSummary';
import { compare } from '../finalReward';

/** Points the user to a campaign: to reset their credits, or to take a promotional plan. */
export interface CampaignCard {
  kind: 'reset' | 'promo';
  campaignCode: string;
  expiresAt: string;
  /** Where its dismissal is remembered. */
  storageKey: string;
}

/** The cards for a user, the most urgent one first. */
export function listCampaignCards(summary: AuthProfileSummary | null, userKey: string): CampaignCard[] {
  const status = summary?.creditsResetCampaign;
  if (!status) return [];
  const { campaignCode, endAt } = status;
  const card = (kind: CampaignCard['kind'], code: string, expiresAt: string): CampaignCard => ({
    kind,
    campaignCode: code,
    expiresAt,
    storageKey: `crubel-credits-card.${userKey || 'anonymous'}.${kind}.${code}`,
  });
  const resets = status.resetEntitlements.toSorted((a, b) => compare(a.expiresAt, b.expiresAt));
  if (resets.length > 0) return resets.map(reset => card('reset', reset.campaignCode, reset.expiresAt));
  if (summary.availableResetCount > 0) return [card('reset', campaignCode, endAt)];
  return summary.availablePromoSubscriptionCount > 0 ? [card('promo', campaignCode, endAt)] : [];
}
