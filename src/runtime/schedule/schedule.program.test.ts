/*
 * Drives a complete runtime through its requests, while a scripted model gives the answers in the
 * order in which they are listed. Each test starts a runtime of its own, which is stopped
 * afterwards, and waits for events or conditions to know how far a run is. Where a test needs a
 * moment that has passed or a damaged file, it changes the files between a crash and the restart.
 * Signals from `untilDone` hold an answer back, so that a run stays open until the test has seen
 * what it needs.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { CronFailure, type CronJob, type CronJobInput, CronRefusal } from '@shared/runtime';
import { entry, type RaisedEvent, startRuntime, type TestRuntime } from '@support/runtime';
import type { Turn } from '@support/scriptedModel/turns';
import { untilDone } from '@support/scriptedModel/untilDone';
import { until } from '@support/until';
import { afterEach, expect, test } from 'vitest';

/**
 * The helpers below read this when they are called, so a test must have started its runtime first.
 */
let runtime: TestRuntime;
// This also runs if the first start failed, and then there is nothing to stop.
afterEach(() => runtime?.stop());

/**
 * The interval counts from the creation, so the first moment is an hour away and the job runs only
 * if it is started by hand. `changes` replaces whole fields: a payload given there must be
 * complete.
 */
const task = (message: string, changes: Partial<CronJobInput> = {}): CronJobInput => ({
  name: 'Tea',
  enabled: true,
  schedule: { kind: 'every', everyMs: 3_600_000 },
  sessionTarget: 'isolated',
  wakeMode: 'now',
  payload: { kind: 'agentTurn', message },
  ...changes,
});
/** Late enough for the jobs to be there before it comes, also on a busy machine. */
const soon = () => ({ kind: 'at', at: new Date(Date.now() + 2_000).toISOString() }) as const;
/**
 * A function, because the folder is known only once the runtime has started.
 */
const jobsFile = () => join(runtime.stateDir, 'cron/jobs/jobs.json');
/**
 * Does not tell the runs of one job apart. Before waiting for a later run, a test may have to
 * empty the recorded events.
 */
const finished = (jobId: string) =>
  runtime.heard(({ event, payload }) => event === 'cron' && payload.action === 'finished' && payload.jobId === jobId);
/**
 * Without `includeDisabled`, a job that is switched off would not be found.
 */
const jobOf = async (id: string) => (await runtime.request('cron.list', { query: id, includeDisabled: true })).jobs[0]!;
/**
 * The newest run comes first, and the expectations below rely on that order.
 */
const runsOf = async (id: string) => (await runtime.request('cron.runs', { scope: 'job', id })).entries;

test('runs a job at its moment, in a session of its own, and knows the task and the time', async () => {
  runtime = await startRuntime(['Tea is ready.']);
  const schedule = soon();
  const { id, state } = await runtime.request('cron.add', task('Make tea.', { schedule }));
  // The ISO text keeps the milliseconds, so both numbers are exactly equal.
  expect(state.nextRunAtMs).toBe(Date.parse(schedule.at));
  const { payload } = await finished(id);
  expect(payload).toMatchObject({ status: 'ok', summary: 'Tea is ready.', jobName: 'Tea', delivered: false });

  // Ticks are raised whether or not a job runs, so one may come before the start.
  const [started] = runtime.events.filter(({ event }) => event !== 'tick');
  expect(started).toMatchObject({ event: 'cron', payload: { action: 'started', jobId: id, message: 'Make tea.' } });
  const { sessionKey, runId } = started!.payload as { sessionKey: string; runId: string };
  // The last part is the id of the run, which is also the id of its session in the list of runs
  // below.
  expect(sessionKey).toBe(`agent:main:cron:${id}:run:${runId}`);
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
  expect(messages.map(({ role }) => role)).toEqual(['user', 'assistant']);
  const told = JSON.stringify(runtime.model.requests[0]!.body.messages);
  // The backslashes belong to the text, because JSON.stringify has escaped the quotes.
  expect(told).toContain(`the scheduled task \\"Tea\\"`);
  expect(told).toContain(`${new Date().getFullYear()}-`);

  // A single moment has no successor, so the next one is null, though the job stays enabled.
  expect(await jobOf(id)).toMatchObject({
    enabled: true,
    state: { nextRunAtMs: null, lastRunStatus: 'ok', runCount: 1 },
  });
  expect(await runsOf(id)).toMatchObject([{ sessionKey, sessionId: runId, action: 'finished' }]);
  expect(await runtime.request('cron.remove', { id })).toEqual({ removed: true });
  // The runs of a job are removed together with it.
  expect((await runtime.request('cron.runs', { scope: 'all' })).entries).toEqual([]);
});

