/*
 * Gives the states of scheduled tasks their words, colours and icons. Text and colour come from
 * one table, and the icons take their colour from it too, so a state looks the same wherever these
 * are used.
 */
import { TaskStatus } from '@shared/scheduledTasks/enums';
import { t } from '@window/services/i18n';
import { TaskDisplayStatus } from '@window/services/scheduledTasks/taskStatus';
import type { TextKey } from '@window/texts';
import { Spinner } from '@window/widgets';
import { CircleCheck, CircleMinus, CircleX } from 'lucide-react';

/**
 * The `Record` type makes a state without an entry a type error, so the lookups below need no
 * fallback.
 */
const LOOKS: Record<TaskDisplayStatus, { text: TextKey; colour: string }> = {
  [TaskDisplayStatus.Running]: { text: 'scheduledTasksStatusRunning', colour: 'text-primary' },
  [TaskDisplayStatus.Paused]: { text: 'scheduledTasksStatusPaused', colour: 'text-text-muted' },
  [TaskDisplayStatus.Success]: { text: 'scheduledTasksStatusSuccess', colour: 'text-success' },
  [TaskDisplayStatus.Error]: { text: 'scheduledTasksStatusError', colour: 'text-danger' },
  [TaskDisplayStatus.Skipped]: { text: 'scheduledTasksStatusSkipped', colour: 'text-warning' },
  [TaskDisplayStatus.Never]: { text: 'scheduledTasksStatusNever', colour: 'text-text-muted' },
};

export const statusText = (status: TaskDisplayStatus) => t(LOOKS[status].text);
export const statusColour = (status: TaskDisplayStatus) => LOOKS[status].colour;

/** Stands beside the status in words. */
export function RunStatusIcon({ status }: { status: TaskStatus }) {
  const look = { size: 15, className: `shrink-0 ${statusColour(status)}`, 'aria-hidden': true };
  if (status === TaskStatus.Running) return <Spinner />;
  if (status === TaskStatus.Success) return <CircleCheck {...look} />;
  // What is neither running, successful nor failed gets the minus, which also holds for a state
  // added later.
  return status === TaskStatus.Error ? <CircleX {...look} /> : <CircleMinus {...look} />;
}
