import type Database from 'better-sqlite3';

/** How many sessions of a chain of parents are looked at, the first one included. */
export const MAX_PARENT_LOOKUP_DEPTH = 16;

/** The session that a session was forked or spawned from. */
export function getCoworkParentSessionId(db: Database.Database, sessionId?: string | null): string | null {
  const id = sessionId?.trim();
  if (!id) return null;
  const parent = db.prepare('SELECT parent_session_id FROM cowork_sessions WHERE id = ?').pluck().get(id);
  return (parent as string | null | undefined) || null;
}
