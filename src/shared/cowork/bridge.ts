import type { AgentLegacyIdentityCleanupResult } from '../agents/constants';
import { event, request } from '../bridge/define';
import type { IpcFailure, IpcResult } from '../bridge/result';
import type { DreamDiary, DreamingStatus } from '../memory/dreaming';
import type { OpenClawEngineStatus } from '../openclawEngine/records';
import { AgentIpcChannel, AsrIpcChannel, CoworkIpcChannel, OpenClawSessionIpc } from './channels';
import type { CoworkContextUsageFailureReason, CoworkContextUsageSource, CoworkSessionStatus } from './enums';
import type {
  CoworkAgent,
  CoworkBtwEntry,
  CoworkConfig,
  CoworkContextUsage,
  CoworkContinueRequest,
  CoworkGoal,
  CoworkMemoryEntry,
  CoworkMessage,
  CoworkMessageMetadata,
  CoworkMessageRailItem,
  CoworkPermissionRequest,
  CoworkPermissionResult,
  CoworkSession,
  CoworkSessionSummary,
  CoworkStartRequest,
  CoworkSteerResult,
  CoworkTempCleanSummary,
  CoworkTempStoragePreview,
  CoworkUserMemoryStats,
  CreateAgentRequest,
  OpenClawSessionPatch,
  PresetAgentTemplate,
  UpdateAgentRequest,
} from './records';
import type { SubagentRunOfAgent, SubagentRunSummary } from './subagents';

/** If the turn fails to start because the runtime is not running, the answer includes the engine's state. */
export type TurnResult<Payload extends object = {}> =
  ({ success: true } & Payload) | (IpcFailure & { engineStatus?: OpenClawEngineStatus });

/** A part of the window's page, in its own units. */
export interface CaptureRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Whether the user has saved the file, and where. */
export type SaveAnswer = { canceled: true } | { canceled: false; path: string };

const web = { web: true } as const;

