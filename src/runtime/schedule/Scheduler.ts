/*
 * Runs stored jobs when their moments come, records how the runs ended, and answers requests to
 * list, change, start and stop jobs. look writes what is still to be noted and puts due jobs into
 * waiting; beginWaiting turns these into runs up to a limit, and arm sets the timer for the next
 * look. begin stores that a job runs before its run starts, and finish frees the place and notes
 * the end. A note goes to the log first and to the job's state second, and stays in unwritten
 * until both have succeeded.
 */
import { randomUUID } from 'node:crypto';
import { isCronSessionKey, parseCronSessionKey } from '@shared/cowork/sessionKeys';
import { errorText } from '@shared/errorText';
import { isSameJson } from '@shared/json';
import {
  type AnswerOf,
  CronFailure,
  type CronJob,
  type CronJobState,
  type CronListParams,
  CronRefusal,
  type CronRunLogEntry,
  type CronRunsParams,
  CronStatus,
} from '@shared/runtime';
import { DeliveryMode, ScheduleKind } from '@shared/scheduledTasks/enums';
import { log } from '../log';
import { type Run, StopCause } from '../run/Run';
import type { Runs } from '../run/Runs';
import type { Params } from '../server/params';
import type { Services } from '../services';
import { agentIdOf } from '../sessions/sessions';
import { JobStore } from './JobStore';
import { patched, readJob, readPatch, refusalOf } from './jobInput';
import { createJobRun, type JobRunEnd, promptOf, sessionKeyOf, wholeRun } from './jobRun';
import { readMoment } from './moments';
import { dueNow, passedOver, planNext, settled } from './plan';
import { mergeNewest, RunLog } from './RunLog';

/** Timers stand still while the computer sleeps, and the clock can be changed. */
const LONGEST_SLEEP_MS = 30_000;
/** Nobody would hear of a run that begins before the workbench is connected. */
const LONGEST_WAIT_FOR_CLIENT_MS = 30_000;
const DEFAULT_LIST_LIMIT = 200;
const DEFAULT_RUNS_LIMIT = 20;
const DEFAULT_CONCURRENT_RUNS = 3;

/** Runs the jobs of all agents at their times. */
export class Scheduler {
  private readonly store: JobStore;
  private readonly runLog: RunLog;
  /** Jobs whose moment has come, in order. */
  private readonly waiting = new Set<string>();
  /**
   * A job is in here from its begin to its finish. The run is missing until it is created, and
   * runs by hand don't count towards the limit.
   */
  private readonly active = new Map<string, { run?: Run; byHand: boolean }>();
  /** What came of jobs, by their id, as long as it could not be written. */
  private readonly unwritten = new Map<string, Note>();
  private timer?: NodeJS.Timeout;
  private readonly opening: NodeJS.Timeout;
  private isOpen = false;
  /** Whether the jobs could be read. */
  private isReady = false;
  private isDisposed = false;
  /**
   * Time of the last look. An earlier now means that the clock was set back, and moments up to
   * this time need no timer of their own any more.
   */
  private lookedAt = Date.now();
  private zone = localZone();

  constructor(
    private readonly services: Services,
    private readonly runs: Runs,
  ) {
    this.store = new JobStore(services.stateDir);
    this.runLog = new RunLog(services.stateDir);
    this.opening = setTimeout(() => this.open(), LONGEST_WAIT_FOR_CLIENT_MS);
    // Nothing begins yet, as isOpen is false: due jobs gather in waiting until open is called.
    this.look();
  }

  dispose(): void {
    // A run may still finish after this, and must then neither set a timer nor begin the next job.
    this.isDisposed = true;
    clearTimeout(this.timer);
    clearTimeout(this.opening);
  }

  /** Called once a client hears the events. */
  open(): void {
    if (this.isOpen || this.isDisposed) return;
    this.isOpen = true;
    clearTimeout(this.opening);
    this.beginWaiting();
  }

  list({ includeDisabled = false, limit = DEFAULT_LIST_LIMIT, query = '' }: CronListParams): CronJob[] {
    this.check();
    const text = query.trim().toLowerCase();
    const now = Date.now();
    // The job with exactly this id comes first, one-time jobs whose moment is over come last.
    // Within a rank, the newest is on top.
    const rank = (job: CronJob) => (job.id === query.trim() ? 0 : isOver(job, now) ? 2 : 1);
    return this.store.all
      .filter(job => includeDisabled || job.enabled)
      .filter(({ id, name, description = '' }) => `${id}\n${name}\n${description}`.toLowerCase().includes(text))
      .sort((a, b) => rank(a) - rank(b) || b.createdAtMs - a.createdAtMs)
      .slice(0, limit);
  }

