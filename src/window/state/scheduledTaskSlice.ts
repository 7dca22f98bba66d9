/*
 * Keeps the scheduled tasks, the history of their runs and what the task screen shows. Runs are
 * held twice: per task in `runs`, and across tasks in `allRuns`. The task list and `allRuns` each
 * have a status and an error text, which their reducers change together. Histories come in pages:
 * a set action stores the first, an append action adds the next, and a `hasMore` flag tells
 * whether more can be fetched.
 */
import { createSlice, original, type PayloadAction } from '@reduxjs/toolkit';
import { isSameJson } from '@shared/json';
import type { ScheduledTask, ScheduledTaskRun, TaskState } from '@shared/scheduledTasks/records';

export const ScheduledTaskDataStatus = {
  /** The scheduler is not there yet. */
  Starting: 'starting',
  Loading: 'loading',
  Ready: 'ready',
  Error: 'error',
} as const;
/**
 * Shares its name with the object above, so one import serves as value and as type. The plain
 * strings, such as 'ready', fit the type as well.
 */
export type ScheduledTaskDataStatus = (typeof ScheduledTaskDataStatus)[keyof typeof ScheduledTaskDataStatus];

export interface ScheduledTaskViewState {
  tasks: ScheduledTask[];
  selectedTaskId: string | null;
  viewMode: 'list' | 'detail' | 'edit';
  /** Newest first, for each task whose history was loaded. */
  runs: Record<string, ScheduledTaskRun[]>;
  /**
   * Written when a page is stored. A history begun by `addOrUpdateRun` has no entry here until
   * then.
   */
  runsHasMore: Record<string, boolean>;
  allRuns: ScheduledTaskRun[];
  allRunsHasMore: boolean;
  taskListStatus: ScheduledTaskDataStatus;
  allRunsStatus: ScheduledTaskDataStatus;
  taskListError: string | null;
  allRunsError: string | null;
  /** Of the last operation on a task. */
  error: string | null;
}

const initialState: ScheduledTaskViewState = {
  tasks: [],
  selectedTaskId: null,
  viewMode: 'list',
  runs: {},
  runsHasMore: {},
  allRuns: [],
  allRunsHasMore: false,
  taskListStatus: 'starting',
  allRunsStatus: 'starting',
  taskListError: null,
  allRunsError: null,
  error: null,
};

type OfTask<Fields> = PayloadAction<{ taskId: string } & Fields>;
type Runs = { runs: ScheduledTaskRun[]; hasMore: boolean };

