import { COWORK_SESSION_PAGE_SIZE } from '@shared/cowork/constants';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { coworkActions, coworkState } from '../sessionState';

let latestRequest = 0;

/** The first page, of one agent or of all. Only the latest request counts. */
export async function loadSessions(agentId?: string): Promise<void> {
  latestRequest += 1;
  const request = latestRequest;
  const answer = await coworkBridge().listSessions?.({ limit: COWORK_SESSION_PAGE_SIZE, offset: 0, agentId });
  if (!answer?.success || !answer.sessions || request !== latestRequest) return;
  store.dispatch(coworkActions.setSessions(answer.sessions));
  store.dispatch(coworkActions.setHasMoreSessions(answer.hasMore ?? false));
}

export async function loadMoreSessions(): Promise<boolean> {
  const { hasMoreSessions, sessions } = coworkState();
  if (!hasMoreSessions) return false;
  const answer = await coworkBridge().listSessions?.({ limit: COWORK_SESSION_PAGE_SIZE, offset: sessions.length });
  if (!answer?.success || !answer.sessions) return false;
  store.dispatch(coworkActions.appendSessions({ sessions: answer.sessions, hasMore: answer.hasMore ?? false }));
  return true;
}
