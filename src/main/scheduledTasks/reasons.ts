import { errorText } from '@shared/errorText';
import { CronFailure, CronRefusal } from '@shared/runtime';
import type { ScheduledTaskRun, TaskState } from '@shared/scheduledTasks/records';
import { type scheduledTaskTexts, t } from './texts';

const TEXTS: Readonly<Record<string, keyof typeof scheduledTaskTexts>> = {
  [CronRefusal.UnknownJob]: 'cronUnknownJob',
  [CronRefusal.Running]: 'cronRunning',
  [CronRefusal.EmptyName]: 'cronEmptyName',
  [CronRefusal.EmptyMessage]: 'cronEmptyMessage',
  [CronRefusal.BadMoment]: 'cronBadMoment',
  [CronRefusal.PastMoment]: 'cronPastMoment',
  [CronRefusal.ShortInterval]: 'cronShortInterval',
  [CronRefusal.BadExpression]: 'cronBadExpression',
  [CronRefusal.NeverDue]: 'cronNeverDue',
  [CronRefusal.UnknownZone]: 'cronUnknownZone',
  [CronFailure.Stopped]: 'cronStopped',
  [CronFailure.Missed]: 'cronMissed',
  [CronFailure.Interrupted]: 'cronInterrupted',
  [CronFailure.TimeLimit]: 'cronTimeLimit',
  [CronFailure.AgentGone]: 'cronAgentGone',
  [CronFailure.NoChannel]: 'cronNoChannel',
};

/** Returns the runtime's reason in the user's language, and any other text unchanged. */
export function shownReason<Reason extends string | null>(reason: Reason): Reason | string {
  const key = reason === null ? undefined : TEXTS[reason];
  return key ? t(key) : reason;
}

export const shownError = (error: unknown) => new Error(shownReason(errorText(error)), { cause: error });

export const shownState = (state: TaskState): TaskState => ({ ...state, lastError: shownReason(state.lastError) });

export const shownRun = (run: ScheduledTaskRun): ScheduledTaskRun => ({
  ...run,
  error: shownReason(run.error),
  deliveryError: shownReason(run.deliveryError),
});
