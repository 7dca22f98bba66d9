import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';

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

type Answer = IpcResult<Record<string, unknown>>;
type Input = Record<string, unknown>;

export const scheduledTasks = {
  /** `ready` is false while the scheduler starts. */
  list: request<[], Answer>(ScheduledTaskIpcChannel.List),
  create: request<[input: Input], Answer>(ScheduledTaskIpcChannel.Create),
  update: request<[id: string, input: Input], Answer>(ScheduledTaskIpcChannel.Update),
  delete: request<[id: string], Answer>(ScheduledTaskIpcChannel.Delete),
  toggle: request<[id: string, enabled: boolean], Answer>(ScheduledTaskIpcChannel.Toggle),
  runManually: request<[id: string], Answer>(ScheduledTaskIpcChannel.RunManually),
  stop: request<[id: string], Answer>(ScheduledTaskIpcChannel.Stop),
  listRuns: request<[taskId: string, limit?: number, offset?: number, filter?: Input], Answer>(
    ScheduledTaskIpcChannel.ListRuns,
  ),
  listAllRuns: request<[limit?: number, offset?: number, filter?: Input], Answer>(ScheduledTaskIpcChannel.ListAllRuns),
  resolveSession: request<[options: Input], Answer>(ScheduledTaskIpcChannel.ResolveSession),
  listChannels: request<[], Answer>(ScheduledTaskIpcChannel.ListChannels),
  listChannelConversations: request<[channel: string, accountId?: string, filterAccountId?: string], Answer>(
    ScheduledTaskIpcChannel.ListChannelConversations,
  ),
  onStatusUpdate: event<{ taskId: string; state: unknown }>(ScheduledTaskIpcChannel.StatusUpdate),
  onRunUpdate: event<{ run: unknown }>(ScheduledTaskIpcChannel.RunUpdate),
  onRefresh: event(ScheduledTaskIpcChannel.Refresh),
};