export const scheduledTaskSlice = createSlice({
  name: 'scheduledTask',
  initialState,
  reducers: {
    setTaskListStatus(state, { payload }: PayloadAction<ScheduledTaskDataStatus>) {
      state.taskListStatus = payload;
      // Any other status drops the old message, while 'error' keeps it. So
      // `setTaskListError('offline')` followed by `setTaskListStatus('error')` still shows
      // 'offline'.
      if (payload !== 'error') state.taskListError = null;
    },
    setAllRunsStatus(state, { payload }: PayloadAction<ScheduledTaskDataStatus>) {
      state.allRunsStatus = payload;
      if (payload !== 'error') state.allRunsError = null;
    },
    // Sets status and message in one step, so no separate status action is needed.
    setTaskListError(state, { payload }: PayloadAction<string>) {
      state.taskListStatus = 'error';
      state.taskListError = payload;
    },
    setAllRunsError(state, { payload }: PayloadAction<string>) {
      state.allRunsStatus = 'error';
      state.allRunsError = payload;
    },
    setError(state, { payload }: PayloadAction<string | null>) {
      state.error = payload;
    },

    setTasks(state, { payload }: PayloadAction<ScheduledTask[]>) {
      // Tasks that are the same stay the same object, so their cards need no new drawing.
      const known = new Map(original(state.tasks)?.map(task => [task.id, task]));
      // Order and members come from the payload, and a task missing there drops out. `original`
      // has supplied the plain objects behind the draft, so returning one of them keeps its
      // identity.
      state.tasks = payload.map(task => {
        const before = known.get(task.id);
        return before && isSameJson(before, task) ? before : task;
      });
      // A list that arrived proves that loading succeeded, so the caller need not report it.
      state.taskListStatus = 'ready';
      state.taskListError = null;
    },
    addTask(state, { payload }: PayloadAction<ScheduledTask>) {
      state.tasks.unshift(payload);
    },
    updateTask(state, { payload }: PayloadAction<ScheduledTask>) {
      const position = state.tasks.findIndex(task => task.id === payload.id);
      // An id that is not in the list is ignored; only `addTask` adds.
      if (position >= 0) state.tasks[position] = payload;
    },
    removeTask(state, { payload }: PayloadAction<string>) {
      state.tasks = state.tasks.filter(task => task.id !== payload);
      state.allRuns = state.allRuns.filter(run => run.taskId !== payload);
      delete state.runs[payload];
      delete state.runsHasMore[payload];
      // The view changes only if the removed task was the selected one. The early return still
      // keeps the removals above, as they were made on the draft.
      if (state.selectedTaskId !== payload) return;
      state.selectedTaskId = null;
      state.viewMode = 'list';
    },
    updateTaskState(state, { payload }: OfTask<{ taskState: TaskState }>) {
      const task = state.tasks.find(({ id }) => id === payload.taskId);
      if (task) task.state = payload.taskState;
    },
    /** Shown until the main process reports the run itself. */
    markTaskRunning(state, { payload }: PayloadAction<string>) {
      const task = state.tasks.find(({ id }) => id === payload);
      // A start time already there stays: 5 remains 5 and is not replaced by the present time.
      if (task && !task.state.runningAtMs) task.state.runningAtMs = Date.now();
    },

    // Sets the view along with the selection, so to open a task for editing, dispatch
    // `setViewMode('edit')` afterwards.
    selectTask(state, { payload }: PayloadAction<string | null>) {
      state.selectedTaskId = payload;
      state.viewMode = payload ? 'detail' : 'list';
    },
    setViewMode(state, { payload }: PayloadAction<ScheduledTaskViewState['viewMode']>) {
      state.viewMode = payload;
    },

    // Replaces the task's history, including pages appended earlier.
    setRuns(state, { payload }: OfTask<Runs>) {
      state.runs[payload.taskId] = payload.runs;
      state.runsHasMore[payload.taskId] = payload.hasMore;
    },
    appendRuns(state, { payload }: OfTask<Runs>) {
      const loaded = state.runs[payload.taskId] ?? [];
      // Pages can overlap when new runs have shifted them. With run 1 loaded, a page of runs 1 and
      // 2 adds only 2, and the loaded copy of 1 stays.
      const known = new Set(loaded.map(run => run.id));
      state.runs[payload.taskId] = [...loaded, ...payload.runs.filter(run => !known.has(run.id))];
      state.runsHasMore[payload.taskId] = payload.hasMore;
    },
    addOrUpdateRun(state, { payload }: PayloadAction<ScheduledTaskRun>) {
      // A run may arrive for a task whose history was never loaded, so the list is made first.
      state.runs[payload.taskId] ??= [];
      const runs = state.runs[payload.taskId]!;
      const position = runs.findIndex(run => run.id === payload.id);
      // An unknown run goes to the front, which keeps the newest first; a known one is replaced
      // where it stands, so a change of status does not move it.
      if (position < 0) runs.unshift(payload);
      else runs[position] = payload;
    },
    setAllRuns(state, { payload }: PayloadAction<Runs>) {
      state.allRuns = payload.runs;
      state.allRunsHasMore = payload.hasMore;
      state.allRunsStatus = 'ready';
      state.allRunsError = null;
    },
    appendAllRuns(state, { payload }: PayloadAction<Runs>) {
      state.allRuns.push(...payload.runs);
      state.allRunsHasMore = payload.hasMore;
    },
  },
});