test('the pages that a run has opened go with it', async () => {
  const look = { tool: 'browser', input: { action: 'open', url: 'file:///' } };
  // Holds back the answer after the page was opened. Otherwise the run could end before the page
  // is counted.
  const counted = untilDone();
  runtime = await startRuntime([look, [counted, { text: 'Seen.' }]], {
    config: { browser: { headless: true } },
  });
  // The open pages are asked from a server two ports above that of the runtime, with the same
  // token.
  const countTabs = async () => {
    const headers = { authorization: `Bearer ${runtime.token}` };
    const answer = await fetch(`http://127.0.0.1:${runtime.port + 2}/status`, { headers });
    return ((await answer.json()) as { tabs: unknown[] }).tabs.length;
  };
  const { id } = await runtime.request('cron.add', task('Look.'));
  await runtime.request('cron.run', { id });
  await until(async () => (await countTabs()) === 1, 'the page');
  counted.done();
  await finished(id);
  // Polled, as the page may close a little after the run is reported as finished.
  await until(async () => (await countTabs()) === 0, 'the end of the page');
});

test('runs three jobs at a time, and one that is started by hand at once', async () => {
  const begun = untilDone();
  // All five answers wait for the same signal, so no run can end before the test allows it.
  runtime = await startRuntime(Array.from({ length: 5 }, () => [begun, { text: 'Done.' }]));
  // One schedule for all four, so that they come due together.
  const schedule = soon();
  const jobs = await Promise.all(
    ['A', 'B', 'C', 'D'].map(name => runtime.request('cron.add', task(name, { name, schedule }))),
  );
  // Switched off, so that it can only start by hand.
  const { id } = await runtime.request('cron.add', task('E', { enabled: false }));
  // The first event shows that the schedule has begun to start jobs. Only then does the start by
  // hand compete with them.
  await runtime.heard(({ event }) => event === 'cron');
  await runtime.request('cron.run', { id });
  // The limit does not hold for a start by hand, but the same job cannot run twice at once.
  await expect(runtime.request('cron.run', { id })).rejects.toThrow(CronRefusal.Running);
  begun.done();
  await Promise.all([...jobs, { id }].map(job => finished(job.id)));
  const actions = runtime.events.flatMap(({ event, payload }) => (event === 'cron' ? payload.action : []));
  // Three of the four scheduled jobs and E make four starts. The last scheduled job needs a free
  // place, so the fifth event has to be an end.
  expect(actions.slice(0, 5)).toEqual(['started', 'started', 'started', 'started', 'finished']);
  // Of five runs, one is passed over and the next two are returned.
  expect((await runtime.request('cron.runs', { scope: 'all', limit: 2, offset: 1 })).entries).toHaveLength(2);
});

test('moments that come during a run fall away', async () => {
  const passed = untilDone();
  runtime = await startRuntime([[passed, { text: 'One.' }], 'Two.']);
  const everyMs = 1_000;
  const { id, createdAtMs } = await runtime.request('cron.add', task('Go.', { schedule: { kind: 'every', everyMs } }));
  // From here on the first run is open, as its answer is held back.
  await runtime.model.requested(1);
  const nextMoment = async () => (await jobOf(id)).state.nextRunAtMs!;
  const during = await nextMoment();
  // If the next moment moves on while the run is open, one has come during the run.
  await until(async () => (await nextMoment()) > during, 'a moment during the run');
  passed.done();
  await runtime.heard(({ event, payload }) => event === 'cron' && 'summary' in payload && payload.summary === 'Two.');
  // Ends the series, which would otherwise go on each second with no answers left.
  await runtime.request('cron.update', { id, patch: { enabled: false } });
  // More runs may have begun by now. The list starts with the newest, so its last two entries are
  // the second run and then the first.
  const [second, first] = (await runsOf(id)).slice(-2);
  // Counts the moments since the creation: 2,500 ms after it, two have come.
  const momentsUntil = (time: number) => Math.floor((time - createdAtMs) / everyMs);
  // If the first run ends at 2,500 ms, the second may not start before 3,000 ms, so the count
  // rises from 2 to 3. A moment that had been kept would start it at once, still with 2.
  expect(momentsUntil(second!.runAtMs!)).toBeGreaterThan(momentsUntil(first!.ts));
});

