/*
 * Holds the list of session summaries and the one open session, which also has messages. A session
 * can be in both as two separate objects, so changes to its status, goal, pin or title run over
 * `copiesOf`; otherwise one of them would go stale. Opening goes through `openSession`, which also
 * sets the id and the read mark, and closing through `closeSession`, which resets the flags of the
 * open session. Deleting sessions also clears state stored under their ids.
 */
import type { PayloadAction } from '@reduxjs/toolkit';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkGoal, CoworkSession, CoworkSessionSummary } from '@shared/cowork/records';
import { withRetainedMediaStatus } from './mediaStatus';
import { markSessionRead, markSessionUnread } from './readMarks';
import type { CoworkState } from './state';

/** A session as a request answers it: the message counts may be missing. */
export type LoadedSession = Omit<CoworkSession, 'messagesOffset' | 'totalMessages'> &
  Partial<Pick<CoworkSession, 'messagesOffset' | 'totalMessages'>>;

type OfSession<Fields> = PayloadAction<{ sessionId: string } & Fields>;

/**
 * Reaching one of these marks a session unread unless it is the current one. Idle isn't among
 * them; it drops the session's permission requests instead.
 */
const HAS_ENDED: readonly CoworkSessionStatus[] = [CoworkSessionStatus.Completed, CoworkSessionStatus.Error];

export const sessionActions = {
  setSessions(state: CoworkState, { payload }: PayloadAction<CoworkSessionSummary[]>) {
    state.sessions = payload;
  },

  setHasMoreSessions(state: CoworkState, { payload }: PayloadAction<boolean>) {
    state.hasMoreSessions = payload;
  },

  appendSessions(
    state: CoworkState,
    { payload }: PayloadAction<{ sessions: CoworkSessionSummary[]; hasMore: boolean }>,
  ) {
    // A page may repeat sessions that this window has already put at the front. Those keep their
    // place and their data.
    const listed = new Set(state.sessions.map(session => session.id));
    state.sessions.push(...payload.sessions.filter(session => !listed.has(session.id)));
    state.hasMoreSessions = payload.hasMore;
  },

  setCurrentSessionId(state: CoworkState, { payload }: PayloadAction<string | null>) {
    // Sets the id alone, so until the session itself is set, `currentSession` may be null or still
    // another one. Unread marks go by this id, message changes by `currentSession.id`.
    state.currentSessionId = payload;
  },

  setCurrentSession(state: CoworkState, { payload }: PayloadAction<LoadedSession | null>) {
    state.sessionNavigationTargetId = null;
    // Null drops the loaded session but keeps `currentSessionId`; `clearCurrentSession` resets
    // both.
    if (!payload) {
      state.currentSession = null;
      return;
    }
    // Media progress may have been reported while the session wasn't open, and is applied to its
    // messages now.
    const messages = payload.messages.map(message => withRetainedMediaStatus(state, payload.id, message));
    openSession(state, { ...payload, messages });
    // A session with such an id is opened but not entered in the list.
    if (payload.id.startsWith('temp-')) return;
    const summary = toSessionSummary(payload);
    const listed = findSummary(state, payload.id);
    // A listed session is refreshed where it stands, so opening it doesn't move it. Only an
    // unlisted one goes to the front.
    if (listed) Object.assign(listed, summary);
    else state.sessions.unshift(summary);
  },

  /** A session that the window has just started or forked. */
  addSession(state: CoworkState, { payload }: PayloadAction<LoadedSession>) {
    // Taking out an entry with the same id first keeps the session from being listed twice. Unlike
    // in `setCurrentSession`, it moves to the front.
    state.sessions = [toSessionSummary(payload), ...state.sessions.filter(session => session.id !== payload.id)];
    openSession(state, payload);
  },

  clearCurrentSession(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionNavigationTargetId?: string } | undefined>,
  ) {
    closeSession(state);
    state.sessionNavigationTargetId = payload?.sessionNavigationTargetId ?? null;
  },

  finishSessionNavigation(state: CoworkState, { payload }: PayloadAction<string>) {
    // When the user has already moved on to another session, the late end of the earlier switch
    // must not clear the newer target.
    if (state.sessionNavigationTargetId === payload) state.sessionNavigationTargetId = null;
  },

  setStreaming(state: CoworkState, { payload }: PayloadAction<boolean>) {
    state.isStreaming = payload;
  },

  setRemoteManaged(state: CoworkState, { payload }: PayloadAction<boolean>) {
    state.remoteManaged = payload;
  },

  setCoworkActive(state: CoworkState, { payload }: PayloadAction<boolean>) {
    state.isCoworkActive = payload;
  },

  updateSessionStatus(state: CoworkState, { payload }: OfSession<{ status: CoworkSessionStatus }>) {
    const { sessionId, status } = payload;
    for (const session of copiesOf(state, sessionId)) {
      // Compared before the status is overwritten, so a repeated report of the same status doesn't
      // change the date.
      if (session.status !== status) session.updatedAt = Date.now();
      session.status = status;
    }
    // The flag belongs to the open session, so a run in the background leaves it as it is.
    if (state.currentSession?.id === sessionId) state.isStreaming = status === CoworkSessionStatus.Running;
    if (HAS_ENDED.includes(status)) markSessionUnread(state, sessionId);
    if (status === CoworkSessionStatus.Idle) dropPermissionsOf(state, sessionId);
  },

  updateSessionGoal(state: CoworkState, { payload }: OfSession<{ goal: CoworkGoal | null }>) {
    for (const session of copiesOf(state, payload.sessionId)) session.goal = payload.goal;
  },

  updateSessionPinned(state: CoworkState, { payload }: OfSession<{ pinned: boolean; pinOrder?: number | null }>) {
    for (const session of copiesOf(state, payload.sessionId)) {
      session.pinned = payload.pinned;
      // Pinning without an order keeps the former one, and an order of 0 counts as given.
      // Unpinning resets it to null: an entry with order 3 that is unpinned and pinned again
      // without an order ends up with null.
      session.pinOrder = payload.pinned ? (payload.pinOrder ?? session.pinOrder ?? null) : null;
    }
  },

  updateSessionTitle(state: CoworkState, { payload }: OfSession<{ title: string }>) {
    for (const session of copiesOf(state, payload.sessionId)) session.title = payload.title;
  },

  updateCurrentSessionModelOverride(state: CoworkState, { payload }: OfSession<{ modelOverride: string }>) {
    // `toSessionSummary` doesn't copy this field, so there is no second value in the list to
    // update.
    if (state.currentSession?.id === payload.sessionId) state.currentSession.modelOverride = payload.modelOverride;
  },

  updateCurrentSessionCodingOptimization(state: CoworkState, { payload }: OfSession<{ codingOptimized: boolean }>) {
    if (state.currentSession?.id === payload.sessionId) state.currentSession.codingOptimized = payload.codingOptimized;
  },

  deleteSession(state: CoworkState, { payload }: PayloadAction<string>) {
    removeSessions(state, [payload]);
  },

  deleteSessions(state: CoworkState, { payload }: PayloadAction<string[]>) {
    removeSessions(state, payload);
  },
};

