import type { EventEmitter } from 'node:events';
import type { ContinuityCapsuleSource, MediaSelectionMode } from '@shared/cowork/enums';
import type {
  CoworkContextUsage,
  CoworkImageAttachment,
  CoworkMediaReference,
  CoworkMediaSelection,
  CoworkMessageMetadata,
  CoworkPermissionResult,
  CoworkRuntimeEvents,
  CoworkSelectedTextSnippet,
  CoworkSteerResult,
  OpenClawSessionPatch,
} from '@shared/cowork/records';
import type { GatewayClientLike } from '@shared/runtime';

/** What a turn carries besides its prompt. */
export interface CoworkTurnOptions {
  /** The turn stores no user message: the caller did, or the prompt is the program's own. */
  skipInitialUserMessage?: boolean;
  systemPrompt?: string;
  /** The skills that the runtime is to use. */
  skillIds?: string[];
  /** The skills shown on the user's message. */
  messageSkillIds?: string[];
  kitIds?: string[];
  kitReferences?: CoworkMessageMetadata['kitReferences'];
  resolvedKitCapabilities?: CoworkMessageMetadata['resolvedKitCapabilities'];
  /** "text": permission requests of the session are answered in chat, not in a window. */
  confirmationMode?: 'text';
  imageAttachments?: CoworkImageAttachment[];
  agentId?: string;
  thinkingLevel?: string;
  mediaSelection?: CoworkMediaSelection & { mode: MediaSelectionMode };
  mediaReferences?: CoworkMediaReference[];
  selectedTextSnippets?: CoworkSelectedTextSnippet[];
  browserAnnotations?: unknown[];
}

export type CoworkContinueOptions = Omit<CoworkTurnOptions, 'confirmationMode' | 'agentId' | 'thinkingLevel'>;

export type ConfirmationMode = CoworkTurnOptions['confirmationMode'];

/** The runtime behind the router. Its events are those of `CoworkRuntimeEvents`. */
export interface CoworkRuntime extends Pick<EventEmitter<CoworkRuntimeEvents>, 'on' | 'off'> {
  /** Stores the prompt, sends it and settles when the turn has ended. The session is `running` when the call returns. */
  startSession(sessionId: string, prompt: string, options?: CoworkTurnOptions): Promise<void>;
  continueSession(sessionId: string, prompt: string, options?: CoworkContinueOptions): Promise<void>;
  /** Adds an instruction to the running turn. Never fails; the result tells. */
  submitSteer?(sessionId: string, text: string, clientSteerId: string): Promise<CoworkSteerResult>;
  /** Changes settings of the runtime's session. `modelOverride` is there when the patch had a model. */
  patchSession?(sessionId: string, patch: OpenClawSessionPatch): Promise<{ modelOverride?: string }>;
  getContextUsage?(sessionId: string): Promise<CoworkContextUsage | null>;
  /** Ends the session's turn at once; late events of it change nothing. */
  stopSession(sessionId: string): void;
  stopAllSessions(): void;
  respondToPermission(requestId: string, result: CoworkPermissionResult): void;
  /** True from the first step of a turn to its end. */
  isSessionActive(sessionId: string): boolean;
  getSessionConfirmationMode(sessionId: string): ConfirmationMode;
  /** To be called when the rows are gone: forgets the session here and deletes it in the agent runtime. */
  onSessionDeleted?(sessionId: string): void;
}

/** A section of the outbound prompt that is due once: it counts as told only when the message has arrived. */
export interface PromptBridge {
  /** Empty when nothing is due. */
  text: string;
  /** Called when the gateway has acknowledged the message. */
  delivered(): void;
}

/** What turns need of `turns/context`: the memory of a session that outlives a compaction. */
export interface ContinuityContext {
  refreshContinuityCapsule(
    sessionId: string,
    source: ContinuityCapsuleSource,
    options?: { sourceMessageId?: string; compactedAt?: number },
  ): void;
  buildContinuityCapsuleBridge(sessionId: string): PromptBridge;
  buildWorkspaceRehydrationBridge(sessionId: string): Promise<PromptBridge>;
  forgetSession(sessionId: string): void;
}

/** What turns need of `sync`: the stored conversation in step with the runtime's own record. */
export interface SessionHistorySync {
  syncSessionHistoryFromGateway(sessionId: string, sessionKey: string): Promise<void>;
  /** Deletes the runtime's sessions with their transcripts. Never fails. */
  deleteGatewaySessionTranscripts(sessionKeys: string[]): Promise<void>;
}

/** What `sync` is given to work with. */
export interface HistorySyncAccess {
  getGatewayClient(): GatewayClientLike | null;
  isSessionActive(sessionId: string): boolean;
  emitMessage(...args: CoworkRuntimeEvents['message']): void;
  emitMessageUpdate(...args: CoworkRuntimeEvents['messageUpdate']): void;
}

/** Counts of a media task's status polls, kept in the running turn for `turns/history`. */
export interface MediaPollState {
  mediaStatusPollCountByToolCallId: Map<string, number>;
  mediaStatusPollCountByTaskId: Map<string, number>;
  mediaStatusPollBaseByToolCallId: Map<string, number>;
}

/** Sent as the error of a session whose turn was stopped because another engine was chosen. */
export const ENGINE_SWITCHED_CODE = 'ENGINE_SWITCHED';

/** Phases of a run's life cycle. */
export const AgentLifecyclePhase = { Start: 'start', End: 'end', Error: 'error', Fallback: 'fallback' } as const;
export type AgentLifecyclePhase = (typeof AgentLifecyclePhase)[keyof typeof AgentLifecyclePhase];