test('a run can be stopped, and one that was interrupted is noted and never repeated', async () => {
  // Neither run can end by itself within the test.
  runtime = await startRuntime([[{ pause: 60_000 }], [{ pause: 60_000 }]]);
  const { id } = await runtime.request('cron.add', task('Wait.'));
  await runtime.request('cron.run', { id });
  expect(await runtime.request('cron.stop', { id })).toEqual({ stopped: true });
  // Read without waiting, so the run must be noted before the request to stop is answered.
  expect(await runsOf(id)).toMatchObject([{ status: 'skipped', error: CronFailure.Stopped }]);

  await runtime.request('cron.run', { id });
  await runtime.crashAndRestart();
  expect(await runsOf(id)).toMatchObject([{ status: 'error', error: CronFailure.Interrupted }, { status: 'skipped' }]);
  // Both runs count, but only the interrupted one is an error. The stopped one was skipped.
  expect((await jobOf(id)).state).toMatchObject({ lastRunStatus: 'error', consecutiveErrors: 1, runCount: 2 });
  // If this were left over, the job would still seem to be running.
  expect((await jobOf(id)).state.runningAtMs).toBeUndefined();
});

test('after a pause, a late moment counts and an older one is skipped or caught up once', async () => {
  runtime = await startRuntime(['Late.', 'On time.', 'Caught up.']);
  // Midnight on the first of January, so that only the changed moments below make the job run.
  const { id } = await runtime.request('cron.add', task('Go.', { schedule: { kind: 'cron', expr: '0 0 1 1 *' } }));
  // Returns a function, so that the time is taken during the restart and not when the test calls
  // this. The distance to the limit of two minutes then stays as intended.
  const moveBack = (minutes: number) => () => {
    const stored: { jobs: CronJob[] } = JSON.parse(readFileSync(jobsFile(), 'utf8'));
    stored.jobs[0]!.state.nextRunAtMs = Date.now() - minutes * 60_000;
    writeFileSync(jobsFile(), JSON.stringify(stored));
  };
  await runtime.crashAndRestart(moveBack(60));
  // An hour is more than the two minutes allowed, and the yearly schedule has no other moment in
  // between. So there is nothing to run.
  expect(await runsOf(id)).toMatchObject([{ status: 'skipped', error: CronFailure.Missed }]);

  // One minute is within the limit, so the moment still counts.
  await runtime.crashAndRestart(moveBack(1));
  await finished(id);
  // An empty object fits every entry, but the number of entries must be right.
  expect(await runsOf(id)).toMatchObject([{ summary: 'Late.' }, {}]);

  const yearly = (await jobOf(id)).schedule;
  // With a moment each minute, one always lies within the last two minutes. After an hour the old
  // moment is skipped, and the latest one still runs: two new entries.
  await runtime.request('cron.update', { id, patch: { schedule: { kind: 'every', everyMs: 60_000 } } });
  // The end of the run before must not count as that of the next one.
  runtime.events.length = 0;
  await runtime.crashAndRestart(moveBack(60));
  await finished(id);
  expect(await runsOf(id)).toMatchObject([{ summary: 'On time.' }, { status: 'skipped' }, {}, {}]);
  // Back to the yearly schedule, so that the next run can only come from catching up and not from
  // a recent moment.
  await runtime.request('cron.update', { id, patch: { schedule: yearly } });

  runtime.events.length = 0;
  const config = JSON.parse(readFileSync(runtime.configPath, 'utf8'));
  writeFileSync(runtime.configPath, JSON.stringify({ ...config, cron: { skipMissedJobs: false } }));
  await runtime.crashAndRestart(moveBack(60));
  await finished(id);
  // One entry more than before: the missed moment is run instead of being noted as skipped.
  expect(await runsOf(id)).toMatchObject([{ summary: 'Caught up.' }, {}, {}, {}, {}]);
});

