/*
 * Passes calls on to the runtime and emits the runtime's events again as its own, after updating
 * its records. Two maps carry the state: the engine each session was last recorded with, and the
 * session that owns each open permission request. Turns, operations that go through ask, and
 * events of work record a session; its completion, error, stop or deletion forgets it along with
 * its requests. Recorded sessions can be idle, so the list of active ones is checked against the
 * runtime too.
 */
import { EventEmitter } from 'node:events';
import type { CoworkContinueOptions, CoworkRouter, CoworkRuntime, CoworkTurnOptions } from '@main/cowork';
import type {
  CoworkPermissionResult,
  CoworkRuntimeEvent,
  CoworkRuntimeEvents,
  OpenClawSessionPatch,
} from '@shared/cowork/records';
import { emit } from './turns';

export type CoworkEngineId = 'openclaw';

/** The error of sessions whose turn was stopped because the user chose another engine. */
const ENGINE_SWITCHED_CODE = 'ENGINE_SWITCHED';

interface RouterDeps {
  getCurrentEngine(): CoworkEngineId;
  openclawRuntime: CoworkRuntime;
}

/** Events that only a session at work sends. */
const EVENTS_OF_WORK: CoworkRuntimeEvent[] = [
  'message',
  'messageUpdate',
  'btwResult',
  'contextUsageUpdate',
  'contextMaintenance',
];

/** Sends each request to the engine of its session, and forwards the events of all engines. */
export class CoworkEngineRouter extends EventEmitter<CoworkRuntimeEvents> implements CoworkRouter {
  private readonly runtime: CoworkRuntime;
  /**
   * An entry says that the session was seen since it was last forgotten, not that it is running.
   */
  private readonly sessionEngine = new Map<string, CoworkEngineId>();
  /** Session ids by the ids of open permission requests. */
  private readonly requestSession = new Map<string, string>();
  /**
   * Read anew before each turn and each operation that goes through ask; new entries of
   * sessionEngine get this value.
   */
  private currentEngine: CoworkEngineId;

  /**
   * Subscribes once to each event and keeps the listeners, so a second router on the same runtime
   * would forward everything as well.
   */
  constructor(private readonly deps: RouterDeps) {
    super();
    this.runtime = deps.openclawRuntime;
    this.currentEngine = deps.getCurrentEngine();
    // The first argument of each of these events is the session id.
    for (const name of EVENTS_OF_WORK) this.passOn(name, (...args) => this.record(args[0]));
    this.passOn('sessionStatus', (sessionId, status) => status === 'running' && this.record(sessionId));
    this.passOn('goalUpdate');
    this.passOn('sessionStopped');
    // The owner is stored before the event goes out. A listener that answers at once then finds
    // the entry and removes it; stored afterwards, it would stay behind as open.
    this.passOn('permissionRequest', (sessionId, { requestId }) => {
      this.record(sessionId);
      this.requestSession.set(requestId, sessionId);
    });
    this.passOn('permissionResolved', (_sessionId, requestId) => this.requestSession.delete(requestId));
    // The session is forgotten first, so listeners that ask for the active sessions no longer see
    // it.
    this.passOn('complete', sessionId => this.forget(sessionId));
    this.passOn('error', sessionId => this.forget(sessionId));
  }

  startSession(sessionId: string, prompt: string, options?: CoworkTurnOptions): Promise<void> {
    return this.run(sessionId, () => this.runtime.startSession(sessionId, prompt, options));
  }

  continueSession(sessionId: string, prompt: string, options?: CoworkContinueOptions): Promise<void> {
    return this.run(sessionId, () => this.runtime.continueSession(sessionId, prompt, options));
  }

  submitSteer(sessionId: string, text: string, clientSteerId: string) {
    return this.ask('submitSteer', 'Steer is', sessionId)(sessionId, text, clientSteerId);
  }

  submitBtw(sessionId: string, question: string, runId: string) {
    return this.ask('submitBtw', 'BTW side questions are', sessionId)(sessionId, question, runId);
  }

  abortBtw(sessionId: string, runId: string) {
    return this.ask('abortBtw', 'Stopping BTW side questions is', sessionId)(sessionId, runId);
  }

  runGoalCommand(sessionId: string, command: string, systemPrompt?: string) {
    return this.ask('runGoalCommand', 'Goal commands are', sessionId)(sessionId, command, systemPrompt);
  }

  patchSession(sessionId: string, patch: OpenClawSessionPatch) {
    return this.ask('patchSession', 'Session patch is', sessionId)(sessionId, patch);
  }

  compactContext(sessionId: string) {
    return this.ask('compactContext', 'Context compaction is', sessionId)(sessionId);
  }

