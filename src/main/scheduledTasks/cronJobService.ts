/*
 * Passes operations on tasks to the gateway as `cron.*` requests and polls its job list to notice
 * changes. Each successful poll rebuilds the caches of names, delivery routes and running jobs,
 * then compares the visible jobs with what was last seen and publishes the differences. The
 * synchronous getters read only these caches, so they know a job after a poll, an add or an
 * update, and not before. Internal jobs are kept out of lists, runs and events, yet their names
 * and running state are cached like the others.
 */
import type { MainBridge } from '@main/bridge';
import type { AnswerOf, CronJob, CronRunLogEntry, GatewayClientLike, GatewayMethod, ParamsOf } from '@shared/runtime';
import { scheduledTasks } from '@shared/scheduledTasks/bridge';
import { DeliveryMode } from '@shared/scheduledTasks/enums';
import type {
  ScheduledTask,
  ScheduledTaskDelivery,
  ScheduledTaskInput,
  ScheduledTaskRun,
  ScheduledTaskRunFilter,
} from '@shared/scheduledTasks/records';
import {
  extractRunTitle,
  isInternalScheduledTaskJob,
  mapGatewayJob,
  mapGatewayRun,
  matchesRunFilter,
  toGatewayDelivery,
  toGatewayPayload,
  toGatewaySchedule,
} from './gatewayMapping';
import { shownError, shownRun, shownState } from './reasons';

const POLL_MS = 15_000;
const FAST_POLL_MS = 3_000;
/** The gateway needs a moment to begin a run that was asked for. */
const FAST_POLL_AFTER_RUN_MS = 30_000;
const LIST_LIMIT = 200;
const FIND_LIMIT = 20;
/**
 * Entries that the filter drops use up room on a page, so a small limit would otherwise cost many
 * requests.
 */
const SMALLEST_PAGE = 50;
const DEFAULT_PAGE = 20;

interface CronJobServiceDeps {
  getGatewayClient(): GatewayClientLike | null;
  /** Starts the gateway if necessary. */
  ensureGatewayReady(): Promise<void>;
  bridge: Pick<MainBridge, 'publish'>;
}

/** Where a task announces its result. */
export type CronJobDeliveryRoute = Pick<ScheduledTaskDelivery, 'mode' | 'channel' | 'to' | 'accountId'>;

/** The scheduled tasks. They are jobs of the runtime, so this class only asks it and tells the windows of changes. */
export class CronJobService {
  private isPolling = false;
  private timer?: NodeJS.Timeout;
  /**
   * Until this moment polls follow each other quickly, even if no job is known to be running.
   */
  private fastPollUntilMs = 0;
  /**
   * While false, the next successful poll tells the windows to load everything.
   */
  private firstPollDone = false;
  /**
   * The state of each visible job as JSON, so that a change is found by comparing text.
   */
  private readonly lastKnownStates = new Map<string, string>();
  private readonly lastKnownRunAtMs = new Map<string, number>();
  private readonly jobNameCache = new Map<string, string>();
  private readonly jobDeliveryCache = new Map<string, CronJobDeliveryRoute>();
  /**
   * Filled by `notifyRun` at once and replaced as a whole by each successful poll.
   */
  private readonly runningJobIds = new Set<string>();

  constructor(private readonly deps: CronJobServiceDeps) {}

  async listJobs(): Promise<ScheduledTask[]> {
    return (await this.listGatewayJobs()).filter(job => !isInternalScheduledTaskJob(job)).map(mapGatewayJob);
  }

  /**
   * Null stands for an unknown job, an internal one and a failed request alike.
   */
  async getJob(id: string): Promise<ScheduledTask | null> {
    const job = await this.getJobRaw(id);
    return job && !isInternalScheduledTaskJob(job) ? mapGatewayJob(job) : null;
  }

  async addJob(input: ScheduledTaskInput): Promise<ScheduledTask> {
    const { name, description, enabled, schedule, sessionTarget, wakeMode, payload } = input;
    const delivery = toGatewayDelivery(input.delivery);
    // Blank text becomes an empty string, and the spread below then leaves the field out.
    const agentId = input.agentId?.trim();
    const sessionKey = input.sessionKey?.trim();
    const job = await this.request('cron.add', {
      name,
      ...(description && { description }),
      enabled,
      schedule: toGatewaySchedule(schedule),
      sessionTarget,
      wakeMode,
      payload: toGatewayPayload(payload),
      ...(delivery && { delivery }),
      ...(agentId && { agentId }),
      ...(sessionKey && { sessionKey }),
    });
    console.log('[CronJobService][addJob] created job id:', job.id);
    return this.remember(job);
  }

