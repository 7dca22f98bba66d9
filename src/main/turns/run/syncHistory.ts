import { isCronSessionKey, isSubagentSessionKey } from '@shared/cowork/sessionKeys';
import type { Turns } from '../turns';

/** Fetches the end of an answer whose events were missed. A failure is only logged. */
export function syncHistoryInBackground(turns: Turns, sessionId: string, sessionKey: string): void {
  // A helper's conversation would be written anew, which costs it what the runtime's history does not hold.
  if (isSubagentSessionKey(sessionKey)) return;
  // The runtime tells when a job's run is over, and its history complete.
  if (isCronSessionKey(sessionKey)) return;
  turns.historySync
    .syncSessionHistoryFromGateway(sessionId, sessionKey)
    .catch(error => console.warn(`[OpenClawRuntime] history sync after a turn of session ${sessionId} failed:`, error));
}
