/** One MCP server as the agent runtime can start or reach it. */
export type ResolvedMcpServer =
  | { name: string; transportType: 'stdio'; command: string; args: string[]; env: Record<string, string> }
  | { name: string; transportType: 'sse' | 'http'; url?: string; headers?: Record<string, string> };

/** A question of the agent, as it came: the window checks its parts. */
export interface AskUserRequest {
  requestId: string;
  sessionKey?: string;
  questions: unknown[];
  /** What the agent wants to run once the user agrees. */
  command?: string;
}

export interface AskUserAnswer {
  behavior: 'allow' | 'deny';
  /** Question text to answer text. */
  answers?: Record<string, string>;
}

export interface MediaGenerationToolRequest {
  tool: string;
  args?: Record<string, unknown>;
  context: { sessionKey: string; toolCallId?: string };
}

export interface MediaGenerationToolResult {
  content: { type: string; text?: string; [name: string]: unknown }[];
  isError?: boolean;
  details?: Record<string, unknown>;
}

export type MediaGenerationHandler = (request: MediaGenerationToolRequest) => Promise<MediaGenerationToolResult>;
