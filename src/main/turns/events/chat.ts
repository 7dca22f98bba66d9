import { extractGatewayMessageText } from '@main/sync';
import { stripTrailingSilentReplyTail } from '@shared/cowork/internalTraffic';
import { trimmedText } from '@shared/cowork/text';
import { SERVICE_RESTART_REASON } from '@shared/runtime';
import { isSilentText, resolveAssistantSegmentText, updateTurnTextState } from '../answer/answerText';
import { hideAnswer, openAssistantSegment } from '../answer/segments';
import { summarizeGatewayMessageShape } from '../errors/messageShape';
import { endAbortedTurn } from '../run/abortedTurn';
import type { ActiveTurn } from '../run/activeTurn';
import { endInAnyCase, failTurn } from '../run/endTurn';
import { describeOwnFailure, describeRunFailure } from '../run/runFailure';
import { syncHistoryInBackground } from '../run/syncHistory';
import { logFirstResponseTiming } from '../run/timing';
import { resolveTurnForEvent } from '../run/turnOfEvent';
import {
  cancelLifecycleEndFallback,
  completeDeferredFinalOnStaleChatError,
  postponeChatFinalCompletion,
} from '../settlement/completion';
import { handleChatFinal } from '../settlement/final';
import { clearContextMaintenanceState } from '../settlement/maintenance';
import { logThinkingDiagnostic, summarizeThinkingMessageForDiagnostics, tail } from '../thinking/diagnostics';
import { syncThinking } from '../thinking/thinking';
import type { Turns } from '../turns';
import { messageTime } from './assistant';

type Payload = Record<string, unknown>;

/** The gateway ends, and its runs with it. */
const INTERRUPTED = 'interrupted';

/** The progress of a run: deltas of its answer, then one last word. */
export function handleChatEvent(turns: Turns, payload: Payload, seq: unknown): void {
  const { state, message, stopReason } = payload;
  if (!state) return;
  const runId = trimmedText(payload.runId);
  logThinkingDiagnostic('chat-event', { seq, state, run: tail(runId), stopReason }, () =>
    summarizeThinkingMessageForDiagnostics(message),
  );
  const turn = resolveTurnForEvent(turns, payload);
  if (state !== 'delta') {
    const shape = summarizeGatewayMessageShape(message);
    console.debug('[OpenClawRuntime] terminal chat received:', { state, runId, sessionId: turn?.sessionId, shape });
  }
  if (!turn || !turns.eventOrder.accepts('chat', runId, seq)) return;
  switch (state) {
    case 'delta':
      handleChatDelta(turns, turn, payload);
      break;
    case 'final':
      cancelLifecycleEndFallback(turns, turn, 'chat final arrived');
      endInAnyCase(turns, turn, handleChatFinal(turns, turn, payload));
      break;
    case 'aborted':
      handleChatAborted(turns, turn, payload);
      break;
    case 'error':
      if (!completeDeferredFinalOnStaleChatError(turns, turn, payload)) handleChatError(turns, turn, payload);
  }
}

/** The answer so far, as a message. Where the assistant stream writes the answer, it keeps the better text. */
function handleChatDelta(turns: Turns, turn: ActiveTurn, payload: Payload): void {
  const { answer } = turn;
  if (answer.call !== undefined) return;
  const { message } = payload;
  if (!isSilentText(extractGatewayMessageText(message).trim())) {
    cancelLifecycleEndFallback(turns, turn, 'chat delta continued');
    postponeChatFinalCompletion(turns, turn, 'chat delta continued');
  }
  const before = { ...answer };
  updateTurnTextState(turn, message, { protectBoundaryDrops: true });
  syncThinking(turns, turn);
  const text = answer.currentText;
  // A snapshot from before a restart: the visible answer never becomes shorter by it.
  if (text && text.length < before.currentText.length) {
    Object.assign(answer, before);
    return;
  }
  if (!text) return;
  if (isSilentText(text)) return void hideAnswer(turns, turn, text);

  clearContextMaintenanceState(turns, turn, 'chat delta continued');
  const segment = resolveAssistantSegmentText(answer, stripTrailingSilentReplyTail(text));
  if (!segment || (segment === before.currentAssistantSegmentText && text === before.currentText)) return;
  logFirstResponseTiming(turn, 'chat', segment.length);
  if (!answer.assistantMessageId) openAssistantSegment(turns, turn, segment, messageTime(payload));
  else if (!answer.hasSeenAgentAssistantStream) answer.currentAssistantSegmentText = segment;
}

function handleChatAborted(turns: Turns, turn: ActiveTurn, payload: Payload): void {
  console.warn('[AbortDiag] chat aborted event received', {
    sessionId: turn.sessionId,
    runId: turn.runId,
    sessionKey: turn.sessionKey,
    elapsed: `${((Date.now() - turn.startedAtMs) / 1_000).toFixed(1)}s`,
    stopReason: payload.stopReason ?? 'unknown',
    stopRequested: turn.stopRequested,
  });
  if (payload.stopReason === INTERRUPTED) {
    failTurn(turns, turn.sessionId, describeOwnFailure(turns, SERVICE_RESTART_REASON));
  } else {
    endAbortedTurn(turns, turn);
  }
}

function handleChatError(turns: Turns, turn: ActiveTurn, payload: Payload): void {
  const { sessionId, sessionKey } = turn;
  const failure = describeRunFailure(turns, sessionId, payload.errorMessage, payload, { withImageHint: true });
  console.warn('[OpenClawRuntime] a run has failed.', { sessionId, ...failure.detail });
  clearContextMaintenanceState(turns, turn, 'chat error');
  failTurn(turns, sessionId, failure);
  syncHistoryInBackground(turns, sessionId, sessionKey);
}
