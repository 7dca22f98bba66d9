import type { CronEvent } from './cron';
import type { RuntimeErrorMetadata } from './errors';
import type { RunStatus } from './sessions';
import type { AssistantMessage, TextBlock } from './transcript';

export type OpenClawApprovalDecision = 'allow-once' | 'allow-always' | 'deny';

/** In the state "error", the error's details are in the same record. */
export interface ChatEvent extends RuntimeErrorMetadata {
  runId: string;
  sessionKey: string;
  /** Other runtimes also send "delta". This one streams text in `agent` events. */
  state: 'final' | 'aborted' | 'error';
  /** The last assistant message, in the form that `chat.history` returns. */
  message?: AssistantMessage;
  /** "timeout" after the run's time limit. */
  stopReason?: string;
}

interface AgentEventOf<Stream extends string, Data> {
  runId: string;
  sessionKey: string;
  stream: Stream;
  data: Data;
}

export interface SnapshotData {
  /** All text of the current model call so far, not only what is new. */
  text: string;
  /** Counts the model calls of the run. */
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
  /** The run continues by itself after the decision. */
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
  cron: CronEvent;
  tick: { ts: number };
}

export type GatewayEvent = keyof GatewayEvents;

/** Sends the event to every client that subscribed to it. */
export type RaiseEvent = <Name extends GatewayEvent>(event: Name, payload: GatewayEvents[Name]) => void;
