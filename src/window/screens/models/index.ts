export { type AgentModelSelection, resolveAgentModelSelection } from './agentModel';
export { isUsableModel, ModelSelectorGroup } from './groups';
export { ModelSelector, type ModelSelectorProps } from './ModelSelector';
export { isModelAgenticBlocked } from './modelFacts';
export { usePersistAgentModelSelection } from './usePersistAgentModelSelection';
