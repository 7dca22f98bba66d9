/** The conversation as the runtime keeps it on disk and as `chat.history` gives it out. */

export interface TextBlock {
  type: 'text';
  text: string;
}

export interface ThinkingBlock {
  type: 'thinking';
  thinking: string;
}

export interface ToolCallBlock {
  type: 'toolCall';
  id: string;
  name: string;
  arguments: Record<string, unknown>;
}

/** An image lies in a file; its bytes are never part of a message. */
export interface ImageBlock {
  type: 'image';
  name: string;
  mimeType: string;
  path: string;
}

export type ContentBlock = TextBlock | ThinkingBlock | ToolCallBlock | ImageBlock;

export interface MessageUsage {
  /** Cached tokens included. */
  input: number;
  output: number;
  cacheRead: number;
  totalTokens: number;
}

export interface UserMessage {
  role: 'user';
  content: (TextBlock | ImageBlock)[];
  timestamp: number;
}

export interface AssistantMessage {
  role: 'assistant';
  content: (TextBlock | ThinkingBlock | ToolCallBlock)[];
  timestamp: number;
  usage?: MessageUsage;
  /** Full reference, `provider/model id`. */
  model?: string;
  stopReason?: string;
}

export interface ToolResultMessage {
  role: 'toolResult';
  content: (TextBlock | ImageBlock)[];
  timestamp: number;
  toolCallId: string;
  toolName: string;
  isError: boolean;
  details?: Record<string, unknown>;
}

export interface SystemMessage {
  role: 'system';
  content: TextBlock[];
  timestamp: number;
}

export type TranscriptMessage = UserMessage | AssistantMessage | ToolResultMessage | SystemMessage;

export const CompactionReason = {
  Context: 'context',
  Transcript: 'transcript',
  Overflow: 'overflow',
  Manual: 'manual',
} as const;
export type CompactionReason = (typeof CompactionReason)[keyof typeof CompactionReason];

export interface CompactionCheckpoint {
  checkpointId: string;
  createdAt: number;
  summary: string;
  reason: CompactionReason;
  tokensBefore: number;
  tokensAfter: number;
}

export const TRANSCRIPT_VERSION = 1;

/** One line of `<sessionId>.jsonl`. */
export type TranscriptLine =
  | { type: 'session'; version: number; sessionId: string; sessionKey: string; createdAt: number }
  | { type: 'message'; timestamp: string; message: TranscriptMessage }
  | ({ type: 'compaction' } & CompactionCheckpoint);

/** The whole text of the system message that stands in the history where a compaction was. */
export const COMPACTION_NOTICE = 'compaction';
