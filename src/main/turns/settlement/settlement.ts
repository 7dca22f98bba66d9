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

/** Turns the events of a run into the answer's rows, and completes the turn when the run is over. */
export interface Settlement {
  /** Takes an event of the assistant stream, which has the answer so far. */
  takeAnswer(payload: Payload): void;
  /** Takes the data of a thinking event, which has the thought so far. */
  takeThinking(data: Payload): void;
  /** A tool call begins, so what the model said before it is complete. */
  takeToolCall(toolCall: ToolCall): void;
  /** Takes the final message of the run. */
  takeFinal(payload: Payload): Promise<void>;
  /** Another run takes the place of this one. Its text replaces the open row. */
  beginAgain(): void;
  /** The run is over, and the turn is still open. */
  runEnded(runId: string): void;
  /** Completes the turn with the answer from the runtime's history, because events were missed. */
  completeFromHistory(): Promise<void>;

  // The members below exist only for runtimes that do not number their model calls.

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
