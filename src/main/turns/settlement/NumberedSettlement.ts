import { extractGatewayMessageText } from '@main/sync';
import { isHeartbeatAckText, isSilentReplyText } from '@shared/cowork/internalTraffic';
import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { extractLastAssistantSegmentInTurn } from '../history';
import { closeAssistantSegment, finishAnswer, hideAnswer, showAnswer } from '../messages/answerRow';
import type { ActiveTurn } from '../run/activeTurn';
import { endInAnyCase } from '../run/endTurn';
import { finalizeThinking, finalizeThinkingBeforeTool, showThinking } from '../thinking/thinking';
import { isCurrentTurn, type Turns } from '../turns';
import { addThinkingOnlyHint, adoptAnswer, catchUpWithHistory, completeTurn, completeTurnWithoutFinal } from './ending';
import type { Payload, Settlement, ToolCall } from './settlement';

/**
 * Settles turns of a runtime that numbers its model calls. Each number gets rows of its own. A repeated call keeps its
 * number, so its text replaces what the broken attempt had said. The final message is the last word of the run.
 */
export class NumberedSettlement implements Settlement {
  private call = 0;

  constructor(
    private readonly turns: Turns,
    private readonly turn: ActiveTurn,
  ) {}

  takeAnswer({ data }: Payload): void {
    if (!isRecord(data) || typeof data.text !== 'string') return;
    this.enterCall(data.call);
    const text = data.text.trim();
    // An empty text takes back what a broken attempt had said.
    if (isForUser(text)) showAnswer(this.turns, this.turn, text);
    else hideAnswer(this.turns, this.turn);
  }

  takeThinking(data: Payload): void {
    this.enterCall(data.call);
    showThinking(this.turns, this.turn, trimmedText(data.text));
  }

  takeToolCall({ toolCallId, call }: ToolCall): void {
    this.enterCall(call);
    finalizeThinkingBeforeTool(this.turns, this.turn, toolCallId);
    closeAssistantSegment(this.turns, this.turn);
  }

  async takeFinal({ message, runId }: Payload): Promise<void> {
    const { turns, turn } = this;
    const shown = turn.answer.currentAssistantSegmentText.trim();
    const said = isRecord(message) ? extractGatewayMessageText(message).trim() : shown;
    // Asked for its whole plan, an agent may say nothing more.
    const text = said || (turn.planMode?.recoveryAttempted ? shown : '');
    const hasWorked = turn.thinking.messageId !== null || turn.toolUseMessageIdByToolCallId.size > 0;
    finalizeThinking(turns, turn);
    if (isForUser(text)) finishAnswer(turns, turn, text, message);
    else hideAnswer(turns, turn);
    completeTurn(turns, turn, trimmedText(runId) || turn.runId, () => {
      if (!text && hasWorked) addThinkingOnlyHint(turns, turn);
    });
  }

  beginAgain(): void {
    finalizeThinking(this.turns, this.turn);
    this.call = 0;
  }

  runEnded(): void {
    endInAnyCase(this.turns, this.turn, this.completeFromHistory());
  }

  async completeFromHistory(): Promise<void> {
    const { turns, turn } = this;
    await catchUpWithHistory(turns, turn, history => {
      const text = extractLastAssistantSegmentInTurn(history);
      if (!text) return;
      // A text that does not continue the open row belongs to a later call, whose beginning was missed.
      if (!text.startsWith(turn.answer.currentAssistantSegmentText.trim())) closeAssistantSegment(turns, turn);
      adoptAnswer(turns, turn, text);
    });
    if (isCurrentTurn(turns, turn)) completeTurnWithoutFinal(turns, turn);
  }

  private enterCall(call: unknown): void {
    if (typeof call !== 'number' || call === this.call) return;
    const isFirst = this.call === 0;
    this.call = call;
    if (isFirst) return;
    finalizeThinking(this.turns, this.turn);
    closeAssistantSegment(this.turns, this.turn);
  }
}

/** A heartbeat or a silent reply is internal traffic, never an answer. */
const isForUser = (text: string) => text !== '' && !isHeartbeatAckText(text) && !isSilentReplyText(text);
