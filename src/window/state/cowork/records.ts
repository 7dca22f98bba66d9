import type { BrowserAnnotationBatch } from '@shared/cowork/browserAnnotations';
import type { CoworkSteerRejectReason, CoworkSteerStatus } from '@shared/cowork/enums';
import type { CoworkBtwEntry, CoworkSelectedTextSnippet, CoworkTurnSelections } from '@shared/cowork/records';

export const CoworkCollaborationMode = { Default: 'default', Plan: 'plan' } as const;
export type CoworkCollaborationMode = (typeof CoworkCollaborationMode)[keyof typeof CoworkCollaborationMode];

export const PlanConfirmationState = { Awaiting: 'awaiting', Handled: 'handled' } as const;
export type PlanConfirmationState = (typeof PlanConfirmationState)[keyof typeof PlanConfirmationState];

/** What the user attached to a draft. */
export interface CoworkDraftAttachment {
  /** Its identity in the draft. Begins with "inline:" when there is no file behind it. */
  path: string;
  name: string;
  isImage?: boolean;
  isDirectory?: boolean;
  /** Content of an image held in memory. */
  dataUrl?: string;
}

/** Text sent into a running turn, or a follow-up that waits for its end. */
export interface CoworkPendingSteer
  extends Pick<
    CoworkTurnSelections,
    | 'selectedTextSnippets'
    | 'codingOptimized'
    | 'activeSkillIds'
    | 'runtimeSkillIds'
    | 'kitIds'
    | 'kitReferences'
    | 'resolvedKitCapabilities'
    | 'mediaSelection'
  > {
  id: string;
  sessionId: string;
  text: string;
  status: CoworkSteerStatus;
  createdAt: number;
  updatedAt: number;
  error?: string;
  reason?: CoworkSteerRejectReason;

  // Of a follow-up: what the composer held when it was queued.
  attachments?: CoworkDraftAttachment[];
  browserAnnotations?: BrowserAnnotationBatch[];
  modelSupportsImage?: boolean;
  skillPrompt?: string;
}

/** The side conversation of a session. */
export interface CoworkBtwThread {
  sessionId: string;
  isOpen: boolean;
  draft: string;
  selectedTextSnippets: CoworkSelectedTextSnippet[];
  /** Oldest first. */
  entries: CoworkBtwEntry[];
  createdAt: number;
  updatedAt: number;
}

export interface CoworkPlanConfirmation {
  sessionId: string;
  /** The answer that holds the plan. */
  messageId: string;
  planTextHash: string;
  state: PlanConfirmationState;
  updatedAt: number;
}

/** Progress of a media generation, as the runtime reports it. */
export interface MediaStatusDetails {
  taskId?: string;
  upstreamTaskId?: string;
  status?: string;
  pollCount?: number;
  [field: string]: unknown;
}

export interface RetainedMediaStatusUpdate {
  toolCallId: string;
  details: MediaStatusDetails;
}
