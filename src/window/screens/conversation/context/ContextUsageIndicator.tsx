/*
 * Draws the share of the context in use as an arc over a pale circle, inside a button that can
 * start a compaction. The same lines of text fill the tooltip and the button's accessible name.
 * While compacting, the ring spins and those lines give way to a single one. Properties passed
 * through are spread first, so the component's own type, label, disabled state and click handler
 * win over them.
 */
import type { CoworkContextUsage } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { formatTokenCount } from '@window/services/tokenCount';
import { classNames, Tooltip, TooltipPosition } from '@window/widgets';
import type { ComponentProps } from 'react';

const RADIUS = 8;
/**
 * About 50.27 units for a radius of 8. The dash below is this long, so shifting it by a part of
 * the length hides that part of the arc.
 */
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;

/** Other properties go to the button. */
interface ContextUsageIndicatorProps extends Omit<ComponentProps<'button'>, 'onClick'> {
  /**
   * May be missing until figures arrive.
   */
  usage?: CoworkContextUsage;
  compacting?: boolean;
  disabled?: boolean;
  /** Called by a click. Without it the ring only shows. */
  onCompact?(): void;
  showTooltip?: boolean;
  /** Shows the button as pressed. */
  active?: boolean;
}

/** A ring that shows how full the model's context is. */
export function ContextUsageIndicator({
  usage,
  compacting = false,
  disabled = false,
  onCompact,
  showTooltip = true,
  active = false,
  className,
  ...rest
}: ContextUsageIndicatorProps) {
  // Anything but a number counts as unknown, which differs from a known 0.
  const percent = typeof usage?.percent === 'number' ? usage.percent : undefined;
  // Unknown usage hides the ring, except during a compaction, when it has to spin even without
  // figures.
  if (!compacting && percent === undefined) return null;
  // A ring without a handler is disabled too, and then loses the hint in the tooltip.
  const isDisabled = disabled || compacting || !onCompact;
  // Clamped for the drawing: 25 gives 0.25 and an offset of about 37.7, which leaves a quarter
  // visible. 130 gives a full ring, while the tooltip still says 130.
  const share = Math.min(100, Math.max(0, percent ?? 0)) / 100;
  const lines = compacting ? [t('coworkContextCompacting')] : formatTooltip(usage, !isDisabled);
  const circle = { cx: 10, cy: 10, r: RADIUS, fill: 'none', stroke: 'currentColor', strokeWidth: 2 };
  return (
    <Tooltip
      position={TooltipPosition.Top}
      maxWidth="min(260px, calc(100vw - 24px))"
      disabled={!showTooltip}
      className={className}
      content={lines.map((line, index) => (
        <div key={line} className={classNames(!isDisabled && index === lines.length - 1 && 'opacity-70')}>
          {line}
        </div>
      ))}
    >
      <button
        {...rest}
        type="button"
        aria-label={lines.join('\n')}
        disabled={isDisabled}
        onClick={onCompact}
        className={classNames(
          'inline-flex size-8 items-center justify-center rounded-lg transition-colors',
          isDisabled ? 'text-text-muted' : 'text-text-secondary hover:bg-surface-hover hover:text-foreground',
          active && 'bg-surface-hover text-foreground',
        )}
      >
        <svg viewBox="0 0 20 20" aria-hidden="true" className={classNames('size-4.5', compacting && 'animate-spin')}>
          <circle {...circle} opacity={0.42} />
          <circle
            {...circle}
            strokeLinecap="round"
            strokeDasharray={CIRCUMFERENCE}
            strokeDashoffset={CIRCUMFERENCE * (1 - share)}
            // A round end would leave a dot on an empty ring.
            opacity={share > 0 ? 1 : 0}
            transform="rotate(-90 10 10)"
          />
        </svg>
      </button>
    </Tooltip>
  );
}

/**
 * Gives one entry for each line of the tooltip: the percentage, the token counts if both are
 * known, and the hint. The hint must stay last, because the component dims the last line when the
 * button is enabled.
 */
export function formatTooltip(usage: CoworkContextUsage | undefined, showActionHint: boolean): string[] {
  const { percent, usedTokens, contextTokens } = usage ?? {};
  if (typeof percent !== 'number') return [t('coworkContextUsageUnknown')];
  // A count of 0 is still a number and is shown.
  const hasTokens = typeof usedTokens === 'number' && typeof contextTokens === 'number';
  return [
    t('coworkContextUsagePercent', { percent }),
    hasTokens &&
      t('coworkContextUsageTokens', { used: formatTokenCount(usedTokens), total: formatTokenCount(contextTokens) }),
    showActionHint && t('coworkContextUsageCompactHint'),
  ].filter(line => line !== false);
}
