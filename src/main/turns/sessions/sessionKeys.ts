import type { CoworkSession } from '@shared/cowork/records';
import {
  buildManagedSessionKey,
  isCronSessionKey,
  isManagedSessionKey,
  parseCronSessionKey,
  parseManagedSessionKey,
} from '@shared/cowork/sessionKeys';
import type { Turns } from '../turns';

/** Matches keys of another format that contain a local session id. */
const FOREIGN_KEY_RE = /^agent:([^:]+):([^:]+):([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})$/i;

export const toSessionKey = buildManagedSessionKey;

export function rememberSessionKey(turns: Turns, sessionId: string, sessionKey: string): void {
  // Every run of a job has another key. They are found by the job's, and stand for the conversation only while they run.
  if (!isCronSessionKey(sessionKey)) turns.sessionIdBySessionKey.set(sessionKey, sessionId);
}

/** Returns the id of the local session that a key of the runtime belongs to. */
export function resolveSessionIdBySessionKey(turns: Turns, sessionKey: string): string | null {
  const key = sessionKey.trim();
  if (!key) return null;
  const known = turns.sessionIdBySessionKey.get(key);
  if (known) return known;
  const stored = turns.store.getSessionIdByClaudeSessionId(parseCronSessionKey(key)?.cacheKey ?? key);
  if (stored) {
    rememberSessionKey(turns, stored, key);
    return stored;
  }
  const managed = parseManagedSessionKey(key);
  if (!managed) return resolveLocalSessionIdFromGatewaySessionKey(turns, key);
  const session = turns.store.getSession(managed.sessionId, 0);
  if (!session) return null;
  rememberSessionKey(turns, session.id, key);
  rememberSessionKey(turns, session.id, toSessionKey(session.id, session.agentId));
  return session.id;
}

function resolveLocalSessionIdFromGatewaySessionKey(turns: Turns, key: string): string | null {
  const [, agentId, source, sessionId] = FOREIGN_KEY_RE.exec(key) ?? [];
  if (!agentId || !sessionId) return null;
  const session = turns.store.getSession(sessionId, 0);
  if (!session) {
    console.debug('[OpenClawRuntime] ignored gateway session key with unknown local session id', {
      key,
      agentId,
      source,
    });
    return null;
  }
  const ownAgentId = session.agentId.trim() || 'main';
  if (ownAgentId !== agentId) {
    console.debug('[OpenClawRuntime] ignored gateway session key with mismatched local agent id', {
      sessionId,
      agentId,
      ownAgentId,
      source,
    });
    return null;
  }
  rememberSessionKey(turns, sessionId, key);
  rememberSessionKey(turns, sessionId, toSessionKey(sessionId, ownAgentId));
  console.warn('[OpenClawRuntime] resolved non-managed gateway session key to local session by id fallback', {
    sessionId,
    agentId,
    source,
  });
  return sessionId;
}

/** Returns the key under which the conversation lives now: that of its running turn, of its channel, or its own. */
export function conversationKey(turns: Turns, { id, agentId }: CoworkSession): string {
  const foreign = () => getSessionKeysForSession(turns, id).find(key => !isManagedSessionKey(key));
  return turns.activeTurns.get(id)?.sessionKey ?? foreign() ?? toSessionKey(id, agentId || 'main');
}

/**
 * Returns all keys of the session. That of a channel, or of a job's run at work, comes first, because callers that need
 * one key take the first.
 */
export function getSessionKeysForSession(turns: Turns, sessionId: string): string[] {
  const id = sessionId.trim();
  if (!id) return [];
  const remembered = [...turns.sessionIdBySessionKey].filter(([, owner]) => owner === id).map(([key]) => key);
  const keys = new Set([...remembered, toSessionKey(id, turns.store.getSession(id, 0)?.agentId)]);
  const atWork = turns.activeTurns.get(id);
  if (atWork) keys.add(atWork.sessionKey);
  return [...keys].sort(
    (a, b) => Number(isManagedSessionKey(a)) - Number(isManagedSessionKey(b)) || a.localeCompare(b),
  );
}
