import type { Helpers } from '../helpers/Helpers';

/** What a tool may use of the run that called it. */
export interface ToolContext {
  sessionKey: string;
  /** The session in which the user sees the work: for a helper, that of the agent which it helps. */
  taskKey: string;
  agentId: string;
  runId: string;
  toolCallId: string;
  /** The run's directory: relative paths start here. */
  cwd: string;
  /** The run may only look, not change anything. */
  readOnly: boolean;
  /** Aborted when the run is stopped. */
  stopped: AbortSignal;
  /** Aborted when the user has added something to the run: a tool that only waits should come back. */
  steered: AbortSignal;
  helpers: Helpers;
  /** Whether the model can look at images. */
  seesImages: boolean;
  /** Reports the output so far, whole; the run bounds and throttles it. */
  update(text: string): void;
}

export type ToolContent =
  { type: 'text'; text: string } | { type: 'image'; name: string; mimeType: string; data: Uint8Array };

export interface ToolResult {
  content: ToolContent[];
  details?: Record<string, unknown>;
  isError?: boolean;
  /** Called when the result is written down and everybody has heard of it. */
  afterwards?(): void;
}

export interface Tool {
  name: string;
  description: string;
  /** JSON Schema of the input. The run has checked the input against it before `run` is called. */
  parameters: Record<string, unknown>;
  /** Neighbouring calls of such tools run together; all others one after another. */
  sideBySide?: boolean;
  run(input: any, context: ToolContext): Promise<ToolResult>;
}
