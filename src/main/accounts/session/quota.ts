/*
 * Turns a raw credit record into one quota shape. The chosen form decides which fields are read
 * and which plan name and status stand in for missing ones; a plain `creditsLimit` is tried after
 * the forms, and without it the result is a free plan with no credits.
 */
import { type AuthQuota, AuthSubscriptionStatus } from '@shared/accounts/session';
import { hasText } from '@shared/cowork/text';

interface QuotaLabels {
  freePlanName: string;
  standardPlanName: string;
  /**
   * Applies just to records with a plain `creditsLimit`; the forms bring their own status.
   */
  fallbackSubscriptionStatus?: string;
}

type RawQuota = Record<string, unknown>;

/** The account service describes credits in several forms. The first whose limit is a number counts. */
const FORMS = [
  { limit: 'freeCreditsTotal', used: 'freeCreditsUsed', isStandard: false },
  { limit: 'monthlyCreditsLimit', used: 'monthlyCreditsUsed', isStandard: true },
  { limit: 'dailyCreditsLimit', used: 'dailyCreditsUsed', isStandard: false },
];

export function normalizeAuthQuota(raw: RawQuota, labels: QuotaLabels): AuthQuota {
  const form = FORMS.find(({ limit }) => isNumber(raw[limit]));
  if (form) {
    const { Active, Free } = AuthSubscriptionStatus;
    const planName = form.isStandard ? labels.standardPlanName : labels.freePlanName;
    return quotaOf(raw, numberOf(raw[form.limit]), numberOf(raw[form.used]), planName, form.isStandard ? Active : Free);
  }
  // The empty record keeps a plan name, status or paid flag without a limit out of the result.
  if (!isNumber(raw.creditsLimit)) return quotaOf({}, 0, 0, labels.freePlanName, AuthSubscriptionStatus.Free);

  const status = labels.fallbackSubscriptionStatus ?? AuthSubscriptionStatus.Free;
  const quota = quotaOf(raw, raw.creditsLimit, numberOf(raw.creditsUsed), labels.freePlanName, status);
  const { creditsRemaining } = raw;
  // The order matters: normalized fields overwrite the raw ones, and a finite rest from the
  // service overwrites the computed one.
  return { ...raw, ...quota, ...(isNumber(creditsRemaining) && { creditsRemaining }) };
}

function quotaOf(raw: RawQuota, limit: number, used: number, planName: string, status: string): AuthQuota {
  // Settled first, because an active status makes the credits count as paid even without the flag.
  const subscriptionStatus = textOf(raw.subscriptionStatus, status);
  return {
    planName: textOf(raw.planName, planName),
    subscriptionStatus,
    creditsLimit: limit,
    creditsUsed: used,
    creditsRemaining: Math.max(0, limit - used),
    hasPaidCredits: raw.hasPaidCredits === true || subscriptionStatus === AuthSubscriptionStatus.Active,
  };
}

/**
 * `Number.isFinite` converts nothing, so '5' is refused just like NaN.
 */
const isNumber = (value: unknown): value is number => Number.isFinite(value);
const numberOf = (value: unknown) => (isNumber(value) ? value : 0);
const textOf = (value: unknown, otherwise: string) => (hasText(value) ? value : otherwise);
