import type { IpcFailure } from '@shared/bridge/result';
import { COWORK_SESSION_PAGE_SIZE } from '@shared/cowork/constants';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkSessionSummary } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { store } from '@window/state/store';
import { answerOf, coworkBridge } from '../bridge';
import { followUps } from '../followUps';
import { coworkActions, coworkState } from '../sessionState';

type SessionPage = { success: true; sessions: CoworkSessionSummary[]; hasMore: boolean } | IpcFailure;

let latestRequest = 0;

/** Loads the first page of sessions, of one agent or of all. Answers of older requests are dropped. */
export async function loadSessions(agentId?: string): Promise<void> {
  latestRequest += 1;
  const request = latestRequest;
  const answer = await coworkBridge().listSessions?.({ limit: COWORK_SESSION_PAGE_SIZE, offset: 0, agentId });
  if (!answer?.success || !answer.sessions || request !== latestRequest) return;
  store.dispatch(coworkActions.setSessions(answer.sessions));
  store.dispatch(coworkActions.setHasMoreSessions(answer.hasMore ?? false));

  // A turn may have ended before we subscribed. Without this its queued follow-ups would never be sent.
  const { pendingSteers } = coworkState();
  for (const { id, status } of answer.sessions) {
    if (status === CoworkSessionStatus.Completed && pendingSteers[id]?.length) followUps.handleSessionCompleted(id);
  }
}

/** Returns whether another page was added. */
export async function loadMoreSessions(): Promise<boolean> {
  const { hasMoreSessions, sessions } = coworkState();
  if (!hasMoreSessions) return false;
  const answer = await answerOf(
    coworkBridge().listSessions?.({ limit: COWORK_SESSION_PAGE_SIZE, offset: sessions.length }),
  );
  if (!answer?.success || !answer.sessions) return false;
  // The list was reloaded meanwhile, so appending this page would leave a gap.
  if (coworkState().sessions.length < sessions.length) return false;
  store.dispatch(coworkActions.appendSessions({ sessions: answer.sessions, hasMore: answer.hasMore ?? false }));
  return true;
}

/** Returns the sessions without putting them into the state. */
export async function listSessionsForSearch(limit: number, offset: number, searchQuery = ''): Promise<SessionPage> {
  const query = searchQuery.trim();
  const startedAt = performance.now();
  console.debug('[CoworkSearch] requesting task sessions for the search modal', {
    hasQuery: !!query,
    queryLength: query.length,
    limit,
    offset,
  });
  const answer = await listPage({ limit, offset, ...(query && { searchQuery: query }) }, 'Failed to search sessions');
  console.debug('[CoworkSearch] task session request finished', {
    success: answer.success,
    ...(answer.success && { count: answer.sessions.length, hasMore: answer.hasMore }),
    elapsedMs: Math.round(performance.now() - startedAt),
  });
  return answer;
}

/** Returns the sessions without putting them into the state. */
export const listSessionsForAgentPreview = (agentId: string, limit: number, offset: number): Promise<SessionPage> =>
  listPage({ agentId, limit, offset }, 'Failed to list sessions');

async function listPage(
  options: { limit: number; offset: number; agentId?: string; searchQuery?: string },
  failed: string,
): Promise<SessionPage> {
  const { listSessions } = coworkBridge();
  if (!listSessions) return { success: false, error: 'Cowork IPC is unavailable' };
  try {
    return await listSessions(options);
  } catch (error) {
    console.warn('[CoworkService] failed to list sessions:', error);
    return { success: false, error: errorText(error, failed) };
  }
}
