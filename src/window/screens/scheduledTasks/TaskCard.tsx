/*
 * Draws one task as a card in the list, with its schedule, status, next run, switch and menu. A
 * click on the card selects the task in the store, which makes the page show its detail; the edit
 * entry also sets the view mode, which makes it show the form. Running, stopping, switching and
 * deleting are left to useTaskActions, whose dialog is drawn inside the card.
 */
import type { ScheduledTask } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { formatScheduleLabel } from '@window/services/scheduledTasks/labels/scheduleLabel';
import { getTaskDisplayStatus } from '@window/services/scheduledTasks/taskStatus';
import { getTaskAnalyticsParams, reportTaskAction } from '@window/services/scheduledTasks/usage';
import { scheduledTaskSlice } from '@window/state/scheduledTaskSlice';
import { useAppDispatch, useAppSelector } from '@window/state/store';
import { EditIcon, IconButton, Menu, MenuItem, MenuSeparator, Switch } from '@window/widgets';
import { CircleStop, Ellipsis, Play, Trash2 } from 'lucide-react';
import { memo } from 'react';
import { NextRun } from './NextRun';
import { statusColour, statusText } from './status';
import { useTaskActions } from './useTaskActions';

/**
 * Taken from the slice once, since the action creators don't change between renders.
 */
const { selectTask, setViewMode } = scheduledTaskSlice.actions;

interface TaskCardProps {
  /**
   * Compared by reference in memo, so a changed task has to arrive as a new object for the card to
   * follow it.
   */
  task: ScheduledTask;
  /** When it appears. */
  takesFocus: boolean;
}

/**
 * Memoised because the list renders again with each letter of a search. A card whose task and
 * takesFocus are the same is then skipped, though its own store selections can still render it.
 */
export const TaskCard = memo(function TaskCard({ task, takesFocus }: TaskCardProps) {
  const dispatch = useAppDispatch();
  // Needed only for the usage reports; nothing on the card shows the models.
  const models = useAppSelector(({ model }) => model.availableModels);
  // The dialog has to stay in the markup below, or an action that needs it would have no place to
  // show it.
  const { dialog, isRunning, toggle, runOrStop, askToDelete } = useTaskActions(task);
  const status = getTaskDisplayStatus(task);
  // Adds the list as the source and the task's own parameters, so callers name just the action.
  const report = (action: string) =>
    reportTaskAction(action, 'scheduled_tasks_list', getTaskAnalyticsParams(task, models));
  // Both dispatches are needed: the page opens the edit form only for a selected task in 'edit'
  // mode. With the selection alone it would depend on the mode already in the store.
  const edit = () => {
    report('edit_task');
    dispatch(selectTask(task.id));
    dispatch(setViewMode('edit'));
  };
  return (
    <li className="relative flex min-w-0 flex-col gap-2 [contain-intrinsic-height:auto_7rem] [content-visibility:auto] rounded-lg border bg-surface-raised p-3.5 transition-colors hover:bg-surface-hover">
      <div className="flex items-center gap-1">
        <h3 className="min-w-0 flex-1 font-medium">
          {/* The button reaches over the whole card; the others stand above it. */}
          <button
            type="button"
            title={task.name}
            // biome-ignore lint/a11y/noAutofocus: it only takes back what its task had
            autoFocus={takesFocus}
            onClick={() => dispatch(selectTask(task.id))}
            className="block w-full truncate text-left after:absolute after:inset-0 after:rounded-lg"
          >
            {task.name}
          </button>
        </h3>
        <span className="relative z-10 flex items-center gap-1.5">
          <Menu
            align="end"
            onOpenChange={isOpen => isOpen && report('task_menu_open')}
            trigger={
              <IconButton label={t('scheduledTasksMore', { name: task.name })} size="small">
                <Ellipsis size={16} />
              </IconButton>
            }
          >
            <MenuItem icon={isRunning ? <CircleStop size={15} /> : <Play size={15} />} onSelect={runOrStop}>
              {t(isRunning ? 'scheduledTasksStop' : 'scheduledTasksRunNow')}
            </MenuItem>
            <MenuItem icon={<EditIcon className="size-4" />} onSelect={edit}>
              {t('edit')}
            </MenuItem>
            <MenuSeparator />
            <MenuItem icon={<Trash2 size={15} />} isDangerous onSelect={askToDelete}>
              {t('delete')}
            </MenuItem>
          </Menu>
          <Switch label={t('scheduledTasksEnable', { name: task.name })} checked={task.enabled} onChange={toggle} />
        </span>
      </div>
      <p className="truncate text-text-secondary">{formatScheduleLabel(task.schedule)}</p>
      <p className="flex justify-between gap-3 text-small text-text-muted">
        <span className={statusColour(status)}>{statusText(status)}</span>
        <NextRun task={task} />
      </p>
      {dialog}
    </li>
  );
});
