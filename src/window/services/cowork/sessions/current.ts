import { activateCurrentAgentSkills } from '@window/services/agents/skills';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { coworkActions, coworkState } from '../sessionState';
import { abandonOpening } from './load';

/** Leaves the open session, so that the view for a new task shows. */
export function clearSession({ restoreAgentSkills = false } = {}): void {
  abandonOpening();
  store.dispatch(coworkActions.clearCurrentSession());
  if (restoreAgentSkills) activateCurrentAgentSkills();
}

/** Keeps the main process informed of what is on screen: it need not notify the user of that. */
export function reportActiveSession(): () => void {
  let reported: string | null = null;
  const report = () => {
    const sessionId = coworkState().currentSession?.id ?? null;
    if (sessionId === reported) return;
    reported = sessionId;
    coworkBridge()
      .setActiveSession?.(sessionId)
      .catch(error => console.warn('[CoworkService] failed to report the session on screen:', error));
  };
  report();
  return store.subscribe(report);
}
