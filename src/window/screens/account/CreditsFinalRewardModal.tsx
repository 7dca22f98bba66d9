/*
 * Shows a reward in a dialog, either as a poster with an invisible button laid over it or as a
 * plain card with icon, title and amount. The parent owns the claim and passes its progress in as
 * loading, which blocks both claiming and closing. The only state kept here is whether the poster
 * failed to load, which switches the dialog to the plain card.
 */
import type { FinalCreditsReward } from '@window/services/auth/profileSummary';
import { t } from '@window/services/i18n';
import { Button, IconButton, Modal, useDialogFocus } from '@window/widgets';
import { Gift, X } from 'lucide-react';
import { useState } from 'react';
import { getFinalRewardText } from './finalReward';

/** Posters that come with the program. Like those of the service, they show a button where the real one lies. */
const POSTERS: Record<string, string> = { credits_final_reward_2026_07: '/credits-reward-2026-07.svg' };

interface CreditsFinalRewardModalProps {
  reward: FinalCreditsReward;
  /** True while the reward is being claimed. */
  loading: boolean;
  /** Width of the sidebar in pixels, which posters leave free. */
  contentLeftOffset?: number;
  onClose(): void;
  /**
   * Called from the poster's button or the card's button, both of which are disabled while
   * loading.
   */
  onClaim(): void;
}

/** Offers free credits, on a poster if there is one. */
export function CreditsFinalRewardModal(props: CreditsFinalRewardModalProps) {
  const { reward, loading, contentLeftOffset = 0, onClose, onClaim } = props;
  const { creditsText, title, actionText } = getFinalRewardText(reward);
  const [isPosterMissing, setIsPosterMissing] = useState(false);
  // The reward's own poster comes first, then the bundled one for its campaign code; an empty URL
  // counts as none. After a failed load this is false, and the plain card is drawn.
  const poster = !isPosterMissing && (reward.presentation.posterUrl || POSTERS[reward.campaignCode]);
  // Shared by the modal, the focus hook and the corner button, so no way of closing gets through
  // during a claim.
  const close = () => !loading && onClose();
  const panel = useDialogFocus<HTMLDivElement>(close);
  // Makes the width 48% of what remains beside the sidebar and 48 pixels of space. With an offset
  // of 240 this is 138.24, so a window 1440 wide gives 691.2 - 138.24 = 552.96 pixels. A negative
  // offset counts as 0. The style below then keeps the result between 320 and 760, and under 1.435
  // times the window height less 3rem.
  const margin = (Math.max(0, contentLeftOffset) + 48) * 0.48;
  return (
    <Modal onClose={close}>
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
        className="relative max-w-full overflow-hidden rounded-2xl bg-surface-raised shadow-floating outline-none animate-grow"
        style={{ width: `min(clamp(320px, 48vw - ${margin}px, 760px), 1.435 * (100vh - 3rem))` }}
      >
        {poster ? (
          <>
            <img
              src={poster}
              alt={title}
              draggable={false}
              onError={() => setIsPosterMissing(true)}
              className="block w-full"
            />
            <button
              type="button"
              aria-label={loading ? t('loading') : actionText}
              disabled={loading}
              onClick={onClaim}
              data-autofocus
              className="absolute top-[61%] left-[24%] h-[18%] w-[52%] rounded-full"
            />
          </>
        ) : (
          <div className="flex flex-col items-center gap-4 p-8 text-center">
            <span className="flex size-14 items-center justify-center rounded-full bg-primary/12 text-primary">
              <Gift size={28} />
            </span>
            <h2 className="text-title font-semibold">{title}</h2>
            <p className="text-heading font-semibold tabular-nums">
              {creditsText} <span className="text-body font-normal text-text-muted">{t('authCreditsUnit')}</span>
            </p>
            <Button look="primary" size="large" disabled={loading} onClick={onClaim} data-autofocus className="w-full">
              {loading ? t('loading') : actionText}
            </Button>
          </div>
        )}
        <div className="absolute top-2 right-2">
          <IconButton
            label={t('authFinalRewardClose')}
            size="small"
            disabled={loading}
            onClick={close}
            className={poster ? 'bg-black/35 text-white! hover:bg-black/55!' : ''}
          >
            <X size={16} />
          </IconButton>
        </div>
      </div>
    </Modal>
  );
}
