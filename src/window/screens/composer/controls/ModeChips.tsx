/*
 * Draws small pill-shaped buttons that announce a special mode of the next message and end it on a
 * click. Three of them choose an icon, a text and a translated label, and pass everything else on
 * to ModeChip, which draws the button. They hold no state, so the parent decides when a chip is
 * shown and what onClose changes.
 */
import { t } from '@window/services/i18n';
import { GoalIcon, PlanModeIcon } from '@window/widgets';
import { CornerDownRight, X } from 'lucide-react';
import type { ReactNode } from 'react';

interface ChipProps {
  disabled?: boolean;
  onClose(): void;
}

export function PlanModeChip(props: ChipProps) {
  return (
    <ModeChip {...props} icon={<PlanModeIcon className="size-4 shrink-0" />} closeLabel={t('composerPlanModeOff')}>
      {t('coworkPlanMode')}
    </ModeChip>
  );
}

export function GoalInputChip(props: ChipProps) {
  return (
    <ModeChip {...props} icon={<GoalIcon className="size-4 shrink-0" />} closeLabel={t('coworkGoalClose')}>
      {t('coworkGoal')}
    </ModeChip>
  );
}

export function SteerInputChip(props: ChipProps) {
  return (
    <ModeChip {...props} icon={<CornerDownRight size={14} className="shrink-0" />} closeLabel={t('composerSteerClose')}>
      {t('composerSteerOpen')}
    </ModeChip>
  );
}

interface ModeChipProps extends ChipProps {
  /**
   * Should carry "shrink-0" itself, as the callers here do, because only the text is meant to give
   * way in a narrow composer.
   */
  icon: ReactNode;
  /** Label for the action of a click. */
  closeLabel: string;
  /**
   * Cut off with an ellipsis once the chip reaches its greatest width.
   */
  children: ReactNode;
}

/** Marks something special about the next message. A click ends it. */
export function ModeChip({ icon, closeLabel, disabled, onClose, children }: ModeChipProps) {
  return (
    <button
      type="button"
      title={closeLabel}
      aria-label={closeLabel}
      disabled={disabled}
      onClick={onClose}
      className="inline-flex h-7 min-w-0 max-w-60 items-center gap-1.5 rounded-full bg-primary/12 px-2.5 text-small text-primary transition-colors hover:bg-primary/20 disabled:pointer-events-none"
    >
      {icon}
      <span className="truncate">{children}</span>
      <X size={12} className="shrink-0" />
    </button>
  );
}