  add(params: Params): CronJob {
    const input = readJob(params);
    const now = Date.now();
    const job: CronJob = { id: randomUUID(), ...input, state: {}, createdAtMs: now, updatedAtMs: now };
    refuseUnusable(job, now);
    return this.keep({ ...job, state: { nextRunAtMs: planNext(job, now) } });
  }

  update(id: string, params: Params): CronJob {
    const patch = readPatch(params);
    // A pending note may carry state changes. Written later, they could overwrite the moment that
    // is planned here.
    this.write(id);
    const before = this.find(id);
    const now = Date.now();
    const job = { ...patched(before, patch), updatedAtMs: now };
    if (!job.name?.trim()) throw new Error(CronRefusal.EmptyName);
    const hasNewSchedule = !isSameJson(job.schedule, before.schedule);
    // Only a new schedule must lie ahead, so that a one-time job which is over can still be
    // renamed.
    if (hasNewSchedule) refuseUnusable(job, now);
    else refuseBroken(job);
    if (!hasNewSchedule && job.enabled === before.enabled) return this.keep(job);
    this.waiting.delete(id);
    return this.keep({ ...job, state: { ...job.state, nextRunAtMs: planNext(job, now) } });
  }

  async remove(id: string): Promise<boolean> {
    this.check();
    if (!this.store.find(id)) return false;
    this.waiting.delete(id);
    this.store.save([[id, null]]);
    // look writes notes of stored jobs only, so one left here would keep the timer going for
    // nothing.
    this.unwritten.delete(id);
    this.arm();
    await this.removeConversations(id, true);
    // Last, because removeConversations finds the ids of earlier runs in this log.
    this.runLog.remove(id);
    return true;
  }

  /** Stops the job's run, and removes what all its runs have written. Their entries in the log stay. */
  async removeConversations(id: string, deleteTranscripts: boolean): Promise<void> {
    await this.stopRun(id);
    const { sessions, toolbox } = this.services;
    const { endSession } = await toolbox();
    const ofJob = [...sessions.all()].flatMap(([key]) => (parseCronSessionKey(key)?.jobId === id ? key : []));
    const keys = [...ofJob, ...sessions.helpersOf(new Set(ofJob))];
    keys.forEach(endSession);
    sessions.remove(keys, deleteTranscripts);
    if (deleteTranscripts) this.deleteConversations([...this.runLog.newestFirst(id)]);
  }

  /** Begins at once, however many other jobs run. */
  run(id: string): { runId: string; sessionKey: string } {
    const job = this.find(id);
    if (this.active.has(id)) throw new Error(CronRefusal.Running);
    return this.begin(job, true);
  }

  async stop(id: string): Promise<boolean> {
    this.find(id);
    return this.stopRun(id);
  }

  logOf({ scope, id = '', limit = DEFAULT_RUNS_LIMIT, offset = 0, ...rest }: CronRunsParams): AnswerOf<'cron.runs'> {
    const { sortDir, startMs = Number.NEGATIVE_INFINITY, endMs = Number.POSITIVE_INFINITY } = rest;
    this.check();
    const ids = scope === 'job' ? [this.find(id).id] : this.runLog.jobIds;
    const newest = mergeNewest(ids.map(jobId => this.runLog.newestFirst(jobId)));
    const isWhole = rest.startMs === undefined && rest.endMs === undefined && sortDir !== 'asc';
    const found: CronRunLogEntry[] = [];
    // Newest first and without bounds, the total comes from counters and reading stops early:
    // offset 20 and limit 10 fetch 30 entries and return the last 10. A limit of zero fetches none
    // and gives only the total.
    if (isWhole) {
      const counts = ids.map(jobId => this.store.find(jobId)?.state.runCount ?? this.runLog.countOf(jobId));
      const total = counts.reduce((sum, count) => sum + count, 0);
      for (const entry of limit > 0 ? newest : []) if (found.push(entry) >= offset + limit) break;
      return { entries: found.slice(offset), total };
    }
    for (const entry of newest) {
      // A run ends after its start, so the rest began earlier too.
      if (entry.ts < startMs) break;
      const { runAtMs = entry.ts } = entry;
      if (runAtMs >= startMs && runAtMs <= endMs) found.push(entry);
    }
    // Turned round before the page is cut, so that offset counts from the oldest.
    if (sortDir === 'asc') found.reverse();
    return { entries: found.slice(offset, offset + limit), total: found.length };
  }

