import {
  ContextCompactionMode,
  ContextCompactionStatus,
  ContinuityCapsuleSource,
  CoworkMessageType,
  CoworkSystemMessageKind,
} from '@shared/cowork/enums';
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import { isRecord } from '@shared/json';
import { refreshAndEmitContextUsage } from './contextUsage';
import { addRow } from './messages/rows';
import type { ActiveTurn } from './run/activeTurn';
import { showRunning } from './run/status';
import { waitForRecoverableOpenClawRetry } from './settlement/completion';
import { isWaitingForRecoverableFollowup, VISIBLE_FINAL_CONTINUATION_GRACE_MS } from './settlement/waiting';
import { emit, guarded, type Turns } from './turns';

const SECOND_USAGE_UPDATE_MS = 1_500;

const CONTENT: Record<ContextCompactionStatus, string> = {
  running: 'Context compaction in progress',
  retrying: 'Context compaction completed, continuing task',
  failed: 'Context compaction did not complete',
  completed: 'Context compaction completed',
};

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

function markContextCompactionRunning(turns: Turns, turn: ActiveTurn): void {
  if (storedStatus(turns, turn) === ContextCompactionStatus.Running) {
    updateContextCompactionMessage(turns, turn, ContextCompactionStatus.Running);
    return;
  }
  const startedAt = Date.now();
  const status = ContextCompactionStatus.Running;
  const metadata = buildContextCompactionMetadata(turn, status, startedAt);
  const { id } = addRow(turns, turn.sessionId, CoworkMessageType.System, CONTENT[status], metadata, startedAt);
  turn.compaction = { messageId: id, startedAt };
}

function updateContextCompactionMessage(turns: Turns, turn: ActiveTurn, status: ContextCompactionStatus): void {
  if (!turn.compaction || storedStatus(turns, turn) === undefined) return;
  const { messageId, startedAt } = turn.compaction;
  const content = CONTENT[status];
  const metadata = buildContextCompactionMetadata(turn, status, startedAt);
  turns.store.updateMessage(turn.sessionId, messageId, { content, metadata });
  emit(turns.events, 'messageUpdate', turn.sessionId, messageId, content, metadata);
}

/** The end of a compaction is lost when the run closes first. */
export function failOpenCompaction(turns: Turns, turn: ActiveTurn): void {
  if (storedStatus(turns, turn) !== ContextCompactionStatus.Running) return;
  updateContextCompactionMessage(turns, turn, ContextCompactionStatus.Failed);
  console.warn(
    `[OpenClawRuntime] finalized a running context compaction message as failed during turn cleanup for session ${turn.sessionId}.`,
  );
}

/** The turn goes on: nothing is awaited any more. */
export function clearContextMaintenanceState(turns: Turns, turn: ActiveTurn, reason: string): void {
  const { settlement, sessionId } = turn;
  const wasWaiting = isWaitingForRecoverableFollowup(turn);
  settlement.hasContextMaintenanceTool = false;
  settlement.hasContextCompactionEvent = false;
  settlement.pendingRecoverableFollowup = false;
  settlement.pendingOpenClawRetry = false;
  settlement.pendingVisibleFinalContinuation = false;
  settlement.pendingThinkingOnlyHint = false;
  if (!wasWaiting) return;
  emit(turns.events, 'contextMaintenance', sessionId, false);
  console.debug(`[OpenClawRuntime] context maintenance ended because ${reason}.`);
}

const storedStatus = (turns: Turns, { sessionId, compaction }: ActiveTurn) =>
  compaction && turns.store.getMessage(sessionId, compaction.messageId)?.metadata?.status;

function buildContextCompactionMetadata(
  { runId }: ActiveTurn,
  status: ContextCompactionStatus,
  startedAt: number,
): CoworkMessageMetadata {
  return {
    kind: CoworkSystemMessageKind.ContextCompaction,
    mode: ContextCompactionMode.Auto,
    status,
    runId,
    startedAt,
    ...(status !== ContextCompactionStatus.Running && { completedAt: Date.now() }),
  };
}
