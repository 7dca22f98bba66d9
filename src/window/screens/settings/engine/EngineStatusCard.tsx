/*
 * Shows the engine's current phase as icon, text and badge, with a progress bar while it installs
 * or starts and the message after an error. The status comes from useEngineStatus, and LOOKS turns
 * its phase into an appearance. The card has no controls and keeps no state.
 */
import { OpenClawEnginePhase } from '@shared/openclawEngine/records';
import { resolveOpenClawStatusText } from '@window/services/engine/status';
import { useEngineStatus } from '@window/services/engine/useEngineStatus';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { classNames } from '@window/widgets';
import { CircleAlert, CircleCheck, Cpu, LoaderCircle, type LucideIcon } from 'lucide-react';

interface Look {
  Icon: LucideIcon;
  badge: TextKey;
  /**
   * A text colour class for both icon and badge. The badge's background is a faint tint of the
   * same colour through `bg-current/10`.
   */
  colour: string;
  /**
   * Makes the icon spin and allows the progress bar.
   */
  isInProgress?: boolean;
}

/**
 * Also the look while there is no status yet and for any phase that LOOKS leaves out.
 */
const NOT_INSTALLED: Look = { Icon: Cpu, badge: 'openClawStatusBadgeNotInstalled', colour: 'text-text-muted' };

/**
 * Partial, so a new phase compiles without an entry here and gets the NOT_INSTALLED look.
 */
const LOOKS: Partial<Record<OpenClawEnginePhase, Look>> = {
  [OpenClawEnginePhase.Error]: { Icon: CircleAlert, badge: 'openClawStatusBadgeError', colour: 'text-danger' },
  [OpenClawEnginePhase.Running]: { Icon: CircleCheck, badge: 'openClawStatusBadgeRunning', colour: 'text-success' },
  [OpenClawEnginePhase.Ready]: { Icon: CircleCheck, badge: 'openClawStatusBadgeReady', colour: 'text-success' },
  [OpenClawEnginePhase.Installing]: {
    Icon: LoaderCircle,
    badge: 'openClawStatusBadgeInstalling',
    colour: 'text-warning',
    isInProgress: true,
  },
  [OpenClawEnginePhase.Starting]: {
    Icon: LoaderCircle,
    badge: 'openClawStatusBadgeStarting',
    colour: 'text-warning',
    isInProgress: true,
  },
};

export function EngineStatusCard() {
  const status = useEngineStatus();
  // Without a status the left side is empty, and a phase without an entry gives undefined; `??`
  // covers both.
  const { Icon, badge, colour, isInProgress } = (status && LOOKS[status.phase]) ?? NOT_INSTALLED;
  // Can only be true if there is a status, so its message is read below without another check.
  const hasFailed = status?.phase === OpenClawEnginePhase.Error;
  // The bar needs a phase in progress and a known percentage. Comparing with undefined keeps it
  // visible at 0, which a plain truth test would hide. A message that comes with any phase but
  // Error is not shown in the box below.
  return (
    <section className="rounded-lg border p-4">
      <div className="flex items-center gap-3">
        <Icon size={20} aria-hidden="true" className={classNames(colour, isInProgress && 'animate-spin')} />
        <div className="min-w-0 flex-1">
          <p role="status" className="font-medium">
            {resolveOpenClawStatusText(status)}
          </p>
          {status?.version && (
            <p className="text-small text-text-muted">{t('openClawVersion', { version: status.version })}</p>
          )}
        </div>
        <span className={classNames('rounded-full bg-current/10 px-2.5 py-0.5 text-small', colour)}>{t(badge)}</span>
      </div>
      {isInProgress && status?.progressPercent !== undefined && (
        <div
          role="progressbar"
          aria-label={t(badge)}
          aria-valuenow={status.progressPercent}
          className="mt-3 h-1 overflow-hidden rounded-full bg-surface-hover"
        >
          <div className="h-full bg-primary transition-[width]" style={{ width: `${status.progressPercent}%` }} />
        </div>
      )}
      {hasFailed && status.message && (
        <p className="mt-3 max-h-32 overflow-y-auto font-mono text-small whitespace-pre-wrap text-text-secondary wrap-anywhere">
          {status.message}
        </p>
      )}
    </section>
  );
}
