/*
 * Brings the thinking rows of a turn in line with the history that the runtime reports. The
 * history is reduced to the thoughts that count for this turn. Each is matched to a row by known
 * key, stored key or equal text, and that row is corrected, or a new one is inserted. The turn's
 * key map and the local list of rows are updated on the way, so later thoughts and later passes
 * build on earlier results.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import type { ActiveTurn } from '../run/activeTurn';
import { emit, type Turns } from '../turns';
import { extractCurrentTurnThinkingBlocks, type HistoryThinkingBlock } from './blocks';
import { logThinkingDiagnostic } from './diagnostics';

/** Metadata of thinking rows that links them to the runtime's history. */
export const OpenClawThinkingMetadata = {
  Key: 'openclawThinkingKey',
  AnchorToolCallId: 'openclawThinkingAnchorToolCallId',
} as const;

/**
 * Compares the turn's thinking rows with the runtime's history, corrects them and adds missing ones at their place.
 * Thoughts that no tool call follows are still streaming, so they are skipped unless `includeUnanchored` is set.
 */
export function reconcileThinking(
  turns: Turns,
  turn: ActiveTurn,
  historyMessages: unknown[],
  includeUnanchored: boolean,
): void {
  const { sessionId } = turn;
  const blocks = selectCanonicalBlocks(turn, extractCurrentTurnThinkingBlocks(historyMessages), includeUnanchored);
  const page = blocks.length > 0 ? turns.store.getSession(sessionId)?.messages : undefined;
  if (!page) return;
  // Rows of earlier turns are cut off, so that an equal text there cannot match. Without a user
  // row on the page the index is -1 and the whole page is kept.
  const rows = page.slice(page.findLastIndex(({ type }) => type === CoworkMessageType.User) + 1);
  // Rows already used in this pass. Without it, two thoughts with the same text would find the
  // same row.
  const claimed = new Set<string>();
  for (const block of blocks) {
    // A thought belongs before the row of its tool call, or before the answer if no call follows.
    // With no answer yet, a new row goes to the end.
    const anchorId = block.anchorToolCallId
      ? turn.toolUseMessageIdByToolCallId.get(block.anchorToolCallId)
      : (turn.answer.assistantMessageId ?? undefined);
    const matchedId = turn.thinking.messageIdByKey.get(block.key) ?? findRow(rows, block, anchorId, claimed)?.id;
    const id = matchedId
      ? correctRow(turns, sessionId, rows, matchedId, block)
      : addRow(turns, sessionId, rows, anchorId, block);
    claimed.add(id);
    turn.thinking.messageIdByKey.set(block.key, id);
  }
}

/**
 * Keeps anchored thoughts whose tool call has a row in this turn. Of the others, only those of the
 * last assistant message that has any are kept, and only on request: with ordinals 1 and 3, those
 * of 1 are dropped.
 */
function selectCanonicalBlocks(
  turn: ActiveTurn,
  blocks: HistoryThinkingBlock[],
  includeUnanchored: boolean,
): HistoryThinkingBlock[] {
  const unanchored = blocks.filter(({ anchorToolCallId }) => !anchorToolCallId);
  const last = includeUnanchored ? Math.max(-1, ...unanchored.map(block => block.assistantOrdinal)) : -1;
  return blocks.filter(({ anchorToolCallId, assistantOrdinal }) =>
    anchorToolCallId ? turn.toolUseMessageIdByToolCallId.has(anchorToolCallId) : assistantOrdinal === last,
  );
}

function findRow(
  rows: CoworkMessage[],
  { key, text }: HistoryThinkingBlock,
  anchorId: string | undefined,
  claimed: Set<string>,
): CoworkMessage | undefined {
  const thoughts = rows.filter(({ id, type, metadata }) => {
    return type === CoworkMessageType.Assistant && metadata?.isThinking === true && !claimed.has(id);
  });
  const anchorAt = rows.findIndex(({ id }) => id === anchorId);
  const stands = (row: CoworkMessage) => anchorAt < 0 || rows.indexOf(row) < anchorAt;
  // A stored key decides first. Text counts only for rows without a key, since a row with another
  // key belongs to another thought, and the latest match before the anchor wins.
  return (
    thoughts.find(({ metadata }) => metadata?.[OpenClawThinkingMetadata.Key] === key) ??
    thoughts.findLast(
      row => !row.metadata?.[OpenClawThinkingMetadata.Key] && row.content.trim() === text && stands(row),
    )
  );
}

/** Always writes a row that is no longer on the latest page, because its text cannot be compared. */
function correctRow(
  turns: Turns,
  sessionId: string,
  rows: CoworkMessage[],
  id: string,
  block: HistoryThinkingBlock,
): string {
  const row = rows.find(candidate => candidate.id === id);
  const old = row?.metadata;
  const isRight =
    row?.content === block.text &&
    old?.[OpenClawThinkingMetadata.Key] === block.key &&
    old.isStreaming === false &&
    old.isFinal === true;
  if (isRight) return id;
  const metadata = metadataOf(block, old);
  turns.store.updateMessage(sessionId, id, { content: block.text, metadata });
  emit(turns.events, 'messageUpdate', sessionId, id, block.text, metadata);
  // Later blocks of this pass search the same list, so it must show the new key and text.
  if (row) Object.assign(row, { content: block.text, metadata });
  return id;
}

function addRow(
  turns: Turns,
  sessionId: string,
  rows: CoworkMessage[],
  anchorId: string | undefined,
  block: HistoryThinkingBlock,
): string {
  const row = { type: CoworkMessageType.Assistant, content: block.text, metadata: metadataOf(block) };
  const message = anchorId
    ? turns.store.insertMessageBeforeId(sessionId, anchorId, row)
    : turns.store.addMessage(sessionId, row);
  // Repeats the insertion in the local list: with rows x, y and anchor y the result is x, new, y.
  // Later searches by position depend on this order.
  const at = rows.findIndex(({ id }) => id === anchorId);
  rows.splice(at < 0 ? rows.length : at, 0, message);
  emit(turns.events, 'message', sessionId, message, anchorId);
  const { key, text } = block;
  logThinkingDiagnostic('history-thinking-block-create', { key, chars: text.length, before: anchorId });
  return message.id;
}

function metadataOf(
  { key, anchorToolCallId }: HistoryThinkingBlock,
  old?: CoworkMessageMetadata,
): CoworkMessageMetadata {
  // Old fields are spread first, so the flags and the key below replace them while other metadata
  // survives.
  return {
    ...old,
    isThinking: true,
    isStreaming: false,
    isFinal: true,
    [OpenClawThinkingMetadata.Key]: key,
    ...(anchorToolCallId && { [OpenClawThinkingMetadata.AnchorToolCallId]: anchorToolCallId }),
  };
}