export const cowork = {
  startSession: request<[options: CoworkStartRequest], TurnResult<{ session: CoworkSession }>>(
    'cowork:session:start',
    web,
  ),
  continueSession: request<[options: CoworkContinueRequest], TurnResult>('cowork:session:continue', web),
  stopSession: request<[sessionId: string]>(CoworkIpcChannel.StopSession, web),
  deleteSession: request<[sessionId: string]>('cowork:session:delete', web),
  deleteSessions: request<[sessionIds: string[]]>('cowork:session:deleteBatch', web),
  setSessionPinned: request<[options: { sessionId: string; pinned: boolean }], IpcResult<{ pinOrder?: number | null }>>(
    'cowork:session:pin',
    web,
  ),
  renameSession: request<[options: { sessionId: string; title: string }]>('cowork:session:rename', web),
  forkSession: request<
    [options: { sessionId: string; forkedFromMessageId?: string; title?: string }],
    IpcResult<{ session: CoworkSession }>
  >(CoworkIpcChannel.ForkSession, web),
  getSession: request<[sessionId: string], IpcResult<{ session: CoworkSession | null }>>('cowork:session:get', web),
  getSessionMessages: request<
    [options: { sessionId: string; limit: number; offset: number }],
    IpcResult<{ messages: CoworkMessage[]; offset: number; total: number }>
  >('cowork:session:getMessages', web),
  getSessionMessageRailIndex: request<[sessionId: string], IpcResult<{ items: CoworkMessageRailItem[] }>>(
    CoworkIpcChannel.GetSessionMessageRailIndex,
    web,
  ),
  listSessions: request<
    [options: { limit?: number; offset?: number; agentId?: string; searchQuery?: string }],
    IpcResult<{ sessions: CoworkSessionSummary[]; hasMore: boolean }>
  >('cowork:session:list', web),
  markSessionViewed: request<[sessionId: string]>(CoworkIpcChannel.MarkSessionViewed, web),
  setActiveSession: request<[sessionId: string | null]>(CoworkIpcChannel.SetActiveSession, { web: 'null' }),
  remoteManaged: request<[sessionId: string], IpcResult<{ remoteManaged: boolean }>>(
    'cowork:session:remoteManaged',
    web,
  ),
  setSessionCodingOptimization: request<[options: { sessionId: string; enabled: boolean }]>(
    CoworkIpcChannel.SetCodingOptimization,
    web,
  ),
  getContextUsage: request<
    [sessionId: string],
    | { success: true; usage: CoworkContextUsage | null; source?: CoworkContextUsageSource }
    | (IpcFailure & { reason?: CoworkContextUsageFailureReason })
  >('cowork:session:contextUsage', web),
  compactContext: request<
    [sessionId: string],
    TurnResult<{ compacted: boolean; reason?: string; usage?: CoworkContextUsage }>
  >('cowork:session:compactContext', web),
  submitSteer: request<[options: { clientSteerId: string; sessionId: string; text: string }], CoworkSteerResult>(
    CoworkIpcChannel.SubmitSteer,
    web,
  ),
  submitBtw: request<[options: { sessionId: string; runId: string; question: string }], TurnResult & { runId: string }>(
    CoworkIpcChannel.SubmitBtw,
    web,
  ),
  abortBtw: request<[options: { sessionId: string; runId: string }], IpcResult & { aborted: boolean; runId: string }>(
    CoworkIpcChannel.AbortBtw,
    web,
  ),
  runGoalCommand: request<[options: { sessionId: string; command: string }], TurnResult<{ goal: CoworkGoal | null }>>(
    CoworkIpcChannel.GoalCommand,
    web,
  ),
  respondToPermission: request<[options: { requestId: string; result: CoworkPermissionResult }]>(
    'cowork:permission:respond',
    web,
  ),
  /** Returns the requests that still wait for the user, for a window that opens after they were published. */
  listPermissions: request<[], IpcResult<{ requests: { sessionId: string; request: CoworkPermissionRequest }[] }>>(
    'cowork:permission:list',
    web,
  ),
  exportResultImage: request<[options: { rect: CaptureRect; defaultFileName?: string }], IpcResult<SaveAnswer>>(
    'cowork:session:exportResultImage',
  ),
  captureImageChunk: request<
    [options: { rect: CaptureRect }],
    IpcResult<{ width: number; height: number; pngBase64: string }>
  >('cowork:session:captureImageChunk'),
  saveResultImage: request<[options: { pngBase64: string; defaultFileName?: string }], IpcResult<SaveAnswer>>(
    'cowork:session:saveResultImage',
  ),
  exportSessionText: request<
    [options: { content: string; defaultFileName?: string; fileExtension?: string }],
    IpcResult<SaveAnswer>
  >('cowork:session:exportText'),
  exportSessionDiagnostics: request<[options: { sessionId: string }], IpcResult<SaveAnswer>>(
    CoworkIpcChannel.ExportSessionDiagnostics,
  ),
  cancelMediaTask: request<[taskId: string], IpcResult & { message?: string }>('cowork:media:cancel', web),
  getConfig: request<[], IpcResult<{ config: CoworkConfig }>>('cowork:config:get', web),
  setConfig: request<[config: Partial<CoworkConfig>]>('cowork:config:set', web),
  checkApiConfig: request<
    [options?: { probeModel?: boolean }],
    { hasConfig: boolean; config: unknown; error?: string }
  >('check-api-config', web),
  saveApiConfig:
    request<[config: { apiKey: string; baseURL: string; model: string; apiType?: unknown }]>('save-api-config'),
  listMemoryEntries: request<[options?: { query?: string }], IpcResult<{ entries: CoworkMemoryEntry[] }>>(
    'cowork:memory:listEntries',
    web,
  ),
  createMemoryEntry: request<[options: { text: string }], IpcResult<{ entry: CoworkMemoryEntry }>>(
    'cowork:memory:createEntry',
    web,
  ),
  updateMemoryEntry: request<[options: { id: string; text: string }], IpcResult<{ entry: CoworkMemoryEntry }>>(
    'cowork:memory:updateEntry',
    web,
  ),
  deleteMemoryEntry: request<[options: { id: string }]>('cowork:memory:deleteEntry', web),
  getMemoryStats: request<[], IpcResult<{ stats: CoworkUserMemoryStats }>>('cowork:memory:getStats', web),
  readMemoryFileRaw: request<[], IpcResult<{ content: string }>>(CoworkIpcChannel.MemoryReadRaw, web),
  writeMemoryFileRaw: request<[options: { content: string }]>(CoworkIpcChannel.MemoryWriteRaw, web),
  getDreamingStatus: request<[], IpcResult<{ data: DreamingStatus | null }>>('cowork:dreaming:status', web),
  getDreamDiary: request<[], IpcResult<{ data: DreamDiary }>>('cowork:dreaming:diary', web),
  readBootstrapFile: request<[fileName: string, options?: { agentId?: string }], IpcResult<{ content: string }>>(
    CoworkIpcChannel.BootstrapRead,
    web,
  ),
  writeBootstrapFile: request<[fileName: string, content: string, options?: { agentId?: string }]>(
    CoworkIpcChannel.BootstrapWrite,
    web,
  ),
  getTempStorageUsage: request<[], IpcResult<CoworkTempStoragePreview>>(CoworkIpcChannel.TempStorageUsage),
  cleanTempStorage: request<[options: { cwds: string[] }], IpcResult<CoworkTempCleanSummary>>(
    CoworkIpcChannel.TempStorageClean,
  ),
  listSubagentSessions: request<
    [parentSessionId: string],
    IpcResult<{ runs: SubagentRunSummary[] }>,
    [{ parentSessionId: string }]
  >(CoworkIpcChannel.SubagentList, { web: true, send: parentSessionId => [{ parentSessionId }] }),
  listSubagentSessionsByAgent: request<
    [options: { agentId: string; limit?: number; offset?: number }],
    IpcResult<{ runs: SubagentRunOfAgent[]; hasMore: boolean }>
  >(CoworkIpcChannel.SubagentListByAgent, web),
  getSubTaskHistory: request<
    [options: { parentSessionId: string; agentId?: string; sessionKey?: string }],
    IpcResult<{ messages: CoworkMessage[] }>
  >(CoworkIpcChannel.SubTaskHistory, web),
  deleteSubagentSession: request<
    [options: { parentSessionId: string; runId: string }],
    IpcResult<{ deleted: boolean }>
  >(CoworkIpcChannel.SubagentDelete, web),
  notifyOpenSessionFromNotificationReady: request<[], void>(CoworkIpcChannel.OpenSessionFromNotificationReady),

  /** `isCut`: the event has only the beginning of the text. The stored message has all of it. */
  onStreamMessage: event<{ sessionId: string; message: CoworkMessage; beforeMessageId?: string; isCut?: boolean }>(
    'cowork:stream:message',
    web,
  ),
  onStreamMessageUpdate: event<{
    sessionId: string;
    messageId: string;
    content: string;
    metadata?: CoworkMessageMetadata;
    isCut?: boolean;
  }>('cowork:stream:messageUpdate', web),
  onStreamSessionStatus: event<{ sessionId: string; status: CoworkSessionStatus }>('cowork:stream:sessionStatus', web),
  onStreamComplete: event<{ sessionId: string; claudeSessionId: string | null }>('cowork:stream:complete', web),
  onStreamError: event<{ sessionId: string; error: string }>('cowork:stream:error', web),
  onStreamPermission: event<{ sessionId: string; request: CoworkPermissionRequest }>('cowork:stream:permission', web),
  onStreamPermissionDismiss: event<{ requestId: string }>('cowork:stream:permissionDismiss', web),
  onStreamBtwResult: event<{ sessionId: string; result: CoworkBtwEntry }>(CoworkIpcChannel.StreamBtwResult, web),
  onStreamContextUsage: event<{ sessionId: string; usage: CoworkContextUsage }>('cowork:stream:contextUsage', web),
  onStreamContextMaintenance: event<{ sessionId: string; active: boolean }>('cowork:stream:contextMaintenance', web),
  onStreamGoal: event<{ sessionId: string; goal: CoworkGoal | null }>(CoworkIpcChannel.StreamGoal, web),
  onSessionsChanged: event<{ sessionIds: string[] }>(CoworkIpcChannel.SessionsChanged, web),
  onSessionModelOverrideChanged: event<{ sessionId: string; modelOverride: string }>(
    CoworkIpcChannel.SessionModelOverrideChanged,
    web,
  ),
  onOpenSessionFromNotification: event<{ sessionId: string }>(CoworkIpcChannel.OpenSessionFromNotification, web),
  onMediaStatusPollUpdate: event<{ sessionId: string; toolCallId: string; details: Record<string, unknown> }>(
    CoworkIpcChannel.MediaStatusPollUpdate,
    web,
  ),
};

