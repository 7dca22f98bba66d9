/*
 * Shows the session's goal as a one-line bar with its status, cost and text, and buttons to edit,
 * resume, pause or clear it. The bar changes nothing itself: buttons hand a `/goal` command to
 * `onCommand` or call `onEdit`, and the new state comes back through the `goal` prop. The goal's
 * own status is combined with the session's status from the store, since a goal can be active
 * while nothing runs. While it is truly running, a timer redraws the bar each second.
 */
import { CoworkGoalStatus, CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkGoal } from '@shared/cowork/records';
import { describeGoalCost } from '@window/services/cowork/goals';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import type { TextKey } from '@window/texts';
import { classNames, EditIcon, GoalIcon, IconButton } from '@window/widgets';
import { Pause, Play, Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';

interface GoalBarProps {
  goal: CoworkGoal;
  disabled: boolean;
  onCommand(command: string): void;
  onEdit(): void;
}

/**
 * Typed as a full record, so a new goal status doesn't compile until it has a label here.
 */
const STATUS_LABELS: Record<CoworkGoalStatus, TextKey> = {
  active: 'coworkGoalStatusActive',
  paused: 'coworkGoalStatusPaused',
  blocked: 'coworkGoalStatusBlocked',
  usage_limited: 'coworkGoalStatusUsageLimited',
  budget_limited: 'coworkGoalStatusBudgetLimited',
  complete: 'coworkGoalStatusComplete',
};

/** A completed run isn't among them, because its last word on the goal comes a moment later. */
const WITHOUT_RUN: unknown[] = [CoworkSessionStatus.Idle, CoworkSessionStatus.Error];

const REFRESH_MS = 1_000;

/** The session's goal above the composer. */
export function GoalBar({ goal, disabled, onCommand, onEdit }: GoalBarProps) {
  const { objective, status, lastStatusNote } = goal;
  // The end of a run changes no goal, so one whose run has failed or was stopped is still active.
  const isWithoutRun = useAppSelector(({ cowork }) => WITHOUT_RUN.includes(cowork.currentSession?.status));
  // An active goal in a session that is idle or failed is interrupted, and offers both resume and
  // pause. With no current session the status is undefined, which isn't in the list, so the goal
  // counts as running.
  const isInterrupted = status === CoworkGoalStatus.Active && isWithoutRun;
  const isActive = status === CoworkGoalStatus.Active && !isWithoutRun;
  // Called on every render, as hooks must be. The argument alone decides whether a timer runs.
  useClock(isActive);
  const summary = isInterrupted ? t('coworkGoalStatusInterrupted') : getGoalSummary(goal);
  const description = t('labelled', { label: summary, value: objective });
  // The last status note has no place in the visible line, so it appears only in the tooltip and
  // the accessible label.
  const whole = lastStatusNote ? `${description} - ${lastStatusNote}` : description;
  const isComplete = status === CoworkGoalStatus.Complete;
  return (
    <div
      role="status"
      // Else a screen reader would read out every second of the clock.
      aria-live={isActive ? 'off' : 'polite'}
      title={whole}
      aria-label={whole}
      className="mx-3 flex h-9 items-center gap-2 rounded-t-xl border border-b-0 bg-surface pr-1 pl-3 text-small"
    >
      <GoalIcon
        className={classNames(
          'size-4 shrink-0',
          isActive ? 'text-primary' : isComplete ? 'text-success' : 'text-warning',
        )}
      />
      <span className="shrink-0 font-medium tabular-nums">{summary}</span>
      <span className="min-w-0 flex-1 truncate text-text-secondary">{objective}</span>
      <IconButton size="small" label={t('coworkGoalEdit')} disabled={disabled} onClick={onEdit}>
        <EditIcon className="size-4" />
      </IconButton>
      {!isComplete && !isActive && (
        <IconButton
          size="small"
          label={t('coworkGoalResume')}
          disabled={disabled}
          onClick={() => onCommand('/goal resume')}
        >
          <Play size={14} />
        </IconButton>
      )}
      {status === CoworkGoalStatus.Active && (
        <IconButton
          size="small"
          label={t('coworkGoalPause')}
          disabled={disabled}
          onClick={() => onCommand('/goal pause')}
        >
          <Pause size={14} />
        </IconButton>
      )}
      <IconButton
        size="small"
        label={t('coworkGoalClear')}
        disabled={disabled}
        onClick={() => onCommand('/goal clear')}
      >
        <Trash2 size={14} />
      </IconButton>
    </div>
  );
}

/**
 * The label comes first, then the parts of the cost, split by dots. Without any cost parts only
 * the label is left.
 */
const getGoalSummary = (goal: CoworkGoal) => [t(STATUS_LABELS[goal.status]), ...describeGoalCost(goal)].join(' · ');

/** Draws the bar anew every second, for the elapsed time. */
function useClock(isRunning: boolean): void {
  // The count itself is never read. Changing it is what makes the component that uses this hook
  // render again, and so compute its summary afresh.
  const [, setTicks] = useState(0);
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setTicks(ticks => ticks + 1), REFRESH_MS);
    // Runs when the goal stops being active and when the bar goes away, so no timer outlives its
    // use.
    return () => clearInterval(timer);
  }, [isRunning]);
}
