import type { Helpers } from '../helpers/Helpers';

/** What a tool knows about its run. */
export interface ToolContext {
  sessionKey: string;
  /** The session in which the user sees the work. For a helper, this is the session it works for. */
  taskKey: string;
  agentId: string;
  runId: string;
  /** The scheduled job that the run works for. */
  jobId?: string;
  toolCallId: string;
  /** The run's working directory. */
  cwd: string;
  /** Whether the run must not change anything. */
  readOnly: boolean;
  /** Aborted when the run is stopped. */
  stopped: AbortSignal;
  /** Aborted when the user adds a message. A tool that only waits should return then. */
  steered: AbortSignal;
  helpers: Helpers;
  /** Whether the model accepts images. */
  seesImages: boolean;
  /** Reports the whole output so far. It is shortened and throttled for the clients. */
  update(text: string): void;
}

export type ToolContent =
  { type: 'text'; text: string } | { type: 'image'; name: string; mimeType: string; data: Uint8Array };

export interface ToolResult {
  content: ToolContent[];
  details?: Record<string, unknown>;
  isError?: boolean;
  /** Called after the result has been stored and sent. */
  afterwards?(): void;
}

export interface Tool {
  name: string;
  description: string;
  /** JSON Schema of the input, which is validated before `run` is called. */
  parameters: Record<string, unknown>;
  /** Whether neighbouring calls can run in parallel. */
  sideBySide?: boolean;
  /** Whether an outside tool says of itself that it changes something. Not run if the run must not change anything. */
  changes?: boolean;
  run(input: any, context: ToolContext): Promise<ToolResult>;
}
