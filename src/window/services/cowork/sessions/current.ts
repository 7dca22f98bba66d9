import { activateCurrentAgentSkills } from '@window/services/agents/skills';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { coworkActions } from '../sessionState';
import { abandonOpening } from './load';

/** Leaves the open session, so that the view for a new task shows. */
export function clearSession({ restoreAgentSkills = false } = {}): void {
  abandonOpening();
  store.dispatch(coworkActions.clearCurrentSession());
  if (restoreAgentSkills) activateCurrentAgentSkills();
}

/** The main process need not notify the user of what is on screen. */
export function reportActiveSession(sessionId: string | null): void {
  coworkBridge()
    .setActiveSession?.(sessionId)
    .catch(error => console.warn('[CoworkService] failed to report the session on screen:', error));
}