  /** Throws while the jobs can't be read. */
  private check(): void {
    this.store.check();
    if (!this.isReady) this.look();
  }

  private takeUpJobs(): void {
    try {
      this.store.check();
    } catch {
      return;
    }
    this.isReady = true;
    // No run of this program has begun yet, so a stored runningAtMs is left over from an earlier
    // one.
    this.noteInterruptedRuns();
    this.planAnew(() => true);
  }

  private find(id: string): CronJob {
    this.check();
    const job = this.store.find(id);
    if (!job) throw new Error(CronRefusal.UnknownJob);
    return job;
  }

  private keep(job: CronJob): CronJob {
    this.store.save([[job.id, job]]);
    this.arm();
    return job;
  }

  /**
   * Keys that are undefined in the changes clear the stored ones. A job deleted meanwhile stays
   * deleted.
   */
  private changeState(id: string, changes: CronJobState): void {
    const job = this.store.find(id);
    if (job) this.store.save([[id, { ...job, state: { ...job.state, ...changes } }]]);
  }

  /** Sleeps until the next moment. Without one there is no timer at all. */
  private arm(): void {
    clearTimeout(this.timer);
    if (this.isDisposed) return;
    const moments = this.store.all.flatMap(({ state }) => state.nextRunAtMs ?? []);
    if (this.isReady && moments.length === 0 && this.unwritten.size === 0) return;
    // Moments up to the last look are in its hands already. A job that has waited 10 s for a free
    // place would otherwise give a pause of -10 s, and look would run again and again without
    // rest.
    const pending = moments.filter(moment => moment > this.lookedAt);
    const pause = Math.min(...pending) - Date.now();
    this.timer = setTimeout(() => this.look(), Math.max(0, Math.min(LONGEST_SLEEP_MS, pause)));
  }

  private look(): void {
    if (!this.isReady) this.takeUpJobs();
    const now = Date.now();
    this.followClock(now);
    this.lookedAt = now;
    for (const { id } of this.store.all) {
      try {
        this.write(id);
        const job = this.store.find(id)!;
        const due = dueNow(job, now);
        if (!due || this.waiting.has(id)) continue;
        // What comes during a run falls away.
        if (this.active.has(id)) {
          this.changeState(id, settled(job, now));
          continue;
        }
        if (due.missed && this.skipsMissed) this.skip(job, now);
        // With skipping, a missed moment gives a log entry and no run, but one that is on time
        // still runs. Without it, a due job is put in line once, however many moments it missed,
        // since waiting holds an id only once.
        if (due.onTime || !this.skipsMissed) this.waiting.add(id);
      } catch (error) {
        log('cron', `${id} is tried again: ${errorText(error)}`);
      }
    }
    this.beginWaiting();
    this.arm();
  }

  private get skipsMissed(): boolean {
    return this.services.config.current.cron?.skipMissedJobs !== false;
  }

  /** The clock may have been set back, or the computer may be in another time zone. */
  private followClock(now: number): void {
    // The process keeps the zone that it began with, until the variable is touched.
    if (process.env.TZ === undefined) delete process.env.TZ;
    const zone = localZone();
    if (now < this.lookedAt) this.planAnew(() => true);
    else if (zone !== this.zone) this.planAnew(({ schedule }) => schedule.kind === ScheduleKind.Cron && !schedule.tz);
    this.zone = zone;
  }

  /** Moments that have already come stay due. */
  private planAnew(isMeant: (job: CronJob) => boolean): void {
    const now = Date.now();
    const changes = this.store.all.flatMap((job): [string, CronJob][] => {
      // A job without a moment counts as null, so it is planned too, but written only if planNext
      // gives another value.
      const { nextRunAtMs = null } = job.state;
      if (!isMeant(job) || (nextRunAtMs !== null && nextRunAtMs <= now)) return [];
      const next = planNext(job, now);
      return next === nextRunAtMs ? [] : [[job.id, { ...job, state: { ...job.state, nextRunAtMs: next } }]];
    });
    if (changes.length === 0) return;
    try {
      this.store.save(changes);
    } catch (error) {
      log('cron', `the jobs could not be planned anew: ${errorText(error)}`);
    }
  }

  private skip(job: CronJob, now: number): void {
    const end = { status: CronStatus.Skipped, error: CronFailure.Missed };
    this.note(entryOf(job, end, { runAtMs: now }), passedOver(job, now));
  }