  async getContextUsage(sessionId: string) {
    // Unlike the operations that go through ask, a runtime without this method gives null instead
    // of a rejection, and the session is not recorded.
    return (await this.runtime.getContextUsage?.(sessionId)) ?? null;
  }

  async getForkCompactionSummary(sessionId: string, beforeCreatedAt?: number) {
    return (await this.runtime.getForkCompactionSummary?.(sessionId, beforeCreatedAt)) ?? null;
  }

  async deleteSubagentSession(parentSessionId: string, runId: string) {
    return (await this.runtime.deleteSubagentSession?.(parentSessionId, runId)) ?? false;
  }

  stopSession(sessionId: string): void {
    this.runtime.stopSession(sessionId);
    // Forgetting comes last, so that events the runtime sends while it stops cannot leave a new
    // entry behind.
    this.forget(sessionId);
  }

  stopAllSessions(): void {
    this.runtime.stopAllSessions();
    this.sessionEngine.clear();
    this.requestSession.clear();
  }

  /** Unknown requests are passed on too, because the runtime ignores ids that are not its own. */
  respondToPermission(requestId: string, result: CoworkPermissionResult): void {
    this.runtime.respondToPermission(requestId, result);
    // With any other behavior the request stays open until it is resolved or its session is
    // forgotten.
    if (result.behavior === 'allow' || result.behavior === 'deny') this.requestSession.delete(requestId);
  }

  isSessionActive(sessionId: string): boolean {
    return this.runtime.isSessionActive(sessionId);
  }

  getActiveSessionIds(): string[] {
    return [...this.sessionEngine.keys()].filter(sessionId => this.isSessionActive(sessionId));
  }

  getSessionConfirmationMode(sessionId: string) {
    return this.runtime.getSessionConfirmationMode(sessionId);
  }

  onSessionDeleted(sessionId: string): void {
    this.forget(sessionId);
    this.runtime.onSessionDeleted?.(sessionId);
  }

  /** Stops running turns with an explanation, because they cannot move to another engine. */
  handleEngineConfigChanged(next: CoworkEngineId): void {
    if (next === this.currentEngine) return;
    this.currentEngine = next;
    // Read before the stop, which empties the map and would leave nobody to tell.
    const stopped = this.getActiveSessionIds();
    this.stopAllSessions();
    // These errors start here and not in the runtime, so they go straight to the router's own
    // listeners.
    for (const sessionId of stopped) emit(this, 'error', sessionId, ENGINE_SWITCHED_CODE);
  }

  /**
   * Records the session before the turn begins, so it can be listed while the promise is pending.
   * A rejection takes the entry back and reaches the caller unchanged; success leaves it, because
   * 'complete' or 'error' tells the end.
   */
  private async run(sessionId: string, turn: () => Promise<void>): Promise<void> {
    this.currentEngine = this.deps.getCurrentEngine();
    this.record(sessionId);
    try {
      await turn();
    } catch (error) {
      this.forget(sessionId);
      throw error;
    }
  }

  /** Returns the runtime's operation, or one that fails if the runtime has none. */
  private ask<Name extends keyof CoworkRuntime>(name: Name, what: string, sessionId: string) {
    this.currentEngine = this.deps.getCurrentEngine();
    this.record(sessionId);
    const operation = this.runtime[name];
    // Being async, it rejects instead of throwing at the call. The verb is part of the given
    // words: 'Steer is' becomes "Steer is not supported by engine: openclaw".
    const missing = async () => {
      throw new Error(`${what} not supported by engine: ${this.currentEngine}`);
    };
    // The method was read off the runtime as a plain value, so it has to be bound to keep its
    // receiver.
    return (operation?.bind(this.runtime) ?? missing) as NonNullable<CoworkRuntime[Name]>;
  }

  private passOn<Name extends CoworkRuntimeEvent>(
    name: Name,
    note: (...args: CoworkRuntimeEvents[Name]) => unknown = () => {},
  ): void {
    const listener = (...args: CoworkRuntimeEvents[Name]) => {
      note(...args);
      emit(this, name, ...args);
    };
    // The cast narrows the signature to this one event name, and call hands the runtime back as
    // the receiver.
    (this.runtime.on as (name: Name, listen: typeof listener) => unknown).call(this.runtime, name, listener);
  }

  private record(sessionId: string): void {
    // A session seen again after a change of engine moves to the new one, because the old value is
    // overwritten.
    this.sessionEngine.set(sessionId, this.currentEngine);
  }

  private forget(sessionId: string): void {
    this.sessionEngine.delete(sessionId);
    // Requests are keyed by their own id, so those of a session are found by a scan. A Map allows
    // deleting entries during the loop.
    for (const [requestId, owner] of this.requestSession) {
      if (owner === sessionId) this.requestSession.delete(requestId);
    }
  }
}
