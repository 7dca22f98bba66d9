/*
 * Declares the calls about the engine, its browser and the session policy, each tied to a channel
 * name and to the types of its arguments and answer. The three exported objects hold no state of
 * their own. The channel tables here repeat those in `channels.ts`, so a name changed in one place
 * must change in the other.
 */
import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';
import type { BrowserDiagnosticResult } from '../browser';
import type { OpenClawEngineStatus, OpenClawGatewayRepairResult } from './records';

const BrowserIpc = {
  GetStatus: 'openclaw:browser:getStatus',
  ListProfiles: 'openclaw:browser:listProfiles',
  Test: 'openclaw:browser:test',
  ResetProfile: 'openclaw:browser:resetProfile',
} as const;

const OpenClawEngineIpc = {
  GetStatus: 'openclaw:engine:getStatus',
  Install: 'openclaw:engine:install',
  RetryInstall: 'openclaw:engine:retryInstall',
  RestartGateway: 'openclaw:engine:restartGateway',
  RepairGatewayState: 'openclaw:engine:repairGatewayState',
  OnProgress: 'openclaw:engine:onProgress',
} as const;

const OpenClawSessionPolicyIpc = {
  Get: 'openclaw:sessionPolicy:get',
  Set: 'openclaw:sessionPolicy:set',
} as const;

/**
 * The status is required even when `success` is false, so a caller can show the engine's state
 * beside the error.
 */
type EngineAnswer = { success: boolean; status: OpenClawEngineStatus; error?: string };

export interface OpenClawSessionPolicy {
  keepAlive: '1d' | '7d' | '30d' | '365d';
}

/**
 * Progress events carry the same status type as the answers, so one handler can take both.
 */
export const engine = {
  getStatus: request<[], EngineAnswer>(OpenClawEngineIpc.GetStatus, { web: true }),
  install: request<[], EngineAnswer>(OpenClawEngineIpc.Install),
  retryInstall: request<[], EngineAnswer>(OpenClawEngineIpc.RetryInstall),
  restartGateway: request<[], EngineAnswer>(OpenClawEngineIpc.RestartGateway, { web: true }),
  repairGatewayState: request<[], OpenClawGatewayRepairResult>(OpenClawEngineIpc.RepairGatewayState),
  onProgress: event<OpenClawEngineStatus>(OpenClawEngineIpc.OnProgress, { web: true }),
};

/**
 * Apart from `test`, the answers promise no particular members, so check each one before using it.
 */
export const browser = {
  getStatus: request<[], IpcResult<Record<string, unknown>>>(BrowserIpc.GetStatus),
  listProfiles: request<[], IpcResult<Record<string, unknown>>>(BrowserIpc.ListProfiles),
  test: request<[options?: { profile?: string }], BrowserDiagnosticResult>(BrowserIpc.Test),
  resetProfile: request<[], IpcResult<Record<string, unknown>>>(BrowserIpc.ResetProfile),
};

/**
 * The answer to `set` may lack `config`, unlike that to `get`, so callers must not rely on getting
 * the policy back.
 */
export const sessionPolicy = {
  get: request<[], IpcResult<{ config: OpenClawSessionPolicy }>>(OpenClawSessionPolicyIpc.Get, { web: true }),
  set: request<[policy: OpenClawSessionPolicy], IpcResult<{ config?: OpenClawSessionPolicy }>>(
    OpenClawSessionPolicyIpc.Set,
  ),
};
