/*
 * Carries requests about scheduled tasks from the window to the main process and writes the
 * answers into the store. `init` subscribes to pushed changes and loads the list, and `destroy`
 * ends the subscriptions so that `init` can run again. Loads number their requests, so a slow old
 * answer can't overwrite a newer one. Changes made by the user go through one wrapper that reports
 * failures and throws them on, while loads put their failures into the store and don't throw.
 * Without a bridge the calls do no request.
 */
import type { IpcResult } from '@shared/bridge/result';
import { errorText } from '@shared/errorText';
import { ScheduleKind } from '@shared/scheduledTasks/enums';
import type {
  ScheduledTask,
  ScheduledTaskChannelOption,
  ScheduledTaskConversationOption,
  ScheduledTaskInput,
  ScheduledTaskRunFilter,
} from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { scheduledTaskSlice } from '@window/state/scheduledTaskSlice';
import { store } from '@window/state/store';
import type { TextKey } from '@window/texts';

export const TASK_RUNS_PAGE = 20;
export const ALL_RUNS_PAGE = 50;

const { actions } = scheduledTaskSlice;
const { dispatch } = store;

/** Keeps the store's tasks and runs up to date with the main process. */
class ScheduledTaskService {
  /**
   * Filled by `init` with what the three subscriptions return.
   */
  private cleanupFns: (() => void)[] = [];
  private initialized = false;
  // Answers of older requests are dropped.
  private taskListRequestId = 0;
  /**
   * Shared by first and later pages, so a new first page also makes a pending later page stale.
   */
  private allRunsRequestId = 0;
  /**
   * Counted for each task, so loading the runs of one task doesn't drop the answer for another.
   */
  private readonly runRequestIds = new Map<string, number>();
  /**
   * The limit and filter of the latest first page, kept so that a refresh shows the same selection
   * again.
   */
  private lastAllRunsRequest?: { limit?: number; filter?: ScheduledTaskRunFilter };

  /** Absent in a browser that shows the window from afar. */
  private get bridge() {
    return window.desktopBridge.scheduledTasks as typeof window.desktopBridge.scheduledTasks | undefined;
  }

  async init(): Promise<void> {
    const { bridge } = this;
    if (this.initialized || !bridge) return;
    // Set before the first await, so a second call during loading can't subscribe twice.
    this.initialized = true;
    // Subscribing comes before the first load, so changes pushed while the list is on its way are
    // also received.
    this.cleanupFns = [
      bridge.onStatusUpdate(({ taskId, state }) => dispatch(actions.updateTaskState({ taskId, taskState: state }))),
      bridge.onRunUpdate(({ run }) => dispatch(actions.addOrUpdateRun(run))),
      bridge.onRefresh(() => {
        void this.loadTasks();
        const last = this.lastAllRunsRequest;
        // Starts at offset 0 and so replaces the list; pages that were added later have to be
        // loaded again. Nothing is loaded if the history was never asked for.
        if (last) void this.loadAllRuns(last.limit, 0, last.filter);
      }),
    ];
    await this.loadTasks();
  }

  destroy(): void {
    for (const cleanUp of this.cleanupFns) cleanUp();
    this.cleanupFns = [];
    this.initialized = false;
  }

  async loadTasks(): Promise<void> {
    const { bridge } = this;
    if (!bridge) return;
    // Taken before the await. Each later call raises the field, which makes this copy differ and
    // its answer stale.
    const id = ++this.taskListRequestId;
    dispatch(actions.setTaskListStatus('loading'));
    try {
      const answer = await bridge.list();
      if (id !== this.taskListRequestId) return;
      if (!answer.success) dispatch(actions.setTaskListError(answer.error || 'Failed to load scheduled tasks'));
      else if (answer.ready === false) dispatch(actions.setTaskListStatus('starting'));
      else {
        warnOfAnomaly(answer.tasks);
        dispatch(actions.setTasks(answer.tasks));
      }
    } catch (error) {
      // The failure of an old request must not replace the result of a newer one.
      if (id !== this.taskListRequestId) return;
      dispatch(actions.setTaskListError(errorText(error)));
      dispatch(actions.setError(errorText(error)));
    }
  }

