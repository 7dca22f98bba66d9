/*
 * Declares the data that passes between a caller and a running turn. Starting and continuing share
 * one set of optional selections; a continuation names its session by `sessionId`, while a start
 * has none to name. Progress comes back as events, kept as a map from event name to argument
 * tuple. Each tuple begins with the session id, so one listener can serve several sessions and
 * tell them apart.
 */
import type { KitReference, ResolvedKitCapabilities } from '../../kits/records';
import type { BrowserAnnotationBatch } from '../browserAnnotations/records';
import type { CoworkBtwStatus, CoworkSessionStatus, CoworkSteerRejectReason, CoworkSteerStatus } from '../enums';
import type {
  CoworkImageAttachment,
  CoworkMediaReference,
  CoworkMediaSelection,
  CoworkSelectedTextSnippet,
} from './attachments';
import type { CoworkMessage, CoworkMessageMetadata } from './message';
import type { CoworkPermissionRequest } from './permission';
import type { CoworkContextUsage, CoworkGoal } from './session';

/** What the user sends along with a prompt. */
export interface CoworkTurnSelections {
  systemPrompt?: string;
  codingOptimized?: boolean;
  /** Stored with the user message. Also used for the run unless `runtimeSkillIds` is given. */
  activeSkillIds?: string[];
  /**
   * Affects the run only: with `activeSkillIds` of [a] and [a, b] here, the message stores [a]
   * while the run uses [a, b].
   */
  runtimeSkillIds?: string[];
  kitIds?: string[];
  kitReferences?: KitReference[];
  resolvedKitCapabilities?: ResolvedKitCapabilities;
  imageAttachments?: CoworkImageAttachment[];
  mediaSelection?: CoworkMediaSelection;
  mediaReferences?: CoworkMediaReference[];
  selectedTextSnippets?: CoworkSelectedTextSnippet[];
  browserAnnotations?: BrowserAnnotationBatch[];
}

export interface CoworkStartRequest extends CoworkTurnSelections {
  prompt: string;
  cwd?: string;
  agentId?: string;
  modelOverride?: string;
  thinkingLevel?: string;
  title?: string;
}

export interface CoworkContinueRequest extends CoworkTurnSelections {
  sessionId: string;
  prompt: string;
}

/**
 * `clientSteerId` is present on success and failure alike, so an answer can be matched to its
 * request. `reason` and `error` are optional even when `success` is false.
 */
export interface CoworkSteerResult {
  success: boolean;
  status: CoworkSteerStatus;
  clientSteerId: string;
  reason?: CoworkSteerRejectReason;
  error?: string;
}

/** A question that the user asks without interrupting the conversation. */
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

/** Events of the running turns, with their arguments. */
export type CoworkRuntimeEvents = {
  message: [sessionId: string, message: CoworkMessage, beforeMessageId?: string];
  /**
   * `content` is required, so an update that only concerns the metadata must still pass the text.
   */
  messageUpdate: [sessionId: string, messageId: string, content: string, metadata?: CoworkMessageMetadata];
  sessionStatus: [sessionId: string, status: CoworkSessionStatus];
  btwResult: [sessionId: string, result: CoworkBtwEntry];
  contextUsageUpdate: [sessionId: string, usage: CoworkContextUsage];
  contextMaintenance: [sessionId: string, active: boolean];
  /**
   * The goal cannot be left out: a session without one is reported as an explicit null.
   */
  goalUpdate: [sessionId: string, goal: CoworkGoal | null];
  permissionRequest: [sessionId: string, request: CoworkPermissionRequest];
  permissionResolved: [sessionId: string, requestId: string];
  complete: [sessionId: string, runId: string | null];
  error: [sessionId: string, error: string];
  sessionStopped: [sessionId: string];
};

/**
 * Derived from the map, so an event added there belongs to this union without a second edit.
 */
export type CoworkRuntimeEvent = keyof CoworkRuntimeEvents;
