import type { ActiveTurn } from '../run/activeTurn';
import type { Turns } from '../turns';
import { GuessedSettlement } from './guessed/GuessedSettlement';
import { NumberedSettlement } from './NumberedSettlement';

export type Payload = Record<string, unknown>;

export interface ToolCall {
  toolCallId: string;
  name: string;
  args: Record<string, unknown>;
  /** Number of the model call that it belongs to. */
  call: unknown;
}

/** Makes the turn's answer of what a run tells, and ends the turn when the run has said everything. */
export interface Settlement {
  /** An event of the assistant stream: the answer so far. */
  takeAnswer(payload: Payload): void;
  /** The data of a thinking event: the thought so far. */
  takeThinking(data: Payload): void;
  /** A tool call begins. What the model said before it is complete. */
  takeToolCall(toolCall: ToolCall): void;
  /** The final message of the run. */
  takeFinal(payload: Payload): Promise<void>;
  /** The run's life cycle has ended, and the turn is still open. */
  runEnded(runId: string): void;
  /** Ends the turn with the answer from the runtime's history, because events were missed. */
  completeFromHistory(): Promise<void>;

  /** The other members exist only for runtimes that leave the end of a run open. */
  takeDelta?(payload: Payload): void;
  /** Returns true when the error comes after a successful answer, and the turn has completed instead. */
  outlivesError?(payload: Payload): boolean;
  /** The runtime has announced that it will repeat the model call. */
  awaitRetry?(): void;
  /** A run that had ended begins again. */
  reopened?(): void;
  /** Stops all timers. Returns whether the turn's runs may be reopened for a retry. */
  release?(): boolean;
}

/** Chosen when the turn begins, by what the runtime said in its greeting. */
export const settlementOf = (turns: Turns, turn: ActiveTurn): Settlement =>
  turns.link.numbersCalls ? new NumberedSettlement(turns, turn) : new GuessedSettlement(turns, turn);
