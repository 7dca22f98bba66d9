/*
 * Draws one credit item as a list row with its label, the credits left and, if it has one, its
 * expiry date. The label is picked by language first, and for subscriptions that same label then
 * decides which badge surrounds it.
 */
import type { CreditItem } from '@window/services/auth/profileSummary';
import { t } from '@window/services/i18n';
import { Crown, Star, Zap } from 'lucide-react';
import { formatCredits, formatDate } from './format';

/** The first whose words are in a plan's name. */
const SUBSCRIPTION_BADGES = [
  { words: /专业|pro/i, Icon: Crown, colors: '#b45309, #a16207' },
  { words: /进阶|advanced/i, Icon: Zap, colors: '#9333ea, #7c3aed' },
  { words: /标准|standard/i, Icon: Star, colors: '#2563eb, #0e7490' },
];

/**
 * The order of the table settles names that match twice: "Standard Pro" fits both pro and standard
 * and gets the crown, because that entry stands first.
 */
export const getSubscriptionBadge = (label: string) => SUBSCRIPTION_BADGES.find(({ words }) => words.test(label));

export function CreditItemRow({ item, isEn }: { item: CreditItem; isEn: boolean }) {
  const label = isEn ? item.labelEn : item.label;
  // A subscription whose name has none of the words gets no badge and is shown as plain text, like
  // the other types of items.
  const badge = item.type === 'subscription' ? getSubscriptionBadge(label) : undefined;
  return (
    <li className="px-2 py-1">
      <div className="flex items-center justify-between gap-4">
        {badge ? (
          <span
            className="flex min-w-0 items-center gap-1 rounded-full px-2 py-0.5 text-caption font-medium text-white"
            style={{ background: `linear-gradient(to right, ${badge.colors})` }}
          >
            <badge.Icon size={11} className="shrink-0" />
            <span className="truncate">{label}</span>
          </span>
        ) : (
          <span className="min-w-0 wrap-anywhere">{label}</span>
        )}
        <span className="shrink-0 font-medium tabular-nums">
          {formatCredits(item.creditsRemaining)}{' '}
          <span className="font-normal text-text-muted">{t('authCreditsUnit')}</span>
        </span>
      </div>
      {item.expiresAt && (
        <p className="mt-0.5 text-caption text-text-muted">
          {t('authExpiresAt')} {formatDate(item.expiresAt)}
        </p>
      )}
    </li>
  );
}
