/*
 * Keeps the ids of sessions with unseen news in `unreadSessionIds`, where the check before adding
 * prevents listing an id twice.
 */
import type { CoworkState } from './state';

export function markSessionRead(state: CoworkState, sessionId: string): void {
  state.unreadSessionIds = state.unreadSessionIds.filter(id => id !== sessionId);
}

/** The open session is never unread. */
export function markSessionUnread(state: CoworkState, sessionId: string): void {
  if (sessionId === state.currentSessionId || state.unreadSessionIds.includes(sessionId)) return;
  state.unreadSessionIds.push(sessionId);
}
