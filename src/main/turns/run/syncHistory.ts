import type { Turns } from '../turns';

/** Fetches the end of an answer whose events were missed. A failure is only logged. */
export function syncHistoryInBackground(turns: Turns, sessionId: string, sessionKey: string): void {
  turns.historySync
    .syncSessionHistoryFromGateway(sessionId, sessionKey)
    .catch(error => console.warn(`[OpenClawRuntime] history sync after a turn of session ${sessionId} failed:`, error));
}
