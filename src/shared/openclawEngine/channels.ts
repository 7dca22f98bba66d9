/**
 * Lists the channel names for the engine, its browser and the session policy. `bridge.ts` has the
 * same strings in tables of its own, so a renamed channel has to be changed in both.
 */
export const BrowserIpc = {
  GetStatus: 'openclaw:browser:getStatus',
  ListProfiles: 'openclaw:browser:listProfiles',
  Test: 'openclaw:browser:test',
  ResetProfile: 'openclaw:browser:resetProfile',
} as const;

export const OpenClawEngineIpc = {
  GetStatus: 'openclaw:engine:getStatus',
  Install: 'openclaw:engine:install',
  RetryInstall: 'openclaw:engine:retryInstall',
  RestartGateway: 'openclaw:engine:restartGateway',
  RepairGatewayState: 'openclaw:engine:repairGatewayState',
  OnProgress: 'openclaw:engine:onProgress',
} as const;

export const OpenClawSessionPolicyIpc = {
  Get: 'openclaw:sessionPolicy:get',
  Set: 'openclaw:sessionPolicy:set',
} as const;