  /** Fields that are absent stay as they are. */
  async updateJob(id: string, input: Partial<ScheduledTaskInput>): Promise<ScheduledTask> {
    const { name, description, enabled, schedule, sessionTarget, wakeMode, payload, delivery } = input;
    // Since an absent field changes nothing, removal has to be said: a blank `agentId` or
    // `sessionKey` is sent as null. The `in` check tells a `delivery` given as undefined, which is
    // sent as mode `None`, from one that was not given.
    const job = await this.request('cron.update', {
      id,
      patch: {
        ...(name !== undefined && { name }),
        ...(description && { description }),
        ...(enabled !== undefined && { enabled }),
        ...(schedule && { schedule: toGatewaySchedule(schedule) }),
        ...(sessionTarget && { sessionTarget }),
        ...(wakeMode && { wakeMode }),
        ...(payload && { payload: toGatewayPayload(payload) }),
        ...('delivery' in input && { delivery: toGatewayDelivery(delivery) ?? { mode: DeliveryMode.None } }),
        ...(input.agentId !== undefined && { agentId: input.agentId.trim() || null }),
        ...(input.sessionKey !== undefined && { sessionKey: input.sessionKey.trim() || null }),
      },
    });
    console.log('[CronJobService][updateJob] updated job id:', job.id);
    return this.remember(job);
  }

  async toggleJob(id: string, enabled: boolean): Promise<ScheduledTask> {
    return mapGatewayJob(await this.request('cron.update', { id, patch: { enabled } }));
  }

  async removeJob(id: string): Promise<void> {
    await this.request('cron.remove', { id });
    // Forgotten at once, so that the getters do not go on answering for this job until the next
    // poll.
    for (const known of [this.lastKnownStates, this.lastKnownRunAtMs, this.jobNameCache, this.jobDeliveryCache]) {
      known.delete(id);
    }
  }

  async runJob(id: string): Promise<void> {
    await this.request('cron.run', { id });
    // Thirty seconds at a pace of three give about ten polls in which the beginning of the run can
    // be seen.
    this.fastPollUntilMs = Date.now() + FAST_POLL_AFTER_RUN_MS;
    this.pollNow();
  }

  async stopJob(id: string): Promise<void> {
    await this.request('cron.stop', { id });
    this.pollNow();
  }

  /** Limit and offset count the runs that pass the filter. */
  async listRuns(
    id: string,
    limit = DEFAULT_PAGE,
    offset = 0,
    filter?: ScheduledTaskRunFilter,
  ): Promise<ScheduledTaskRun[]> {
    const job = await this.getJobRaw(id);
    // A job that was not found is not taken for internal, so its runs are still asked for.
    if (job && isInternalScheduledTaskJob(job)) return [];
    return this.collectRuns({ scope: 'job', id }, { limit, offset, filter }, mapGatewayRun);
  }

  async countRuns(id: string): Promise<number> {
    const job = await this.getJobRaw(id);
    if (job && isInternalScheduledTaskJob(job)) return 0;
    // With a limit of 0 only the total is of interest, and no entries have to be sent.
    const { total } = await this.request('cron.runs', { scope: 'job', id, limit: 0 });
    return typeof total === 'number' ? total : 0;
  }

  /** The runs of all tasks, each with the name of its task. */
  async listAllRuns(limit = DEFAULT_PAGE, offset = 0, filter?: ScheduledTaskRunFilter): Promise<ScheduledTaskRun[]> {
    // Without the job list the runs can still be shown, with a title from the entry itself.
    const jobs = await this.listGatewayJobs().catch((): CronJob[] => []);
    const internal = new Set(jobs.filter(isInternalScheduledTaskJob).map(({ id }) => id));
    const names = new Map(jobs.map(({ id, name }) => [id, name]));
    return this.collectRuns({ scope: 'all' }, { limit, offset, filter }, entry => {
      // Dropped before anything is counted, so that internal runs use up neither limit nor offset.
      if (internal.has(entry.jobId)) return undefined;
      // `||` also passes over empty names. A run whose job is no longer listed gets its title from
      // the entry, its summary or, last of all, the id.
      const taskName = entry.jobName || names.get(entry.jobId) || extractRunTitle(entry.summary) || entry.jobId;
      return { ...mapGatewayRun(entry), taskName };
    });
  }

  getJobNameSync(id: string): string | null {
    return this.jobNameCache.get(id) ?? null;
  }

  getJobDeliverySync(id: string): CronJobDeliveryRoute | null {
    return this.jobDeliveryCache.get(id) ?? null;
  }

  hasRunningJobs(): boolean {
    return this.runningJobIds.size > 0;
  }

