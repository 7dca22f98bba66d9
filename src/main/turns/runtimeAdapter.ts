/*
 * Gives the app one object through which sessions are started, steered, stopped and looked up in
 * the agent runtime. The constructor builds a single Turns object, and the public methods work
 * through it, so state is shared there and not in fields of the adapter. Commands go down this
 * way, while gateway frames come in through the link's onEvent and results leave as events emitted
 * on the adapter. The services reach one another through callbacks that read Turns when they are
 * called, so gather has to finish before one of them runs.
 */
import { EventEmitter } from 'node:events';
import type { CoworkContinueOptions, CoworkRuntime, CoworkStore, CoworkTurnOptions } from '@main/cowork';
import {
  createSessionHistorySync,
  OpenClawTurnHistorySync,
  SubagentSessionMaterializer,
  SubagentTracker,
} from '@main/sync';
import type { CoworkPermissionResult, CoworkRuntimeEvents, OpenClawSessionPatch } from '@shared/cowork/records';
import { OpenClawEnginePhase } from '@shared/openclawEngine/records';
import { Approvals } from './approvals/approvals';
import { compactContext, getForkCompactionSummary } from './compaction';
import { createContinuityContext } from './context/continuityContext';
import { createContextWindows, getContextUsage } from './contextUsage';
import { dispatchAgentEvent } from './events/agent';
import { handleGatewayEvent } from './events/dispatch';
import { EventOrder } from './events/eventOrder';
import { runGoalCommand, turnEndedForGoal } from './goals/pursuit';
import { handleIncrementalBackfillHistory, requestTurnHistory } from './history/toolBackfill';
import { bringInJobRuns, lookForJobRuns } from './jobs/jobRuns';
import { GatewayLink } from './link/gatewayLink';
import { linkLost, linkResumed, linkStopped } from './link/linkChanges';
import { RpcHealth } from './link/rpcHealth';
import { isStreamingRow } from './messages/rows';
import { MessageThrottle } from './messages/throttle';
import { patchSession } from './model/sessionPatch';
import { repeatUnheardAborts } from './run/abortRun';
import { ClosedRuns } from './run/closedRuns';
import { deleteSession, stopAllSessions, stopSession } from './run/endTurn';
import { Lines } from './run/line';
import { runTurn } from './run/runTurn';
import { isManualStopSuppressed, isSessionInStopCooldown } from './run/turnOfEvent';
import { notifySessionsChanged } from './sessions/broadcasts';
import { getSessionKeysForSession, rememberSessionKey, resolveSessionIdBySessionKey } from './sessions/sessionKeys';
import { SideQuestions } from './sideQuestions/pending';
import { abortBtw, submitBtw } from './sideQuestions/requests';
import { submitSteer } from './steer';
import { reconcileThinking } from './thinking/reconcile';
import { emit, type TurnEngine, type TurnServices, type Turns } from './turns';

/** Runs the turns of all sessions in the agent runtime. It only delegates to the modules beside it. */
export class OpenClawRuntimeAdapter extends EventEmitter<CoworkRuntimeEvents> implements CoworkRuntime {
  /**
   * Holds the maps of turns, sessions, keys and runs together with the services. The closures made
   * in gather keep this very object, so it has to be changed in place; a replacement would split
   * the state in two.
   */
  private readonly turns: Turns;

  constructor(store: CoworkStore, engine: TurnEngine, services: TurnServices) {
    super();
    // Has to follow super(), because gather stores this adapter as the emitter of events.
    this.turns = this.gather(store, engine, services);
    // Connects early, so that the first prompt after a start of the gateway does not wait for the handshake.
    engine.onStatus(({ phase }) => {
      // The empty catch keeps a failed early connection from becoming an unhandled rejection.
      if (phase === OpenClawEnginePhase.Running) this.connectGatewayIfNeeded().catch(() => {});
    });
  }

  startSession(sessionId: string, prompt: string, options?: CoworkTurnOptions): Promise<void> {
    return runTurn(this.turns, sessionId, prompt, options);
  }

  /**
   * Takes the same path as startSession. runTurn gets no sign of which of the two was called.
   */
  continueSession(sessionId: string, prompt: string, options?: CoworkContinueOptions): Promise<void> {
    return runTurn(this.turns, sessionId, prompt, options);
  }

  submitSteer(sessionId: string, text: string, clientSteerId: string) {
    return submitSteer(this.turns, sessionId, text, clientSteerId);
  }

  submitBtw(sessionId: string, question: string, runId: string) {
    return submitBtw(this.turns, sessionId, question, runId);
  }

  abortBtw(sessionId: string, runId: string) {
    return abortBtw(this.turns, sessionId, runId);
  }

  runGoalCommand(sessionId: string, command: string, systemPrompt?: string) {
    return runGoalCommand(this.turns, sessionId, command, systemPrompt);
  }

