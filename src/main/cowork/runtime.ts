import type { EventEmitter } from 'node:events';
import type { PayloadOf, ReceivedOf } from '@shared/bridge/define';
import type { cowork } from '@shared/cowork/bridge';
import type { BrowserAnnotationBatch } from '@shared/cowork/browserAnnotations';
import type { MediaSelectionMode } from '@shared/cowork/enums';
import type {
  CoworkContextUsage,
  CoworkForkCompactionSummary,
  CoworkGoal,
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

/** Options of a turn. */
export interface CoworkTurnOptions {
  /** Don't store a user message, because the caller has done so or the prompt is not from the user. */
  skipInitialUserMessage?: boolean;
  systemPrompt?: string;
  /** The skills for the runtime. */
  skillIds?: string[];
  /** The skills shown with the user's message. */
  messageSkillIds?: string[];
  kitIds?: string[];
  kitReferences?: CoworkMessageMetadata['kitReferences'];
  resolvedKitCapabilities?: CoworkMessageMetadata['resolvedKitCapabilities'];
  /** With "text" the user answers permission requests in the chat instead of a window. */
  confirmationMode?: 'text';
  imageAttachments?: CoworkImageAttachment[];
  agentId?: string;
  thinkingLevel?: string;
  mediaSelection?: CoworkMediaSelection & { mode: MediaSelectionMode };
  mediaReferences?: CoworkMediaReference[];
  selectedTextSnippets?: CoworkSelectedTextSnippet[];
  browserAnnotations?: BrowserAnnotationBatch[];
}

export type CoworkContinueOptions = Omit<CoworkTurnOptions, 'confirmationMode' | 'agentId' | 'thinkingLevel'>;

export type ConfirmationMode = CoworkTurnOptions['confirmationMode'];

/** Thrown if the prompt could not be stored. The session is unchanged, and there was no event. */
export class PromptNotStored extends Error {}

/** Thrown if the turn has failed. An `error` event has already reported it. */
export class TurnFailed extends Error {}

/** Runs the turns of sessions. Some methods are optional. */
export interface CoworkRuntime extends Pick<EventEmitter<CoworkRuntimeEvents>, 'on' | 'off'> {
  /**
   * Stores and sends the prompt. Resolves when the turn has ended. The session is `running` as soon as the call
   * returns.
   */
  startSession(sessionId: string, prompt: string, options?: CoworkTurnOptions): Promise<void>;
  continueSession(sessionId: string, prompt: string, options?: CoworkContinueOptions): Promise<void>;
  /** Adds a message to the running turn. Never throws; the result contains failures. */
  submitSteer?(sessionId: string, text: string, clientSteerId: string): Promise<CoworkSteerResult>;
  /** Changes settings of the runtime's session. `modelOverride` is returned if the patch contains a model. */
  patchSession?(sessionId: string, patch: OpenClawSessionPatch): Promise<{ modelOverride?: string }>;
  getContextUsage?(sessionId: string): Promise<CoworkContextUsage | null>;
  /** Stops the turn at once. Later events of it are ignored. */
  stopSession(sessionId: string): void;
  stopAllSessions(): void;
  respondToPermission(requestId: string, result: CoworkPermissionResult): void;
  /** Whether a turn is starting or running. */
  isSessionActive(sessionId: string): boolean;
  getActiveSessionIds(): string[];
  getSessionConfirmationMode(sessionId: string): ConfirmationMode;
  /** Called after the session has been deleted from the database. Also deletes it in the runtime. */
  onSessionDeleted?(sessionId: string): void;
  submitBtw?(sessionId: string, question: string, runId: string): Promise<ReceivedOf<typeof cowork.submitBtw>>;
  abortBtw?(sessionId: string, runId: string): Promise<ReceivedOf<typeof cowork.abortBtw>>;
  /** Changes the session's goal. If the agent then pursues it, it works with the given system prompt. */
  runGoalCommand?(sessionId: string, command: string, systemPrompt?: string): Promise<CoworkGoal | null>;
  compactContext?(sessionId: string): Promise<PayloadOf<typeof cowork.compactContext>>;
  getForkCompactionSummary?(sessionId: string, beforeCreatedAt?: number): Promise<CoworkForkCompactionSummary | null>;
  deleteSubagentSession?(parentSessionId: string, runId: string): Promise<boolean>;
}

/** Accepts every request, and fails if no runtime supports it. */
export type CoworkRouter = Required<CoworkRuntime>;
