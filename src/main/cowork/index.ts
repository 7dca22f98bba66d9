export type { AgentManager } from './agents/agentManager';
export { type AgentHandlerDeps, registerAgentHandlers } from './agents/agentRequests';
export { type CoworkAccess, createCoworkAccess } from './coworkAccess';
export {
  mediaReferencesBySession,
  mediaSelectionBySession,
  normalizeMediaSelectionState,
  resolveMediaSelectionForSession,
} from './media/mediaSelection';
export { registerCoworkHandlers } from './requests';
export type { CoworkHandlerDeps } from './requests/deps';
export { bindCoworkRuntimeForwarder } from './requests/runtimeForwarder';
export { validateCoworkImageAttachmentsForRuntime } from './requests/turnInput';
export { WaitingPermissions } from './requests/waitingPermissions';
export * from './runtime';
export { CoworkStore } from './store/coworkStore';
export { getCoworkParentSessionId, MAX_PARENT_LOOKUP_DEPTH } from './store/sessions/parentSession';
