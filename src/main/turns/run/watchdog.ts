import { OPENCLAW_AGENT_TIMEOUT_SECONDS } from '@shared/runtime';
import { laterInTurn, type Turns } from '../turns';
import { endAbortedTurn } from './abortedTurn';
import { abortRun } from './abortRun';
import type { ActiveTurn } from './activeTurn';

const CLIENT_TIMEOUT_GRACE_MS = 30_000;

/** The time after which a run counts as ended, whatever the runtime reports. */
export const CLIENT_TIMEOUT_MS = OPENCLAW_AGENT_TIMEOUT_SECONDS * 1_000 + CLIENT_TIMEOUT_GRACE_MS;

/** Ends a turn that has passed the runtime's own time limit, in case the runtime never reports it. */
export function startTurnTimeoutWatchdog(turns: Turns, turn: ActiveTurn): void {
  turn.timeoutTimer = laterInTurn(turns, turn, CLIENT_TIMEOUT_MS, 'the time limit of a turn', () => {
    console.warn(
      '[AbortDiag] client-side timeout watchdog fired',
      `sessionId=${turn.sessionId}`,
      `runId=${turn.runId}`,
      `elapsed=${((Date.now() - turn.startedAtMs) / 1_000).toFixed(1)}s`,
      `watchdogMs=${CLIENT_TIMEOUT_MS}`,
      '— gateway did not deliver abort event',
    );
    abortRun(turns, turn);
    endAbortedTurn(turns, turn);
  });
}
