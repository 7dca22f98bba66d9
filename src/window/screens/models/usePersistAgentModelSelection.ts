/*
 * Saves an agent's model through the agent service and copies it into the store after the service
 * has returned an agent. Each call takes a number from a counter that outlives renders, and after
 * the wait it compares that number with the newest one. An outdated call ends there without
 * touching the store, the busy flag or the user's screen.
 */
import { agentService } from '@window/services/agents';
import { t } from '@window/services/i18n';
import { type LogLevel, log } from '@window/services/log';
import { type Model, toOpenClawModelRef } from '@window/services/models/model';
import { showErrorToast } from '@window/services/windowEvents';
import { modelSlice } from '@window/state/modelSlice';
import { useAppDispatch } from '@window/state/store';
import { useRef, useState } from 'react';

const { setSelectedModel, setDefaultSelectedModel } = modelSlice.actions;

const logAgentModelPersistence = (level: LogLevel, message: string) => log(level, 'AgentModelSelection', message);

/** Stores the chosen model for the agent. Only the latest of several quick choices counts. */
export function usePersistAgentModelSelection({ agentId, syncDefaultModel }: AgentModelTarget) {
  const dispatch = useAppDispatch();
  const [isPersistingAgentModel, setIsPersisting] = useState(false);
  // A ref rather than state: after the await, a call must read the current number, while state
  // would still have the value from the render that started it.
  const latestRequest = useRef(0);

  /** Returns whether the agent uses the model now. */
  const persistAgentModelSelection = async (model: Model): Promise<boolean> => {
    latestRequest.current += 1;
    const request = latestRequest.current;
    const modelRef = toOpenClawModelRef(model);
    const isServerModel = model.isServerModel === true;
    setIsPersisting(true);
    logAgentModelPersistence('debug', `saving agent ${agentId} model ${modelRef}; server model is ${isServerModel}`);

    const agent = await agentService.updateAgent(agentId, { model: modelRef });
    // With calls 1 and 2 under way, the answer to 1 finds the counter at 2 and stops. It must do
    // so before the flag is cleared, because call 2 is still running. The earlier update itself is
    // not cancelled.
    if (request !== latestRequest.current) return false;
    setIsPersisting(false);
    if (!agent) {
      logAgentModelPersistence('warn', `saving agent ${agentId} model ${modelRef} returned no agent`);
      showErrorToast(t('agentSaveFailed'));
      return false;
    }
    // Dispatched after the save, so a failure leaves the previous choice in place and needs no
    // rollback.
    dispatch(setSelectedModel({ agentId, model }));
    if (syncDefaultModel) dispatch(setDefaultSelectedModel(model));
    logAgentModelPersistence('debug', `saved agent ${agentId} model ${modelRef}`);
    return true;
  };

  return { isPersistingAgentModel, persistAgentModelSelection };
}

interface AgentModelTarget {
  agentId: string;
  /** New agents start with the same model. */
  syncDefaultModel: boolean;
}