test('what could not be written on a full disk is written once when there is room', async () => {
  const filled = untilDone();
  runtime = await startRuntime([[filled, { text: 'Done.' }], 'On time.']);
  const { id } = await runtime.request('cron.add', task('Go.'));
  await runtime.request('cron.run', { id });
  // Nothing can be written in place of a folder.
  const obstacle = `${jobsFile()}.tmp-${runtime.process.pid}`;
  // The name contains the process id, so the folder stands exactly where this runtime puts its
  // temporary file. Writing the jobs then fails, as on a full disk.
  mkdirSync(obstacle);
  filled.done();
  await finished(id);
  // The end has been reported but could not be stored, so the job still counts as running and
  // cannot be started again.
  expect((await jobOf(id)).state.runningAtMs).toBeDefined();
  await expect(runtime.request('cron.run', { id })).rejects.toThrow();

  rmSync(obstacle, { recursive: true });
  // The other job makes the runtime write again, and the result that was held back is then written
  // too.
  const next = await runtime.request('cron.add', task('Go.', { schedule: soon() }));
  await finished(next.id);
  // Exactly one entry, and a count of one below: trying again must not note the run twice.
  expect(await runsOf(id)).toMatchObject([{ status: 'ok', summary: 'Done.' }]);
  expect((await jobOf(id)).state).toMatchObject({ lastRunStatus: 'ok', runCount: 1 });
  expect((await jobOf(id)).state.runningAtMs).toBeUndefined();
});

test('a change keeps what it does not name, and a broken job stays in the file', async () => {
  runtime = await startRuntime();
  const { id } = await runtime.request('cron.add', task('Go.', { agentId: 'ops', delivery: { mode: 'none' } }));
  const before = await jobOf(id);
  // The type asks for a message. It is left out here to show that the stored one is kept.
  const payload = { kind: 'agentTurn', model: 'a/b' } as never;
  // Null removes the agent, while a field that is not named stays. The payload is merged field by
  // field.
  const changed = await runtime.request('cron.update', { id, patch: { name: 'Coffee', agentId: null, payload } });
  expect(changed).toMatchObject({ name: 'Coffee', schedule: before.schedule, state: before.state });
  expect(changed.payload).toEqual({ kind: 'agentTurn', message: 'Go.', model: 'a/b' });
  expect(changed.agentId).toBeUndefined();
  expect((await runtime.request('cron.update', { id, patch: { enabled: false } })).state.nextRunAtMs).toBeNull();
  const past = { kind: 'at', at: '2020-01-01T00:00Z' } as const;
  // A single moment that is over has no next run, so the change is refused.
  await expect(runtime.request('cron.update', { id, patch: { schedule: past } })).rejects.toThrow(
    CronRefusal.PastMoment,
  );
  // A message of nothing but spaces counts as empty.
  await expect(runtime.request('cron.add', task(' '))).rejects.toThrow(CronRefusal.EmptyMessage);

  const stored = JSON.parse(readFileSync(jobsFile(), 'utf8'));
  // The broken job comes first, so reading must go on after it.
  await runtime.crashAndRestart(() =>
    writeFileSync(jobsFile(), JSON.stringify({ ...stored, jobs: [{ id: '../x' }, ...stored.jobs] })),
  );
  expect((await runtime.request('cron.list', { includeDisabled: true })).jobs).toMatchObject([{ id }]);
  // Makes the runtime write the file again. The broken job is not listed, but it must survive
  // this.
  await runtime.request('cron.update', { id, patch: { name: 'Milk' } });
  expect(readFileSync(jobsFile(), 'utf8')).toContain('"../x"');

  // A file that is no JSON at all gives an empty list, and the output names a file for the broken
  // content.
  await runtime.crashAndRestart(() => {
    writeFileSync(jobsFile(), 'no JSON');
    mkdirSync(join(runtime.stateDir, 'cron'), { recursive: true });
  });
  expect((await runtime.request('cron.list', {})).jobs).toEqual([]);
  expect(runtime.output).toContain('jobs.json.broken-');
});

test('jobs that cannot be read at first run as soon as they can be', async () => {
  runtime = await startRuntime(['Done.']);
  const { id } = await runtime.request('cron.add', task('Go.', { schedule: { kind: 'every', everyMs: 1_000 } }));
  const stored = readFileSync(jobsFile(), 'utf8');
  // A folder in place of the file makes reading fail, which is not the same as broken content: the
  // jobs may still be there.
  await runtime.crashAndRestart(() => {
    rmSync(jobsFile());
    mkdirSync(jobsFile());
  });
  // An error and not an empty list, which would look as if there were no jobs. Adding is refused
  // as well.
  await expect(runtime.request('cron.list', {})).rejects.toThrow(CronRefusal.Unreadable);
  await expect(runtime.request('cron.add', task('Go.'))).rejects.toThrow(CronRefusal.Unreadable);
  rmSync(jobsFile(), { recursive: true });
  writeFileSync(jobsFile(), stored);
  // Works without another restart, so the file is read again after a failure.
  expect((await runtime.request('cron.list', {})).jobs).toMatchObject([{ id }]);
  await finished(id);
});

