import { randomUUID } from 'node:crypto';
import { buildSubagentSessionKey } from '@shared/cowork/sessionKeys';
import { type HelperRecord, RunStatus, type SessionEntry, TOOL_UPDATE_INTERVAL_MS } from '@shared/runtime';
import { aborted } from '../run/aborted';
import { Run, StopCause } from '../run/Run';
import type { Runs } from '../run/Runs';
import type { Services } from '../services';
import { newestInstructions } from '../sessions/instructions';
import { saidByUser, textOf } from '../sessions/message';
import { agentIdOf } from '../sessions/sessions';

/** Only this many work at the same time. The others wait in order. */
const MAX_AT_WORK = 4;

/** Settings that a helper takes over from the session it works for. */
const INHERITED = ['providerOverride', 'modelOverride', 'thinkingLevel', 'execSecurity'] as const;

export interface HelperState {
  key: string;
  label: string;
  state: 'waiting' | 'running' | 'done' | 'failed' | 'stopped' | 'cancelled' | 'timeout' | 'deleted';
  /** What it is doing right now. */
  doing: string;
  failure?: string;
  /** Whether the agent has yet to receive the result. */
  unheard: boolean;
}

/** The helpers of a run, including those left by earlier runs of the session. */
export class Helpers {
  /** By session key, oldest first. The value is the helper's latest run. */
  private readonly runs = new Map<string, Run | undefined>();
  /** Kept here too, because the user can delete a helper's session. */
  private readonly labels = new Map<string, string>();
  /** Runs whose results the agent has received. */
  private readonly heardRuns = new Set<Run>();

  constructor(
    private readonly run: Run,
    private readonly services: Services,
    private readonly allRuns: Runs,
  ) {
    for (const [key, { helper }] of services.sessions.all()) {
      if (helper?.of !== run.sessionKey) continue;
      this.runs.set(key, undefined);
      this.labels.set(key, helper.label);
    }
    run.stopped.addEventListener('abort', () => void this.stop(run.stopped.reason), { once: true });
  }

  get keys(): string[] {
    return [...this.runs].filter(([key, run]) => run || this.services.sessions.find(key)).map(([key]) => key);
  }

  get atWork(): string[] {
    return this.keys.filter(key => this.isAtWork(key));
  }

  /** Helpers that have ended, but whose results the agent has yet to receive. */
  get unheard(): string[] {
    return this.keys.filter(key => !this.isAtWork(key) && this.stateOf(key).unheard);
  }

  /** Creates the session of a helper. `begin` starts its work. */
  create(agentId: string, label: string): string {
    const { sessions } = this.services;
    const { sessionKey, agentId: ownId } = this.run;
    const key = buildSubagentSessionKey(agentId, randomUUID());
    sessions.change(key, { helper: { of: sessionKey, label, unheard: true } });
    if (agentId === ownId) {
      const { messages, instructions } = sessions.transcript(sessionKey);
      sessions.transcript(key, newestInstructions(messages) ?? instructions);
    }
    this.runs.set(key, undefined);
    this.labels.set(key, label);
    return key;
  }

  /** Gives a helper a new task. */
  begin(key: string, message: string, cwd: string): void {
    const { sessions } = this.services;
    const { stopped, sessionKey, agentId: ownId, lane, jobId } = this.run;
    const entry = sessions.find(key);
    if (stopped.aborted || !entry?.helper) return;
    const before = this.runs.get(key);
    if (before?.state === 'waiting') {
      before.request.message += `\n\n${message}`;
      return;
    }
    const id = randomUUID();
    if (before && before.state !== 'ended') return void before.steer(id, message);

    const agentId = agentIdOf(key);
    const parent = sessions.find(sessionKey);
    const inherited: Partial<SessionEntry> = {};
    if (agentId === ownId) for (const name of INHERITED) inherited[name] = parent?.[name];
    this.note(key, { unheard: true, failure: undefined }, inherited);
    const request = { sessionKey: key, message, idempotencyKey: id, deliver: false, cwd };
    const run = new Run(id, key, agentId, request, { taskKey: sessionKey, lane, jobId });
    this.runs.set(key, run);
    void run.ended.promise.then(() => this.admit());
    this.allRuns.enter(run);
    this.admit();
  }

