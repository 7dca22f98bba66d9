import { getCoworkParentSessionId, MAX_PARENT_LOOKUP_DEPTH } from '@main/cowork';
import { parseManagedSessionKey } from '@shared/cowork/sessionKeys';
import type Database from 'better-sqlite3';

/** Returns the session that has stored this key, else the one that the key names. */
export function resolveCoworkSessionIdByOpenClawSessionKey(
  db: Database.Database,
  sessionKey?: string | null,
): string | null {
  const key = sessionKey?.trim();
  if (!key) return null;
  const stored = findText(db, 'SELECT id FROM cowork_sessions WHERE claude_session_id = ? LIMIT 1', key);
  const named = stored ? null : parseManagedSessionKey(key)?.sessionId;
  return named ? findText(db, 'SELECT id FROM cowork_sessions WHERE id = ?', named) : stored;
}

/** Whether the session or one of its parents belongs to an IM conversation. */
export function isCoworkSessionBoundToIm(db: Database.Database, sessionId: string): boolean {
  const visited = new Set<string>();
  let id: string | null = sessionId.trim();
  while (id && !visited.has(id) && visited.size < MAX_PARENT_LOOKUP_DEPTH) {
    visited.add(id);
    if (findText(db, 'SELECT cowork_session_id FROM im_session_mappings WHERE cowork_session_id = ? LIMIT 1', id)) {
      return true;
    }
    id = getCoworkParentSessionId(db, id);
  }
  return false;
}

/** Returns the session of a key, unless it belongs to an IM conversation. */
export function resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey(
  db: Database.Database,
  sessionKey?: string | null,
): string | null {
  const id = resolveCoworkSessionIdByOpenClawSessionKey(db, sessionKey);
  return id && !isCoworkSessionBoundToIm(db, id) ? id : null;
}

function findText(db: Database.Database, sql: string, value: string): string | null {
  return (db.prepare(sql).pluck().get(value) as string | null | undefined) || null;
}
