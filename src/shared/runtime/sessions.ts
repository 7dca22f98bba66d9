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

/** The words that `sessions.goal` takes as `action`. */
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
  /** Input and output of the last model call. */
  totalTokens?: number;
  /** The model's window. */
  contextTokens?: number;
  compactionCheckpointCount: number;
  latestCompactionCheckpoint?: Omit<CompactionCheckpoint, 'summary'>;
  /** Full reference of the model in effect. */
  model?: string;
  modelProvider?: string;
  /** The session's own choice; null without one. */
  modelOverride: string | null;
  providerOverride: string | null;
  thinkingLevel?: string;
  goal: CoworkGoal | null;
  origin?: { label: string };
}

/** What `sessions.patch` may change. Null or an empty text clears a field. */
export interface SessionSettings {
  model?: string | null;
  thinkingLevel?: string | null;
  reasoningLevel?: string | null;
  elevatedLevel?: string | null;
  responseUsage?: string | null;
  sendPolicy?: string | null;
}

/** Kept with the session in which a helper works. */
export interface HelperRecord {
  /** Key of the session whose agent has started it. */
  of: string;
  label: string;
  /** That agent has still to hear what came of the last task. */
  unheard?: boolean;
  /** Why its last run has failed. */
  failure?: string;
}

/**
 * One session in `sessions.json`. `modelProvider`, `model` and `systemPromptReport` only record what ran last;
 * the workbench rewrites them, `execSecurity` and `skillsSnapshot` while the gateway runs.
 */
export interface SessionEntry {
  sessionId: string;
  updatedAt: number;
  status?: RunStatus;
  totalTokens?: number;
  contextTokens?: number;
  modelProvider?: string;
  model?: string;
  /** The session's own choice of model, as provider and bare id. */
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

/** The members of an entry that the workbench may rewrite on disk while the gateway runs. */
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

/** Names that other runtimes use in a history to record a model; this one writes neither. */
export const MODEL_SNAPSHOT_CUSTOM_TYPE = 'model-snapshot';
export const SESSION_STATUS_TOOL_NAME = 'session_status';
