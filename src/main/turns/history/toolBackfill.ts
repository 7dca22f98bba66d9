import {
  type BackfillableHistoryToolEntry,
  collectBackfillableHistoryToolEntries,
  extractGatewayMessageText,
  getHistoryToolCallId,
  isHistoryToolResultRole,
} from '@main/sync';
import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import { isRecord } from '@shared/json';
import { RuntimeTool } from '@shared/runtime';
import { addRow, FINAL, finishRow, latestMessages } from '../messages/rows';
import type { ActiveTurn } from '../run/activeTurn';
import { reconcileThinking } from '../thinking/reconcile';
import { emit, isCurrentTurn, type Turns } from '../turns';

/** Brings into the turn what its events did not tell, from the runtime's history. */

const HISTORY_LIMIT = 100;
const HISTORY_TIMEOUT_MS = 5_000;

interface Result {
  toolCallId: string;
  text: string;
  isError: boolean;
}

/** Takes thoughts, and results that are longer than the stored ones. */
export function handleIncrementalBackfillHistory(turns: Turns, sessionId: string, history: unknown[]): void {
  const turn = turns.activeTurns.get(sessionId);
  if (!turn) return;
  reconcileThinking(turns, turn, history, false);
  for (const result of resultsIn(history)) {
    if (turn.toolResultMessageIdByToolCallId.has(result.toolCallId)) takeResult(turns, turn, result);
  }
}

interface SyncOptions {
  /** Chooses the calls that get rows if they have none. By default those that concern helpers. */
  isWanted?(toolName: string): boolean;
  /** The row that new ones come before. */
  before?: string;
}

/** Adds calls and results that the turn has missed, and completes the others. */
export function syncToolResultsFromHistory(
  turns: Turns,
  turn: ActiveTurn,
  history: unknown[],
  { isWanted, before }: SyncOptions = {},
): void {
  adoptStoredRows(turns, turn);
  for (const entry of collectBackfillableHistoryToolEntries(history, isWanted)) {
    takeCall(turns, turn, entry, before);
    const { toolCallId, resultText: text, resultIsError: isError } = entry;
    if (!turn.toolResultMessageIdByToolCallId.has(toolCallId))
      takeResult(turns, turn, { toolCallId, text, isError }, before);
    tellTracker(turns, turn, entry);
  }
  for (const result of resultsIn(history)) {
    const { toolCallId } = result;
    const isKnown =
      turn.toolUseMessageIdByToolCallId.has(toolCallId) || turn.toolResultMessageIdByToolCallId.has(toolCallId);
    if (isKnown) takeResult(turns, turn, result, before);
    else {
      console.debug(
        '[OpenClawRuntime] skipped a tool result from chat history because it is not part of the current turn and was not backfillable.',
        { sessionId: turn.sessionId, toolCallId },
      );
    }
  }
}

/** Returns nothing if there is no gateway to ask. */
export async function requestTurnHistory(
  { link }: Turns,
  sessionKey: string,
  limit: number,
): Promise<unknown[] | undefined> {
  const options = { timeoutMs: HISTORY_TIMEOUT_MS };
  const answer = await link
    .getGatewayClient()
    ?.request<{ messages?: unknown } | null>('chat.history', { sessionKey, limit }, options);
  return Array.isArray(answer?.messages) ? answer.messages : undefined;
}

/** After a broken link, the events that were sent meanwhile are lost. */
export async function catchUpWithMissedEvents(turns: Turns, turn: ActiveTurn): Promise<void> {
  const { sessionId, sessionKey } = turn;
  const last = latestMessages(turns, sessionId).at(-1)?.id;
  const history = await requestTurnHistory(turns, sessionKey, HISTORY_LIMIT);
  if (!history || !isCurrentTurn(turns, turn)) return;
  // What has arrived since the link is back belongs behind what was missed.
  const rows = latestMessages(turns, sessionId);
  const before = rows[rows.findIndex(({ id }) => id === last) + 1]?.id;
  syncToolResultsFromHistory(turns, turn, history, { isWanted: () => true, before });
  reconcileThinking(turns, turn, history, false);
}