  async createTask(input: ScheduledTaskInput): Promise<string | undefined> {
    return this.reported(async bridge => {
      const { task } = accepted(await bridge.create(input), 'Failed to create task');
      // Warns but still adds the task, since the main process has already created it.
      warnOfAnomaly([task]);
      dispatch(actions.addTask(task));
      return task.id;
    });
  }

  async updateTaskById(id: string, input: Partial<ScheduledTaskInput>): Promise<void> {
    await this.reported(async bridge => {
      const { task } = accepted(await bridge.update(id, input), 'Failed to update task');
      // The answer may come without a task; the store then keeps what it has.
      if (task) dispatch(actions.updateTask(task));
    });
  }

  async deleteTask(id: string): Promise<void> {
    await this.reported(async bridge => {
      accepted(await bridge.delete(id), 'Failed to delete task');
      // Runs only after `accepted` has let the answer through, so a refused deletion leaves the
      // task in the list.
      dispatch(actions.removeTask(id));
    }, 'scheduledTasksDeleteFailed');
  }

  /** Shows the change at once and takes it back on failure. Returns a warning for the user, if there is one. */
  async toggleTask(id: string, enabled: boolean): Promise<string | undefined> {
    // This copy is what a failure puts back. A task that is not in the store is still toggled, but
    // nothing is shown early or undone.
    const before = findTask(id);
    if (before) dispatch(actions.updateTask({ ...before, enabled }));
    return this.reported(
      async bridge => {
        const { task, warning } = accepted(await bridge.toggle(id, enabled), 'Failed to toggle task');
        // The returned task replaces the early guess, including fields that changed along with
        // `enabled`.
        if (task) dispatch(actions.updateTask(task));
        return warning;
      },
      'scheduledTasksToggleFailed',
      () => before && dispatch(actions.updateTask(before)),
    );
  }

  async runManually(id: string): Promise<void> {
    // Read before the request, so the toast has the name even if the task leaves the list
    // meanwhile.
    const name = findTask(id)?.name.trim();
    // Shown as running at once. On failure there is no earlier copy to put back, so the list is
    // loaded again to get the real state.
    dispatch(actions.markTaskRunning(id));
    await this.reported(
      async bridge => {
        accepted(await bridge.runManually(id), 'Failed to run task');
        showToast(name ? t('scheduledTasksRunStartedToast', { name }) : t('scheduledTasksRunStartedToastGeneric'));
      },
      'scheduledTasksRunFailed',
      () => void this.loadTasks(),
    );
  }

  async stopTask(id: string): Promise<void> {
    await this.reported(async bridge => void (await bridge.stop(id)));
  }

  async loadRuns(taskId: string, limit = TASK_RUNS_PAGE, offset = 0, filter?: ScheduledTaskRunFilter): Promise<void> {
    const { bridge } = this;
    if (!bridge) return;
    const id = (this.runRequestIds.get(taskId) ?? 0) + 1;
    this.runRequestIds.set(taskId, id);
    // Compares with the newest number for this task; it has to be asked after the await, in the
    // success and the failure path alike.
    const isStale = () => id !== this.runRequestIds.get(taskId);
    try {
      const answer = await bridge.listRuns(taskId, limit, offset, filter);
      if (isStale() || !answer.success) return;
      // A full page is taken to mean that there is more. With a limit of 20 and exactly 20 runs in
      // total, the next page comes back empty and ends it.
      const page = { taskId, runs: answer.runs, hasMore: answer.runs.length >= limit };
      dispatch(offset > 0 ? actions.appendRuns(page) : actions.setRuns(page));
    } catch (error) {
      if (!isStale()) dispatch(actions.setError(errorText(error)));
    }
  }