  stateOf(key: string): HelperState {
    const run = this.runs.get(key);
    const entry = this.services.sessions.find(key);
    if (!entry?.helper) {
      const unheard = run !== undefined && !this.heardRuns.has(run);
      return { key, label: this.labels.get(key) ?? key, state: 'deleted', doing: '', unheard };
    }
    const { label, failure, unheard = false } = entry.helper;
    const { status = RunStatus.Killed } = entry;
    // Only the user stops a helper whose agent goes on.
    const isCancelled = status === RunStatus.Killed && run?.stopped.reason === StopCause.User;
    const ending = isCancelled ? 'cancelled' : ENDINGS[status];
    const state = !this.isAtWork(key) ? ending : run!.state === 'waiting' ? 'waiting' : 'running';
    return { key, label, state, doing: run?.doing ?? '', failure, unheard };
  }

  /** Returns its answer to what it was told last. */
  answerOf(key: string): string {
    const { sessions } = this.services;
    if (!sessions.find(key)) return '';
    const { messages } = sessions.transcript(key);
    const since = messages.slice(messages.findLastIndex(saidByUser) + 1);
    const said = since.findLast(message => message.role === 'assistant' && textOf(message).trim());
    return said ? textOf(said).trim() : '';
  }

  /** Marks these results as received by the agent. */
  heard(keys: readonly string[]): void {
    for (const key of keys) {
      const run = this.runs.get(key);
      if (run) this.heardRuns.add(run);
      if (this.services.sessions.find(key)) this.note(key, { unheard: undefined });
    }
  }

  /** Waits until these have ended. Also returns when the run is stopped or the user adds something. */
  async wait(keys: readonly string[], look = () => {}): Promise<void> {
    const { stopped, steered } = this.run;
    const ended = keys.filter(key => this.isAtWork(key)).map(key => this.runs.get(key)!.ended.promise);
    if (!ended.length) return;
    look();
    const looking = setInterval(look, TOOL_UPDATE_INTERVAL_MS);
    await Promise.race([Promise.all(ended), aborted(stopped, steered)]);
    clearInterval(looking);
  }

  /** Waits for all active helpers. Returns whether there are results for the agent. */
  async bringNews(): Promise<boolean> {
    const { run } = this;
    await this.wait(this.atWork);
    run.stopped.throwIfAborted();
    return run.hasSteers || this.unheard.length > 0;
  }

  /** Stops all active helpers. Resolves after their last events. */
  async stop(cause: StopCause = StopCause.User): Promise<void> {
    await Promise.all(this.atWork.map(key => this.allRuns.stop(key, this.runs.get(key)!.id, cause)));
  }

  private isAtWork(key: string): boolean {
    const run = this.runs.get(key);
    return run !== undefined && run.state !== 'ended';
  }

  private admit(): void {
    const open = this.atWork.map(key => this.runs.get(key)!);
    for (const run of open.slice(0, MAX_AT_WORK)) run.admitted.settle();
  }

  private note(key: string, changes: Partial<HelperRecord>, settings: Partial<SessionEntry> = {}): void {
    const { sessions } = this.services;
    sessions.change(key, { ...settings, helper: { ...sessions.find(key)!.helper!, ...changes } });
  }
}

const ENDINGS: Record<RunStatus, HelperState['state']> = {
  [RunStatus.Running]: 'stopped',
  [RunStatus.Done]: 'done',
  [RunStatus.Failed]: 'failed',
  [RunStatus.Killed]: 'stopped',
  [RunStatus.Timeout]: 'timeout',
};
