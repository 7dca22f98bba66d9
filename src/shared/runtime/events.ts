import type { RuntimeErrorMetadata } from './errors';
import type { RunStatus } from './sessions';
import type { AssistantMessage, TextBlock } from './transcript';

export type OpenClawApprovalDecision = 'allow-once' | 'allow-always' | 'deny';

/** Error metadata stands beside `errorMessage` when the state is "error". */
export interface ChatEvent extends RuntimeErrorMetadata {
  runId: string;
  sessionKey: string;
  /** Other runtimes also send "delta"; this one streams text as `agent` events only. */
  state: 'final' | 'aborted' | 'error';
  /** The last assistant message as `chat.history` gives it. */
  message?: AssistantMessage;
  /** "timeout" when the run's time limit ended it. */
  stopReason?: string;
}

interface AgentEventOf<Stream extends string, Data> {
  runId: string;
  sessionKey: string;
  stream: Stream;
  data: Data;
}

export interface SnapshotData {
  /** Everything that the current model call has said, or thought, so far. */
  text: string;
  /** Number of the model call in the run. */
  call: number;
}

export interface ToolEventData {
  call: number;
  phase: 'start' | 'update' | 'result';
  toolCallId: string;
  name: string;
  args?: Record<string, unknown>;
  result?: { content: TextBlock[]; details?: Record<string, unknown> };
  isError?: boolean;
}

export type AgentEvent =
  | AgentEventOf<'assistant', SnapshotData>
  | AgentEventOf<'thinking', SnapshotData>
  | AgentEventOf<'tool', ToolEventData>
  | AgentEventOf<'lifecycle', { phase: 'start' | 'end' }>
  | AgentEventOf<'compaction', { phase: 'start' } | { phase: 'end'; completed: boolean; willRetry: false }>;

export interface SideResultEvent {
  kind: 'btw';
  runId: string;
  sessionKey: string;
  agentId: string;
  question: string;
  text: string;
  isError?: boolean;
  ts: number;
}

export interface SessionsChangedEvent {
  sessionKey: string;
  phase: 'start' | 'end' | 'error';
  runId: string;
  status: RunStatus;
}

export interface ExecApprovalRequest {
  sessionKey: string;
  command: string;
  cwd: string;
  host: 'gateway';
  security: string;
  ask: string;
  agentId: string;
  /** The run waits for the decision and goes on with it by itself. */
  blocking: true;
}

/** Every event that the gateway raises, with its payload. */
export interface GatewayEvents {
  chat: ChatEvent;
  agent: AgentEvent;
  'chat.side_result': SideResultEvent;
  'sessions.changed': SessionsChangedEvent;
  'exec.approval.requested': { id: string; request: ExecApprovalRequest };
  'exec.approval.resolved': { id: string };
  'plugin.approval.requested': { id: string; request: Record<string, unknown> };
  'plugin.approval.resolved': { id: string };
  tick: { ts: number };
}

export type GatewayEvent = keyof GatewayEvents;

/** Hands one event to every client that should have it. */
export type RaiseEvent = <Name extends GatewayEvent>(event: Name, payload: GatewayEvents[Name]) => void;
