/*
 * Keeps a session's display and continuity data in step while the runtime compacts its context. A
 * start event marks the compaction row, shows the maintenance state and refreshes the continuity
 * capsule; an end event gives the row its outcome and takes the maintenance state away. Only a
 * completed compaction goes on to refresh the capsule again and report the new context usage.
 */
import { ContextCompactionMode, ContextCompactionStatus, ContinuityCapsuleSource } from '@shared/cowork/enums';
import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { logContextCompactionDiagnostic } from '../compaction';
import { refreshAndEmitContextUsage } from '../contextUsage';
import { markContextCompactionRunning, updateContextCompactionMessage } from '../messages/compactionRow';
import type { ActiveTurn } from '../run/activeTurn';
import { showContextMaintenance, showRunning } from '../run/status';
import { guarded, type Turns } from '../turns';

const SECOND_USAGE_UPDATE_MS = 1_500;

/** The runtime shortens a conversation that has become too long for the model, in the middle of a run. */
export function handleAgentCompactionEvent(turns: Turns, turn: ActiveTurn, data: unknown): void {
  if (!isRecord(data)) {
    console.warn(
      `[OpenClawRuntime] ignored a context compaction event for session ${turn.sessionId} because the payload was invalid.`,
    );
    return;
  }
  const phase = trimmedText(data.phase);
  if (phase === 'start') compactionStarted(turns, turn);
  else if (phase === 'end') compactionEnded(turns, turn, data);
  else console.debug(`[OpenClawRuntime] ignored a context compaction event of phase "${phase}".`);
}

function compactionStarted(turns: Turns, turn: ActiveTurn): void {
  const { sessionId } = turn;
  markContextCompactionRunning(turns, turn);
  showRunning(turns, sessionId);
  showContextMaintenance(turns, turn, true);
  turns.continuity.refreshContinuityCapsule(sessionId, ContinuityCapsuleSource.PreCompaction);
  console.log(`[OpenClawRuntime] context compaction started in session ${sessionId}.`);
}

function compactionEnded(turns: Turns, turn: ActiveTurn, { willRetry, completed }: Record<string, unknown>): void {
  const { sessionId } = turn;
  showRunning(turns, sessionId);
  // Both flags come unchecked from the payload, so only a literal true counts: a missing
  // `completed` makes the compaction Failed.
  const endStatus = completed === true ? ContextCompactionStatus.Completed : ContextCompactionStatus.Failed;
  // A retry outranks the outcome: `completed` and `willRetry` both true show Retrying, `completed`
  // alone shows Completed.
  updateContextCompactionMessage(turns, turn, willRetry === true ? ContextCompactionStatus.Retrying : endStatus);
  showContextMaintenance(turns, turn, false);
  // Comes before the check of `completed`, so a failed compaction that is retried also reaches the
  // settlement.
  if (willRetry === true) turn.settlement.awaitRetry?.();
  if (completed !== true) return;
  const compactedAt = Date.now();
  turns.continuity.refreshContinuityCapsule(sessionId, ContinuityCapsuleSource.PostCompaction, { compactedAt });
  void logContextCompactionDiagnostic(turns, sessionId, { mode: ContextCompactionMode.Auto, compacted: true });
  const showUsage = () => refreshAndEmitContextUsage(turns, sessionId);
  showUsage();
  // unref() lets the process exit without waiting for this second update.
  setTimeout(() => guarded('the context usage after a compaction', showUsage), SECOND_USAGE_UPDATE_MS).unref();
}
