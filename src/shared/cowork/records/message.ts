import type { KitReference, ResolvedKitCapabilities } from '../../kits/records';
import type { BrowserAnnotationBatch } from '../browserAnnotations/records';
import type {
  ContextCompactionMode,
  ContextCompactionStatus,
  CoworkErrorModelSource,
  CoworkMessageType,
  CoworkSystemMessageKind,
} from '../enums';
import type {
  CoworkImageAttachment,
  CoworkImageAttachmentPreview,
  CoworkSelectedTextSnippet,
  LocalMediaAttachment,
} from './attachments';

export interface CoworkMessage {
  id: string;
  type: CoworkMessageType;
  content: string;
  timestamp: number;
  metadata?: CoworkMessageMetadata;
}

/** Everything that writes messages adds fields here. Unknown fields are kept. */
export interface CoworkMessageMetadata {
  isStreaming?: boolean;
  isFinal?: boolean;
  isThinking?: boolean;
  isTimeout?: boolean;
  /** Marks the last message of a turn that the user stopped. */
  isStopped?: boolean;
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
  browserAnnotations?: BrowserAnnotationBatch[];

  [field: string]: unknown;
}

export interface CoworkMessageUsage {
  inputTokens?: number;
  outputTokens?: number;
  cacheReadTokens?: number;
}

/** Technical details of a failed run, with secrets removed. Never empty. */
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
  /** Absent if it is the message that was shown. */
  rawErrorMessage?: string;
  rawErrorPreview?: string;
}

/** One of the turn markers beside a conversation. */
export interface CoworkMessageRailItem {
  messageId: string;
  type: 'user' | 'assistant';
  /** Null if the window made the marker from a message it has already loaded. */
  sequence: number | null;
  /** Index of the message in the whole session, the oldest being 0. */
  messageOffset: number;
  timestamp: number;
  preview: string;
  contentLen: number;
}