  private beginWaiting(): void {
    if (!this.isOpen || this.isDisposed) return;
    const most = Number(this.services.config.current.cron?.maxConcurrentRuns) || DEFAULT_CONCURRENT_RUNS;
    for (const id of this.waiting) {
      // Counted anew on each pass, since begin adds to active. With a limit of 3, two scheduled
      // runs and one by hand leave room for one more; the rest stay in waiting for a later call.
      const scheduled = [...this.active.values()].filter(({ byHand }) => !byHand).length;
      if (scheduled >= most) return;
      this.waiting.delete(id);
      const job = this.store.find(id);
      if (!job || this.active.has(id)) continue;
      try {
        this.begin(job, false);
      } catch (error) {
        // The moment is still due, so the next look finds it again.
        log('cron', `${id} could not begin: ${errorText(error)}`);
      }
    }
  }

  private begin(job: CronJob, byHand: boolean): { runId: string; sessionKey: string } {
    // An older note must be written first, as it would otherwise clear the runningAtMs set below.
    this.write(job.id);
    const now = Date.now();
    const runId = randomUUID();
    const sessionKey = sessionKeyOf(job, runId);
    // A run by hand leaves the planned moment as it is; a scheduled one uses it up through
    // settled.
    const started = { runningAtMs: now, runningSessionKey: sessionKey };
    // Stored first: if the program ends now, the moment must not come again.
    this.changeState(job.id, byHand ? started : { ...started, ...settled(job, now) });

    const active: { run?: Run; byHand: boolean } = { byHand };
    // Follows the write, so a job whose start can't be stored doesn't count as active.
    this.active.set(job.id, active);
    this.services.raise('cron', {
      action: 'started',
      jobId: job.id,
      job: nameOf(job),
      runId,
      sessionKey,
      runAtMs: now,
      message: promptOf(job),
    });
    const ended = wholeRun(() => {
      active.run = createJobRun(job, runId, sessionKey, this.services);
      return active.run;
    }, this.runs);
    // Only sessions of the job's own have their tabs closed; a reminder runs in the agent's main
    // session, which lives on.
    if (isCronSessionKey(sessionKey)) {
      void ended.then(() => this.services.toolbox()).then(({ closeTabs }) => closeTabs(sessionKey));
    }
    void ended.then(end => end && this.finish(job, end, { runAtMs: now, sessionId: runId, sessionKey }));
    return { runId, sessionKey };
  }

  private finish(job: CronJob, end: JobRunEnd, run: RunPlace): void {
    this.active.delete(job.id);
    const { delivery } = job;
    const wantsDelivery = delivery && delivery.mode !== DeliveryMode.None;
    // There are no channels yet.
    if (wantsDelivery && end.status === CronStatus.Ok) {
      end.deliveryError = CronFailure.NoChannel;
      // With bestEffort the run stays ok and only deliveryError tells of it; otherwise it counts
      // as a failure. This must precede entryOf, which copies end.
      if (!delivery.bestEffort) Object.assign(end, { status: CronStatus.Error, error: end.deliveryError });
    }
    // The user may have deleted the job meanwhile.
    const present = this.store.find(job.id);
    const entry = entryOf(job, end, run);
    try {
      if (present) this.note(entry);
    } catch (error) {
      // The note stays in unwritten, and because of it arm sets a timer for another try.
      log('cron', `the end of a run could not be written: ${errorText(error)}`);
    }
    this.services.raise('cron', { ...entry, action: 'finished', job: nameOf(job), delivered: false, delivery });
    this.beginWaiting();
    this.arm();
  }

  /** Deletes what these runs have written, also if it was put away. */
  private deleteConversations(entries: readonly CronRunLogEntry[]): void {
    const { sessions } = this.services;
    const idsByAgent = new Map<string, string[]>();
    for (const { sessionKey = '', sessionId } of entries) {
      // Reminders in the agent's main session share its conversation.
      if (!sessionId || !isCronSessionKey(sessionKey)) continue;
      const agentId = agentIdOf(sessionKey);
      idsByAgent.set(agentId, [...(idsByAgent.get(agentId) ?? []), sessionId]);
    }
    for (const [agentId, ids] of idsByAgent) sessions.deleteConversations(agentId, ids);
  }

  private async stopRun(id: string): Promise<boolean> {
    const run = this.active.get(id)?.run;
    if (!run) return false;
    const stopped = await this.runs.stop(run.sessionKey, run.id, StopCause.User);
    return stopped.length > 0;
  }