  patchSession(sessionId: string, patch: OpenClawSessionPatch) {
    return patchSession(this.turns, sessionId, patch);
  }

  compactContext(sessionId: string) {
    return compactContext(this.turns, sessionId);
  }

  getForkCompactionSummary(sessionId: string, beforeCreatedAt?: number) {
    return getForkCompactionSummary(this.turns, sessionId, beforeCreatedAt);
  }

  getContextUsage(sessionId: string) {
    return getContextUsage(this.turns, sessionId);
  }

  stopSession(sessionId: string): void {
    stopSession(this.turns, sessionId);
  }

  stopAllSessions(): void {
    stopAllSessions(this.turns);
  }

  respondToPermission(requestId: string, result: CoworkPermissionResult): void {
    this.turns.approvals.respondToPermission(requestId, result);
  }

  isSessionActive(sessionId: string): boolean {
    // Asks the lines and not activeTurns, because openTurn enters the line before it records the
    // turn. A check of activeTurns would miss a turn that is still starting.
    return this.turns.lines.has(sessionId);
  }

  /** Returns the sessions whose turn is starting or running. */
  getActiveSessionIds(): string[] {
    return this.turns.lines.sessionIds;
  }

  hasHeartbeat(): boolean {
    // Heartbeats are kept in a set, so this turns false only when the last one has been removed.
    return this.turns.heartbeats.size > 0;
  }

  getSessionConfirmationMode(sessionId: string) {
    // Gives undefined for a session that has no memory entry yet.
    return this.turns.sessions.get(sessionId)?.confirmationMode;
  }

  onSessionDeleted(sessionId: string): void {
    deleteSession(this.turns, sessionId);
  }

  getSubTaskHistory(parentSessionId: string, runId: string, sessionKey?: string) {
    return this.turns.subagents.getSubTaskHistory(parentSessionId, runId, sessionKey);
  }

  listSubagentRuns(parentSessionId: string) {
    return this.turns.subagents.listSubagentRuns(parentSessionId);
  }

  listSubagentRunsByAgent(agentId: string, limit: number, offset: number) {
    return this.turns.subagents.listSubagentRunsByAgent(agentId, limit, offset);
  }

  async deleteSubagentSession(parentSessionId: string, runId: string): Promise<boolean> {
    return this.turns.subagents.deleteSubagentRun(parentSessionId, runId);
  }

  getSessionKeysForSession(sessionId: string): string[] {
    return getSessionKeysForSession(this.turns, sessionId);
  }

  getGatewayClient() {
    return this.turns.link.getGatewayClient();
  }

  /** Starts the gateway if necessary and connects to it. */
  ensureReady(): Promise<void> {
    return this.turns.link.ensureGatewayClientReady();
  }

  connectGatewayIfNeeded(): Promise<void> {
    return this.turns.link.connectGatewayIfNeeded();
  }

  /** Returns a client if the gateway is running, and never starts it. */
  async ensureGatewayRpcClient() {
    // Has to come before ensureReady, which would start a stopped gateway. In any phase but
    // Running the caller gets null and must be ready for it.
    if (this.getEngineStatusSnapshot().phase !== OpenClawEnginePhase.Running) return null;
    await this.ensureReady();
    return this.getGatewayClient();
  }

  disconnectGatewayClient(): void {
    this.turns.link.disconnectGatewayClient();
  }

  onSystemResume(): void {
    this.turns.link.onSystemResume();
  }

  getEngineStatusSnapshot() {
    return this.turns.engine.getStatus();
  }

