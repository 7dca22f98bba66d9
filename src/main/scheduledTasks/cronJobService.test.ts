/*
 * Drives the service through its public methods, with a gateway client that answers from `jobs`
 * and `runs` and a bridge that records each event. Polls run in the background, so a test changes
 * the lists first, sets off a poll and then waits for the events.
 */
import type { CronJob, CronRunLogEntry, GatewayClientLike } from '@shared/runtime';
import { CronFailure } from '@shared/runtime';
import { scheduledTasks } from '@shared/scheduledTasks/bridge';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { CronJobService } from './cronJobService';

let jobs: CronJob[];
let runs: CronRunLogEntry[];
let published: [string, unknown][];

const job = (id: string, changes: Partial<CronJob> = {}): CronJob => ({
  id,
  name: `Task ${id}`,
  enabled: true,
  schedule: { kind: 'every', everyMs: 60_000 },
  sessionTarget: 'isolated',
  wakeMode: 'now',
  payload: { kind: 'agentTurn', message: 'Go.' },
  state: {},
  createdAtMs: 0,
  updatedAtMs: 0,
  ...changes,
});

/** Answers from the lists above. */
const client = {
  // Neither sorts nor filters by status, so `runs` must be listed newest first and the service has
  // to filter by itself.
  async request(method: string, params: any) {
    if (method === 'cron.list') return { jobs };
    const found = runs.filter(run => params.scope === 'all' || run.jobId === params.id);
    return { entries: found.slice(params.offset, params.offset + params.limit), total: found.length };
  },
} as GatewayClientLike;

function createService(): CronJobService {
  const service = new CronJobService({
    getGatewayClient: () => client,
    ensureGatewayReady: async () => {},
    bridge: {
      publish: (event: { channel: string }, payload: unknown) => published.push([event.channel, payload]),
    } as never,
  });
  // Otherwise the timer of the next poll would outlive the test.
  onTestFinished(() => service.stopPolling());
  return service;
}

beforeEach(() => {
  // The description marks the second job as internal.
  jobs = [job('a'), job('hidden', { description: '[managed-by=memory-core]' })];
  runs = [];
  published = [];
});

test('limit and offset count the runs that are shown', async () => {
  runs = Array.from({ length: 120 }, (_, index) => ({
    ts: 1_000 - index,
    jobId: index % 2 ? 'a' : 'hidden',
    status: index % 4 === 1 ? 'ok' : 'error',
  }));
  const service = createService();
  // Failed runs of `a` have the indexes 3, 7, 11 and so on. Twenty are skipped, up to 79, so the
  // first one shown has index 83 and the time 1000 - 83 = 917.
  const failed = await service.listAllRuns(3, 20, { status: 'error' });
  expect(failed.map(({ id }) => id)).toEqual(['a-917', 'a-913', 'a-909']);
  expect(failed[0]!.taskName).toBe('Task a');
  expect(await service.listRuns('hidden')).toEqual([]);
  expect([await service.countRuns('hidden'), await service.countRuns('a')]).toEqual([0, 60]);
});

test('windows hear of changes, but not of what they load anyway', async () => {
  const service = createService();
  // Not zero, because a later run is announced only if an earlier one is known.
  jobs[0]!.state = { lastRunAtMs: 1 };
  service.startPolling();
  await vi.waitFor(() => expect(published).toEqual([[scheduledTasks.onRefresh.channel, undefined]]));

  published = [];
  runs = [{ ts: 9, jobId: 'a', status: 'skipped', error: CronFailure.Stopped }];
  jobs[0]!.state = { lastRunAtMs: 2, lastRunStatus: 'skipped', lastError: CronFailure.Stopped };
  service.notifyRun('a', true);
  // True before any answer has come, because `notifyRun` notes the id itself.
  expect(service.hasRunningJobs()).toBe(true);
  await vi.waitFor(() => expect(published).toHaveLength(2));
  expect(published).toMatchObject([
    [scheduledTasks.onStatusUpdate.channel, { taskId: 'a', state: { lastStatus: 'skipped' } }],
    [scheduledTasks.onRunUpdate.channel, { run: { id: 'a-9', taskName: 'Task a' } }],
  ]);
  expect(JSON.stringify(published)).not.toContain(CronFailure.Stopped);
  // The poll has rebuilt the set from the job, whose state names no current run.
  expect(service.hasRunningJobs()).toBe(false);
});
