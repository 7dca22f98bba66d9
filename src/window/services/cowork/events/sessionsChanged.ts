/*
 * Brings the session list, and if needed the open session, up to date after a reported change. The
 * list is loaded first; the open session is then reloaded in the background if the change names it
 * or names no session at all. Failures of either load are logged here and not passed on to the
 * caller.
 */
import { logDiagnostic } from '../diagnostics';
import { coworkState } from '../sessionState';
import { loadSessions } from '../sessions/list';
import { loadSession } from '../sessions/load';

const LOGGED_IDS = 5;

/** Handles session changes made outside this window: by a channel, a scheduled task or another window. */
export async function handleSessionsChanged({ sessionIds }: { sessionIds?: string[] } = {}): Promise<void> {
  const scope = describeScope(sessionIds);
  logDiagnostic(
    'debug',
    `received sessions change; active=${coworkState().currentSessionId ?? 'none'}; changed=${scope}.`,
  );
  try {
    await loadSessions();
  } catch (error) {
    logDiagnostic('error', 'failed to refresh the session list after a sessions change.', error);
    return;
  }
  // Read after the await, because another session may have been opened while the list was loading.
  const { currentSessionId } = coworkState();
  const reloadsCurrent = shouldReloadCurrentSessionForChange(currentSessionId, sessionIds);
  logDiagnostic(
    'debug',
    `processed sessions change; active=${currentSessionId ?? 'none'}; changed=${scope}; reloadActive=${reloadsCurrent}.`,
  );
  // Not awaited; refreshSession catches its own errors, so no rejection is left unhandled.
  if (reloadsCurrent && currentSessionId) void refreshSession(currentSessionId);
}

export async function refreshSession(sessionId: string): Promise<void> {
  try {
    await loadSession(sessionId, { preserveLoadedRange: true });
  } catch (error) {
    logDiagnostic('error', `failed to refresh changed active session ${sessionId}.`, error);
  }
}

/** A change without a session id may concern the open session too. */
export const shouldReloadCurrentSessionForChange = (currentSessionId: string | null, sessionIds?: string[]): boolean =>
  !!currentSessionId && (!sessionIds?.length || sessionIds.includes(currentSessionId));

/**
 * Seven ids a to g give "a,b,c,d,e,+2", which keeps the log line short.
 */
function describeScope(sessionIds?: string[]): string {
  if (!sessionIds?.length) return 'unscoped';
  const named = sessionIds.slice(0, LOGGED_IDS).join(',');
  return sessionIds.length > LOGGED_IDS ? `${named},+${sessionIds.length - LOGGED_IDS}` : named;
}