test('an agent sets up tasks for later, and a run of one can end it but add none', async () => {
  const cron = (input: object) => ({ tool: 'cron', input });
  const hourly = { kind: 'every', everyMs: 3_600_000 };
  // The first three answers belong to the conversation, the others to the run of the job. The time
  // without an offset is refused, and the second attempt succeeds. The run then tries to add a
  // task and removes its own, whose id it takes from what it was told.
  runtime = await startRuntime([
    [cron({ action: 'add', job: { name: 'Tea', schedule: { kind: 'at', at: '2090-01-01T09:00' }, message: 'Go.' } })],
    [cron({ action: 'add', job: { name: 'Tea', schedule: hourly, message: 'Go.' } })],
    'I will remind you.',
    [cron({ action: 'add', job: { name: 'More', schedule: hourly, message: 'Go.' } })],
    ({ body }) => [cron({ action: 'remove', jobId: /run of the task ([\w-]+)/.exec(JSON.stringify(body))![1] })],
    'That was the last one.',
  ]);
  await runtime.run('Remind me each hour.');
  const { jobs } = await runtime.request('cron.list', {});
  expect(jobs).toMatchObject([{ name: 'Tea', agentId: 'main', schedule: hourly, sessionTarget: 'isolated' }]);
  // The third request carries the results of both attempts to add a task.
  const results = JSON.stringify(runtime.model.requests[2]!.body.messages);
  expect(results).toContain('The time needs an offset');
  expect(results).toMatch(new RegExp(`Added: Tea .* id ${jobs[0]!.id}`));

  await runtime.request('cron.run', { id: jobs[0]!.id });
  await finished(jobs[0]!.id);
  // Removed by its own run, the job is switched off but still listed. The task "More" is missing,
  // so it was refused.
  expect((await runtime.request('cron.list', { includeDisabled: true })).jobs).toMatchObject([{ enabled: false }]);
});

test("deleting a job's session stops its run and deletes the conversations of all runs", async () => {
  // The second run stays open, so that there is one to stop.
  runtime = await startRuntime(['Done.', [{ pause: 60_000 }]]);
  const { id } = await runtime.request('cron.add', task('Go.'));
  await runtime.request('cron.run', { id });
  await finished(id);
  await runtime.request('cron.run', { id });
  // The key of the job, without the part that names a run. It stands for the sessions of all its
  // runs.
  await runtime.request('sessions.delete', { key: `agent:main:cron:${id}`, deleteTranscript: true });
  expect((await runtime.request('sessions.list', {})).sessions).toEqual([]);
  // The conversations are gone, but the notes about the runs remain.
  expect(await runsOf(id)).toMatchObject([{ status: 'skipped' }, { status: 'ok' }]);
});

test('a run of a task adds no more tasks, also as a reminder in the main session or through a helper', async () => {
  const add = {
    tool: 'cron',
    input: {
      action: 'add',
      job: { name: 'More', schedule: { kind: 'every', everyMs: 3_600_000 }, message: 'Go.' },
    },
  };
  // Decides by the content, because the job and its helper use the same list of answers. After a
  // tool result it ends, when told to hand over it starts a helper, and otherwise it tries to add
  // a task.
  const answer: Turn = ({ body }) => {
    const said = JSON.stringify(body.messages);
    if (said.includes('"role":"tool"')) return 'Done.';
    return [said.includes('Hand it over') ? { tool: 'sessions_spawn', input: { task: 'Help.' } } : add];
  };
  // More answers than the expected turns need.
  runtime = await startRuntime(Array.from({ length: 9 }, () => answer));
  const reminder = task('', { sessionTarget: 'main', payload: { kind: 'systemEvent', text: 'Tea' } });
  for (const input of [reminder, task('Hand it over.')]) {
    const { id } = await runtime.request('cron.add', input);
    await runtime.request('cron.run', { id });
    await finished(id);
  }
  // Only the two jobs that the test itself has added.
  expect((await runtime.request('cron.list', {})).jobs).toHaveLength(2);
  const refusals = runtime.model.requests.filter(({ body }) => JSON.stringify(body).includes('It can only change'));
  // One refusal for the reminder in the main session and one for the helper.
  expect(refusals).toHaveLength(2);
});

