/*
 * Lets the user pick a thinking level from a menu and, for an open session, patches the session
 * with it. The chosen level is shown at once and taken back if the patch is refused or fails.
 * Effects refit the level when the model, the session or the initial level changes, and another
 * reports it to the caller. `choose` and the first effect share a request counter, by which late
 * answers are recognised and dropped.
 */
import type { OpenClawSessionPatch } from '@shared/cowork/records';
import {
  type ModelThinkingLevel,
  type ModelThinkingOption,
  normalizeThinkingLevelForProfile,
  resolveModelThinkingProfile,
} from '@shared/providers';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import type { TextKey } from '@window/texts';
import { Brain, ChevronDown } from 'lucide-react';
import { type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import { classNames } from '../classNames';
import { Menu, MenuChoice } from '../floating/Menu';
import { COMPOSER_CONTROL } from './look';

interface ThinkingModeControlProps {
  /** Absent for a new task: the choice is then only reported. */
  sessionId?: string;
  model?: { id: string; supportsThinking?: boolean };
  disabled?: boolean;
  compact?: boolean;
  initialLevel?: ModelThinkingLevel;
  onLevelChange?(level: ModelThinkingLevel): void;
  /** Changes an open session. Returns nothing when the change was refused. */
  patchSession(sessionId: string, patch: OpenClawSessionPatch): Promise<unknown>;
  returnFocusTo?: RefObject<HTMLElement | null>;
}

const LEVEL_TEXTS: Record<ModelThinkingLevel, TextKey> = {
  off: 'coworkThinkingLevelOff',
  minimal: 'coworkThinkingLevelMinimal',
  low: 'coworkThinkingLevelLow',
  medium: 'coworkThinkingLevelMedium',
  high: 'coworkThinkingLevelHigh',
  xhigh: 'coworkThinkingLevelXHigh',
  adaptive: 'coworkThinkingLevelAdaptive',
  max: 'coworkThinkingLevelMax',
};

/**
 * A label of 'on' or 'max' decides before the id does: an option with id 'high' and label 'on' is
 * named by the text for "on", not the one for "high".
 */
function getLevelLabel({ id, label }: ModelThinkingOption): string {
  if (label === 'on') return t('coworkThinkingLevelOn');
  if (label === 'max') return t('coworkThinkingLevelMax');
  return t(LEVEL_TEXTS[id]);
}

/** Offers the levels that the model knows; draws nothing for one that does not think. */
export function ThinkingModeControl(props: ThinkingModeControlProps) {
  const { sessionId, model, disabled, compact, initialLevel, onLevelChange, patchSession, returnFocusTo } = props;
  const modelId = model?.id ?? '';
  const supportsThinking = model?.supportsThinking === true;
  // The effects below depend on this object. Memoising it keeps them from running again, and from
  // clearing the busy state, on renders where the model is the same.
  const profile = useMemo(() => resolveModelThinkingProfile(modelId, supportsThinking), [modelId, supportsThinking]);

  const [level, setLevel] = useState<ModelThinkingLevel>(initialLevel ?? profile?.defaultLevel ?? 'off');
  const [isBusy, setIsBusy] = useState(false);
  const lastRequest = useRef(0);
  // Gives the effects the newest props without listing them as dependencies. A caller may thus
  // pass a new `onLevelChange` function on each render without causing another report.
  const latest = useRef({ initialLevel, onLevelChange });
  latest.current = { initialLevel, onLevelChange };
  const shownSession = useRef(sessionId);

  useEffect(() => {
    // Compare before the next line overwrites the ref, or a change of session would go unnoticed.
    const isOtherSession = shownSession.current !== sessionId;
    shownSession.current = sessionId;
    lastRequest.current += 1; // an answer for the session or model before comes too late
    setIsBusy(false);
    setLevel(current => {
      if (!profile) return 'off';
      // Another session starts from its own initial level. If only the model has changed, the
      // current level is kept as far as the new profile allows. With nothing wanted, the profile's
      // default applies.
      const wanted = isOtherSession ? latest.current.initialLevel : current;
      return wanted ? normalizeThinkingLevelForProfile(wanted, profile) : profile.defaultLevel;
    });
  }, [profile, sessionId]);

  // A task that has just begun takes over the level chosen for it, after its control was drawn.
  useEffect(() => {
    // Effects run in order, so when this one runs together with the one above, the initial level
    // wins.
    if (profile && initialLevel) setLevel(normalizeThinkingLevelForProfile(initialLevel, profile));
  }, [initialLevel, profile]);

  useEffect(() => {
    // Reports the first level and one that was put back after a failure too, not only the user's
    // choices.
    if (profile) latest.current.onLevelChange?.(level);
  }, [level, profile]);

  if (!profile) return null;

  const choose = async (chosen: ModelThinkingLevel) => {
    if (isBusy) return;
    const previous = level;
    lastRequest.current += 1;
    // Example: this call takes number 5. If the session changes during the patch, the effect
    // raises the counter to 6, and the answer to 5 neither resets the new session's level nor
    // shows an error.
    const request = lastRequest.current;
    setLevel(chosen);
    if (!sessionId) return;

    setIsBusy(true);
    const patch: OpenClawSessionPatch = { thinkingLevel: chosen, reasoningLevel: 'stream' };
    // The handler returns nothing, so a rejected promise ends up in the same branch as a refused
    // change.
    const patched = await patchSession(sessionId, patch).catch(error => {
      console.warn('[ThinkingModeControl] Failed to update session thinking level:', error);
    });
    if (request !== lastRequest.current) return;
    setIsBusy(false);
    if (patched) return;
    setLevel(previous);
    showErrorToast(t('coworkThinkingUpdateFailed'));
  };

  // The level may be missing from the profile for one render, after a model change and before the
  // effect has refitted it. The first option stands in, so a profile needs at least one level.
  const label = getLevelLabel(profile.levels.find(({ id }) => id === level) ?? profile.levels[0]!);
  const name = t('coworkThinkingModeWithLevel', { level: label });
  return (
    <Menu
      align="end"
      label={t('coworkThinkingMode')}
      returnFocusTo={returnFocusTo}
      trigger={
        <button
          type="button"
          title={name}
          aria-label={name}
          // Not disabled while busy, because the menu returns the focus to it.
          disabled={disabled}
          aria-busy={isBusy}
          className={classNames(
            COMPOSER_CONTROL,
            compact ? 'h-7' : 'h-8',
            level === 'off' ? 'text-text-secondary' : 'text-primary',
          )}
        >
          <Brain size={15} />
          <span className="@max-sm:hidden">{level === 'off' ? t('coworkThinkingOff') : label}</span>
          <ChevronDown size={12} />
        </button>
      }
    >
      <MenuChoice
        value={level}
        options={profile.levels.map(option => ({ value: option.id, label: getLevelLabel(option) }))}
        onChange={choose}
      />
    </Menu>
  );
}
