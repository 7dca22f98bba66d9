export type { AgentManager } from './agents/agentManager';
export { type AgentHandlerDeps, registerAgentHandlers } from './agents/agentRequests';
export { type CoworkAccess, createCoworkAccess } from './coworkAccess';
export {
  mediaReferencesBySession,
  mediaSelectionBySession,
  normalizeMediaSelectionState,
  resolveMediaSelectionForSession,
} from './media/mediaSelection';
export { CoworkStore } from './store/coworkStore';
