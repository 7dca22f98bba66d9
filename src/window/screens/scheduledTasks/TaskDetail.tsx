/*
 * Draws the full page of one task: its name and buttons, its plan, last result and prompt, and the
 * history of its runs. The task comes from the parent, which also decides what going back and
 * editing do, while useTaskActions supplies running, stopping, switching and deleting. The same
 * running flag sets the run button and the place of the time, so the two change together.
 */
import { PayloadKind } from '@shared/scheduledTasks/enums';
import type { ScheduledTask } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { formatScheduleLabel } from '@window/services/scheduledTasks/labels/scheduleLabel';
import { getTaskDisplayStatus } from '@window/services/scheduledTasks/taskStatus';
import { Button, EditIcon, IconButton, ignoringDoubleClick, Switch } from '@window/widgets';
import { ArrowLeft, CircleStop, Play, Trash2 } from 'lucide-react';
import { TaskRunHistory } from './history/TaskRunHistory';
import { NextRun } from './NextRun';
import { statusColour, statusText } from './status';
import { useTaskActions } from './useTaskActions';

interface TaskDetailProps {
  /**
   * The parent keys this component by the task's id, so another task starts with fresh local state
   * rather than that of the one before.
   */
  task: ScheduledTask;
  /**
   * Also the target of the button that takes the focus when the page appears, so keyboard users
   * can return at once.
   */
  onBack(): void;
  onEdit(): void;
}

export function TaskDetail({ task, onBack, onEdit }: TaskDetailProps) {
  // Run and stop share one button whose meaning changes with isRunning. A double click on it is
  // filtered below, since its second click could otherwise undo what the first one started.
  const { dialog, isRunning, toggle, runOrStop, askToDelete } = useTaskActions(task);
  // The switch reads task.enabled directly, because the status below is worked out as if the task
  // were on.
  const { name, schedule, payload, state } = task;
  // The switch tells whether the task is off. That would hide how its last run ended.
  const status = getTaskDisplayStatus({ state, enabled: true });
  // NextRun has two places. While the task is idle it stands under the plan and gives the next
  // date; during a run it shows the elapsed time, which belongs beside the result. Exactly one of
  // the two is drawn. The last error is shown whenever the state holds one, whatever the status
  // says. The prompt keeps its line breaks and scrolls within its own box, so a long one doesn't
  // push the history far down.
  return (
    <div className="flex flex-col gap-5">
      <header className="flex flex-wrap items-center gap-2">
        {/* A long name has the first line to itself, and the buttons stay together. */}
        <div className="flex min-w-0 flex-auto items-center gap-2">
          <IconButton label={t('back')} autoFocus onClick={onBack}>
            <ArrowLeft size={16} />
          </IconButton>
          <h2 className="min-w-0 text-title font-semibold wrap-anywhere">{name}</h2>
        </div>
        <div className="ml-auto flex items-center gap-2">
          <Button
            icon={isRunning ? <CircleStop size={15} /> : <Play size={15} />}
            onClick={ignoringDoubleClick(runOrStop)}
          >
            {t(isRunning ? 'scheduledTasksStop' : 'scheduledTasksRunNow')}
          </Button>
          <Button icon={<EditIcon className="size-4" />} onClick={onEdit}>
            {t('edit')}
          </Button>
          <IconButton label={t('scheduledTasksDelete')} onClick={askToDelete}>
            <Trash2 size={16} />
          </IconButton>
          <Switch label={t('scheduledTasksEnable', { name })} checked={task.enabled} onChange={toggle} />
        </div>
      </header>
      <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-6 gap-y-2 rounded-lg border bg-surface-raised p-4 [&_dt]:text-text-muted">
        <dt>{t('scheduledTasksPlan')}</dt>
        <dd>
          {formatScheduleLabel(schedule)}
          {!isRunning && (
            <span className="block text-small text-text-muted">
              <NextRun task={task} withDate />
            </span>
          )}
        </dd>
        <dt>{t('scheduledTasksLastResult')}</dt>
        <dd className="wrap-anywhere">
          <span className={statusColour(status)}>{statusText(status)}</span>
          {isRunning && (
            <span className="ml-2 text-text-muted">
              <NextRun task={task} />
            </span>
          )}
          {state.lastError && <span className="block text-small text-text-secondary">{state.lastError}</span>}
        </dd>
        <dt>{t('scheduledTasksPrompt')}</dt>
        <dd className="max-h-40 overflow-y-auto whitespace-pre-wrap wrap-anywhere">
          {payload.kind === PayloadKind.SystemEvent ? payload.text : payload.message}
        </dd>
      </dl>
      <TaskRunHistory task={task} />
      {dialog}
    </div>
  );
}
