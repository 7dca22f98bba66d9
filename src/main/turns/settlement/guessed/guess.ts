import type { ActiveTurn } from '../../run/activeTurn';
import type { Turns } from '../../turns';

/** A running turn whose runtime may repeat, shorten or continue an answer without saying so. */
export interface Guess {
  turns: Turns;
  turn: ActiveTurn;
  text: GuessedText;
  ending: GuessedEnding;
}

/** The answer's text as far as it is known. */
export interface GuessedText {
  /** Texts of the closed segments, one after the other. A later text may repeat them. */
  committedAssistantText: string;
  /** The whole answer as last seen. */
  currentText: string;
  /** The same from `chat` events alone, and the blocks it consists of. */
  currentContentText: string;
  currentContentBlocks: string[];
  sawNonTextContentBlocks: boolean;
  textStreamMode: 'unknown' | 'delta' | 'snapshot';
  /** Longest text of the assistant stream since it last began anew. */
  agentAssistantTextLength: number;
  /** The assistant stream writes the open segment, so `chat` events leave it alone. */
  hasSeenAgentAssistantStream: boolean;
}

/** What is known of the turn's end, and what it still waits for. */
export interface GuessedEnding {
  completion: DeferredCompletion | null;
  lifecycleEndFallbackTimer: NodeJS.Timeout | null;
  hasContextMaintenanceTool: boolean;
  /** A retry of the run is expected. */
  pendingRecoverableFollowup: boolean;
  /** Without any answer until its end, the turn closes with a hint. */
  pendingThinkingOnlyHint: boolean;
  /** A final message ended in tool use, so more will follow. */
  sawToolUseFinal: boolean;
  lastHistoryHadToolWork: boolean;
  lastHistoryToolResultCharCount: number;
  /** The runs may come back after the turn's end, for a retry. */
  mayReopen: boolean;
}

/** The turn completes when the timer fires, unless more of it arrives first. */
interface DeferredCompletion {
  timer: NodeJS.Timeout;
  runId: string;
  /** A retry or maintenance is awaited, and the end of the run's life cycle must not cut that short. */
  isSilent: boolean;
}

export const createGuess = (turns: Turns, turn: ActiveTurn): Guess => ({
  turns,
  turn,
  text: {
    committedAssistantText: '',
    currentText: '',
    currentContentText: '',
    currentContentBlocks: [],
    sawNonTextContentBlocks: false,
    textStreamMode: 'unknown',
    agentAssistantTextLength: 0,
    hasSeenAgentAssistantStream: false,
  },
  ending: {
    completion: null,
    lifecycleEndFallbackTimer: null,
    hasContextMaintenanceTool: false,
    pendingRecoverableFollowup: false,
    pendingThinkingOnlyHint: false,
    sawToolUseFinal: false,
    lastHistoryHadToolWork: false,
    lastHistoryToolResultCharCount: 0,
    mayReopen: false,
  },
});

export const hasMaintenanceSignal = ({ turn, ending }: Guess) =>
  turn.showsContextMaintenance || ending.hasContextMaintenanceTool || ending.pendingRecoverableFollowup;

export const isWaitingForRecoverableFollowup = (guess: Guess) =>
  hasMaintenanceSignal(guess) || guess.ending.completion?.isSilent === true;