  async loadAllRuns(limit?: number, offset = 0, filter?: ScheduledTaskRunFilter): Promise<void> {
    const { bridge } = this;
    if (!bridge) return;
    const isFirstPage = offset <= 0;
    // Only a first page shows the loading state and is remembered; loading more keeps the visible
    // list and its status.
    if (isFirstPage) {
      this.lastAllRunsRequest = { limit, filter };
      dispatch(actions.setAllRunsStatus('loading'));
    }
    const id = ++this.allRunsRequestId;
    try {
      const answer = await bridge.listAllRuns(limit, offset, filter);
      if (id !== this.allRunsRequestId) return;
      if (!answer.success) {
        // A refused later page leaves the runs that are already shown, without an error in their
        // place.
        if (isFirstPage) dispatch(actions.setAllRunsError(answer.error || 'Failed to load scheduled task history'));
      } else if (answer.ready === false) dispatch(actions.setAllRunsStatus('starting'));
      else {
        // Without a limit the page is measured against 50, so that constant has to fit the number
        // the other side sends by default.
        const page = { runs: answer.runs, hasMore: answer.runs.length >= (limit ?? ALL_RUNS_PAGE) };
        dispatch(isFirstPage ? actions.setAllRuns(page) : actions.appendAllRuns(page));
      }
    } catch (error) {
      if (id !== this.allRunsRequestId) return;
      if (isFirstPage) dispatch(actions.setAllRunsError(errorText(error)));
      dispatch(actions.setError(errorText(error)));
    }
  }

  async listChannels(): Promise<ScheduledTaskChannelOption[]> {
    try {
      const answer = await this.bridge?.listChannels();
      // No bridge, a refusal and an error all end as an empty list, so a caller needs no failure
      // case.
      return answer?.success ? answer.channels : [];
    } catch (error) {
      dispatch(actions.setError(errorText(error)));
      return [];
    }
  }

  async listChannelConversations(
    channel: string,
    accountId?: string,
    filterAccountId?: string,
  ): Promise<ScheduledTaskConversationOption[]> {
    // A rejected request becomes null and ends as an empty list, without a message in the store.
    const answer = await this.bridge?.listChannelConversations(channel, accountId, filterAccountId).catch(() => null);
    return answer?.success ? answer.conversations : [];
  }

  /** Tells the user of a failure and passes it on, so that a form stays open. */
  private async reported<Result>(
    work: (bridge: NonNullable<typeof this.bridge>) => Promise<Result>,
    prefix?: TextKey,
    undo?: () => void,
  ): Promise<Result | undefined> {
    const { bridge } = this;
    if (!bridge) return undefined;
    try {
      // The await is needed: a bare return would let a rejection pass by the catch below.
      return await work(bridge);
    } catch (error) {
      // Undone first, so the store shows the earlier state by the time the user reads the message.
      undo?.();
      if (prefix) showErrorToast(`${t(prefix)}: ${errorText(error)}`);
      dispatch(actions.setError(errorText(error)));
      throw error;
    }
  }
}

export const scheduledTaskService = new ScheduledTaskService();

const findTask = (id: string) => store.getState().scheduledTask.tasks.find(task => task.id === id);

function accepted<Fields extends object>(answer: IpcResult<Fields>, otherwise: string): Fields {
  // Narrows the answer to its success form, so callers can read its fields directly. A missing
  // answer counts as a failure too.
  if (answer?.success) return answer;
  throw new Error(answer?.error || otherwise);
}

function warnOfAnomaly(tasks: readonly ScheduledTask[]): void {
  // One toast for the first odd task is enough; a list with many would otherwise cover the window.
  const task = tasks.find(hasTaskDataAnomaly);
  if (task) showErrorToast(t('scheduledTasksDataAnomalyWarning', { name: task.name }));
}

function hasTaskDataAnomaly({ schedule, state }: ScheduledTask): boolean {
  // Zero, negative and non-finite intervals are odd, since no next run follows from them.
  if (schedule.kind === ScheduleKind.Every && !(Number.isFinite(schedule.everyMs) && schedule.everyMs > 0)) return true;
  if (schedule.kind === ScheduleKind.At && Number.isNaN(Date.parse(schedule.at))) return true;
  const times = [state.nextRunAtMs, state.lastRunAtMs, state.lastDurationMs, state.runningAtMs];
  // Null means that there is no such time and is fine; NaN and infinity are not.
  return times.some(time => time !== null && !Number.isFinite(time));
}