/** Builds a member that returns a single field of the handler's record, or nothing after a failure. */
function fieldRequest<Args extends unknown[], Payload extends object>(channel: string, field: keyof Payload) {
  return request<Args, Payload[keyof Payload] | undefined, Args, IpcResult<Payload>>(channel, {
    web: true,
    receive: answer => (answer?.success ? answer[field] : undefined),
  });
}

export const agents = {
  list: fieldRequest<[], { agents: CoworkAgent[] }>(AgentIpcChannel.List, 'agents'),
  get: fieldRequest<[id: string], { agent: CoworkAgent | null }>(AgentIpcChannel.Get, 'agent'),
  create: fieldRequest<[agent: CreateAgentRequest], { agent: CoworkAgent }>(AgentIpcChannel.Create, 'agent'),
  update: fieldRequest<[id: string, updates: UpdateAgentRequest], { agent: CoworkAgent | null }>(
    AgentIpcChannel.Update,
    'agent',
  ),
  reorder: fieldRequest<[ids: string[]], { agents: CoworkAgent[] }>(AgentIpcChannel.Reorder, 'agents'),
  delete: fieldRequest<[id: string], { deleted: boolean }>(AgentIpcChannel.Delete, 'deleted'),
  cleanupLegacyIdentityBlock: request<
    [id: string],
    AgentLegacyIdentityCleanupResult,
    [id: string],
    { success: boolean; result?: AgentLegacyIdentityCleanupResult; error?: string }
  >(AgentIpcChannel.CleanupLegacyIdentityBlock, {
    web: true,
    receive: answer =>
      answer?.result ?? { status: 'failed', error: answer?.error || 'Failed to clean legacy identity block' },
  }),
  presets: fieldRequest<[], { presets: PresetAgentTemplate[] }>(AgentIpcChannel.Presets, 'presets'),
  presetTemplates: fieldRequest<[], { presets: PresetAgentTemplate[] }>(AgentIpcChannel.PresetTemplates, 'presets'),
  addPreset: fieldRequest<[presetId: string], { agent: CoworkAgent | null }>(AgentIpcChannel.AddPreset, 'agent'),
};

export const asr = {
  createRealtimeSession: request<[options: Record<string, unknown>], IpcResult<Record<string, unknown>>>(
    AsrIpcChannel.CreateRealtimeSession,
  ),
};

export const media = {
  getModels: request<[type: 'image' | 'video'], IpcResult<{ models: unknown[] }>>('media:getModels', web),
  getTaskStatus: request<[taskId: string, type: 'image' | 'video'], IpcResult<{ task: unknown }>>(
    'media:getTaskStatus',
    web,
  ),
};

export const runtimeSession = {
  patch: request<[options: { sessionId: string; patch: OpenClawSessionPatch }], TurnResult<{ session: CoworkSession }>>(
    OpenClawSessionIpc.Patch,
    web,
  ),
};