/**
 * Callers write to the entry that this returns, which changes the list itself. Undefined when the
 * session isn't listed.
 */
export const findSummary = (state: CoworkState, sessionId: string) =>
  state.sessions.find(session => session.id === sessionId);

/** Updates the session in the list and the open one. */
function copiesOf(state: CoworkState, sessionId: string): (CoworkSession | CoworkSessionSummary)[] {
  const open = state.currentSession?.id === sessionId ? state.currentSession : undefined;
  // Gives two, one or no sessions. For an unknown id the loops of the callers simply do nothing.
  return [findSummary(state, sessionId), open].filter(session => session !== undefined);
}

/**
 * Picks the fields one by one, so messages stay out of the list. A field that the session lacks is
 * still there as undefined, and `setCurrentSession` then overwrites the listed value with it.
 */
export function toSessionSummary(session: LoadedSession): CoworkSessionSummary {
  const { id, title, status, pinned, pinOrder, agentId, parentSessionId } = session;
  const { forkedAt, forkMode, goal, createdAt, updatedAt } = session;
  return {
    id,
    title,
    status,
    pinned,
    pinOrder,
    agentId,
    parentSessionId,
    forkedAt,
    forkMode,
    goal,
    createdAt,
    updatedAt,
  };
}

function openSession(state: CoworkState, session: LoadedSession): void {
  // Without counts, the messages are taken for the whole history: twelve of them give offset 0 and
  // total 12.
  const { messagesOffset = 0, totalMessages = session.messages.length } = session;
  // Has to run before `currentSession` is replaced, or the ids would always match. Reloading the
  // same session keeps the flag.
  if (state.currentSession?.id !== session.id) state.remoteManaged = false; // unknown until the session is loaded
  state.currentSession = { ...session, messagesOffset, totalMessages };
  state.currentSessionId = session.id;
  markSessionRead(state, session.id);
}

/**
 * Leaves `sessionNavigationTargetId` alone; `clearCurrentSession` sets it afterwards.
 */
function closeSession(state: CoworkState): void {
  state.currentSessionId = null;
  state.currentSession = null;
  state.isStreaming = false;
  state.remoteManaged = false;
}

/** Stopping a run drops its requests in the main process without an event. */
function dropPermissionsOf(state: CoworkState, sessionId: string): void {
  state.pendingPermissions = state.pendingPermissions.filter(permission => permission.sessionId !== sessionId);
}

function removeSessions(state: CoworkState, sessionIds: string[]): void {
  const removed = new Set(sessionIds);
  state.sessions = state.sessions.filter(session => !removed.has(session.id));
  state.unreadSessionIds = state.unreadSessionIds.filter(id => !removed.has(id));
  // These records are keyed by session id and would otherwise outlive the session. Deleting a key
  // that isn't there does nothing.
  for (const id of removed) {
    dropPermissionsOf(state, id);
    delete state.draftPrompts[id];
    delete state.draftSelectedTextSnippets[id];
    delete state.draftBrowserAnnotationBatches[id];
    delete state.btwThreadsBySessionId[id];
    delete state.planConfirmations[id];
    delete state.steerDrafts[id];
    delete state.pendingSteers[id];
    delete state.rejectedSteers[id];
    delete state.messageRailIndexBySessionId[id];
    delete state.messageRailIndexLoadingBySessionId[id];
  }
  // Goes by the id, so a session that is selected but not loaded yet is closed as well.
  if (state.currentSessionId && removed.has(state.currentSessionId)) closeSession(state);
}
