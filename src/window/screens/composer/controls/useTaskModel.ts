/*
 * Determines which model the task uses and carries out the choice of another. The shown model is
 * derived from the store, from the agent alone for a new task and with the session's own model for
 * an open one. A choice goes to the session through useSessionModelSwitch or, without a session,
 * to the agent. Both ways feed one busy flag, and analytics are reported at the end.
 */
import { reportAnalytics } from '@window/services/analytics';
import { isModelAccessible, type Model, toOpenClawModelRef } from '@window/services/models/model';
import { selectAgentSelectedModel } from '@window/services/models/selection';
import { useAppSelector } from '@window/state/store';
import { useMemo } from 'react';
import {
  isUsableModel,
  ModelSelectorGroup,
  resolveAgentModelSelection,
  usePersistAgentModelSelection,
} from '../../models';
import { log } from '../reports';
import { useSessionModelSwitch } from './useSessionModelSwitch';

export interface TaskModel {
  model: Model;
  /** False while no model is set up. */
  isUsable: boolean;
  /** True while the switch is under way: a message sent now might still go to the previous model. */
  isSwitching: boolean;
  choose(model: Model, choice: { group: ModelSelectorGroup }): void;
}

/**
 * The model that answers next: that of the open session, even if it needs a sign-in first, or for a new task that of the
 * agent.
 */
export function useTaskModel(sessionId?: string): TaskModel {
  const models = useAppSelector(state => state.model);
  const agentId = useAppSelector(({ agent }) => agent.currentAgentId);
  const agentModel = useAppSelector(({ agent }) => agent.agents.find(({ id }) => id === agentId)?.model ?? '');
  // Stays undefined for a new task, even if the store still holds a current session.
  const sessionModel = useAppSelector(({ cowork }) => (sessionId ? cowork.currentSession?.modelOverride : undefined));
  const { availableModels } = models;
  const model = useMemo(() => {
    // Needed in both cases: it is the answer for a new task, and the fallback when a session's
    // model is being resolved.
    const fallbackModel = selectAgentSelectedModel(models, agentId, agentModel);
    if (!sessionId) return fallbackModel;
    return resolveAgentModelSelection({ sessionModel, agentModel, availableModels, fallbackModel }).selectedModel;
  }, [models, availableModels, agentId, agentModel, sessionId, sessionModel]);

  const { isPersistingAgentModel, persistAgentModelSelection } = usePersistAgentModelSelection({
    agentId,
    syncDefaultModel: false,
  });
  const { isSwitchingSession, switchSession } = useSessionModelSwitch({ agentId, agentModel });
  // Either kind of switch blocks the next choice, whichever of them started it.
  const isSwitching = isSwitchingSession || isPersistingAgentModel;

  const choose: TaskModel['choose'] = async (picked, { group }) => {
    // A choice made during a switch is dropped, not queued.
    if (isSwitching) return;
    const chosen = group === ModelSelectorGroup.Server ? findServerModel(picked, availableModels) : picked;
    const modelRef = toOpenClawModelRef(chosen);
    const isServerModel = chosen.isServerModel === true;
    const facts = `selector group is ${group}; server model is ${isServerModel}`;
    if (sessionId) {
      log('debug', `switching session ${sessionId} to ${modelRef}; ${facts}`);
      // On failure, switchSession has already restored the old model and told the user. Leaving
      // here keeps the failed choice out of the analytics.
      if (!(await switchSession(sessionId, modelRef))) return;
    } else {
      log('debug', `persisting agent ${agentId} model ${modelRef}; ${facts}`);
      await persistAgentModelSelection(chosen);
    }
    reportAnalytics({
      action: 'vudizizad_model_selected',
      modelId: chosen.id,
      modelName: chosen.name,
      providerKey: chosen.providerKey,
      provider: chosen.provider,
      modelSource: group,
      selectorGroup: group,
      isServerModel,
      target: sessionId ? 'session' : 'agent',
      agentId,
      sessionId,
    });
  };
  // One usable model in the list is enough for isUsable, even if it is not the one shown.
  return { model, isUsable: availableModels.some(isUsableModel), isSwitching, choose };
}

/** Looks the model up again, since the list may have been reloaded. */
function findServerModel(picked: Model, models: readonly Model[]): Model {
  // The id alone is not enough: the entry must also be a server model and accessible. Without such
  // an entry, the picked object is used as it is.
  return models.find(model => model.isServerModel && model.id === picked.id && isModelAccessible(model)) ?? picked;
}
