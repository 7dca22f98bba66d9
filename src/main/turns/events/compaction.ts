import { ContextCompactionStatus, ContinuityCapsuleSource } from '@shared/cowork/enums';
import { isRecord } from '@shared/json';
import { refreshAndEmitContextUsage } from '../contextUsage';
import { markContextCompactionRunning, updateContextCompactionMessage } from '../messages/compactionRow';
import type { ActiveTurn } from '../run/activeTurn';
import { showRunning } from '../run/status';
import { waitForRecoverableOpenClawRetry } from '../settlement/completion';
import { VISIBLE_FINAL_CONTINUATION_GRACE_MS } from '../settlement/waiting';
import { emit, guarded, type Turns } from '../turns';

const SECOND_USAGE_UPDATE_MS = 1_500;

/** The runtime shortens a conversation that has become too long for the model, in the middle of a run. */
export function handleAgentCompactionEvent(turns: Turns, sessionId: string, data: unknown): void {
  if (!isRecord(data)) {
    console.warn(
      `[OpenClawRuntime] ignored a context compaction event for session ${sessionId} because the payload was invalid.`,
    );
    return;
  }
  const turn = turns.activeTurns.get(sessionId);
  const phase = typeof data.phase === 'string' ? data.phase.trim() : '';
  if (phase === 'start') compactionStarted(turns, sessionId, turn);
  else if (phase === 'end') compactionEnded(turns, sessionId, turn, data);
  else console.debug(`[OpenClawRuntime] ignored a context compaction event of phase "${phase}".`);
}

function compactionStarted(turns: Turns, sessionId: string, turn?: ActiveTurn): void {
  if (turn) {
    turn.settlement.hasContextCompactionEvent = true;
    markContextCompactionRunning(turns, turn);
  }
  showRunning(turns, sessionId);
  emit(turns.events, 'contextMaintenance', sessionId, true);
  turns.continuity.refreshContinuityCapsule(sessionId, ContinuityCapsuleSource.PreCompaction);
  console.log(`[OpenClawRuntime] context compaction started in session ${sessionId}.`);
}

function compactionEnded(
  turns: Turns,
  sessionId: string,
  turn: ActiveTurn | undefined,
  { willRetry, completed }: Record<string, unknown>,
): void {
  if (turn) turn.settlement.hasContextCompactionEvent = false;
  showRunning(turns, sessionId);
  const status =
    willRetry === true
      ? ContextCompactionStatus.Retrying
      : completed === true
        ? ContextCompactionStatus.Completed
        : ContextCompactionStatus.Failed;
  if (turn) updateContextCompactionMessage(turns, turn, status);
  if (turn && willRetry === true) {
    waitForRecoverableOpenClawRetry(turns, turn, turn.runId, {
      reason: 'context compaction requested retry',
      graceMs: VISIBLE_FINAL_CONTINUATION_GRACE_MS,
    });
  } else {
    emit(turns.events, 'contextMaintenance', sessionId, false);
  }
  if (completed !== true) return;
  const compactedAt = Date.now();
  turns.continuity.refreshContinuityCapsule(sessionId, ContinuityCapsuleSource.PostCompaction, { compactedAt });
  const showUsage = () => refreshAndEmitContextUsage(turns, sessionId);
  showUsage();
  setTimeout(() => guarded('the context usage after a compaction', showUsage), SECOND_USAGE_UPDATE_MS).unref();
}
