import type { Turns } from '../turns';

/** Fetches what the events of an ended turn did not bring. Nobody waits for it, and its failure changes nothing. */
export function syncHistoryInBackground(turns: Turns, sessionId: string, sessionKey: string): void {
  turns.historySync
    .syncSessionHistoryFromGateway(sessionId, sessionKey)
    .catch(error => console.warn(`[OpenClawRuntime] history sync after a turn of session ${sessionId} failed:`, error));
}