  startPolling(): void {
    if (this.isPolling) return;
    this.isPolling = true;
    this.pollNow();
  }

  stopPolling(): void {
    this.isPolling = false;
    // A poll that is still under way sets no new timer, because `scheduleNextPoll` checks
    // `isPolling` first.
    clearTimeout(this.timer);
    this.fastPollUntilMs = 0;
    // After a restart of the polling the windows are told to load everything again.
    this.firstPollDone = false;
    const caches = [this.lastKnownStates, this.lastKnownRunAtMs, this.jobNameCache, this.jobDeliveryCache];
    for (const known of [...caches, this.runningJobIds]) known.clear();
  }

  /** Called after each connection. Jobs may have changed in between. */
  notifyGatewayReady(): void {
    // The first poll is usually long past by now, and without the option this one would publish
    // only single changes.
    if (this.isPolling) this.pollNow({ forceFullRefresh: true });
    else this.startPolling();
  }

  /** The runtime tells of every begin and end of a run. Known at once, so that nothing restarts the gateway meanwhile. */
  notifyRun(jobId: string, isRunning: boolean): void {
    if (isRunning) this.runningJobIds.add(jobId);
    else this.runningJobIds.delete(jobId);
    if (this.isPolling) this.pollNow();
  }

  private async listGatewayJobs(): Promise<CronJob[]> {
    // Disabled jobs are included, because a task that is switched off still has to be listed.
    const { jobs } = await this.request('cron.list', { includeDisabled: true, limit: LIST_LIMIT });
    return Array.isArray(jobs) ? jobs : [];
  }

  private async getJobRaw(id: string): Promise<CronJob | null> {
    try {
      const found = await this.request('cron.list', { includeDisabled: true, limit: FIND_LIMIT, query: id });
      // The query only narrows the list down and may match other jobs too, so the id is compared
      // exactly.
      return found.jobs.find(job => job.id === id) ?? null;
    } catch {
      return null;
    }
  }

  /**
   * Reads the log page by page, newest first, until enough matching runs are found. `rawOffset`
   * counts all entries of the gateway, `toSkip` only those that match. With limit 3 and offset 20
   * the pages hold 50 entries, the first 20 matches are passed over and the next 3 returned, from
   * however many pages that takes.
   */
  private async collectRuns(
    scope: Pick<ParamsOf<'cron.runs'>, 'scope' | 'id'>,
    { limit, offset, filter }: { limit: number; offset: number; filter?: ScheduledTaskRunFilter },
    toRun: (entry: CronRunLogEntry) => ScheduledTaskRun | undefined,
  ): Promise<ScheduledTaskRun[]> {
    const runs: ScheduledTaskRun[] = [];
    // A limit of 0 or less ends the loop before its first request.
    const wanted = Math.max(0, limit);
    const pageSize = Math.max(wanted, SMALLEST_PAGE);
    let toSkip = Math.max(0, offset);
    // Without a zone these texts are read as local time, so the range covers the days of the
    // user's calendar. A missing date adds no bound.
    const days = {
      ...(filter?.startDate && { startMs: momentOf(`${filter.startDate}T00:00:00`) }),
      ...(filter?.endDate && { endMs: momentOf(`${filter.endDate}T23:59:59`) }),
    };
    for (let rawOffset = 0; runs.length < wanted; rawOffset += pageSize) {
      const page = { ...scope, limit: pageSize, offset: rawOffset, sortDir: 'desc' as const, ...days };
      const { entries = [] } = await this.request('cron.runs', page);
      for (const entry of entries) {
        const run = toRun(entry);
        // Both tests come before the skipping, otherwise the offset would count runs that nobody
        // sees.
        if (!run || !matchesRunFilter(run, filter)) continue;
        if (toSkip > 0) toSkip--;
        else if (runs.length < wanted) runs.push(run);
      }
      // A page that is not full is the last one. Without this the loop would never end when there
      // are fewer matches than wanted.
      if (entries.length < pageSize) break;
    }
    return runs;
  }

  /**
   * Lets the getters answer for a task just added or changed, without waiting for the next poll.
   */
  private remember(job: CronJob): ScheduledTask {
    const task = mapGatewayJob(job);
    this.jobNameCache.set(task.id, task.name);
    this.jobDeliveryCache.set(task.id, routeOf(task.delivery));
    return task;
  }

  private async request<Method extends GatewayMethod>(
    method: Method,
    params: ParamsOf<Method>,
  ): Promise<AnswerOf<Method>> {
    if (!this.deps.getGatewayClient()) await this.deps.ensureGatewayReady();
    // Asked for again, because the client may exist only since the gateway was started in the line
    // above.
    const client = this.deps.getGatewayClient();
    if (!client) throw new Error('OpenClaw gateway client is unavailable for cron operations.');
    return client.request<AnswerOf<Method>>(method, params as Record<string, unknown>).catch(error => {
      throw shownError(error);
    });
  }

