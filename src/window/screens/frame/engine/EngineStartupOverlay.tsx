/*
 * Shows a full-window start-up screen while `bootstrapping` is set or the engine reports the
 * starting phase. The status comes from `useEngineStatus`; `useLastsFor` holds back short starts,
 * and `StartupScreen` draws text, progress and tips once the overlay is due. Two module variables
 * outlive the component: `rememberedTip` carries the tip from one overlay to the next, and
 * `wasVisible` tells whether the previous drawing showed the overlay. The order matters:
 * `wasVisible` is read during rendering and written in an effect afterwards, so a drawing sees the
 * state before it.
 */
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { resolveOpenClawStatusText } from '@window/services/engine/status';
import { useEngineStatus } from '@window/services/engine/useEngineStatus';
import { t } from '@window/services/i18n';
import { classNames } from '@window/widgets';
import { Lightbulb } from 'lucide-react';
import { useEffect, useState } from 'react';
import { WindowTitleBar } from '../titleBar/WindowTitleBar';
import { readSplashTipIndex, TIP_KEYS } from './startupTips';

const TIP_ROTATE_MS = 5_000;
/**
 * Counted from the mounting of the screen. After a restart that first waits out the patience, the
 * hint comes 15,000 + 1,500 = 16,500 ms after the phase began.
 */
const SLOW_HINT_AFTER_MS = 15_000;
const PATIENCE_MS = 1_500;

// Kept outside the component, so that the next overlay continues where the last one ended.
let rememberedTip: number | undefined;
/**
 * Begins as true so that a start already under way at the first drawing shows at once and without
 * fading in.
 */
let wasVisible = true;

/** Covers the window while the application or the agent runtime starts. The focus stays where it is. */
export function EngineStartupOverlay({ bootstrapping = false }: { bootstrapping?: boolean }) {
  const status = useEngineStatus();
  const isStarting = status?.phase === OpenClawEnginePhase.Starting;
  // A restart for new settings is short, so the overlay waits before it appears. It would take the user's next click.
  const isLong = useLastsFor(isStarting, PATIENCE_MS);
  // `isStarting` is tested beside `isLong` because `isLong` is still true in the drawing in which
  // the phase ends; its reset follows in an effect. `wasVisible` bridges the step from
  // bootstrapping to a running start, which would otherwise blink for 1,500 ms.
  const isVisible = bootstrapping || (isStarting && (isLong || wasVisible));
  // Has no dependency list, so it runs after each drawing. Setting the variable during rendering
  // instead would make `StartupScreen` see true and never fade in.
  useEffect(() => {
    wasVisible = isVisible;
  });
  return isVisible && <StartupScreen status={status} />;
}

/**
 * Turns true once `isSo` has held for `ms` without a break. A change of either argument cancels
 * the count and begins anew.
 */
function useLastsFor(isSo: boolean, ms: number): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!isSo) return;
    const timer = setTimeout(() => setHasLasted(true), ms);
    return () => {
      clearTimeout(timer);
      // Without this reset, the next short start would count as long from its first moment.
      setHasLasted(false);
    };
  }, [isSo, ms]);
  return hasLasted;
}

/** Uses the same classes as the page's start-up screen, so the switch between them is invisible. */
function StartupScreen({ status }: { status: OpenClawEngineStatus | null }) {
  // Fixed at mounting by the initializer. Later drawings find `wasVisible` true, and computing it
  // anew would drop the animation class.
  const [fadesIn] = useState(() => !wasVisible);
  const [isSlow, setIsSlow] = useState(false);
  // Runs once per mounting, so an overlay that comes back waits the full time again before it
  // shows the hint.
  useEffect(() => {
    const timer = setTimeout(() => setIsSlow(true), SLOW_HINT_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
  const percent = progressOf(status);

  return (
    <>
      <WindowTitleBar isOverlayActive />
      <div role="status" className={classNames('splash z-[10020]', fadesIn && 'animate-appear')}>
        <img src="/logo.png" alt="Kelvra Vorlo Code" draggable={false} className="animate-glow" />
        <h1>{t('engineStartingTitle')}</h1>
        <p>{status ? resolveOpenClawStatusText(status) : t('loading')}</p>
        <Progress percent={percent} />
        <div className="flex h-10 w-[200px] items-start justify-between gap-2 pt-1 text-caption">
          <span className={classNames('transition-opacity', !isSlow && 'opacity-0')}>
            {isSlow && t('engineStartingSlowHint')}
          </span>
          {percent !== undefined && <span className="tabular-nums">{percent}%</span>}
        </div>
        <Tips />
      </div>
    </>
  );
}

/** Without a number, the track itself shimmers. */
function Progress({ percent }: { percent?: number }) {
  if (percent === undefined) return <div className="splash-progress mb-0!" role="progressbar" />;
  // The bar is at least 4% wide so that it can be seen at 0, while `aria-valuenow` keeps the real
  // number.
  return (
    <div role="progressbar" aria-valuenow={percent} className="mt-5 h-[3px] w-[200px] rounded-[2px] bg-(--tint)">
      <div
        className="splash-progress m-0! bg-(--accent)/50! transition-[width]"
        style={{ width: `${Math.max(percent, 4)}%` }}
      />
    </div>
  );
}

function Tips() {
  // Storage is read once per page load; later mountings take the tip that was shown last.
  rememberedTip ??= readSplashTipIndex();
  const [tip, setTip] = useState(rememberedTip);
  // Stays false for the first tip, which is therefore drawn without animation. The later ones
  // rise, since the key on the paragraph makes a new element for each tip.
  const [hasChanged, setHasChanged] = useState(false);
  const show = (next: number) => {
    // A click on the lit dot changes nothing, and the running countdown goes on.
    if (next === tip) return;
    rememberedTip = next;
    setTip(next);
    setHasChanged(true);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the count starts anew with each tip, and only then
  useEffect(() => {
    // Wraps around: after index 5 of six tips comes (5 + 1) % 6 = 0.
    const timer = setTimeout(() => show((tip + 1) % TIP_KEYS.length), TIP_ROTATE_MS);
    return () => clearTimeout(timer);
  }, [tip]);

  return (
    <div className="splash-tips">
      <div className="splash-tips-label">
        <Lightbulb size={14} aria-hidden="true" />
        <span>{t('engineStartingTipLabel')}</span>
      </div>
      <p key={tip} id="splash-tip-text" className={classNames(hasChanged && 'animate-rise')}>
        {t(TIP_KEYS[tip]!)}
      </p>
      <div id="splash-tip-dots">
        {TIP_KEYS.map((key, index) => (
          <button
            key={key}
            type="button"
            aria-label={`${t('engineStartingTipLabel')} ${index + 1}`}
            onClick={() => show(index)}
            className={classNames('splash-dot', index === tip && 'splash-dot-active')}
          />
        ))}
      </div>
    </div>
  );
}

/**
 * Rounds first and then limits to 0 to 100, so 42.6 becomes 43 and 150 becomes 100. Undefined
 * means that no number was reported, which differs from 0.
 */
function progressOf(status: OpenClawEngineStatus | null): number | undefined {
  const percent = status?.progressPercent;
  return typeof percent === 'number' ? Math.min(100, Math.max(0, Math.round(percent))) : undefined;
}