test('an agent has a heartbeat when its file asks for something, afresh each time', async () => {
  const heartbeat = { every: '1s' };
  // Several answers, as more beats may come before the test ends.
  runtime = await startRuntime(['HEARTBEAT_OK', 'HEARTBEAT_OK', 'HEARTBEAT_OK', 'HEARTBEAT_OK'], {
    config: { agents: { defaults: { heartbeat } } },
  });
  const workspace = join(runtime.home, 'workspace');
  mkdirSync(workspace, { recursive: true });
  // Written after the start, so the runtime has to look at the file later on. Below the heading
  // there is an item that asks for something.
  writeFileSync(join(workspace, 'HEARTBEAT.md'), '# Checks\n- Look at the mail\n');
  const isEnd = ({ event, payload }: RaisedEvent) => event === 'sessions.changed' && payload.phase === 'end';
  await runtime.heard(isEnd);
  // Without this, the end of the first beat could be taken for that of the second.
  runtime.events.length = 0;
  await runtime.heard(isEnd);
  const { sessions } = await runtime.request('sessions.list', {});
  expect(sessions).toMatchObject([{ key: 'agent:main:main:heartbeat', origin: { label: 'heartbeat' } }]);
  const [, second] = runtime.model.requests.map(({ body }) => JSON.stringify(body.messages));
  // The key of the session stays the same, but the second beat does not see the prompt of the
  // first.
  expect(second!.match(/Read HEARTBEAT.md/g)).toHaveLength(1);
});

test('takes over the jobs and runs of earlier versions once', async () => {
  runtime = await startRuntime();
  // The old files lie directly in this folder, the current one in a folder below it.
  const old = join(runtime.stateDir, 'cron');
  // A current job serves as the old one. Its state is taken off, since the old form keeps that in
  // a file of its own.
  const { state: _state, ...reminder } = { ...(await runtime.request('cron.add', task('Go.'))), id: 'old-1' };
  const run = { ts: 2, jobId: 'old-1', action: 'finished', status: 'ok', runAtMs: 1, summary: 'Tea' };
  const doctor = () => {
    // The token of the surrounding environment is left out, and the places of the test runtime are
    // added, so that the command works on its files.
    const { OPENCLAW_GATEWAY_TOKEN, ...env } = process.env;
    const args = [entry, 'doctor', '--non-interactive', '--fix'];
    const options = { env: { ...env, ...runtime.places }, encoding: 'utf8' } as const;
    return spawnSync(process.execPath, args, options);
  };
  await runtime.crashAndRestart(() => {
    mkdirSync(join(old, 'runs'));
    writeFileSync(join(old, 'jobs.json'), JSON.stringify({ version: 1, jobs: [reminder, { id: 'broken' }] }));
    writeFileSync(join(old, 'jobs-state.json'), JSON.stringify({ jobs: { 'old-1': { consecutiveErrors: 3 } } }));
    // Of the other job, only the runs are left.
    const other = { ...run, jobId: 'gone', ts: 5, summary: 'Milk' };
    // The last line breaks off in the middle. The complete one before it must still be taken over.
    writeFileSync(join(old, 'runs/old-1.jsonl'), `${JSON.stringify(run)}\n{"half`);
    writeFileSync(join(old, 'runs/gone.jsonl'), `${JSON.stringify(other)}\n`);
    // Run twice, as the second time must succeed without adding anything again.
    expect([doctor().status, doctor().status]).toEqual([0, 0]);
  });
  // The job added at the start and the old one. The broken one is not listed, but it is kept in
  // the file once.
  expect((await runtime.request('cron.list', {})).jobs).toHaveLength(2);
  // The errors come from the old state, the count from the runs that were taken over.
  expect(await jobOf('old-1')).toMatchObject({ name: 'Tea', state: { consecutiveErrors: 3, runCount: 1 } });
  const all = await runtime.request('cron.runs', { scope: 'all' });
  // The newest comes first: 5 before 2. Runs are kept even if their job is gone.
  expect(all).toMatchObject({ entries: [{ summary: 'Milk' }, { summary: 'Tea' }], total: 2 });
  expect(readFileSync(jobsFile(), 'utf8').match(/"broken"/g)).toHaveLength(1);

  writeFileSync(join(old, 'jobs.json'), 'no JSON');
  // An old file that cannot be read ends the command with an error that names it.
  expect(doctor()).toMatchObject({ status: 1, stderr: expect.stringContaining('jobs.json is no JSON') });
});
