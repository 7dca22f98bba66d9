/*
 * Turns the figures and dates of a coding plan into text in the user's language, with a
 * placeholder for unknown numbers.
 */
import type { CodingPlan, CodingPlanUsage } from '@shared/codingPlanAccount/records';
import { getLanguage, t } from '@window/services/i18n';

const UNKNOWN = '--';

/**
 * Accepts anything: text, null and NaN are not finite numbers and give the placeholder.
 */
export const formatCount = (count: unknown): string =>
  Number.isFinite(count) ? (count as number).toLocaleString(getLanguage()) : UNKNOWN;

/** Whatever is no date stays as it is. */
export function formatMoment(moment?: string | null): string {
  if (!moment) return t('codingPlanNoExpiry');
  const date = new Date(moment);
  if (Number.isNaN(date.getTime())) return String(moment);
  return date.toLocaleString(getLanguage(), { dateStyle: 'medium', timeStyle: 'short' });
}

/**
 * Absolute numbers go first: 1200 of 5000 gives "1,200 / 5,000" even if a percentage is known.
 */
export function describeUsage({ used, limit, usedPercent }: CodingPlanUsage): string {
  if (Number.isFinite(used) && Number.isFinite(limit)) return `${formatCount(used)} / ${formatCount(limit)}`;
  return Number.isFinite(usedPercent) ? `${Math.round(usedPercent!)}%` : UNKNOWN;
}

/**
 * Without a remaining amount only the granted one is shown.
 */
export function describeQuota({ remaining, granted }: NonNullable<CodingPlan['quota']>): string {
  return Number.isFinite(remaining) ? `${formatCount(remaining)} / ${formatCount(granted)}` : formatCount(granted);
}
