import type { ValueOf } from '../valueOf';

export const CoworkSessionStatus = {
  Idle: 'idle',
  Running: 'running',
  Completed: 'completed',
  Error: 'error',
} as const;
export type CoworkSessionStatus = ValueOf<typeof CoworkSessionStatus>;

export const CoworkMessageType = {
  User: 'user',
  Assistant: 'assistant',
  ToolUse: 'tool_use',
  ToolResult: 'tool_result',
  System: 'system',
} as const;
export type CoworkMessageType = ValueOf<typeof CoworkMessageType>;

export const CoworkForkMode = {
  None: 'none',
  Conversation: 'conversation',
  Worktree: 'worktree',
} as const;
export type CoworkForkMode = ValueOf<typeof CoworkForkMode>;

export const CoworkContextUsageSource = {
  Live: 'live',
  Cache: 'cache',
  /** The runtime holds no snapshot for the session. */
  Unavailable: 'unavailable',
} as const;
export type CoworkContextUsageSource = ValueOf<typeof CoworkContextUsageSource>;

export const CoworkContextUsageFailureReason = {
  Timeout: 'timeout',
  GatewayError: 'gateway_error',
} as const;
export type CoworkContextUsageFailureReason = ValueOf<typeof CoworkContextUsageFailureReason>;

export const CoworkContextUsageRefreshMode = {
  /** The program's own refresh. Skipped during a back-off, and while a run suppresses refreshes. */
  Auto: 'auto',
  /** Requested by the user, so it always runs. */
  Manual: 'manual',
  /** The refresh that follows a run. It ends the suppression, but waits for a back-off. */
  PostRun: 'postRun',
} as const;
export type CoworkContextUsageRefreshMode = ValueOf<typeof CoworkContextUsageRefreshMode>;

export const CoworkSteerStatus = {
  Pending: 'pending',
  Accepted: 'accepted',
  Rejected: 'rejected',
} as const;
export type CoworkSteerStatus = ValueOf<typeof CoworkSteerStatus>;

export const CoworkSteerRejectReason = {
  NoActiveTurn: 'no_active_turn',
  NotStreaming: 'not_streaming',
  ContextMaintenance: 'context_maintenance',
  RuntimeUnsupported: 'runtime_unsupported',
  RuntimeRejected: 'runtime_rejected',
  EmptyInput: 'empty_input',
  Unknown: 'unknown',
} as const;
export type CoworkSteerRejectReason = ValueOf<typeof CoworkSteerRejectReason>;

export const CoworkGoalStatus = {
  Active: 'active',
  Paused: 'paused',
  Blocked: 'blocked',
  UsageLimited: 'usage_limited',
  BudgetLimited: 'budget_limited',
  Complete: 'complete',
} as const;
export type CoworkGoalStatus = ValueOf<typeof CoworkGoalStatus>;

/** Whose model has failed, by the sections of the model settings. */
export const CoworkErrorModelSource = {
  CrubelAIPlan: 'crubelai-plan',
  CodingPlan: 'coding-plan',
  CustomProvider: 'custom-provider',
  BuiltinOAuth: 'builtin-oauth',
  BuiltinProvider: 'builtin-provider',
} as const;
export type CoworkErrorModelSource = ValueOf<typeof CoworkErrorModelSource>;

export const CoworkBtwStatus = {
  Pending: 'pending',
  Answered: 'answered',
  Failed: 'failed',
  Stopped: 'stopped',
} as const;
export type CoworkBtwStatus = ValueOf<typeof CoworkBtwStatus>;

/** The `kind` of system messages that need special treatment. */
export const CoworkSystemMessageKind = {
  ContextCompaction: 'context_compaction',
  /** The summary that a forked session starts with. It goes into the agent's prompt and is never shown. */
  ForkCompactionSummary: 'fork_compaction_summary',
} as const;
export type CoworkSystemMessageKind = ValueOf<typeof CoworkSystemMessageKind>;

export const ContextCompactionMode = { Auto: 'auto', Manual: 'manual' } as const;
export type ContextCompactionMode = ValueOf<typeof ContextCompactionMode>;

export const ContextCompactionStatus = {
  Running: 'running',
  Completed: 'completed',
  Retrying: 'retrying',
  Failed: 'failed',
} as const;
export type ContextCompactionStatus = ValueOf<typeof ContextCompactionStatus>;

/** What caused the latest refresh of a continuity capsule. */
export const ContinuityCapsuleSource = {
  UserMessage: 'user_message',
  PostRun: 'post_run',
  ToolResult: 'tool_result',
  PreCompaction: 'pre_compaction',
  PostCompaction: 'post_compaction',
  Manual: 'manual',
  Fork: 'fork',
} as const;
export type ContinuityCapsuleSource = ValueOf<typeof ContinuityCapsuleSource>;

export const CoworkSelectedTextSource = {
  AssistantMessage: 'assistant',
  ArtifactMarkdown: 'artifact_markdown',
  ArtifactText: 'artifact_text',
} as const;
export type CoworkSelectedTextSource = ValueOf<typeof CoworkSelectedTextSource>;

export const CoworkMemoryGuardLevel = { Strict: 'strict', Standard: 'standard', Relaxed: 'relaxed' } as const;
export type CoworkMemoryGuardLevel = ValueOf<typeof CoworkMemoryGuardLevel>;

export const MediaSelectionMode = { Auto: 'auto', Image: 'image', Video: 'video', None: 'none' } as const;
export type MediaSelectionMode = ValueOf<typeof MediaSelectionMode>;

/** How full the context window is. Determines the colour of the ring beside the composer. */
export const CoworkContextUsageStatus = {
  Unknown: 'unknown',
  Normal: 'normal',
  Warning: 'warning',
  Danger: 'danger',
} as const;
export type CoworkContextUsageStatus = ValueOf<typeof CoworkContextUsageStatus>;

export const OpenClawSessionReasoningLevel = { Off: 'off', On: 'on', Stream: 'stream' } as const;
export type OpenClawSessionReasoningLevel = ValueOf<typeof OpenClawSessionReasoningLevel>;

export const OpenClawSessionResponseUsage = { Off: 'off', Tokens: 'tokens', Full: 'full' } as const;
export type OpenClawSessionResponseUsage = ValueOf<typeof OpenClawSessionResponseUsage>;

export const OpenClawSessionSendPolicy = { Allow: 'allow', Deny: 'deny' } as const;
export type OpenClawSessionSendPolicy = ValueOf<typeof OpenClawSessionSendPolicy>;
