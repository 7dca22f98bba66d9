/** A server in the form that the runtime expects. */
export type ResolvedMcpServer =
  | { name: string; transportType: 'stdio'; command: string; args: string[]; env: Record<string, string> }
  | { name: string; transportType: 'sse' | 'http'; url?: string; headers?: Record<string, string> };

/** A question of the agent, not validated yet. */
export interface AskUserRequest {
  requestId: string;
  sessionKey?: string;
  questions: unknown[];
  /** The command that runs if the user agrees. */
  command?: string;
}

export interface AskUserAnswer {
  behavior: 'allow' | 'deny';
  /** Maps the question to the answer. */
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
