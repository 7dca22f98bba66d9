import type { KitReference, ResolvedKitCapabilities } from '../kits/records';
import type {
  ContextCompactionMode,
  ContextCompactionStatus,
  ContinuityCapsuleSource,
  CoworkBtwStatus,
  CoworkContextUsageStatus,
  CoworkErrorModelSource,
  CoworkForkMode,
  CoworkGoalStatus,
  CoworkMemoryGuardLevel,
  CoworkMessageType,
  CoworkSessionStatus,
  CoworkSteerRejectReason,
  CoworkSteerStatus,
  CoworkSystemMessageKind,
  MediaSelectionMode,
  OpenClawSessionReasoningLevel,
  OpenClawSessionResponseUsage,
  OpenClawSessionSendPolicy,
} from './enums';

/** Times are milliseconds since the epoch in every record here. */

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

/** Technical detail of a failed run; at least one field is there. The values arrive already redacted. */
export interface CoworkErrorDetail {
  provider?: string;
  providerDisplayName?: string;
  model?: string;
  modelSource?: CoworkErrorModelSource;
  httpCode?: string;
  providerErrorType?: string;
  failoverReason?: string;
  providerRuntimeFailureKind?: string;
  providerErrorMessagePreview?: string;
  /** Only when it differs from the message the user was shown. */
  rawErrorMessage?: string;
  rawErrorPreview?: string;
}

export interface CoworkImageAttachment {
  name: string;
  mimeType: string;
  base64Data: string;
  sizeBytes?: number;
  localPath?: string;
  previewMimeType?: string;
  previewBase64Data?: string;
}

export interface CoworkImageAttachmentPreview {
  name: string;
  mimeType: string;
  base64Data: string;
  originalMimeType: string;
  originalSizeBytes: number;
  localPath?: string;
  isPreview: true;
}

interface SelectedTextCommon {
  id: string;
  text: string;
  sourceId: string;
  createdAt: number;
  startOffset?: number;
  endOffset?: number;
}

export interface AssistantTextSnippet extends SelectedTextCommon {
  sourceType: 'assistant';
  sourceMessageType: 'assistant';
  sourceMessageId: string;
}

export interface ArtifactTextSnippet extends SelectedTextCommon {
  sourceType: 'artifact_markdown' | 'artifact_text';
  artifactId?: string;
  sourceTitle?: string;
  sourcePath?: string;
}

/** A passage the user marked and attached to a turn or a side question. */
export type CoworkSelectedTextSnippet = AssistantTextSnippet | ArtifactTextSnippet;

export interface LocalMediaAttachment {
  localPath: string;
  mimeType?: string;
  name?: string;
}

export interface CoworkMessageUsage {
  inputTokens?: number;
  outputTokens?: number;
  cacheReadTokens?: number;
}

/** Free record shared by all writers of messages; unknown fields pass through unchanged. */
export interface CoworkMessageMetadata {
  isStreaming?: boolean;
  isFinal?: boolean;
  isThinking?: boolean;
  isTimeout?: boolean;
  isError?: boolean;
  error?: string;
  errorDetail?: CoworkErrorDetail;

  kind?: CoworkSystemMessageKind | (string & {});
  hidden?: boolean;
  mode?: ContextCompactionMode | (string & {});
  status?: ContextCompactionStatus | (string & {});
  startedAt?: number;
  completedAt?: number;

  toolName?: string;
  toolInput?: Record<string, unknown>;
  toolResult?: string;
  toolUseId?: string | null;
  runId?: string;

  usage?: CoworkMessageUsage;
  contextPercent?: number;
  model?: string;
  agentName?: string;
  modelId?: string;
  modelName?: string;
  providerKey?: string;

  goalSetting?: { action: string; objective: string };
  skillIds?: string[];
  kitIds?: string[];
  kitReferences?: KitReference[];
  resolvedKitCapabilities?: ResolvedKitCapabilities;
  imageAttachments?: CoworkImageAttachment[];
  imageAttachmentPreviews?: CoworkImageAttachmentPreview[];
  localMediaAttachments?: LocalMediaAttachment[];
  selectedTextSnippets?: CoworkSelectedTextSnippet[];
  browserAnnotations?: unknown[];

  [field: string]: unknown;
}

export interface CoworkMessage {
  id: string;
  type: CoworkMessageType;
  content: string;
  timestamp: number;
  metadata?: CoworkMessageMetadata;
}

/** One entry of the row of turn markers beside a conversation. */
export interface CoworkMessageRailItem {
  messageId: string;
  type: 'user' | 'assistant';
  /** Null for items that the window adds for messages it already holds. */
  sequence: number | null;
  /** Position among all messages of the session, counted from the oldest (0). */
  messageOffset: number;
  timestamp: number;
  preview: string;
  contentLen: number;
}

export interface CoworkSessionForkMetadata {
  parentSessionId: string | null;
  forkedFromMessageId: string | null;
  forkedAt: number | null;
  forkMode: CoworkForkMode;
  forkWorkspacePath: string | null;
  forkGitBranch: string | null;
  forkGitBaseRef: string | null;
}

