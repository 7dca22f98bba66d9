import { isCronSessionKey, isManagedSessionKey } from '@shared/cowork/sessionKeys';
import { trimmedText } from '@shared/cowork/text';
import { resolveCurrentModelForSession } from '../model/modelSync';
import { resolveSessionIdBySessionKey } from '../sessions/sessionKeys';
import { memoryOf, type Turns } from '../turns';
import { ActiveTurn } from './activeTurn';
import { showRunning } from './status';
import { startTurnTimeoutWatchdog } from './watchdog';

/** Finds the turn that an event of the gateway belongs to. */

const STOP_COOLDOWN_MS = 10_000;

/** Returns the turn of an event. A run that was started elsewhere, by a channel for example, gets a new turn. */
export function resolveTurnForEvent(turns: Turns, payload: Record<string, unknown>): ActiveTurn | undefined {
  const runId = trimmedText(payload.runId);
  if (turns.closedRuns.isRecentlyClosedRunId(runId)) {
    console.debug('[OpenClawRuntime] dropped a late event for a closed run.');
    return undefined;
  }
  const known = turns.sessionIdByRunId.get(runId);
  if (known) return turns.activeTurns.get(known);
  const sessionKey = trimmedText(payload.sessionKey);
  // Its turn began with the run. Without one, the run comes into the conversation afterwards.
  if (isCronSessionKey(sessionKey)) return undefined;
  const sessionId = resolveSessionIdBySessionKey(turns, sessionKey);
  if (!sessionId || turns.activeTurns.get(sessionId)?.isJobRun) return undefined;
  ensureActiveTurn(turns, sessionId, sessionKey, runId);
  bindRunIdToTurn(turns, sessionId, runId);
  return turns.activeTurns.get(sessionId);
}

function ensureActiveTurn(turns: Turns, sessionId: string, sessionKey: string, runId?: string): void {
  // A session whose turn is still starting will get a run of its own.
  if (turns.activeTurns.has(sessionId) || turns.lines.has(sessionId)) return;
  if (runId && turns.closedRuns.isRecentlyClosedRunId(runId)) {
    console.debug('[OpenClawRuntime] suppressed active turn creation for a closed run.');
    return;
  }
  if (isSessionInStopCooldown(turns, sessionId)) {
    console.log('[Debug:ensureActiveTurn] suppressed — session in stop cooldown, sessionId:', sessionId);
    return;
  }
  if (memoryOf(turns, sessionId).manuallyStopped) {
    console.log('[Debug:ensureActiveTurn] suppressed — desktop session was manually stopped, sessionId:', sessionId);
    return;
  }
  openTurn(turns, sessionId, sessionKey, runId);
}

/** Opens the turn of a run that the runtime has started. The session has to be free. */
export function openTurn(turns: Turns, sessionId: string, sessionKey: string, runId?: string): void {
  turns.lines.enter(sessionId);
  const turn = new ActiveTurn(turns, {
    sessionId,
    sessionKey,
    runId: runId || undefined,
    turnToken: nextTurnToken(turns, sessionId),
    model: resolveCurrentModelForSession(turns, sessionId),
  });
  console.log(
    '[Debug:ensureActiveTurn] creating turn — sessionId:',
    sessionId,
    'sessionKey:',
    sessionKey,
    'runId:',
    runId,
  );
  turns.activeTurns.set(sessionId, turn);
  if (runId) turns.sessionIdByRunId.set(runId, sessionId);
  showRunning(turns, sessionId);
  startTurnTimeoutWatchdog(turns, turn);
}

export function bindRunIdToTurn(turns: Turns, sessionId: string, runId: string): void {
  const id = runId.trim();
  if (!id) return;
  if (turns.closedRuns.isRecentlyClosedRunId(id)) {
    console.debug('[OpenClawRuntime] suppressed run binding for a closed run.');
    return;
  }
  const turn = turns.activeTurns.get(sessionId);
  if (!turn) return;
  turn.knownRunIds.add(id);
  turns.sessionIdByRunId.set(id, sessionId);
  turns.eventOrder.flushPendingAgentEvents(turn, id);
}

/** Opens a new turn for a closed run that the runtime retries under the same id. */
export function reopenRecentlyClosedRunForRetry(turns: Turns, sessionKey: string, runId: string): boolean {
  const info = turns.closedRuns.getRecentlyClosedRunInfo(runId);
  const sessionId = info?.sessionId;
  if (!sessionId || !info.allowRetryReopen || turns.closedRuns.isTerminated(runId)) return false;
  if (info.sessionKey && info.sessionKey !== sessionKey) return false;
  if (isSessionInStopCooldown(turns, sessionId) || isManualStopSuppressed(turns, sessionId, sessionKey)) return false;
  turns.closedRuns.reopen(runId);
  turns.eventOrder.forgetRun(runId);
  ensureActiveTurn(turns, sessionId, sessionKey, runId);
  const turn = turns.activeTurns.get(sessionId);
  if (!turn) return false;
  turn.settlement.reopened?.();
  bindRunIdToTurn(turns, sessionId, runId);
  console.log(`[OpenClawRuntime] reopened recently closed run ${runId} for a same-run retry in session ${sessionId}.`);
  return true;
}

export function isSessionInStopCooldown(turns: Turns, sessionId: string): boolean {
  const memory = turns.sessions.get(sessionId);
  if (!memory?.stoppedAt) return false;
  if (performance.now() - memory.stoppedAt < STOP_COOLDOWN_MS) return true;
  memory.stoppedAt = undefined;
  return false;
}

/** Returns whether events of the session are ignored, because the user stopped it and has not sent a new prompt. */
export const isManualStopSuppressed = (turns: Turns, sessionId: string, sessionKey: string) =>
  turns.sessions.get(sessionId)?.manuallyStopped === true && isManagedSessionKey(sessionKey);

export function nextTurnToken(turns: Turns, sessionId: string): number {
  const token = ++turns.lastTurnToken;
  memoryOf(turns, sessionId).latestTurnToken = token;
  return token;
}
