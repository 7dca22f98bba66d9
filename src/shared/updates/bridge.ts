/*
 * Ties update channels to the types of their arguments and answers, so that a call and its handler
 * can share one definition.
 */
import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';

/**
 * Equal to the exported table in channels.ts; a channel renamed in one no longer matches the
 * other.
 */
const AppUpdateIpc = {
  GetState: 'appUpdate:getState',
  CheckNow: 'appUpdate:checkNow',
  RetryDownload: 'appUpdate:retryDownload',
  CancelDownload: 'appUpdate:cancelDownload',
  InstallReady: 'appUpdate:installReady',
  StateChanged: 'appUpdate:stateChanged',
  GetCompletedUpdate: 'appUpdate:getCompletedUpdate',
} as const;

type Answer = IpcResult<Record<string, unknown>>;
/**
 * Only status is certain; a reader has to narrow other fields first.
 */
type UpdateState = { status: string; [field: string]: unknown };

export const appUpdate = {
  getState: request<[], UpdateState>(AppUpdateIpc.GetState),
  checkNow: request<[options: { manual?: boolean; userId?: string | null }], Answer>(AppUpdateIpc.CheckNow),
  retryDownload: request<[], Answer>(AppUpdateIpc.RetryDownload),
  cancelDownload: request<[], Answer>(AppUpdateIpc.CancelDownload),
  installReady: request<[], Answer>(AppUpdateIpc.InstallReady),
  getCompletedUpdate: request<[], unknown>(AppUpdateIpc.GetCompletedUpdate),
  onStateChanged: event<UpdateState>(AppUpdateIpc.StateChanged),
};