export interface CoworkSession extends CoworkSessionForkMetadata {
  id: string;
  title: string;
  /** The runtime's session key; null until a run binds one, or to start a fresh runtime conversation. */
  claudeSessionId: string | null;
  status: CoworkSessionStatus;
  pinned: boolean;
  pinOrder: number | null;
  cwd: string;
  systemPrompt: string;
  /** Empty for none. */
  modelOverride: string;
  codingOptimized: boolean;
  executionMode: string;
  activeSkillIds: string[];
  agentId: string;
  /** The latest page, oldest first. */
  messages: CoworkMessage[];
  /** Position of the first of `messages` among all messages of the session. */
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

export interface CoworkAgent {
  id: string;
  name: string;
  description: string;
  systemPrompt: string;
  identity: string;
  /** `<provider>/<model>`; empty means the default model. */
  model: string;
  /** Empty means the working directory of the cowork settings. */
  workingDirectory: string;
  icon: string;
  skillIds: string[];
  subagentAllowAgentIds: string[];
  enabled: boolean;
  pinned: boolean;
  isDefault: boolean;
  pinOrder: number | null;
  sortOrder: number | null;
  source: 'custom' | 'preset';
  presetId: string;
  createdAt: number;
  updatedAt: number;
}

type AgentSettings = Pick<
  CoworkAgent,
  | 'name'
  | 'description'
  | 'systemPrompt'
  | 'identity'
  | 'model'
  | 'workingDirectory'
  | 'icon'
  | 'skillIds'
  | 'subagentAllowAgentIds'
>;

export type CreateAgentRequest = Pick<CoworkAgent, 'name'> &
  Partial<AgentSettings & Pick<CoworkAgent, 'id' | 'source' | 'presetId'>>;

export type UpdateAgentRequest = Partial<AgentSettings & Pick<CoworkAgent, 'enabled' | 'pinned' | 'sortOrder'>>;

export interface PresetAgentTemplate {
  id: string;
  name: string;
  nameEn: string;
  description: string;
  descriptionEn: string;
  identity: string;
  identityEn: string;
  systemPrompt: string;
  systemPromptEn: string;
  icon: string;
  skillIds: string[];
}

export interface CoworkConfig {
  workingDirectory: string;
  systemPrompt: string;
  executionMode: 'local';
  agentEngine: 'openclaw';
  codingOptimizationEnabled: boolean;
  memoryEnabled: boolean;
  memoryImplicitUpdateEnabled: boolean;
  memoryLlmJudgeEnabled: boolean;
  memoryGuardLevel: CoworkMemoryGuardLevel;
  memoryUserMemoriesMaxItems: number;
  skipMissedJobs: boolean;
  openClawHeartbeatEnabled: boolean;
  embeddingEnabled: boolean;
  embeddingProvider: string;
  embeddingModel: string;
  embeddingLocalModelPath: string;
  embeddingVectorWeight: number;
  embeddingRemoteBaseUrl: string;
  embeddingRemoteApiKey: string;
  dreamingEnabled: boolean;
  /** A cron expression. */
  dreamingFrequency: string;
  dreamingModel: string;
  dreamingTimezone: string;
}

export interface CoworkUserMemory {
  id: string;
  text: string;
  confidence: number;
  isExplicit: boolean;
  status: 'created' | 'stale' | 'deleted';
  createdAt: number;
  updatedAt: number;
  lastUsedAt: number | null;
}

/** An entry of the main agent's memory file, which keeps no more of it than this. */
export interface CoworkMemoryEntry {
  /** Follows the text: it is the same from one read to the next, and another after a change. */
  id: string;
  text: string;
  /** The nearest heading above it. */
  section?: string;
}

export interface CoworkUserMemoryStats {
  total: number;
  created: number;
  stale: number;
  deleted: number;
  explicit: number;
  implicit: number;
}

export interface CoworkUserPlugin {
  pluginId: string;
  source: 'npm' | 'clawhub' | 'git' | 'local' | 'openclaw';
  spec: string;
  registry?: string;
  version?: string;
  enabled: boolean;
  installedAt: number;
  /** May hold the plug-in's secrets. */
  config?: Record<string, unknown>;
}

export interface CoworkPastConversation {
  sessionId: string;
  title: string;
  updatedAt: number;
  url: string;
  human: string;
  assistant: string;
}

/** Compact record of a session's working state that outlives a compaction of the model context. */
export interface CoworkContinuityCapsule {
  version: 1;
  sessionId: string;
  revision: number;
  updatedAt: number;
  lastSource: ContinuityCapsuleSource;
  lastSourceMessageId?: string;
  lastCompactedAt?: number;
  currentObjective?: string;
  /** Missing in records of earlier versions. */
  recentUserRequests?: string[];
  userConstraints: string[];
  decisions: string[];
  completedFacts: string[];
  recentActions: string[];
  touchedFiles: { path: string; reason?: string }[];
  keySymbols: string[];
  verification: string[];
  nextSteps: string[];
  recentFailures: { command?: string; summary: string }[];
  activeCapabilities: { kind: 'skill' | 'kit'; id: string; name?: string }[];
  openQuestions: string[];
}

/** A request of the agent that waits for the user: an approval or a question. */
export interface CoworkPermissionRequest {
  requestId: string;
  toolName: string;
  toolInput: Record<string, unknown>;
  toolUseId?: string | null;
}

export interface CoworkPermissionResult {
  behavior: 'allow' | 'deny';
  /** For questions with `answers`: question text to chosen label, several labels joined by "|||". */
  updatedInput?: Record<string, unknown>;
  message?: string;
}

/** A waiting request as the window queues it. */
export interface CoworkPendingPermission extends CoworkPermissionRequest {
  sessionId: string;
}

export interface AskUserQuestionOption {
  label: string;
  description?: string;
}

export interface AskUserQuestion {
  question: string;
  header?: string;
  title?: string;
  subtitle?: string;
  options: AskUserQuestionOption[];
  multiSelect?: boolean;
}

/** A side question beside the running conversation. */
export interface CoworkBtwEntry {
  runId: string;
  sessionId: string;
  question: string;
  status: CoworkBtwStatus;
  selectedTextSnippets?: CoworkSelectedTextSnippet[];
  answer?: string;
  error?: string;
  createdAt: number;
  completedAt?: number;
}

export interface CoworkSteerResult {
  success: boolean;
  status: CoworkSteerStatus;
  clientSteerId: string;
  reason?: CoworkSteerRejectReason;
  error?: string;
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

export interface CoworkForkCompactionSummary {
  summary: string;
  sessionKey: string;
  checkpointId?: string;
  reason?: string;
  createdAt?: number;
  tokensBefore?: number;
  tokensAfter?: number;
  truncated?: true;
}

/** An absent field is not sent; null takes the setting back. */
export interface OpenClawSessionPatch {
  model?: string | null;
  thinkingLevel?: string | null;
  reasoningLevel?: OpenClawSessionReasoningLevel | null;
  elevatedLevel?: string | null;
  responseUsage?: OpenClawSessionResponseUsage | null;
  sendPolicy?: OpenClawSessionSendPolicy | null;
}

export interface CoworkMediaSelection {
  mode: MediaSelectionMode;
  modelId?: string;
  imageModelId?: string;
  videoModelId?: string;
  modelName?: string;
}

/** A media mention of the prompt ("@image1") and the file behind it. */
export interface CoworkMediaReference {
  token: string;
  mediaType: 'image' | 'video' | 'audio';
  index: number;
  role?: 'first_frame' | 'last_frame' | 'reference_image' | 'reference_video' | 'reference_audio';
  localPath?: string;
  dataUrl?: string;
  remoteUrl?: string;
  fileId?: string;
  fileName?: string;
  mimeType?: string;
}

/** What a turn carries besides its prompt. */
export interface CoworkTurnSelections {
  systemPrompt?: string;
  codingOptimized?: boolean;
  /** Skills recorded on the user message; the run's skills too when `runtimeSkillIds` is absent. */
  activeSkillIds?: string[];
  runtimeSkillIds?: string[];
  kitIds?: string[];
  kitReferences?: KitReference[];
  resolvedKitCapabilities?: ResolvedKitCapabilities;
  imageAttachments?: CoworkImageAttachment[];
  mediaSelection?: CoworkMediaSelection;
  mediaReferences?: CoworkMediaReference[];
  selectedTextSnippets?: CoworkSelectedTextSnippet[];
  browserAnnotations?: unknown[];
}

export interface CoworkContinueRequest extends CoworkTurnSelections {
  sessionId: string;
  prompt: string;
}

export interface CoworkStartRequest extends CoworkTurnSelections {
  prompt: string;
  cwd?: string;
  agentId?: string;
  modelOverride?: string;
  thinkingLevel?: string;
  title?: string;
}

/** The runtime's events as the engine router passes them on: name to arguments. */
export type CoworkRuntimeEvents = {
  message: [sessionId: string, message: CoworkMessage, beforeMessageId?: string];
  messageUpdate: [sessionId: string, messageId: string, content: string, metadata?: CoworkMessageMetadata];
  sessionStatus: [sessionId: string, status: CoworkSessionStatus];
  btwResult: [sessionId: string, result: CoworkBtwEntry];
  contextUsageUpdate: [sessionId: string, usage: CoworkContextUsage];
  contextMaintenance: [sessionId: string, active: boolean];
  goalUpdate: [sessionId: string, goal: CoworkGoal | null];
  permissionRequest: [sessionId: string, request: CoworkPermissionRequest];
  permissionResolved: [sessionId: string, requestId: string];
  complete: [sessionId: string, runId: string | null];
  error: [sessionId: string, error: string];
  sessionStopped: [sessionId: string];
};
export type CoworkRuntimeEvent = keyof CoworkRuntimeEvents;
