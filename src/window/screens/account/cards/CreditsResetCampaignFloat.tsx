/*
 * Draws a small closable box for one campaign card, with texts chosen by the card's kind and a
 * button that opens a portal page. It keeps no state: closing only calls onClose, so hiding the
 * card and remembering that fall to whoever renders it.
 */
import { getPortalCreditsResetActivityUrl, openPortalUrl } from '@window/services/auth';
import { t } from '@window/services/i18n';
import { Button, IconButton } from '@window/widgets';
import { X } from 'lucide-react';
import { formatExpiry } from '../format';
import type { CampaignCard } from './campaignCards';

/**
 * Looked up by the card's kind, so a kind added to CampaignCard fails type checking below until it
 * has texts here.
 */
const TEXTS = {
  reset: {
    title: 'authCreditsResetFloatTitle',
    description: 'authCreditsResetFloatDescWithExpiry',
    action: 'authCreditsResetFloatAction',
  },
  promo: {
    title: 'authPromoSubscriptionFloatTitle',
    description: 'authPromoSubscriptionFloatDesc',
    action: 'authPromoSubscriptionFloatAction',
  },
} as const;

/** Points to a campaign that the user can profit from. */
export function CreditsResetCampaignFloat({ card, onClose }: { card: CampaignCard; onClose(): void }) {
  const { kind, campaignCode, expiresAt } = card;
  const texts = TEXTS[kind];
  // Only a reset link names its campaign. A promo card carries a code too, but it is left out of
  // the address.
  const url = getPortalCreditsResetActivityUrl(kind === 'reset' ? campaignCode : undefined);
  return (
    <section aria-label={t(texts.title)} className="relative rounded-lg bg-primary/8 p-3 animate-appear">
      <p className="pr-6 font-medium">{t(texts.title)}</p>
      <p className="mt-0.5 text-small text-text-secondary">{t(texts.description, { date: formatExpiry(expiresAt) })}</p>
      <Button look="primary" size="small" onClick={() => void openPortalUrl(url)} className="mt-2">
        {t(texts.action)}
      </Button>
      <div className="absolute top-1.5 right-1.5">
        <IconButton label={t('close')} size="small" onClick={onClose}>
          <X size={14} />
        </IconButton>
      </div>
    </section>
  );
}
