import type { ScheduledTask } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { scheduledTaskService } from '@window/services/scheduledTasks/scheduledTaskService';
import { showToast } from '@window/services/windowEvents';
import { ConfirmDialog } from '@window/widgets';
import { useState } from 'react';

/** The service tells the user of failures. */
const ignore = () => {};

/** What can be done with a task, in its card and in its detail. `dialog` has to be drawn. */
export function useTaskActions({ id, name, state }: ScheduledTask) {
  const [isDeleting, setIsDeleting] = useState(false);
  const isRunning = !!state.runningAtMs;
  const dialog = isDeleting && (
    <ConfirmDialog
      title={t('scheduledTasksDelete')}
      message={t('scheduledTasksDeleteConfirm', { name })}
      confirmLabel={t('scheduledTasksDelete')}
      isDangerous
      onCancel={() => setIsDeleting(false)}
      onConfirm={() => {
        setIsDeleting(false);
        scheduledTaskService.deleteTask(id).catch(ignore);
      }}
    />
  );
  return {
    dialog,
    isRunning,
    toggle: (enabled: boolean) =>
      void scheduledTaskService.toggleTask(id, enabled).then(warning => warning && showToast(warning), ignore),
    runOrStop: () =>
      void (isRunning ? scheduledTaskService.stopTask(id) : scheduledTaskService.runManually(id)).catch(ignore),
    askToDelete: () => setIsDeleting(true),
  };
}
