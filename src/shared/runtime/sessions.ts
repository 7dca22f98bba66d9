import type { CoworkGoal } from '../cowork/records';
import type { CompactionCheckpoint } from './transcript';

export const RunStatus = {
  Running: 'running',
  Done: 'done',
  Failed: 'failed',
  Killed: 'killed',
  Timeout: 'timeout',
} as const;
export type RunStatus = (typeof RunStatus)[keyof typeof RunStatus];

/** The actions of `sessions.goal`. */
export const OPENCLAW_GOAL_ACTIONS = [
  'start',
  'create',
  'set',
  'pause',
  'resume',
  'complete',
  'done',
  'block',
  'blocked',
  'clear',
  'status',
] as const;
export type OpenClawGoalAction = (typeof OPENCLAW_GOAL_ACTIONS)[number];

/** One row of `sessions.list`. */
export interface SessionRow {
  key: string;
  sessionId: string;
  updatedAt: number;
  status?: RunStatus;
  hasActiveRun: boolean;
  /** Tokens of the last model call, input and output. */
  totalTokens?: number;
  /** Size of the model's context window. */
  contextTokens?: number;
  compactionCheckpointCount: number;
  latestCompactionCheckpoint?: Omit<CompactionCheckpoint, 'summary'>;
  /** `<provider>/<model>` of the model in use. */
  model?: string;
  modelProvider?: string;
  /** The model chosen for this session, or null. */
  modelOverride: string | null;
  providerOverride: string | null;
  thinkingLevel?: string;
  goal: CoworkGoal | null;
  origin?: { label: string };
}

/** The fields that `sessions.patch` accepts. Null or an empty text resets one. */
export interface SessionSettings {
  model?: string | null;
  thinkingLevel?: string | null;
  reasoningLevel?: string | null;
  elevatedLevel?: string | null;
  responseUsage?: string | null;
  sendPolicy?: string | null;
}

/** Stored with the session of a helper. */
export interface HelperRecord {
  /** Key of the session that started the helper. */
  of: string;
  label: string;
  /** The agent has not been told the result of the last task yet. */
  unheard?: boolean;
  /** Why the last run failed. */
  failure?: string;
}

/**
 * One session in `sessions.json`. `modelProvider`, `model` and `systemPromptReport` describe the last run. The
 * workbench changes these, `execSecurity` and `skillsSnapshot` while the gateway is running.
 */
export interface SessionEntry {
  sessionId: string;
  /** Conversations that were put away when the session began anew. */
  earlierSessionIds?: string[];
  updatedAt: number;
  status?: RunStatus;
  totalTokens?: number;
  contextTokens?: number;
  modelProvider?: string;
  model?: string;
  /** The model chosen for this session. */
  providerOverride?: string;
  modelOverride?: string;
  thinkingLevel?: string;
  reasoningLevel?: string;
  elevatedLevel?: string;
  responseUsage?: string;
  sendPolicy?: string;
  execSecurity?: string;
  skillsSnapshot?: Record<string, unknown>;
  systemPromptReport?: Record<string, unknown>;
  goal?: CoworkGoal;
  compactionCheckpointCount?: number;
  latestCompactionCheckpoint?: Omit<CompactionCheckpoint, 'summary'>;
  origin?: { label: string };
  helper?: HelperRecord;
}

/** The fields of an entry that the workbench changes while the gateway is running. */
export const SESSION_ENTRY_MEMBERS_OF_WORKBENCH = [
  'execSecurity',
  'skillsSnapshot',
  'modelProvider',
  'model',
  'systemPromptReport',
] as const;

export const SteerRejectReason = {
  NoActiveRun: 'no_active_run',
  NotStreaming: 'not_streaming',
  Compacting: 'compacting',
  RuntimeRejected: 'runtime_rejected',
} as const;
export type SteerRejectReason = (typeof SteerRejectReason)[keyof typeof SteerRejectReason];

/** Other runtimes record the model in the history under these names. This one does not. */
export const MODEL_SNAPSHOT_CUSTOM_TYPE = 'model-snapshot';
export const SESSION_STATUS_TOOL_NAME = 'session_status';
