/*
 * Paints the night scene and tells in it whether dreaming is on, how much was promoted today and
 * when the next sweep comes. Everything about the sweeps arrives with the status, and the
 * frequency rules turn it into labels. The insight bubble and the row of phases exist only while
 * dreaming is enabled, so the bubble's timer stops with it.
 */
import type { DreamingStatus } from '@shared/memory/dreaming';
import { t, useLanguage } from '@window/services/i18n';
import { classNames } from '@window/widgets';
import { useEffect, useState } from 'react';
import { DreamingMascot } from './DreamingMascot';
import { DreamingStarsLayer } from './DreamingStarsLayer';
import { formatNextSweep, formatPhaseRunLabel } from './rules/frequency';
import './scene.css';

const DREAMING_INSIGHT_ROTATION_MS = 8_000;

/**
 * Each phase name is also a key of the status phases. The constant assertion keeps names and
 * labels as literal types, so both lookups are checked.
 */
const PHASES = [
  { phase: 'light', label: 'coworkDreamingPhaseLight' },
  { phase: 'deep', label: 'coworkDreamingPhaseDeep' },
  { phase: 'rem', label: 'coworkDreamingPhaseRem' },
] as const;

/**
 * A function and not a constant, so that the texts are looked up at each render and follow the
 * current language.
 */
const getDreamingInsightMessages = () => [
  t('coworkDreamingInsight1'),
  t('coworkDreamingInsight2'),
  t('coworkDreamingInsight3'),
  t('coworkDreamingInsight4'),
];

interface SceneTabProps {
  status: DreamingStatus;
  /**
   * Used for a phase that has neither a next run nor a cron expression of its own.
   */
  fallbackCron: string;
}

/** A night sky in both themes, with the state of the sweeps. */
export function SceneTab({ status: { enabled, phases, promotedToday }, fallbackCron }: SceneTabProps) {
  // Becomes false when dreaming is off and undefined when no time can be told; both leave out the
  // text. The time is that of the light phase.
  const nextSweep = enabled && formatNextSweep(phases, fallbackCron);
  return (
    <section className="dream-sky">
      <DreamingStarsLayer />
      {enabled && <InsightBubble />}
      <DreamingMascot />
      <h4 className="dream-title">DREAMING {t(enabled ? 'coworkDreamingStatusActive' : 'coworkDreamingStatusIdle')}</h4>
      <p className="flex items-center gap-2 text-small">
        <span aria-hidden="true" className={classNames('dream-dot', enabled && 'dream-dot-active')} />
        {promotedToday} {t('coworkDreamingPromoted')}
        {nextSweep && ` · ${t('coworkDreamingNextSweep')} ${nextSweep}`}
      </p>
      {enabled && (
        <ul className="mt-3 flex gap-2">
          {PHASES.map(({ phase, label }) => (
            <li key={phase} className="dream-phase">
              <span
                aria-hidden="true"
                className={classNames('dream-dot', phases[phase].enabled !== false && 'dream-dot-active')}
              />
              {t(label)}
              <span className="opacity-65">{formatPhaseRunLabel(phases[phase], fallbackCron)}</span>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

function InsightBubble() {
  const language = useLanguage();
  // Grows without end and is wrapped when read: with four insights, index 5 shows the second one.
  const [index, setIndex] = useState(0);
  const insights = getDreamingInsightMessages();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another language begins anew
  useEffect(() => {
    setIndex(0);
    // The updater form is needed because the effect does not run again at each tick and would
    // otherwise keep adding to the index it first saw.
    const timer = setInterval(() => setIndex(index => index + 1), DREAMING_INSIGHT_ROTATION_MS);
    return () => clearInterval(timer);
  }, [language]);
  return <p className="dream-bubble">{insights[index % insights.length]}</p>;
}
