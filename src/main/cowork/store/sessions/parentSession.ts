import type Database from 'better-sqlite3';

/** Maximum length of a chain of parents, including the session itself. */
export const MAX_PARENT_LOOKUP_DEPTH = 16;

/** Returns the session that this one was forked or started from. */
export function getCoworkParentSessionId(db: Database.Database, sessionId?: string | null): string | null {
  const id = sessionId?.trim();
  if (!id) return null;
  const parent = db.prepare('SELECT parent_session_id FROM cowork_sessions WHERE id = ?').pluck().get(id);
  return (parent as string | null | undefined) || null;
}
