import { randomUUID } from 'node:crypto';
import type { MediaPollState } from '../history';
import { createOpenClawThinkingTurnState, type OpenClawThinkingTurnState } from '../thinking/state';
import { createFirstResponseTiming, type FirstResponseTiming } from './timing';

/**
 * The running turn of a session. It is there from the request to the runtime until its end; every feature of a turn
 * keeps its part here.
 */
export interface ActiveTurn extends MediaPollState {
  sessionId: string;
  sessionKey: string;
  /** The run that is streaming now. */
  runId: string;
  knownRunIds: Set<string>;
  /** Tells this turn from every other of its session: a timer acts only while it is the same. */
  turnToken: number;
  /** The session's model when the turn began. */
  model: string;
  startedAtMs: number;
  firstResponseTiming: FirstResponseTiming;
  stopRequested: boolean;

  answer: AnswerState;
  thinking: OpenClawThinkingTurnState;

  toolUseMessageIdByToolCallId: Map<string, string>;
  toolResultMessageIdByToolCallId: Map<string, string>;
  toolResultTextByToolCallId: Map<string, string>;
  /** Result rows whose tool is still putting out. */
  streamingToolCallIds: Set<string>;
  /** Calls by which the runtime orders its memory; while one is open the turn takes no steer. */
  contextMaintenanceToolCallIds: Set<string>;

  settlement: SettlementState;
  compaction?: { messageId: string; startedAt: number };
  timeoutTimer?: NodeJS.Timeout;
}

/** The answer's text so far. It is stored in segments: tool calls and new model calls part it. */
export interface AnswerState {
  /** Number of the model call, from runtimes that count them. It decides where others leave us guessing. */
  call?: number;
  /** The open segment's row. */
  assistantMessageId: string | null;
  currentAssistantSegmentText: string;
  /** Texts of the closed segments, one after the other. */
  committedAssistantText: string;
  lastCommittedAssistantMessageId?: string;
  /** The whole answer as last seen. */
  currentText: string;
  /** The same from `chat` events alone, and the blocks it consists of. */
  currentContentText: string;
  currentContentBlocks: string[];
  sawNonTextContentBlocks: boolean;
  textStreamMode: 'unknown' | 'delta' | 'snapshot';
  /** Longest text of the assistant stream since it last began anew. */
  agentAssistantTextLength: number;
  /** The open segment is fed by the assistant stream, so `chat` events leave it alone. */
  hasSeenAgentAssistantStream: boolean;
}

/** What is known of the turn's end, and what it still waits for. */
export interface SettlementState {
  finalCompletionTimer?: NodeJS.Timeout;
  finalCompletionRunId?: string;
  /** False while a retry or maintenance is awaited: the end of a run's life cycle must not cut that short. */
  finalCompletionFlushOnLifecycleEnd?: boolean;
  finalCompletionAllowLateContinuation?: boolean;
  lifecycleEndFallbackTimer?: NodeJS.Timeout;
  hasContextMaintenanceTool?: boolean;
  hasContextCompactionEvent?: boolean;
  pendingRecoverableFollowup?: boolean;
  pendingOpenClawRetry?: boolean;
  pendingVisibleFinalContinuation?: boolean;
  pendingThinkingOnlyHint?: boolean;
  /** A final came that ended in tool use: more will follow. */
  sawToolUseFinal?: boolean;
  lastHistoryHadToolWork?: boolean;
  lastHistoryToolResultCharCount?: number;
  /** Its runs may come back after the end, for a retry. */
  allowRecentlyClosedRunRetryReopenOnCleanup?: boolean;
}

interface NewTurn extends Pick<ActiveTurn, 'sessionId' | 'sessionKey' | 'turnToken' | 'model'> {
  runId?: string;
  firstResponseTiming?: FirstResponseTiming;
}

export function createActiveTurn({ runId = randomUUID(), firstResponseTiming, ...turn }: NewTurn): ActiveTurn {
  return {
    ...turn,
    runId,
    knownRunIds: new Set([runId]),
    startedAtMs: Date.now(),
    firstResponseTiming: firstResponseTiming ?? createFirstResponseTiming(),
    stopRequested: false,
    answer: {
      assistantMessageId: null,
      currentAssistantSegmentText: '',
      committedAssistantText: '',
      currentText: '',
      currentContentText: '',
      currentContentBlocks: [],
      sawNonTextContentBlocks: false,
      textStreamMode: 'unknown',
      agentAssistantTextLength: 0,
      hasSeenAgentAssistantStream: false,
    },
    thinking: createOpenClawThinkingTurnState(),
    toolUseMessageIdByToolCallId: new Map(),
    toolResultMessageIdByToolCallId: new Map(),
    toolResultTextByToolCallId: new Map(),
    streamingToolCallIds: new Set(),
    contextMaintenanceToolCallIds: new Set(),
    mediaStatusPollCountByToolCallId: new Map(),
    mediaStatusPollCountByTaskId: new Map(),
    mediaStatusPollBaseByToolCallId: new Map(),
    settlement: {},
  };
}