const resultsIn = (history: unknown[]): Result[] =>
  history
    .filter(isRecord)
    .filter(({ role }) => isHistoryToolResultRole(role))
    .map(message => ({
      toolCallId: getHistoryToolCallId(message),
      text: extractGatewayMessageText(message),
      isError: message.isError === true,
    }))
    .filter(({ toolCallId, text }) => toolCallId && text.trim());

/** Rows that are stored already must not come twice, also if the turn does not know them. */
function adoptStoredRows(turns: Turns, turn: ActiveTurn): void {
  for (const { id, type, content, metadata } of latestMessages(turns, turn.sessionId)) {
    const toolCallId = metadata?.toolUseId?.trim();
    if (!toolCallId) continue;
    if (type === CoworkMessageType.ToolUse && !turn.toolUseMessageIdByToolCallId.has(toolCallId)) {
      turn.toolUseMessageIdByToolCallId.set(toolCallId, id);
    }
    if (type === CoworkMessageType.ToolResult && !turn.toolResultMessageIdByToolCallId.has(toolCallId)) {
      turn.toolResultMessageIdByToolCallId.set(toolCallId, id);
      turn.toolResultTextByToolCallId.set(toolCallId, content);
    }
  }
}

function takeCall(
  turns: Turns,
  turn: ActiveTurn,
  { toolCallId, name, args }: BackfillableHistoryToolEntry,
  before?: string,
): void {
  if (turn.toolUseMessageIdByToolCallId.has(toolCallId)) return;
  const metadata = { toolName: name, toolInput: args, toolUseId: toolCallId, ...FINAL };
  const id = insertRow(turns, turn, CoworkMessageType.ToolUse, `Using tool: ${name}`, metadata, before);
  turn.toolUseMessageIdByToolCallId.set(toolCallId, id);
}

/** Only a longer text counts, so answers that overlap cannot shorten a result. */
function takeResult(turns: Turns, turn: ActiveTurn, { toolCallId, text, isError }: Result, before?: string): void {
  if (text.length <= (turn.toolResultTextByToolCallId.get(toolCallId)?.length ?? 0)) return;
  const metadata = { toolResult: text, toolUseId: toolCallId, isError, ...FINAL };
  const known = turn.toolResultMessageIdByToolCallId.get(toolCallId);
  if (known) finishRow(turns, turn.sessionId, known, text, metadata);
  else {
    const id = insertRow(turns, turn, CoworkMessageType.ToolResult, text, metadata, before);
    turn.toolResultMessageIdByToolCallId.set(toolCallId, id);
  }
  turn.toolResultTextByToolCallId.set(toolCallId, text);
}

function insertRow(
  turns: Turns,
  { sessionId }: ActiveTurn,
  type: CoworkMessageType,
  content: string,
  metadata: CoworkMessageMetadata,
  before?: string,
): string {
  if (!before) return addRow(turns, sessionId, type, content, metadata).id;
  const message = turns.store.insertMessageBeforeId(sessionId, before, { type, content, metadata });
  emit(turns.events, 'message', sessionId, message, before);
  return message.id;
}

/** The tracker is told each time, because the same news may come several times. */
function tellTracker({ subagents, link }: Turns, { sessionId }: ActiveTurn, entry: BackfillableHistoryToolEntry): void {
  const { toolName, toolCallId, args, resultText, resultTimestamp: createdAt } = entry;
  switch (toolName) {
    case RuntimeTool.SessionsSpawn:
      subagents.onHistorySpawnResult({ toolCallId, args, resultText, parentSessionId: sessionId, createdAt });
      break;
    case RuntimeTool.SessionsResume:
    case RuntimeTool.SessionsRead:
      // A runtime that numbers its calls also reports when a helper ends.
      if (!link.numbersCalls) subagents.onResumeOrReadResult(args);
  }
}