  /**
   * Builds the services and the shared state in one literal. Many callbacks name turns before that
   * constant is assigned, which works because they read it only when called. A service whose
   * constructor called such a callback at once would hit a ReferenceError.
   */
  private gather(store: CoworkStore, engine: TurnEngine, services: TurnServices): Turns {
    // Makes a forwarder for one event name and ties the argument types to that name. For example,
    // tell('complete') gives a function that emits 'complete' on this adapter with the arguments
    // it receives.
    const tell =
      <Name extends keyof CoworkRuntimeEvents>(name: Name) =>
      (...args: CoworkRuntimeEvents[Name]) =>
        emit(this, name, ...args);
    // Looks the client up on each call, so that the services given this function need not hold on
    // to a client of an earlier connection.
    const getGatewayClient = () => turns.link.getGatewayClient();
    const isSessionActive = (sessionId: string) => turns.lines.has(sessionId);
    // Built ahead of the literal because two places need the same instance: the tracker, as its
    // materializer, and Turns itself.
    const childSessions = new SubagentSessionMaterializer({
      store,
      rememberSessionKey: (sessionId, key) => rememberSessionKey(turns, sessionId, key),
      notifySessionsChanged: sessionId => notifySessionsChanged(turns, sessionId),
      emitSessionStatus: tell('sessionStatus'),
      emitComplete: tell('complete'),
      emitError: tell('error'),
      // Reads the map that rememberSessionKey fills, so a key remembered for a child session is
      // found without asking the store. Cron keys are not put into that map and are looked up
      // anew.
      resolveSessionIdBySessionKey: key => resolveSessionIdBySessionKey(turns, key),
      syncSessionHistory: (sessionId, key) => turns.historySync.syncSessionHistoryFromGateway(sessionId, key),
    });
    const turns: Turns = {
      store,
      engine,
      services,
      events: this,
      link: new GatewayLink({
        engine,
        clientVersion: services.appVersion,
        onEvent: frame => handleGatewayEvent(turns, frame),
        onLost: reason => linkLost(turns, reason),
        onResumed: () => linkResumed(turns),
        // The two void calls go on in the background, so onGatewayClientReady is told without
        // waiting for the transcripts or the job runs.
        onReady: () => {
          turns.rpcHealth.reset();
          repeatUnheardAborts(turns);
          void turns.historySync.deleteGatewaySessionTranscripts([]);
          void lookForJobRuns(turns);
          services.onGatewayClientReady?.();
        },
        onStopped: () => linkStopped(turns),
      }),
      rpcHealth: new RpcHealth(),
      lines: new Lines(),
      throttle: new MessageThrottle({
        store,
        emitMessageUpdate: tell('messageUpdate'),
        isStreaming: (sessionId, messageId) => isStreamingRow(turns, sessionId, messageId),
      }),
      approvals: new Approvals({
        getGatewayClient,
        isSessionActive,
        // Gives null for a blank key or one that leads to no local session, so approvals cannot
        // count on an id.
        resolveSessionId: key => resolveSessionIdBySessionKey(turns, key),
        // More than a check: once the cooldown of 10,000 ms is over it also clears the mark of the
        // stop. After a stop at 5,000 it gives true at 14,999 and false at 15,000.
        isSessionInStopCooldown: sessionId => isSessionInStopCooldown(turns, sessionId),
        // Has no time limit, unlike the cooldown, but covers managed keys only. Another kind of
        // key gives false even if the user stopped the session.
        isManualStopSuppressed: (sessionId, key) => isManualStopSuppressed(turns, sessionId, key),
        sessionExists: sessionId => store.getSession(sessionId, 0) !== null,
        // Goes through the public method, so a continuation from an approval takes the same
        // runTurn path as a prompt of the user.
        continueSession: (sessionId, prompt) => this.continueSession(sessionId, prompt),
        emitPermissionRequest: tell('permissionRequest'),
        emitPermissionResolved: tell('permissionResolved'),
        emitError: tell('error'),
      }),
      continuity: createContinuityContext(store),
      historySync: createSessionHistorySync(store, {
        getGatewayClient,
        isSessionActive,
        emitMessage: tell('message'),
        emitMessageUpdate: tell('messageUpdate'),
        notifySessionsChanged: sessionId => notifySessionsChanged(turns, sessionId),
      }),
      subagents: new SubagentTracker({
        runs: services.subagentRuns,
        messages: services.subagentMessages,
        getGatewayClient,
        materializer: childSessions,
        // The promise is dropped, so the tracker neither waits for the deletion nor learns how it
        // went.
        deleteLater: keys => void turns.historySync.deleteGatewaySessionTranscripts(keys),
      }),
      childSessions,
      turnHistory: new OpenClawTurnHistorySync({
        // Gives undefined for a session without an open turn, which includes one that has entered
        // its line but has no ActiveTurn yet.
        getTurn: sessionId => turns.activeTurns.get(sessionId),
        requestHistory: (sessionKey, limit) => requestTurnHistory(turns, sessionKey, limit),
        handleThinkingHistory(sessionId, history) {
          const turn = turns.activeTurns.get(sessionId);
          // The history comes with a session id only, and the turn may have ended by then. Such a
          // late history is dropped.
          if (turn) reconcileThinking(turns, turn, history, false);
        },
        // Passes the session id on as it is, so the handler has to find the turn itself.
        handleBackfillHistory: (sessionId, history) => handleIncrementalBackfillHistory(turns, sessionId, history),
      }),
      sideQuestions: new SideQuestions(),
      closedRuns: new ClosedRuns(),
      unheardAborts: new Map(),
      eventOrder: new EventOrder((turn, event) => dispatchAgentEvent(turns, turn, event)),
      contextWindows: createContextWindows(),
      activeTurns: new Map(),
      sessions: new Map(),
      sessionIdBySessionKey: new Map(),
      sessionIdByRunId: new Map(),
      jobRuns: new Map(),
      heartbeats: new Set(),
      lastTurnToken: 0,
      // The goal hears of the end and its status first. The job runs are then brought in in the
      // background, and the caller does not wait for them.
      afterTurn(sessionId, status) {
        turnEndedForGoal(turns, sessionId, status);
        void bringInJobRuns(turns, sessionId);
      },
    };
    return turns;
  }
}
