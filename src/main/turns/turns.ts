import type { EventEmitter } from 'node:events';
import type { MainBridge } from '@main/bridge';
import type { ConfirmationMode, CoworkStore } from '@main/cowork';
import type { OpenClawEngineManager } from '@main/engine';
import type { SessionHistorySync } from '@main/sync';
import type { CoworkContextUsage, CoworkRuntimeEvents } from '@shared/cowork/records';
import type { Approvals } from './approvals/approvals';
import type { ContinuityContext } from './context';
import type { ContextWindows } from './contextUsage';
import type { ErrorDetailOptions } from './errors/errorDetail';
import type { EventOrder } from './events/eventOrder';
import type { GatewayLink } from './link/gatewayLink';
import type { RpcHealth } from './link/rpcHealth';
import type { MessageThrottle } from './messages/throttle';
import type { SessionModelPatchState } from './model/modelSync';
import type { AbortedRun } from './run/abortRun';
import type { ActiveTurn } from './run/activeTurn';
import type { ClosedRuns } from './run/closedRuns';
import type { Lines } from './run/line';

/** What turns need of the agent runtime's supervisor. */
export type TurnEngine = Pick<
  OpenClawEngineManager,
  'startGateway' | 'getStatus' | 'onStatus' | 'getGatewayConnectionInfo' | 'getLastGatewayFailure' | 'getStateDir'
>;

export interface TurnServices {
  appVersion: string;
  bridge: Pick<MainBridge, 'publish'>;
  /** The full name of a model, as the runtime's configuration has it. */
  normalizeModelRef(reference: string): string;
  /** Whose model it is that has failed. */
  resolveModelSource?: ErrorDetailOptions['resolveModelSource'];
  /** Whether the account's quota was refused just before; asking forgets it. */
  consumeRecentQuotaError?(): boolean;
  /** Called after each handshake with the gateway. */
  onGatewayClientReady?(): void;
}

/** What is remembered of a session between its turns. It goes with the session. */
export interface SessionMemory {
  /** The token of the turn that came last: whoever holds an older one has lost the session. */
  latestTurnToken?: number;
  /** When the user stopped the session; until the next turn. */
  stoppedAt?: number;
  /** The user stopped a running turn: late events must not bring it back. */
  manuallyStopped?: boolean;
  confirmationMode?: ConfirmationMode;
  /** The system prompt that the runtime knows. */
  lastSystemPrompt?: string;
  /** The runtime's own record of the session. */
  transcriptPath?: string;
  /** The runtime was asked whether it has a history of the session. */
  bridged?: boolean;
  modelPatch?: SessionModelPatchState;
  modelPatchQueue?: Promise<unknown>;
  contextUsageInFlight?: Promise<CoworkContextUsage | null>;
}

/** What the modules over the turns share. Each of them holds one feature; the adapter only hands calls on. */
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
  closedRuns: ClosedRuns;
  /** Runs that ended here while no link stood, by their ids. The runtime hears of it at the next one. */
  unheardAborts: Map<string, AbortedRun>;
  eventOrder: EventOrder;
  contextWindows: ContextWindows;
  activeTurns: Map<string, ActiveTurn>;
  sessions: Map<string, SessionMemory>;
  sessionIdBySessionKey: Map<string, string>;
  sessionIdByRunId: Map<string, string>;
  lastTurnToken: number;
}

export function memoryOf(turns: Turns, sessionId: string): SessionMemory {
  let memory = turns.sessions.get(sessionId);
  if (!memory) {
    memory = {};
    turns.sessions.set(sessionId, memory);
  }
  return memory;
}

/** Whether the turn is still the one at work in its session. */
export const isCurrentTurn = (turns: Turns, turn: ActiveTurn) =>
  turns.activeTurns.get(turn.sessionId)?.turnToken === turn.turnToken;

/** Tells the listeners. What one of them throws is its own affair: the turn goes on. */
export function emit<Name extends keyof CoworkRuntimeEvents>(
  events: EventEmitter<CoworkRuntimeEvents>,
  name: Name,
  ...args: CoworkRuntimeEvents[Name]
): void {
  // Node throws an "error" that nobody listens to.
  if (events.listenerCount(name) === 0) return;
  try {
    (events.emit as (name: Name, ...args: CoworkRuntimeEvents[Name]) => boolean).call(events, name, ...args);
  } catch (error) {
    console.error(`[OpenClawRuntime] a listener of "${name}" failed:`, error);
  }
}

/** A failed write in an event handler or timer must not end the program. */
export function guarded(what: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error(`[OpenClawRuntime] ${what} failed:`, error);
  }
}

/** Acts for the turn later, unless it has ended by then. */
export function laterInTurn(turns: Turns, turn: ActiveTurn, delayMs: number, what: string, work: () => void) {
  return setTimeout(() => {
    if (isCurrentTurn(turns, turn)) guarded(what, work);
  }, delayMs);
}
