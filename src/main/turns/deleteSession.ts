import { stopSession } from './run/endTurn';
import type { Turns } from './turns';

/** Forgets a session whose rows are gone, and deletes what the runtime has of it. Nobody waits for that. */
export function deleteSession(turns: Turns, sessionId: string): void {
  turns.lines.dropWaiting(sessionId);
  if (turns.lines.has(sessionId)) stopSession(turns, sessionId);
  turns.approvals.clearBySession(sessionId);
  const keys = [...turns.sessionIdBySessionKey].filter(([, owner]) => owner === sessionId).map(([key]) => key);
  for (const key of keys) {
    turns.sessionIdBySessionKey.delete(key);
    turns.contextWindows.bySessionKey.delete(key);
  }
  if (keys.length > 0) void turns.historySync.deleteGatewaySessionTranscripts(keys);
  turns.continuity.forgetSession(sessionId);
  turns.sessions.delete(sessionId);
}
