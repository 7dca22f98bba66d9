/*
 * Follows helper runs from the tool call to their end, in memory and in the database. A call is
 * first held as pending; its result then inserts a row or takes up one from an earlier process,
 * and may create a session in the sidebar. Later events carry a session key, which is resolved to
 * a run and changes its status. Status in memory takes precedence over the row, and its absence
 * tells that this process has not followed the run. Each change of status also drops the cached
 * conversation.
 */
import { randomUUID } from 'node:crypto';
import type { CoworkMessage } from '@shared/cowork/records';
import { isSubagentSessionKey, parseAgentIdFromSubagentSessionKey } from '@shared/cowork/sessionKeys';
import type { SubagentRun, SubagentRunOfAgent, SubagentRunStatus, SubagentRunSummary } from '@shared/cowork/subagents';
import { hasText } from '@shared/cowork/text';
import { isRecord, parseJson } from '@shared/json';
import type { GatewayClientLike } from '@shared/runtime';
import type { SubagentChildSessionParams, SubagentSessionMaterializer } from './childSessions';
import { GatewaySessionDeletes } from './gatewayDeletes';
import { SubagentRunHistory } from './runHistory';
import type { SubagentMessageStore } from './subagentMessageStore';
import type { SubagentRunStore } from './subagentRunStore';

type Fields = Record<string, unknown>;

export interface SubagentTrackerDeps {
  runs: SubagentRunStore;
  messages: SubagentMessageStore;
  getGatewayClient(): GatewayClientLike | null;
  materializer: Pick<SubagentSessionMaterializer, 'shouldMaterialize' | 'materialize'>;
  /** Called with sessions of the runtime that can't be deleted yet. */
  deleteLater(sessionKeys: string[]): void;
}

/** A run seen by this process. Other runs in the database are from an earlier process. */
interface KnownRun {
  /**
   * Empty for a run that became known without its call or its row.
   */
  agentId: string;
  sessionKey?: string;
  /** Absent until the runtime has responded to the call. */
  status?: SubagentRunStatus;
  /**
   * What the call said, kept until the result arrives, because only then is a row written.
   */
  pending?: PendingSubagentSpawn;
}

interface PendingSubagentSpawn {
  parentSessionId: string;
  task: string | null;
  label: string | null;
  createdAt: number;
}

interface HistorySpawn {
  toolCallId: string;
  args: Fields;
  resultText: string;
  parentSessionId: string;
  createdAt?: number;
}

/**
 * Captures the helper's id after the last ':subagent:'. For
 * 'announce:v1:agent:main:subagent:ef-56:77' that is 'ef-56', as the next colon ends it.
 */
const ANNOUNCE_RUN_ID = /^announce:.*:subagent:([0-9a-f-]+)/i;

/**
 * Tracks the helpers of all agents. A run is identified by the tool call that started it. Events can repeat, also after
 * a restart, because they come from the gateway and from its history.
 */
export class SubagentTracker {
  private readonly known = new Map<string, KnownRun>();
  /**
   * Keeps late or repeated results from recreating a deleted run. Only a new call in onToolStart
   * takes an id out again.
   */
  private readonly deletedRunIds = new Set<string>();
  /** Undefined for keys without a run, so that their events don't query the database again. */
  private readonly runIdByKey = new Map<string, string | undefined>();
  /** By run id: the sidebar sessions of helpers that are other agents. */
  private readonly childSessions = new Map<string, string>();
  private readonly history: SubagentRunHistory;
  private readonly deletes: GatewaySessionDeletes;

  constructor(private readonly deps: SubagentTrackerDeps) {
    const { getGatewayClient } = deps;
    // The history asks for the status through this callback, so it sees the state in memory and
    // not just the row.
    this.history = new SubagentRunHistory({ ...deps, statusOf: runId => this.statusOf(runId) });
    this.deletes = new GatewaySessionDeletes({ getGatewayClient, giveUp: key => deps.deleteLater([key]) });
  }

  onToolStart(runId: string, args: Fields, parentSessionId: string): void {
    // Must come before the result, which would otherwise be dropped as belonging to a deleted run.
    this.deletedRunIds.delete(runId);
    // The first non-empty string wins and is kept untrimmed, with the run id as the last resort.
    // onResumeOrReadResult compares this value exactly.
    const agentId =
      [args.agentId, args.taskName, args.label].find(value => typeof value === 'string' && value) ?? runId;
    this.registerPendingSpawn(runId, args, parentSessionId, agentId as string, Date.now());
  }

