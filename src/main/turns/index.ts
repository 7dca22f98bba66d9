export { type CoworkEngineId, CoworkEngineRouter } from './engineRouter';
export { OpenClawRuntimeAdapter } from './runtimeAdapter';
export type { TurnServices } from './turns';
