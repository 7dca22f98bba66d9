import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import { trimmedText } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { isRecord, recordOf } from '@shared/json';
import { BROWSER_PORT_OFFSET } from '@shared/runtime';
import { extractToolText, isContextMaintenanceToolEvent, resolveMediaStatusToolDetails } from '../history';
import { addRow, FINAL, finishRow, STREAMING } from '../messages/rows';
import { stopsPlanningRun } from '../planMode/recovery';
import type { ActiveTurn } from '../run/activeTurn';
import type { ToolCall } from '../settlement/settlement';
import type { Turns } from '../turns';
import { helperCallBegins, helperCallEnds } from './helperEvents';

const BROWSER_TOOL = 'browser';
const PROBE_TIMEOUT_MS = 5_000;
const BODY_MAX_CHARS = 500;

interface ToolEvent extends ToolCall {
  phase: string;
  result: unknown;
  isError: boolean;
}

/** Shows a tool call of the agent: its start, the output so far, and the result. */
export function handleAgentToolEvent(turns: Turns, turn: ActiveTurn, data: unknown): void {
  const event = readToolEvent(data);
  if (!event) {
    console.debug(`[OpenClawRuntime] ignored a malformed tool event in session ${turn.sessionId}.`);
    return;
  }
  if (stopsPlanningRun(turns, turn, event)) return;
  // The start event may have been missed. The result still needs the row of its call above it.
  if (!turn.toolUseMessageIdByToolCallId.has(event.toolCallId)) {
    turn.settlement.takeToolCall(event);
    showToolCall(turns, turn, event);
  }
  if (event.name === BROWSER_TOOL && event.phase !== 'update') {
    probeBrowserControlService(turns, event.toolCallId, event.phase);
  }
  // A runtime that does not number its model calls may report thoughts and results only in part.
  if (event.call === undefined) {
    if (event.phase === 'start') turns.turnHistory.scheduleThinking(turn.sessionId, event.toolCallId);
    if (event.phase === 'result') turns.turnHistory.scheduleToolResultBackfill(turn.sessionId, event.toolCallId);
  }
  if (event.phase === 'start') return;
  if (event.phase === 'update') showOutputSoFar(turns, turn, event);
  else showToolResult(turns, turn, event);
}

function readToolEvent(data: unknown): ToolEvent | undefined {
  if (!isRecord(data)) return undefined;
  const toolCallId = trimmedText(data.toolCallId);
  const phase = trimmedText(data.phase).toLowerCase();
  if (!toolCallId || !['start', 'update', 'result'].includes(phase)) return undefined;
  return {
    toolCallId,
    phase,
    name: trimmedText(data.name) || 'tool',
    args: recordOf(data.args),
    call: data.call,
    result: data.result ?? data.partialResult,
    isError: data.isError === true,
  };
}

function showToolCall(turns: Turns, turn: ActiveTurn, event: ToolEvent): void {
  const { toolCallId, name, args } = event;
  if (isContextMaintenanceToolEvent(event)) turn.contextMaintenanceToolCallIds.add(toolCallId);
  const metadata = { toolName: name, toolInput: args, toolUseId: toolCallId, ...FINAL };
  const { id } = addRow(turns, turn.sessionId, CoworkMessageType.ToolUse, `Using tool: ${name}`, metadata);
  turn.toolUseMessageIdByToolCallId.set(toolCallId, id);
  helperCallBegins(turns, turn.sessionId, event);
}

/** Shows the output of a command while it is still running. */
function showOutputSoFar(turns: Turns, turn: ActiveTurn, event: ToolEvent): void {
  const { toolCallId } = event;
  const { sessionId } = turn;
  const text = extractToolText(event.result);
  const known = turn.toolResultMessageIdByToolCallId.get(toolCallId);
  const isOver = known && !turn.streamingToolCallIds.has(toolCallId);
  if (!text || isOver) return;
  turn.toolResultTextByToolCallId.set(toolCallId, text);
  const metadata = { ...toolResultMetadata(turn, event, text), ...STREAMING };
  if (!known) {
    turn.streamingToolCallIds.add(toolCallId);
    const { id } = addRow(turns, sessionId, CoworkMessageType.ToolResult, text, metadata);
    turn.toolResultMessageIdByToolCallId.set(toolCallId, id);
    return;
  }
  turns.throttle.throttledEmitMessageUpdate(sessionId, known, text);
  turns.throttle.throttledStoreUpdateMessage(sessionId, known, text, metadata);
}

function showToolResult(turns: Turns, turn: ActiveTurn, event: ToolEvent): void {
  const { toolCallId } = event;
  const text = extractToolText(event.result);
  const metadata = { ...toolResultMetadata(turn, event, text), ...FINAL };
  turn.contextMaintenanceToolCallIds.delete(toolCallId);
  turn.streamingToolCallIds.delete(toolCallId);
  turn.toolResultTextByToolCallId.set(toolCallId, text);
  helperCallEnds(turns, event, text);
  const known = turn.toolResultMessageIdByToolCallId.get(toolCallId);
  if (known) return void finishRow(turns, turn.sessionId, known, text, metadata);
  const { id } = addRow(turns, turn.sessionId, CoworkMessageType.ToolResult, text, metadata);
  turn.toolResultMessageIdByToolCallId.set(toolCallId, id);
}

function toolResultMetadata(turn: ActiveTurn, event: ToolEvent, text: string): CoworkMessageMetadata {
  const { toolCallId, name, args, result, phase, isError } = event;
  const details = resolveMediaStatusToolDetails(turn, toolCallId, name, args, result, phase, text);
  return {
    toolResult: text,
    toolUseId: toolCallId,
    toolName: name,
    isError,
    ...(details && { toolResultDetails: details }),
  };
}

/** Logs whether the runtime's browser control answers, to explain failures of the `browser` tool. */
function probeBrowserControlService({ engine }: Turns, toolCallId: string, phase: string): void {
  const { port, token } = engine.getGatewayConnectionInfo();
  const name = `[OpenClawRuntime] browser probe (${toolCallId}/${phase}):`;
  if (!port || !token) {
    console.log(name, 'no gateway connection info');
    return;
  }
  const startedAt = Date.now();
  for (const path of ['/status', '/']) {
    fetch(`http://127.0.0.1:${port + BROWSER_PORT_OFFSET}${path}`, {
      headers: { Authorization: `Bearer ${token}` },
      signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
    })
      .then(async response => {
        const body = (await response.text()).slice(0, BODY_MAX_CHARS);
        console.log(name, path, response.status, `${Date.now() - startedAt}ms`, body);
      })
      .catch(error => console.log(name, path, 'failed:', errorText(error)));
  }
}
