import type {
  CoworkContextUsageStatus,
  CoworkForkMode,
  CoworkGoalStatus,
  CoworkSessionStatus,
  OpenClawSessionReasoningLevel,
  OpenClawSessionResponseUsage,
  OpenClawSessionSendPolicy,
} from '../enums';
import type { CoworkMessage } from './message';

export interface CoworkSession extends CoworkSessionForkMetadata {
  id: string;
  title: string;
  /**
   * The runtime's session key. Null before the first run, and reset to null to start a new conversation in the runtime.
   */
  claudeSessionId: string | null;
  status: CoworkSessionStatus;
  pinned: boolean;
  pinOrder: number | null;
  cwd: string;
  systemPrompt: string;
  /** Empty for the agent's model. */
  modelOverride: string;
  codingOptimized: boolean;
  executionMode: string;
  activeSkillIds: string[];
  agentId: string;
  /** Only the latest ones, oldest first. */
  messages: CoworkMessage[];
  /** Index of the first loaded message in the whole session. */
  messagesOffset: number;
  totalMessages: number;
  goal: CoworkGoal | null;
  createdAt: number;
  updatedAt: number;
}

export type CoworkSessionSummary = Pick<
  CoworkSession,
  | 'id'
  | 'title'
  | 'status'
  | 'pinned'
  | 'pinOrder'
  | 'agentId'
  | 'parentSessionId'
  | 'forkedAt'
  | 'forkMode'
  | 'goal'
  | 'createdAt'
  | 'updatedAt'
>;

export interface CoworkSessionForkMetadata {
  parentSessionId: string | null;
  forkedFromMessageId: string | null;
  forkedAt: number | null;
  forkMode: CoworkForkMode;
  forkWorkspacePath: string | null;
  forkGitBranch: string | null;
  forkGitBaseRef: string | null;
}

export interface CoworkGoal {
  id: string;
  objective: string;
  status: CoworkGoalStatus;
  createdAt: number;
  updatedAt: number;
  tokenStart?: number;
  tokenStartFresh?: boolean;
  tokensUsed: number;
  tokenBudget?: number;
  continuationTurns?: number;
  lastStatusNote?: string;
  pausedAt?: number;
  blockedAt?: number;
  completedAt?: number;
  usageLimitedAt?: number;
  budgetLimitedAt?: number;
}

export interface CoworkContextUsage {
  sessionId: string;
  sessionKey?: string;
  usedTokens?: number;
  contextTokens?: number;
  percent?: number;
  compactionCount?: number;
  status: CoworkContextUsageStatus;
  latestCompactionCheckpointId?: string;
  latestCompactionReason?: string;
  latestCompactionCreatedAt?: number;
  model?: string;
  updatedAt: number;
}

/** An absent field stays as it is; null resets it. */
export interface OpenClawSessionPatch {
  model?: string | null;
  thinkingLevel?: string | null;
  reasoningLevel?: OpenClawSessionReasoningLevel | null;
  elevatedLevel?: string | null;
  responseUsage?: OpenClawSessionResponseUsage | null;
  sendPolicy?: OpenClawSessionSendPolicy | null;
}
