import { randomUUID } from 'node:crypto';
import { isCronSessionKey } from '@shared/cowork/sessionKeys';
import type { MediaPollState } from '../history';
import type { PlanModeState } from '../planMode/recovery';
import { type Settlement, settlementOf } from '../settlement/settlement';
import type { Turns } from '../turns';
import { createFirstResponseTiming, type FirstResponseTiming } from './timing';

interface NewTurn extends Pick<ActiveTurn, 'sessionId' | 'sessionKey' | 'turnToken' | 'model'> {
  runId?: string;
  /** The agent may only look and plan. */
  readOnly?: boolean;
  firstResponseTiming?: FirstResponseTiming;
}

/** The running turn of a session, from the request to the runtime until the turn's end. */
export class ActiveTurn implements MediaPollState {
  readonly sessionId: string;
  readonly sessionKey: string;
  /** The run that the turn waits for. */
  runId: string;
  readonly knownRunIds: Set<string>;
  /** Each turn has another one. A timer compares it, so that it never acts on a later turn of the session. */
  readonly turnToken: number;
  /** The session's model when the turn began. */
  readonly model: string;
  readonly startedAtMs = Date.now();
  readonly firstResponseTiming: FirstResponseTiming;
  stopRequested = false;

  readonly answer: AnswerState = {
    assistantMessageId: null,
    currentAssistantSegmentText: '',
    lastCommittedAssistantMessageId: null,
  };
  readonly thinking: ThinkingState = { messageId: null, currentText: '', messageIdByKey: new Map() };

  readonly toolUseMessageIdByToolCallId = new Map<string, string>();
  readonly toolResultMessageIdByToolCallId = new Map<string, string>();
  readonly toolResultTextByToolCallId = new Map<string, string>();
  /** Calls whose output is still growing. */
  readonly streamingToolCallIds = new Set<string>();
  /** Calls by which the runtime tidies up its memory. The turn takes no steer while one is open. */
  readonly contextMaintenanceToolCallIds = new Set<string>();
  readonly mediaStatusPollCountByToolCallId = new Map<string, number>();
  readonly mediaStatusPollCountByTaskId = new Map<string, number>();
  readonly mediaStatusPollBaseByToolCallId = new Map<string, number>();

  /** The latest compaction of the conversation. */
  compaction: { messageId: string; startedAt: number } | null = null;
  /** Whether the windows show that the runtime tidies up the conversation. */
  showsContextMaintenance = false;

  /** Only in a turn in which the agent may just look and plan. */
  readonly planMode?: PlanModeState;

  readonly settlement: Settlement;
  timeoutTimer?: NodeJS.Timeout;

  constructor(turns: Turns, { runId = randomUUID(), readOnly, firstResponseTiming, ...turn }: NewTurn) {
    this.sessionId = turn.sessionId;
    this.sessionKey = turn.sessionKey;
    this.turnToken = turn.turnToken;
    this.model = turn.model;
    this.runId = runId;
    this.knownRunIds = new Set([runId]);
    this.firstResponseTiming = firstResponseTiming ?? createFirstResponseTiming();
    if (readOnly) this.planMode = { recoveryAttempted: false, suppressedToolCallIds: new Set() };
    this.settlement = settlementOf(turns, this);
  }

  /** Whether a scheduled job began the run, not the user. */
  get isJobRun(): boolean {
    return isCronSessionKey(this.sessionKey);
  }
}

/** The answer is stored in segments: each tool call and each new model call begins another row. */
interface AnswerState {
  /** The row that is growing. */
  assistantMessageId: string | null;
  currentAssistantSegmentText: string;
  lastCommittedAssistantMessageId: string | null;
}

interface ThinkingState {
  /** The row that is growing. */
  messageId: string | null;
  currentText: string;
  /** Rows whose place in the runtime's history is known. */
  messageIdByKey: Map<string, string>;
}
