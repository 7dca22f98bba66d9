/** The conversation as it is stored on disk and returned by `chat.history`. */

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
  /**
   * A tool result refers to its call by this id, in `toolCallId`.
   */
  id: string;
  name: string;
  arguments: Record<string, unknown>;
}

/** Images are stored in files, so messages stay small. */
export interface ImageBlock {
  type: 'image';
  name: string;
  mimeType: string;
  path: string;
}

/**
 * Checking `type` narrows a block. Messages allow only part of this union: assistant messages hold
 * no images, and system messages hold only text.
 */
export type ContentBlock = TextBlock | ThinkingBlock | ToolCallBlock | ImageBlock;

/**
 * `cacheRead` is a part of `input`, so adding the two counts cached tokens twice. With `input`
 * 1000 and `cacheRead` 800, 200 input tokens did not come from the cache.
 */
export interface MessageUsage {
  /** Including cached tokens. */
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
  /** `<provider>/<model>`. */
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
/**
 * Derived from the object above, so a reason added there is also allowed here. Without `as const`
 * this would widen to `string`.
 */
export type CompactionReason = (typeof CompactionReason)[keyof typeof CompactionReason];

export interface CompactionCheckpoint {
  checkpointId: string;
  createdAt: number;
  /**
   * Session rows and entries omit this field from their latest checkpoint. The
   * `sessions.compaction` requests return it.
   */
  summary: string;
  reason: CompactionReason;
  tokensBefore: number;
  tokensAfter: number;
}

/**
 * The `session` line types its version as any number, so the compiler does not compare it with
 * this one.
 */
export const TRANSCRIPT_VERSION = 1;

/** One line of `<sessionId>.jsonl`. */
export type TranscriptLine =
  | { type: 'session'; version: number; sessionId: string; sessionKey: string; createdAt: number }
  | { type: 'message'; timestamp: string; message: TranscriptMessage }
  | ({ type: 'compaction' } & CompactionCheckpoint);

/** The text of the system message that marks a compaction in the history. */
export const COMPACTION_NOTICE = 'compaction';
