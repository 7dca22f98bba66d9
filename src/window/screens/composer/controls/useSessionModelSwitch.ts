/*
 * Switches the model of an existing session optimistically and undoes it on failure. The shown
 * model lives in the store's current session, and the hook itself holds only the busy flag. The
 * two helpers at the end use the store directly, so that the code after the wait sees the present
 * state and not that of an older render.
 */
import { agentService } from '@window/services/agents';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { resolveOpenClawModelRef } from '@window/services/models/modelRef';
import { showErrorToast } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { useState } from 'react';
import { log } from '../reports';

/** Shows the new model at once and goes back to the previous one if the session refuses it. */
export function useSessionModelSwitch({ agentId, agentModel }: { agentId: string; agentModel: string }) {
  const [isSwitchingSession, setIsSwitching] = useState(false);

  /** Returns whether the session uses the model now. */
  const switchSession = async (sessionId: string, modelRef: string): Promise<boolean> => {
    // Has to be read before showModel overwrites it, or there would be nothing to go back to.
    const previous = readShownModel(sessionId);
    setIsSwitching(true);
    showModel(sessionId, modelRef);
    // A rejected call is logged here and gives undefined. An answer of null is logged further
    // down, and both count as a failure.
    const session = await coworkService.patchSession(sessionId, { model: modelRef }).catch(error => {
      console.warn(error);
      log('warn', `model switch for session ${sessionId} failed`);
    });
    setIsSwitching(false);
    if (!session) {
      // The user may have left the session, come back and chosen again.
      if (readShownModel(sessionId) === modelRef) showModel(sessionId, previous);
      if (session === null) log('warn', `model switch for session ${sessionId} returned no session`);
      showErrorToast(t('coworkModelSwitchFailed'));
      return false;
    }
    log('debug', `switched session ${sessionId} to ${session.modelOverride || modelRef}`);
    // An agent without a model does not count. If the agent's model can no longer be resolved, the
    // agent takes over the new one as well, without delaying the result.
    const agentModelIsGone = agentModel && !resolveOpenClawModelRef(agentModel, store.getState().model.availableModels);
    if (agentModelIsGone) void agentService.updateAgent(agentId, { model: modelRef });
    return true;
  };
  return { isSwitchingSession, switchSession };
}

/**
 * Gives an empty string if another session is open, so the check after a failure finds no match
 * and leaves that session alone.
 */
function readShownModel(sessionId: string): string {
  const { currentSession } = store.getState().cowork;
  return currentSession?.id === sessionId ? currentSession.modelOverride : '';
}

function showModel(sessionId: string, modelOverride: string): void {
  store.dispatch(coworkSlice.actions.updateCurrentSessionModelOverride({ sessionId, modelOverride }));
}