  onSpawnResult(runId: string, text: string): void {
    // Results of other tools have no registered call and are passed over. Text that isn't a JSON
    // object leaves the call pending for a later result.
    if (this.known.has(runId)) this.commitSpawnResult(runId, parseJson(text));
  }

  /** Handles a call that was only found in the history. */
  onHistorySpawnResult({ toolCallId, args, resultText, parentSessionId, createdAt = Date.now() }: HistorySpawn): void {
    const result = parseJson(resultText);
    // Checked before registering, so that an unusable result or a deleted run leaves no trace in
    // memory.
    if (!isRecord(result) || this.deletedRunIds.has(toolCallId)) return;
    const agentId = resolveSpawnAgentId(args, textOf(result.childSessionKey), toolCallId);
    // A run already known keeps the details from its own call; those from the history are for
    // calls this process has not seen.
    if (!this.known.has(toolCallId)) this.registerPendingSpawn(toolCallId, args, parentSessionId, agentId, createdAt);
    this.commitSpawnResult(toolCallId, result);
  }

  /** In some runtimes this is the only sign that the agent has received the results. */
  onResumeOrReadResult({ agentId }: Fields): void {
    // The event names an agent and no run, so all of its running runs end together.
    for (const [runId, run] of this.known) {
      if (run.agentId === agentId && run.status === 'running') this.finish(runId, 'done', 'resume/read');
    }
  }

  /** Returns whether the run only announces the end of a helper. */
  tryMarkDoneFromAnnounceRunId(runId: string): boolean {
    const childId = ANNOUNCE_RUN_ID.exec(runId)?.[1];
    if (!childId) return false;
    // Searches the runs in memory only. Without a match the method still returns true, since the
    // id is an announcement in any case.
    const found = [...this.known].find(([, { sessionKey }]) => sessionKey?.includes(childId));
    if (!found) console.debug('[SubagentTracker] announce runId detected but no matching subagent:', runId);
    else if (found[1].status !== 'done') this.finish(found[0], 'done', 'announce');
    return true;
  }

  /** Returns whether the session belongs to a helper. A run that is done keeps this status. */
  tryMarkTerminalFromSessionKey(sessionKey: string, status: 'done' | 'error'): boolean {
    const runId = this.runOf(sessionKey);
    if (!runId) return false;
    const present = this.statusOf(runId);
    // An 'error' can still become 'done', but not the other way round. A repeated status is
    // skipped, which keeps the first end time.
    if (present !== status && present !== 'done') this.finish(runId, status, 'session-key');
    return true;
  }

  /** Called when a helper starts working, possibly again. */
  onHelperBegins(sessionKey: string): void {
    const runId = this.runOf(sessionKey);
    // A repeated start must not reopen the row, as that would clear its persisted mark and the
    // cached conversation for nothing.
    if (!runId || this.statusOf(runId) === 'running') return;
    this.know(runId).status = 'running';
    this.deps.runs.reopenSubagentRun(runId);
    this.history.forget(runId);
  }

  /** Whether only this tracker needs the session's events, because the helper is not shown in the sidebar. */
  keepsEvents(sessionKey: string): boolean {
    // Sorts out other sessions by the form of their key, without a query.
    if (!isSubagentSessionKey(sessionKey)) return false;
    // Has to run before childSessions is read: for a run from an earlier process, runOf fills that
    // map from the row.
    const runId = this.runOf(sessionKey);
    return runId !== undefined && !this.childSessions.has(runId);
  }

  /** Returns the helper's session in the sidebar. */
  childSessionOf(sessionKey: string): string | undefined {
    const runId = this.runOf(sessionKey);
    return runId && this.childSessions.get(runId);
  }

  /** The session keys of all active runs. */
  get runningKeys(): string[] {
    return [...this.known.values()].flatMap(({ status, sessionKey }) =>
      status === 'running' && sessionKey ? [sessionKey] : [],
    );
  }

  listSubagentRuns(parentSessionId: string): SubagentRunSummary[] {
    // Passing rows through present can write to the database, because it ends runs left over from
    // an earlier process.
    return this.deps.runs.listSubagentRuns(parentSessionId).map(row => {
      const { parentSessionId: _, ...run } = this.present(row);
      return run;
    });
  }