  private pollNow(options?: { forceFullRefresh: boolean }): void {
    // `pollOnce` catches the errors of its requests, so a failed poll is followed by another one.
    // The timer is set only when a poll has ended, so a slow gateway does not make timed polls
    // pile up.
    void this.pollOnce(options).then(() => this.scheduleNextPoll());
  }

  private scheduleNextPoll(): void {
    if (!this.isPolling) return;
    // Polls can overlap, for example when `notifyRun` sets one off during a timed one. Each comes
    // through here, and clearing keeps a single timer.
    clearTimeout(this.timer);
    const isFast = this.hasRunningJobs() || Date.now() < this.fastPollUntilMs;
    this.timer = setTimeout(() => this.pollNow(), isFast ? FAST_POLL_MS : POLL_MS);
  }

  /** Never starts the gateway. */
  private async pollOnce({ forceFullRefresh = false } = {}): Promise<void> {
    const { bridge, getGatewayClient } = this.deps;
    // Without a client the poll does nothing, but the next one is still scheduled and finds the
    // gateway once it runs.
    if (!this.isPolling || !getGatewayClient()) return;
    try {
      const jobs = await this.listGatewayJobs();
      // Cleared only after the list has arrived, so a failed request leaves the old entries.
      // Nothing is awaited until they are filled again, so no reader meets them half empty.
      this.jobNameCache.clear();
      this.jobDeliveryCache.clear();
      this.runningJobIds.clear();
      for (const { id, name, delivery, state } of jobs) {
        this.jobNameCache.set(id, name);
        if (delivery) this.jobDeliveryCache.set(id, routeOf(delivery));
        if (state.runningAtMs) this.runningJobIds.add(id);
      }
      const visible = jobs.filter(job => !isInternalScheduledTaskJob(job));
      for (const job of visible) await this.announceChanges(job);
      const ids = new Set(visible.map(({ id }) => id));
      // Drops what was remembered of jobs that are gone, so that the maps do not grow with each
      // deleted task.
      for (const known of [this.lastKnownStates, this.lastKnownRunAtMs]) {
        for (const id of known.keys()) if (!ids.has(id)) known.delete(id);
      }
      // Later polls have already published their single changes. If the first poll fails, this
      // point is not reached, and the next successful one sends the refresh.
      if (this.firstPollDone && !forceFullRefresh) return;
      this.firstPollDone = true;
      bridge.publish(scheduledTasks.onRefresh);
    } catch (error) {
      console.error('[CronJobService] Polling error:', error);
    }
  }

  private async announceChanges(job: CronJob): Promise<void> {
    const { bridge } = this.deps;
    const state = JSON.stringify(job.state);
    const known = this.lastKnownStates.get(job.id);
    // Stored before anything is waited for, so that a second poll does not announce the same change.
    this.lastKnownStates.set(job.id, state);
    // A job seen for the first time has no known state and is not reported as changed.
    if (known && known !== state) {
      bridge.publish(scheduledTasks.onStatusUpdate, { taskId: job.id, state: shownState(mapGatewayJob(job).state) });
    }
    const lastRunAtMs = job.state.lastRunAtMs ?? 0;
    const knownRunAtMs = this.lastKnownRunAtMs.get(job.id) ?? 0;
    this.lastKnownRunAtMs.set(job.id, lastRunAtMs);
    // For a job just met the known time is 0, so its past run is not reported as new. With 1 known
    // and 2 in the state, the run is fetched and announced.
    if (knownRunAtMs === 0 || lastRunAtMs <= knownRunAtMs) return;
    // Newest first with a limit of 1 gives the latest run. If it cannot be fetched, the list is
    // empty and no event is sent.
    const [run] = await this.listRuns(job.id, 1).catch(() => []);
    if (run) bridge.publish(scheduledTasks.onRunUpdate, { run: { ...shownRun(run), taskName: job.name } });
  }
}

/** The year 2027 is the year 2 when its first digit has been typed, and the runtime knows no time before 1970. */
const momentOf = (localTime: string) => Math.max(0, new Date(localTime).getTime());

/**
 * Picks out the four fields of a route, so that nothing else from the delivery gets into the
 * cache.
 */
const routeOf = ({ mode, channel, to, accountId }: ScheduledTaskDelivery): CronJobDeliveryRoute => ({
  mode,
  channel,
  to,
  accountId,
});
