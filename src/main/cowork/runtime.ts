import type { EventEmitter } from 'node:events';
import type { PayloadOf, ReceivedOf } from '@shared/bridge/define';
import type { cowork } from '@shared/cowork/bridge';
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

/** The prompt could not be stored. The session is unchanged, and no event was emitted. */
export class PromptNotStored extends Error {}

/** The turn has failed, and an `error` event has reported it. */
export class TurnFailed extends Error {}

/** Whoever runs the turns of sessions. It may lack some of what can be asked for. */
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
  submitBtw?(sessionId: string, question: string, runId: string): Promise<ReceivedOf<typeof cowork.submitBtw>>;
  abortBtw?(sessionId: string, runId: string): Promise<ReceivedOf<typeof cowork.abortBtw>>;
  runGoalCommand?(sessionId: string, command: string): Promise<CoworkGoal | null>;
  compactContext?(sessionId: string): Promise<PayloadOf<typeof cowork.compactContext>>;
  getForkCompactionSummary?(sessionId: string, beforeCreatedAt?: number): Promise<CoworkForkCompactionSummary | null>;
  deleteSubagentSession?(parentSessionId: string, runId: string): Promise<boolean>;
}

/** The one way to the runtimes. It takes every request, and says so when nobody can serve it. */
export type CoworkRouter = Required<CoworkRuntime>;