  listSubagentRunsByAgent(agentId: string, limit: number, offset: number) {
    // Brings the page into range: an offset of -5 becomes 0, a limit of 500 becomes 100 and a
    // limit of 0 becomes 1.
    const from = Math.max(0, Math.floor(offset));
    const size = Math.min(100, Math.max(1, Math.floor(limit)));
    const runs = this.deps.runs.listSubagentRunsByAgent(agentId, size, from).map(row => this.present(row));
    // With an offset of 100 and 20 runs returned, there are more only if the total exceeds 120.
    return { runs, hasMore: from + runs.length < this.deps.runs.countSubagentRunsByAgent(agentId) } as {
      runs: SubagentRunOfAgent[];
      hasMore: boolean;
    };
  }

  async getSubTaskHistory(parentSessionId: string, runId: string, sessionKey?: string): Promise<CoworkMessage[]> {
    const row = this.deps.runs.getSubagentRun(runId);
    // The key in the row counts only if the run belongs to the given parent session.
    const own = row?.parentSessionId === parentSessionId ? row.sessionKey : undefined;
    // The caller's key comes first, then the one in memory, then the row's. Empty strings are
    // passed over as well.
    const key = sessionKey || this.known.get(runId)?.sessionKey || own;
    if (!key) {
      const status = this.statusOf(runId) ?? 'unknown';
      console.log('[SubagentTracker] getSubTaskHistory: no session key for runId:', runId, { parentSessionId, status });
      return [];
    }
    // The window may know the key of a run that this process has not seen yet.
    if (sessionKey && !this.runOf(sessionKey) && !this.known.get(runId)?.sessionKey) {
      this.know(runId).sessionKey = sessionKey;
      // Overwrites the undefined that runOf has just cached for this key; otherwise later events
      // of the session would find no run.
      this.runIdByKey.set(sessionKey, runId);
    }
    return this.history.get(runId, key);
  }

  deleteSubagentRun(parentSessionId: string, runId: string): boolean {
    const { runs, messages } = this.deps;
    const row = runs.getSubagentRun(runId);
    if (row?.parentSessionId !== parentSessionId) return false;
    // Read before forget, which drops the key from memory.
    const key = this.known.get(runId)?.sessionKey ?? row.sessionKey;
    // Blocks the id first, so that results arriving later can't insert the run again.
    this.forget(runId);
    messages.deleteByRunIds([runId]);
    runs.deleteSubagentRun(runId);
    if (key) this.deletes.enqueue(key);
    return true;
  }

  /** The runtime deletes the helpers' sessions by itself. */
  onSessionDeleted(sessionId: string): void {
    const { runs, messages } = this.deps;
    // The session may be a helper's own one or a parent, and both are handled. The cleared
    // reference is what takeUpRow later reads as deleted by the user.
    runs.clearChildSessionReference(sessionId);
    for (const [runId, child] of this.childSessions) if (child === sessionId) this.childSessions.delete(runId);
    const own = runs.listSubagentRuns(sessionId);
    if (own.length === 0) return;
    for (const { id } of own) this.forget(id);
    // Must precede the deletion of the runs, because the messages are found through those rows.
    messages.deleteByParentSession(sessionId);
    runs.deleteSubagentRunsByParent(sessionId);
  }

  private registerPendingSpawn(
    runId: string,
    args: Fields,
    parentSessionId: string,
    agentId: string,
    createdAt: number,
  ) {
    const task = textOf(args.task) || null;
    const pending = { parentSessionId, task, label: resolveSpawnDisplayLabel(args), createdAt };
    // Spreading the known run keeps its status and session key when the same call is reported
    // again.
    this.known.set(runId, { ...this.known.get(runId), agentId, pending });
  }