  /** What they had done is not known, so they are never repeated. */
  private noteInterruptedRuns(): void {
    for (const job of this.store.all) {
      const { runningAtMs, runningSessionKey = '' } = job.state;
      if (!runningAtMs) continue;
      try {
        const [last] = this.runLog.newestFirst(job.id);
        // The program may also have ended between the two writes.
        if (last?.runAtMs === runningAtMs) {
          // The entry got into the log but not into the state, so the count still has to grow by
          // one.
          this.changeState(job.id, stateAfter(job, last, 1));
          continue;
        }
        const end = { status: CronStatus.Error, error: CronFailure.Interrupted };
        const sessionId = runningSessionKey.split(':').at(-1);
        this.note(entryOf(job, end, { runAtMs: runningAtMs, sessionKey: runningSessionKey, sessionId }));
      } catch (error) {
        log('cron', `an interrupted run could not be noted: ${errorText(error)}`);
      }
    }
  }

  private note(entry: CronRunLogEntry, changes: CronJobState = {}): void {
    // Recorded before the attempt, so a throwing write leaves it for the next look. Each job has
    // room for one note, and begin and look write an old one before they go on.
    this.unwritten.set(entry.jobId, { entry, changes });
    this.write(entry.jobId);
  }

  /** Writes what has to be noted of a job. The entry comes first: who sees a new last run must find it in the log. */
  private write(id: string): void {
    const note = this.unwritten.get(id);
    if (!note) return;
    const { entry, changes } = note;
    // Set once the entry is in the log, even if nothing was dropped, so another try doesn't append
    // it twice.
    if (!note.dropped) {
      const [last] = this.runLog.newestFirst(id);
      // Each run of a job is known by this time.
      if (last?.ts === entry.ts) entry.ts++;
      note.dropped = this.runLog.append(entry);
    }
    const { dropped } = note;
    const job = this.store.find(id);
    // The count follows the log. If it was 8 and the ninth entry makes append drop the older 4, 1
    // - 4 = -3 gives 5, which is what is left. The given changes win over those of stateAfter.
    if (job) this.changeState(id, { ...stateAfter(job, entry, 1 - dropped.length), ...changes });
    this.unwritten.delete(id);
    // These runs are no longer in the log, where removeConversations would look for them, so their
    // conversations go now.
    this.deleteConversations(dropped);
  }
}

interface Note {
  entry: CronRunLogEntry;
  changes: CronJobState;
  /** What had to go from the log for the entry. Absent until that is in the log. */
  dropped?: CronRunLogEntry[];
}

type RunPlace = Pick<CronRunLogEntry, 'runAtMs' | 'sessionId' | 'sessionKey'>;

const nameOf = ({ id, name, agentId }: CronJob) => ({ id, name, ...(agentId && { agentId }) });

/**
 * The offset is part of it, so a change to or from summer time counts as a new zone.
 */
const localZone = () => `${Intl.DateTimeFormat().resolvedOptions().timeZone} ${new Date().getTimezoneOffset()}`;

const isOver = ({ schedule, state }: CronJob, now: number) =>
  schedule.kind === ScheduleKind.At && !state.runningAtMs && readMoment(schedule.at) <= now;

function refuseBroken(job: CronJob): void {
  const refusal = refusalOf(job);
  if (refusal) throw new Error(refusal);
}

function refuseUnusable(job: CronJob, now: number): void {
  refuseBroken(job);
  // The state is left out because a running job doesn't count as over, and would get through with
  // a past moment.
  if (isOver({ ...job, state: {} }, now)) throw new Error(CronRefusal.PastMoment);
}

/**
 * The entry's ts marks the end: a start at 1000 and an end at 4500 give 3500 ms. If the clock was
 * set back to before the start, the duration is zero, not negative.
 */
function entryOf(job: CronJob, end: JobRunEnd, run: RunPlace): CronRunLogEntry {
  const ts = Date.now();
  return {
    ts,
    jobId: job.id,
    jobName: job.name,
    action: 'finished',
    ...end,
    ...run,
    durationMs: Math.max(0, ts - (run.runAtMs ?? ts)),
  };
}

function stateAfter({ state }: CronJob, entry: CronRunLogEntry, added: number): CronJobState {
  const { status, error, deliveryError, runAtMs, durationMs } = entry;
  // Counts errors in a row: after 2, another gives 3, and any other status, skipped too, begins
  // again at zero.
  const failures = status === CronStatus.Error ? (state.consecutiveErrors ?? 0) + 1 : 0;
  return {
    runningAtMs: undefined,
    runningSessionKey: undefined,
    lastRunAtMs: runAtMs,
    lastRunStatus: status,
    lastError: error,
    lastDeliveryError: deliveryError,
    lastDurationMs: durationMs,
    consecutiveErrors: failures,
    runCount: (state.runCount ?? 0) + added,
  };
}
