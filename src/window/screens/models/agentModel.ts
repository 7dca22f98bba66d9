import { hasText } from '@shared/cowork/text';
import type { Model } from '@window/services/models/model';
import { resolveOpenClawModelRef } from '@window/services/models/modelRef';

interface AgentModelQuery {
  /** Stored model references. The session's takes precedence over the agent's. */
  sessionModel?: string;
  agentModel: string;
  availableModels: readonly Model[];
  fallbackModel: Model;
}

export interface AgentModelSelection {
  selectedModel: Model;
  usesFallback: boolean;
  /** True when the session's model no longer exists. */
  hasInvalidExplicitModel: boolean;
}

/** Returns the model to show, whether or not it can be used. */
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
