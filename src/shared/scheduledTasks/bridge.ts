/*
 * Defines how the window talks to the scheduler about tasks and their runs. Each member of the
 * exported object binds one channel name to the types of its arguments and its answer. Requests
 * answer with an `IpcResult`, while the events carry changes of tasks and runs to the window
 * without being asked for. The two requests that fill whole lists can also answer that the
 * scheduler is not ready, and the refresh event then tells the window to ask again.
 */
import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';
import type { CoworkSession } from '../cowork/records';
import type {
  ScheduledTask,
  ScheduledTaskChannelOption,
  ScheduledTaskConversationOption,
  ScheduledTaskInput,
  ScheduledTaskRun,
  ScheduledTaskRunFilter,
  TaskState,
} from './records';

/**
 * Not exported, so other modules reach these channels through `scheduledTasks`. Each text must be
 * unique, because it is what tells one operation from another.
 */
const ScheduledTaskIpcChannel = {
  List: 'scheduledTask:list',
  Get: 'scheduledTask:get',
  Create: 'scheduledTask:create',
  Update: 'scheduledTask:update',
  Delete: 'scheduledTask:delete',
  Toggle: 'scheduledTask:toggle',
  RunManually: 'scheduledTask:runManually',
  Stop: 'scheduledTask:stop',
  ListRuns: 'scheduledTask:listRuns',
  CountRuns: 'scheduledTask:countRuns',
  ListAllRuns: 'scheduledTask:listAllRuns',
  ResolveSession: 'scheduledTask:resolveSession',
  ListChannels: 'scheduledTask:listChannels',
  ListChannelConversations: 'scheduledTask:listChannelConversations',
  StatusUpdate: 'scheduledTask:statusUpdate',
  RunUpdate: 'scheduledTask:runUpdate',
  Refresh: 'scheduledTask:refresh',
} as const;

/** The window waits for `onRefresh` if the scheduler is not ready yet. */
type UnlessStarting<Fields> = IpcResult<(Fields & { ready?: true }) | { ready: false }>;

/**
 * For `list` and `listAllRuns`, compare `ready` with false and do not test whether it is falsy: a
 * normal answer such as `{ tasks: [] }` may leave it out. Optional arguments go by position, so a
 * filter alone for `listAllRuns` needs `undefined` for limit and offset before it.
 * `onStatusUpdate` carries a task's id and state, `onRunUpdate` a whole run, and `onRefresh`
 * declares no payload.
 */
export const scheduledTasks = {
  list: request<[], UnlessStarting<{ tasks: ScheduledTask[] }>>(ScheduledTaskIpcChannel.List),
  get: request<[id: string], IpcResult<{ task: ScheduledTask | null }>>(ScheduledTaskIpcChannel.Get),
  create: request<[input: ScheduledTaskInput], IpcResult<{ task: ScheduledTask }>>(ScheduledTaskIpcChannel.Create),
  update: request<[id: string, input: Partial<ScheduledTaskInput>], IpcResult<{ task: ScheduledTask }>>(
    ScheduledTaskIpcChannel.Update,
  ),
  delete: request<[id: string], IpcResult>(ScheduledTaskIpcChannel.Delete),
  toggle: request<[id: string, enabled: boolean], IpcResult<{ task: ScheduledTask; warning?: string }>>(
    ScheduledTaskIpcChannel.Toggle,
  ),
  runManually: request<[id: string], IpcResult>(ScheduledTaskIpcChannel.RunManually),
  stop: request<[id: string], IpcResult>(ScheduledTaskIpcChannel.Stop),
  listRuns: request<
    [taskId: string, limit?: number, offset?: number, filter?: ScheduledTaskRunFilter],
    IpcResult<{ runs: ScheduledTaskRun[] }>
  >(ScheduledTaskIpcChannel.ListRuns),
  countRuns: request<[taskId: string], IpcResult<{ count: number }>>(ScheduledTaskIpcChannel.CountRuns),
  listAllRuns: request<
    [limit?: number, offset?: number, filter?: ScheduledTaskRunFilter],
    UnlessStarting<{ runs: ScheduledTaskRun[] }>
  >(ScheduledTaskIpcChannel.ListAllRuns),
  resolveSession: request<
    [options: { sessionId?: string | null; sessionKey?: string | null }],
    IpcResult<{ session: CoworkSession | null }>
  >(ScheduledTaskIpcChannel.ResolveSession),
  listChannels: request<[], IpcResult<{ channels: ScheduledTaskChannelOption[] }>>(
    ScheduledTaskIpcChannel.ListChannels,
  ),
  listChannelConversations: request<
    [channel: string, accountId?: string, filterAccountId?: string],
    IpcResult<{ conversations: ScheduledTaskConversationOption[] }>
  >(ScheduledTaskIpcChannel.ListChannelConversations),
  onStatusUpdate: event<{ taskId: string; state: TaskState }>(ScheduledTaskIpcChannel.StatusUpdate),
  onRunUpdate: event<{ run: ScheduledTaskRun }>(ScheduledTaskIpcChannel.RunUpdate),
  onRefresh: event(ScheduledTaskIpcChannel.Refresh),
};
