import { activateCurrentAgentSkills } from '@window/services/agents/skills';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { coworkActions } from '../sessionState';
import { abandonOpening } from './load';

/** Closes the open session, which brings up the page for a new task. */
export function clearSession({ restoreAgentSkills = false } = {}): void {
  abandonOpening();
  store.dispatch(coworkActions.clearCurrentSession());
  if (restoreAgentSkills) activateCurrentAgentSkills();
}

/** Tells the main process which session is on screen, so it shows no notifications for that one. */
export function reportActiveSession(sessionId: string | null): void {
  coworkBridge()
    .setActiveSession?.(sessionId)
    .catch(error => console.warn('[CoworkService] failed to report the session on screen:', error));
}
