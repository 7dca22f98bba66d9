export { classifyCoworkConfigChange, OpenClawConfigImpact } from './apply/configImpact';
export type { Engine } from './engine';
export type { GatewayConnectionInfo, OpenClawEngineManager } from './gateway/manager';
export { buildOpenClawSessionConfig, loadOpenClawSessionPolicyConfig } from './sessionPolicy';
export { startEngine } from './start';
export type { OpenClawTokenProxy } from './tokenProxy/tokenProxy';
export type * from './types';
