import type { BrowserAnnotationBatch } from '@shared/cowork/browserAnnotations';
import type {
  CoworkConfig,
  CoworkContextUsage,
  CoworkMediaSelection,
  CoworkMessageRailItem,
  CoworkPendingPermission,
  CoworkSelectedTextSnippet,
  CoworkSession,
  CoworkSessionSummary,
} from '@shared/cowork/records';
import type { OpenClawSessionPolicy } from '@shared/openclawEngine/bridge';
import type { ModelThinkingLevel } from '@shared/providers';
import type {
  CoworkBtwThread,
  CoworkCollaborationMode,
  CoworkDraftAttachment,
  CoworkPendingSteer,
  CoworkPlanConfirmation,
  RetainedMediaStatusUpdate,
} from './records';

/** Draft key of the composer that starts a new task; every other draft key is a session's id. */
export const HOME_DRAFT_KEY = '__home__';

export interface CoworkState {
  /** In the main process's order, after those that this window has just created or opened. */
  sessions: CoworkSessionSummary[];
  hasMoreSessions: boolean;
  currentSessionId: string | null;
  /** With the loaded part of its messages. */
  currentSession: CoworkSession | null;
  /** The session that the window is switching to while none is open. */
  sessionNavigationTargetId: string | null;
  /** Whether the open session has a run in progress. */
  isStreaming: boolean;
  /** Whether the open session mirrors an IM conversation. */
  remoteManaged: boolean;
  unreadSessionIds: string[];
  isCoworkActive: boolean;

  /** Follow-ups and steering inputs, the next one first. */
  pendingSteers: Record<string, CoworkPendingSteer[]>;
  /** Oldest first. */
  rejectedSteers: Record<string, CoworkPendingSteer[]>;
  steerDrafts: Record<string, string>;
  btwThreadsBySessionId: Record<string, CoworkBtwThread>;
  planConfirmations: Record<string, CoworkPlanConfirmation>;

  /** Only there once it was loaded. */
  messageRailIndexBySessionId: Record<string, CoworkMessageRailItem[]>;
  messageRailIndexLoadingBySessionId: Record<string, boolean>;
  /** Kept, so that they also reach a message that comes or is loaded later. */
  pendingMediaStatusUpdates: Record<string, RetainedMediaStatusUpdate[]>;

  contextUsageBySessionId: Record<string, CoworkContextUsage>;
  notifiedCompactionBySessionId: Record<string, number>;
  compactingSessionIds: string[];
  contextMaintenanceSessionIds: string[];
  /** Oldest first. */
  pendingPermissions: CoworkPendingPermission[];
  shownPermissionId: string | null;
  /** These do not open by themselves, because the user has minimised them. */
  minimizedPermissionIds: string[];
  /** Empty until the settings are loaded. */
  config: Partial<CoworkConfig & { openClawSessionPolicy: OpenClawSessionPolicy }>;

  draftPrompts: Record<string, string>;
  draftAttachments: Record<string, CoworkDraftAttachment[]>;
  draftSelectedTextSnippets: Record<string, CoworkSelectedTextSnippet[]>;
  draftBrowserAnnotationBatches: Record<string, BrowserAnnotationBatch[]>;
  draftKitIds: Record<string, string[]>;
  draftSkillIds: Record<string, string[]>;
  draftCollaborationModes: Record<string, CoworkCollaborationMode>;
  draftThinkingLevels: Record<string, ModelThinkingLevel>;

  mediaModels: unknown[];
  mediaSelection: CoworkMediaSelection | null;
}

/** What the user typed and has not sent. It outlives the page. */
export type KeptTexts = Pick<CoworkState, 'draftPrompts' | 'steerDrafts' | 'pendingSteers' | 'rejectedSteers'>;

export const initialCoworkState: CoworkState = {
  sessions: [],
  hasMoreSessions: false,
  currentSessionId: null,
  currentSession: null,
  sessionNavigationTargetId: null,
  isStreaming: false,
  remoteManaged: false,
  unreadSessionIds: [],
  isCoworkActive: false,
  pendingSteers: {},
  rejectedSteers: {},
  steerDrafts: {},
  btwThreadsBySessionId: {},
  planConfirmations: {},
  messageRailIndexBySessionId: {},
  messageRailIndexLoadingBySessionId: {},
  pendingMediaStatusUpdates: {},
  contextUsageBySessionId: {},
  notifiedCompactionBySessionId: {},
  compactingSessionIds: [],
  contextMaintenanceSessionIds: [],
  pendingPermissions: [],
  shownPermissionId: null,
  minimizedPermissionIds: [],
  config: {},
  draftPrompts: {},
  draftAttachments: {},
  draftSelectedTextSnippets: {},
  draftBrowserAnnotationBatches: {},
  draftKitIds: {},
  draftSkillIds: {},
  draftCollaborationModes: {},
  draftThinkingLevels: {},
  mediaModels: [],
  mediaSelection: null,
};
