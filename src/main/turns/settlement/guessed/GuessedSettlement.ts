import { isContextMaintenanceToolEvent } from '../../history';
import type { ActiveTurn } from '../../run/activeTurn';
import type { Turns } from '../../turns';
import type { Payload, Settlement, ToolCall } from '../settlement';
import {
  clearContextMaintenanceState,
  completeChannelTurnFallback,
  completeDeferredFinalOnStaleChatError,
  handleLifecycleEnd,
  waitForRecoverableOpenClawRetry,
} from './completion';
import { handleChatFinal } from './final';
import { createGuess, type Guess } from './guess';
import { splitAssistantSegmentBeforeTool, takeAssistantText, takeChatDelta, takeThinkingStream } from './streams';
import { VISIBLE_FINAL_CONTINUATION_GRACE_MS } from './waiting';

/**
 * Settles turns of a runtime that does not number its model calls. Such a runtime may repeat, shorten or continue an
 * answer without saying so, hence the rules in the modules beside this one.
 */
export class GuessedSettlement implements Settlement {
  private guess: Guess;

  constructor(turns: Turns, turn: ActiveTurn) {
    this.guess = createGuess(turns, turn);
  }

  takeAnswer(payload: Payload): void {
    takeAssistantText(this.guess, payload);
  }

  takeThinking(data: Payload): void {
    takeThinkingStream(this.guess, data);
  }

  takeToolCall(call: ToolCall): void {
    if (isContextMaintenanceToolEvent(call)) this.guess.ending.hasContextMaintenanceTool = true;
    splitAssistantSegmentBeforeTool(this.guess, call.toolCallId);
  }

  takeDelta(payload: Payload): void {
    takeChatDelta(this.guess, payload);
  }

  takeFinal(payload: Payload): Promise<void> {
    return handleChatFinal(this.guess, payload);
  }

  outlivesError(payload: Payload): boolean {
    return completeDeferredFinalOnStaleChatError(this.guess, payload);
  }

  beginAgain(): void {
    this.release();
    this.guess = createGuess(this.guess.turns, this.guess.turn);
  }

  runEnded(runId: string): void {
    handleLifecycleEnd(this.guess, runId);
  }

  completeFromHistory(): Promise<void> {
    // The run is over, so the retry or compaction that the turn waits for will not be reported any more.
    clearContextMaintenanceState(this.guess, 'the run is over');
    return completeChannelTurnFallback(this.guess);
  }

  awaitRetry(): void {
    const wait = { reason: 'context compaction requested retry', graceMs: VISIBLE_FINAL_CONTINUATION_GRACE_MS };
    waitForRecoverableOpenClawRetry(this.guess, this.guess.turn.runId, wait);
  }

  reopened(): void {
    this.guess.ending.pendingRecoverableFollowup = true;
  }

  release(): boolean {
    const { completion, lifecycleEndFallbackTimer, mayReopen } = this.guess.ending;
    clearTimeout(completion?.timer);
    clearTimeout(lifecycleEndFallbackTimer ?? undefined);
    return mayReopen;
  }
}
