import { hasText } from '@shared/cowork/text';
import type { Model } from '@window/services/models/model';
import { resolveOpenClawModelRef } from '@window/services/models/modelRef';

interface AgentModelQuery {
  /** References as sessions and agents keep them; a session's own goes before its agent's. */
  sessionModel?: string;
  agentModel: string;
  availableModels: readonly Model[];
  fallbackModel: Model;
}

export interface AgentModelSelection {
  selectedModel: Model;
  usesFallback: boolean;
  /** The session names a model that is gone. */
  hasInvalidExplicitModel: boolean;
}

/** The model to show. Whether it can be used is not asked here. */
export function resolveAgentModelSelection(query: AgentModelQuery): AgentModelSelection {
  const { sessionModel, agentModel, availableModels, fallbackModel } = query;
  const isExplicit = hasText(sessionModel);
  const found = resolveOpenClawModelRef(isExplicit ? sessionModel : agentModel, availableModels);
  return {
    selectedModel: found ?? fallbackModel,
    usesFallback: !found,
    hasInvalidExplicitModel: isExplicit && !found,
  };
}
