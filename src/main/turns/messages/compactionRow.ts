/*
 * Keeps the row about a context compaction up to date, from its start to its outcome.
 * `turn.compaction` holds the row's id and start time, while the status is read back from the
 * store. A start has to come before the updates, and the check at the end of a turn closes a row
 * that is still running.
 */
import {
  ContextCompactionMode,
  ContextCompactionStatus,
  CoworkMessageType,
  CoworkSystemMessageKind,
} from '@shared/cowork/enums';
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import type { ActiveTurn } from '../run/activeTurn';
import { emit, type Turns } from '../turns';
import { addRow } from './rows';

const CONTENT: Record<ContextCompactionStatus, string> = {
  running: 'Context compaction in progress',
  retrying: 'Context compaction completed, continuing task',
  failed: 'Context compaction did not complete',
  completed: 'Context compaction completed',
};

/** Shows a row while the runtime shortens the conversation. */
export function markContextCompactionRunning(turns: Turns, turn: ActiveTurn): void {
  // A repeated start refreshes the running row. After any other status, or if the row is gone, a
  // new compaction gets a row of its own.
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

export function updateContextCompactionMessage(turns: Turns, turn: ActiveTurn, status: ContextCompactionStatus): void {
  // Without a stored status there is nothing to update: the turn has had no compaction, or its row
  // was deleted.
  if (!turn.compaction || storedStatus(turns, turn) === undefined) return;
  const { messageId, startedAt } = turn.compaction;
  const content = CONTENT[status];
  const metadata = buildContextCompactionMetadata(turn, status, startedAt);
  // Written before it is shown, so an update that the store refuses with an error is not
  // announced.
  turns.store.updateMessage(turn.sessionId, messageId, { content, metadata });
  emit(turns.events, 'messageUpdate', turn.sessionId, messageId, content, metadata);
}

/** If the run ends during a compaction, no event reports the compaction's end. */
export function failOpenCompaction(turns: Turns, turn: ActiveTurn): void {
  // A row in `retrying` is left alone, because its compaction is already over.
  if (storedStatus(turns, turn) !== ContextCompactionStatus.Running) return;
  updateContextCompactionMessage(turns, turn, ContextCompactionStatus.Failed);
  console.warn(
    `[OpenClawRuntime] finalized a running context compaction message as failed during turn cleanup for session ${turn.sessionId}.`,
  );
}

const storedStatus = (turns: Turns, { sessionId, compaction }: ActiveTurn) =>
  compaction && turns.store.getMessage(sessionId, compaction.messageId)?.metadata?.status;

function buildContextCompactionMetadata(
  { runId }: ActiveTurn,
  status: ContextCompactionStatus,
  startedAt: number,
): CoworkMessageMetadata {
  // The metadata is built anew each time, and every status but `running` gets an end time. A start
  // at 1,000 with `retrying` at 4,000 and `completed` at 9,000 ends up with `completedAt` 9,000
  // and `startedAt` still 1,000.
  return {
    kind: CoworkSystemMessageKind.ContextCompaction,
    mode: ContextCompactionMode.Auto,
    status,
    runId,
    startedAt,
    ...(status !== ContextCompactionStatus.Running && { completedAt: Date.now() }),
  };
}
