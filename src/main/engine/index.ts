import { Engine, type EngineDeps } from './engine';
import { registerEngineRequests, type Settings } from './requests';
import type { OpenClawConfigSync } from './types';

export {
  classifyAppConfigChange,
  classifyCoworkConfigChange,
  OpenClawConfigImpact,
  OpenClawConfigImpactReason,
  removeImpactDecisionReasons,
} from './apply/configImpact';
export type { Engine, EngineDeps } from './engine';
export { SystemProxy } from './environment/systemProxy';
export type { GatewayConnectionInfo, OpenClawEngineManager } from './gateway/manager';
export { buildOpenClawSessionConfig, loadOpenClawSessionPolicyConfig } from './sessionPolicy';
export type * from './types';

/** Builds the engine and answers the windows' requests about it. Nothing starts before the bootstrap. */
export function createEngine<Writer extends OpenClawConfigSync>(
  deps: EngineDeps<Writer> & { store: Settings },
): Engine<Writer> {
  const engine = new Engine(deps);
  registerEngineRequests(deps.bridge, engine, deps.store);
  return engine;
}
