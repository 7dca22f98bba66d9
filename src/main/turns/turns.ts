import type { EventEmitter } from 'node:events';
import type { MainBridge } from '@main/bridge';
import type { BrowserAnnotationAssetStore } from '@main/browser';
import type { ConfirmationMode, CoworkStore } from '@main/cowork';
import type { OpenClawEngineManager } from '@main/engine';
import type { ScheduledJobs } from '@main/scheduledTasks/types';
import type {
  OpenClawTurnHistorySync,
  SessionHistorySync,
  SubagentMessageStore,
  SubagentRunStore,
  SubagentSessionMaterializer,
  SubagentTracker,
} from '@main/sync';
import type { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkContextUsage, CoworkRuntimeEvents } from '@shared/cowork/records';
import type { Approvals } from './approvals/approvals';
import type { ContinuityContext } from './context/continuityContext';
import type { ContextWindows } from './contextUsage';
import type { ErrorDetailOptions } from './errors/errorDetail';
import type { EventOrder } from './events/eventOrder';
import type { PendingGoalContinuation } from './goals/pursuit';
import type { JobRun } from './jobs/jobRuns';
import type { GatewayLink } from './link/gatewayLink';
import type { RpcHealth } from './link/rpcHealth';
import type { MessageThrottle } from './messages/throttle';
import type { SessionModelPatchState } from './model/modelSync';
import type { AbortedRun } from './run/abortRun';
import type { ActiveTurn } from './run/activeTurn';
import type { ClosedRuns } from './run/closedRuns';
import type { Lines } from './run/line';
import type { SideQuestions } from './sideQuestions/pending';

/** The part of the runtime's supervisor that turns use. */
export type TurnEngine = Pick<
  OpenClawEngineManager,
  'startGateway' | 'getStatus' | 'onStatus' | 'getGatewayConnectionInfo' | 'getLastGatewayFailure' | 'getStateDir'
>;

export interface TurnServices {
  appVersion: string;
  /** Where the runs of helpers are recorded, with their conversations. */
  subagentRuns: SubagentRunStore;
  subagentMessages: SubagentMessageStore;
  /** Pictures of the pages that the user annotated. */
  screenshots: Pick<BrowserAnnotationAssetStore, 'read'>;
  bridge: Pick<MainBridge, 'publish'>;
  /** Returns the full name of a model, as the runtime's configuration has it. */
  normalizeModelRef(reference: string): string;
  /** Returns where a provider's models come from, for the details of an error. */
  resolveModelSource?: ErrorDetailOptions['resolveModelSource'];
  /** Returns whether a request was refused for the account's quota just before, and resets that. */
  consumeRecentQuotaError?(): boolean;
  /** Names the session of the running turn to the proxy for models, or null after any turn. */
  setCoworkProxySessionId?(sessionId: string | null): void;
  getScheduledJobs(): ScheduledJobs;
  /** Returns the working directory of an agent's sessions. */
  getDefaultCwd(agentId: string): string;
  /** Called after each handshake with the gateway. */
  onGatewayClientReady?(): void;
}

/** What is kept of a session between its turns, until the session is deleted. */
export interface SessionMemory {
  /** Token of the newest turn. A turn with an older one no longer owns the session. */
  latestTurnToken?: number;
  /** When the user stopped the session. Cleared by the next turn. */
  stoppedAt?: number;
  /** The runtime's key of the scheduled job that has its runs here. Known once the session was stopped. */
  jobKey?: string;
  /** True after the user stopped a running turn, so that late events do not reopen it. */
  manuallyStopped?: boolean;
  confirmationMode?: ConfirmationMode;
  /** The system prompt that was sent last. */
  lastSystemPrompt?: string;
  /** Path of the runtime's transcript. */
  transcriptPath?: string;
  /** When the runtime was last seen to have the conversation. */
  knownToRuntimeAt?: number;
  modelPatch?: SessionModelPatchState;
  modelPatchQueue?: Promise<unknown>;
  /** The goal as the windows know it. */
  goalSnapshot?: string;
  goalContinuation?: PendingGoalContinuation;
  contextUsageInFlight?: Promise<CoworkContextUsage | null>;
}

/** The state that all modules of this folder share. Each module holds one feature. */
export interface Turns {
  store: CoworkStore;
  engine: TurnEngine;
  services: TurnServices;
  events: EventEmitter<CoworkRuntimeEvents>;
  link: GatewayLink;
  rpcHealth: RpcHealth;
  lines: Lines;
  throttle: MessageThrottle;
  approvals: Approvals;
  continuity: ContinuityContext;
  historySync: SessionHistorySync;
  turnHistory: OpenClawTurnHistorySync;
  subagents: SubagentTracker;
  childSessions: SubagentSessionMaterializer;
  sideQuestions: SideQuestions;
  closedRuns: ClosedRuns;
  /** Runs that ended here while the link was down, by id. They are aborted when it is back. */
  unheardAborts: Map<string, AbortedRun>;
  eventOrder: EventOrder;
  contextWindows: ContextWindows;
  activeTurns: Map<string, ActiveTurn>;
  sessions: Map<string, SessionMemory>;
  sessionIdBySessionKey: Map<string, string>;
  sessionIdByRunId: Map<string, string>;
  /** By the session key of the run. */
  jobRuns: Map<string, JobRun>;
  /** The ids of the runs that are an agent's heartbeat. */
  heartbeats: Set<string>;
  lastTurnToken: number;
  /** Called when a turn has ended and its session is free. */
  afterTurn(sessionId: string, status: CoworkSessionStatus): void;
}

export function memoryOf(turns: Turns, sessionId: string): SessionMemory {
  let memory = turns.sessions.get(sessionId);
  if (!memory) {
    memory = {};
    turns.sessions.set(sessionId, memory);
  }
  return memory;
}

/** Returns whether the turn is still open. Its session may have a newer one meanwhile. */
export const isCurrentTurn = (turns: Turns, turn: ActiveTurn) =>
  turns.activeTurns.get(turn.sessionId)?.turnToken === turn.turnToken;

/** Emits an event. A listener that throws does not stop the turn. */
export function emit<Name extends keyof CoworkRuntimeEvents>(
  events: EventEmitter<CoworkRuntimeEvents>,
  name: Name,
  ...args: CoworkRuntimeEvents[Name]
): void {
  // Node throws if an "error" event has no listener.
  if (events.listenerCount(name) === 0) return;
  try {
    (events.emit as (name: Name, ...args: CoworkRuntimeEvents[Name]) => boolean).call(events, name, ...args);
  } catch (error) {
    console.error(`[OpenClawRuntime] a listener of "${name}" failed:`, error);
  }
}

/** Logs what `work` throws. In an event handler or timer it would end the program. */
export function guarded(what: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error(`[OpenClawRuntime] ${what} failed:`, error);
  }
}

/** Runs `work` after a delay, unless the turn has ended by then. */
export function laterInTurn(turns: Turns, turn: ActiveTurn, delayMs: number, what: string, work: () => void) {
  return setTimeout(() => {
    if (isCurrentTurn(turns, turn)) guarded(what, work);
  }, delayMs);
}