  private commitSpawnResult(runId: string, result: unknown): void {
    if (!isRecord(result) || this.deletedRunIds.has(runId)) return;
    const run = this.know(runId);
    const sessionKey = textOf(result.childSessionKey);
    // An accepted call without a session key counts as failed, since its events could never be
    // matched to the run.
    const isAccepted = result.status === 'accepted' && sessionKey !== '';
    // Has to be worked out before the key is assigned below, or it would always be false.
    const isNewKey = sessionKey !== '' && !run.sessionKey;
    if (sessionKey) {
      run.sessionKey = sessionKey;
      this.runIdByKey.set(sessionKey, runId);
    }
    // A status means that a result was handled before. Nothing is inserted again; a key that was
    // missing is added, and a refusal turns the run into an error.
    if (run.status) {
      if (isNewKey) this.deps.runs.updateSubagentRunSessionKey(runId, sessionKey);
      if (!isAccepted && run.status !== 'error') this.setStatus(runId, 'error');
      return;
    }
    // A row can exist although memory has no status, namely when an earlier process wrote it and
    // the result comes again from the history.
    const row = this.deps.runs.getSubagentRun(runId);
    if (row) this.takeUpRow(row, sessionKey, isAccepted);
    else this.insertRow(runId, run, result, isAccepted);
    run.pending = undefined;
  }

  /** Continues a run that an earlier process has recorded. */
  private takeUpRow(row: SubagentRun, sessionKey: string, isAccepted: boolean): void {
    // A refusal doesn't undo 'done'. An accepted run keeps the row's status, so one still
    // 'running' goes on and present won't end it.
    const status = !isAccepted && row.status !== 'done' ? 'error' : row.status;
    this.know(row.id).status = status;
    if (status !== row.status) this.setStatus(row.id, 'error');
    if (sessionKey && sessionKey !== row.sessionKey) this.deps.runs.updateSubagentRunSessionKey(row.id, sessionKey);
    const params: SubagentChildSessionParams = {
      runId: row.id,
      parentSessionId: row.parentSessionId,
      childSessionKey: sessionKey,
      agentId: row.agentId || resolveSpawnAgentId({}, sessionKey, row.id),
      task: row.task ?? null,
      label: row.label ?? null,
      status,
      createdAt: row.createdAt,
    };
    // The session of a finished run is only missing because the user has deleted it.
    const isDeleted = !row.childCoworkSessionId && status !== 'running';
    if (!isAccepted || isDeleted || !this.deps.materializer.shouldMaterialize(params)) return;
    // Reusing the stored id leads back to the same sidebar session. Only a run still active
    // without one gets a new id, which is saved before the session is made.
    const sessionId = row.childCoworkSessionId ?? randomUUID();
    if (!row.childCoworkSessionId) this.deps.runs.updateSubagentRunChildSession(row.id, sessionId);
    this.materializeChildSession(params, sessionId);
  }

  private insertRow(runId: string, run: KnownRun, result: Fields, isAccepted: boolean): void {
    const status = isAccepted ? 'running' : 'error';
    run.status = status;
    const { pending, agentId, sessionKey = '' } = run;
    // A run known only by the key passed to getSubTaskHistory has no call details, not even a
    // parent session, so no row can be written.
    if (!pending) return;
    const { parentSessionId, task, createdAt } = pending;
    // The result can supply a label when the call had none.
    const label = pending.label ?? resolveSpawnDisplayLabel(result);
    const params = {
      runId,
      parentSessionId,
      childSessionKey: sessionKey,
      agentId,
      task,
      label,
      status,
      createdAt,
    } as const;
    const isMaterialized = isAccepted && this.deps.materializer.shouldMaterialize(params);
    // Chosen before the insert, so the row already refers to the session when the materializer is
    // called.
    const childCoworkSessionId = isMaterialized ? randomUUID() : null;
    this.deps.runs.insertSubagentRun({
      id: runId,
      parentSessionId,
      sessionKey: sessionKey || null,
      childCoworkSessionId,
      agentId,
      task,
      label,
      status,
      createdAt,
      endedAt: isAccepted ? null : Date.now(),
    });
    if (childCoworkSessionId) this.materializeChildSession(params, childCoworkSessionId);
    console.log('[SubagentTracker] committed spawn result:', runId, status, isAccepted ? '' : textOf(result.error));
  }

  private materializeChildSession(params: SubagentChildSessionParams, sessionId: string): void {
    const { runId, agentId, childSessionKey, status } = params;
    console.log(
      `[SubagentTracker] materialize child session: runId=${runId} agentId=${agentId} childCoworkSessionId=${sessionId} childSessionKey=${childSessionKey} status=${status}`,
    );
    // From here on keepsEvents returns false for the run, because its session is in the sidebar.
    this.childSessions.set(runId, sessionId);
    this.deps.materializer.materialize(params, sessionId);
  }

