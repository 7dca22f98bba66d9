/*
 * Puts the runtime's reasons into the user's language before errors, task states and runs are
 * shown. A reason is first looked up in a table of known beginnings; the failure of a task or run
 * that is not found there is then tried as a model error. The exported helpers for states and runs
 * return copies, so the records they get stay as they were.
 */
import { resolveOpenClawRuntimeErrorMessage } from '@main/turns';
import { errorText } from '@shared/errorText';
import { CronFailure, CronRefusal, RunObstacle } from '@shared/runtime';
import type { ScheduledTaskRun, TaskState } from '@shared/scheduledTasks/records';
import { type scheduledTaskTexts, t } from './texts';

type TextKey = keyof typeof scheduledTaskTexts;

/**
 * The type demands an entry for each CronRefusal and CronFailure, so a new one without a text does
 * not compile. The RunObstacle entries are not checked in this way.
 */
const TEXTS: Readonly<Record<CronRefusal | CronFailure, TextKey> & Record<string, TextKey>> = {
  [CronRefusal.UnknownJob]: 'cronUnknownJob',
  [CronRefusal.Running]: 'cronRunning',
  [CronRefusal.Unreadable]: 'cronUnreadable',
  [CronRefusal.BadId]: 'cronBadId',
  [CronRefusal.NeedsReminder]: 'cronNeedsReminder',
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
  [CronFailure.BrokeOff]: 'cronBrokeOff',
  [CronFailure.AgentGone]: 'cronAgentGone',
  [CronFailure.NoChannel]: 'cronNoChannel',
  [RunObstacle.NoModel]: 'cronNoModel',
  [RunObstacle.DiskFull]: 'cronDiskFull',
};

/** Returns the runtime's reason in the user's language, and any other text unchanged. */
export function shownReason(reason: string): string {
  // The first key that the reason starts with wins, so a code that begins with another code must
  // stand above it. What follows the code becomes the detail: AgentGone followed by ' ops' gives
  // 'ops'.
  const known = Object.keys(TEXTS).find(text => reason.startsWith(text));
  return known === undefined ? reason : t(TEXTS[known]!, { detail: reason.slice(known.length).trim() });
}

/** A run may also have failed because of its model. */
function shownFailure(reason: string | null): string | null {
  if (reason === null) return null;
  const shown = shownReason(reason);
  if (shown !== reason) return shown;
  // Reached only by a text that the table left unchanged. '401 Wrong key' gets an explanation with
  // the original in brackets; a text that comes back as it was is shown alone.
  const text = resolveOpenClawRuntimeErrorMessage(reason, undefined, () => false);
  return text === reason ? reason : t('cronExplained', { text, detail: reason });
}

/**
 * Keeps the original error as the cause, so that code can still compare the untranslated message.
 */
export const shownError = (error: unknown) => new Error(shownReason(errorText(error)), { cause: error });

export const shownState = (state: TaskState): TaskState => ({ ...state, lastError: shownFailure(state.lastError) });

export const shownRun = (run: ScheduledTaskRun): ScheduledTaskRun => ({
  ...run,
  error: shownFailure(run.error),
  deliveryError: shownFailure(run.deliveryError),
});