  private finish(runId: string, status: 'done' | 'error', reason: string): void {
    // Row and memory are read before setStatus changes both, so the log shows the state that the
    // event met.
    const row = this.deps.runs.getSubagentRun(runId);
    const memory = this.known.get(runId);
    const fields = {
      reason,
      runId,
      status,
      memoryStatus: memory?.status,
      dbStatus: row?.status,
      childCoworkSessionId: row?.childCoworkSessionId,
      sessionKey: memory?.sessionKey ?? row?.sessionKey,
    };
    const words = Object.entries(fields).map(([name, value]) => `${name}=${value ?? 'none'}`);
    console.log(`[SubagentTracker] terminal state: ${words.join(' ')}`);
    this.setStatus(runId, status);
  }

  private setStatus(runId: string, status: 'done' | 'error'): void {
    // Memory, row and cached conversation change together. Dropping the cache makes the next read
    // fetch the conversation in its final state.
    this.know(runId).status = status;
    this.deps.runs.updateSubagentRunStatus(runId, status, Date.now());
    this.history.forget(runId);
  }

  private statusOf(runId: string): SubagentRunStatus | undefined {
    return this.known.get(runId)?.status ?? this.deps.runs.getRunStatus(runId);
  }

  /** Returns the run of a helper's session, even if it is from an earlier process. */
  private runOf(sessionKey: string): string | undefined {
    // Tests with has, since a cached undefined is an answer too. An empty key is never looked up
    // in the database.
    if (!this.runIdByKey.has(sessionKey)) {
      const row = sessionKey ? this.deps.runs.getSubagentRunBySessionKey(sessionKey) : undefined;
      this.runIdByKey.set(sessionKey, row?.id);
      if (row) {
        // The status stays unset on purpose of the rule in present: a running row without a status
        // in memory belongs to an earlier process.
        Object.assign(this.know(row.id), { agentId: row.agentId ?? '', sessionKey });
        if (row.childCoworkSessionId) this.childSessions.set(row.id, row.childCoworkSessionId);
      }
    }
    return this.runIdByKey.get(sessionKey);
  }

  private know(runId: string): KnownRun {
    // Creates the entry if there is none, so callers can change the returned object directly and
    // the map sees it.
    const run = this.known.get(runId) ?? { agentId: '' };
    this.known.set(runId, run);
    return run;
  }

  /** Returns the current state. Runs that an earlier process left active have ended with it. */
  private present<Row extends SubagentRun>(row: Row): Row {
    const run = this.known.get(row.id);
    const present = { ...row, sessionKey: run?.sessionKey ?? row.sessionKey, status: run?.status ?? row.status };
    // A status in memory or a pending call shows that this process is dealing with the run, so it
    // must not be ended here.
    if (row.status !== 'running' || run?.status || run?.pending) return present;
    const endedAt = Date.now();
    // Saved at once, so the end time is fixed by the first read and later reads find 'error' in
    // the row.
    this.deps.runs.updateSubagentRunStatus(row.id, 'error', endedAt);
    return { ...present, status: 'error', endedAt };
  }

  private forget(runId: string): void {
    this.deletedRunIds.add(runId);
    // The key is needed to clear the lookup and is gone once the entry is deleted.
    const key = this.known.get(runId)?.sessionKey;
    if (key) this.runIdByKey.delete(key);
    this.known.delete(runId);
    this.childSessions.delete(runId);
    this.history.forget(runId);
  }
}

/**
 * Turns anything but a string into '', so that a missing key or task can be tested in one way.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/**
 * A label without text gives way to the task name, and null means neither has any. ' Looking '
 * becomes 'Looking'.
 */
const resolveSpawnDisplayLabel = ({ label, taskName }: Fields): string | null =>
  [label, taskName].find(hasText)?.trim() ?? null;

/**
 * An explicit agent id wins, then the agent named in the session key. Task name and label come
 * after it because they are free text.
 */
const resolveSpawnAgentId = ({ agentId, taskName, label }: Fields, sessionKey: string, fallback: string): string =>
  (hasText(agentId) && agentId.trim()) ||
  parseAgentIdFromSubagentSessionKey(sessionKey) ||
  [taskName, label].find(hasText)?.trim() ||
  fallback;
