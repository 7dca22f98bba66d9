/*
 * Plays scheduled jobs through a started runtime with a scripted model and compares the rows that
 * their runs leave in the conversation. Each test starts its own runtime with the model's answers,
 * adds a job and triggers its runs by hand. The answers are used up in the order of the model's
 * requests, whichever run or user turn asks, so their order in the script matters. Where timing
 * counts, a gate or a long pause inside an answer holds a run open until the test has done its
 * part.
 */
import { CronFailure, type CronJobInput } from '@shared/runtime';
import { startRuntime, type TestRuntime } from '@support/runtime';
import { untilDone } from '@support/scriptedModel/untilDone';
import { benchWith, noScheduledJobs, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
/**
 * Some tests put another bench here halfway, and afterEach then closes the one that is current.
 */
let bench: TurnBench;

async function start(...turns: Parameters<TestRuntime['model']['play']>): Promise<void> {
  runtime = await startRuntime(turns, { config: { agents: { list: [{ id: 'main' }] } } });
  bench = benchWith(runtime);
  await bench.adapter.ensureReady();
}

afterEach(async () => {
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
  await runtime.stop();
});

/**
 * The tests trigger runs with cron.run; an hour between scheduled ones is far more than a test
 * should last.
 */
const addJob = async (changes: Partial<CronJobInput> = {}): Promise<string> => {
  const job = await runtime.request('cron.add', {
    name: 'Tea',
    enabled: true,
    schedule: { kind: 'every', everyMs: 3_600_000 },
    sessionTarget: 'isolated',
    wakeMode: 'now',
    payload: { kind: 'agentTurn', message: 'Make tea.' },
    ...changes,
  });
  return job.id;
};
/**
 * The key names the job but no single run, which is why all its runs lead to the same session.
 * Gives null while there is none.
 */
const sessionOf = (jobId: string) => bench.store.getSessionIdByClaudeSessionId(`agent:main:cron:${jobId}`);
/** Runs the job and waits until its history is in the conversation. Returns the session's id. */
async function run(id: string): Promise<string> {
  const { sessionKey } = await runtime.request('cron.run', { id });
  const session = await until(() => sessionOf(id), 'the session');
  await imported(session, sessionKey);
  return session;
}
/**
 * Waiting for the prompt would not do, since its row is marked with the run's key as soon as the
 * run begins. Entry 1 is what follows the prompt in the imported history.
 */
const imported = (session: string, key: string) =>
  bench.row(
    session,
    ({ metadata }) => metadata?.openclawCronRunSessionKey === key && metadata.openclawCronRunEntryIndex === 1,
  );

/** After a crash. */
const anotherGateway = async () => {
  await runtime.crashAndRestart();
  // The address is set again from the runtime's port, and the generation goes up with it; the
  // tests then call ensureReady to connect anew.
  bench.engine.url = `ws://127.0.0.1:${runtime.port}`;
  bench.engine.generation++;
};

test('all runs of a task are turns of one conversation, also after a restart', async () => {
  // The tool call makes the first run ask the model twice, so 'More tea.' is left for the second
  // run.
  await start([{ text: 'I look.' }, { tool: 'exec', input: { command: 'echo hot' } }], 'Tea is ready.', 'More tea.');
  const id = await addJob();
  const session = await run(id);
  expect(bench.store.getSession(session, 0)).toMatchObject({ title: '[定时] Tea', status: 'completed' });
  expect(bench.rows(session)).toEqual([
    'user: Make tea.',
    'assistant: I look.',
    'tool_use: Using tool: exec',
    'tool_result: hot',
    'assistant: Tea is ready.',
  ]);
  expect(bench.names()).toContain('complete');

  bench.adapter.disconnectGatewayClient();
  // Only the store is carried over, as after a restart of the program. The second run must find
  // its conversation there and not in memory.
  bench = benchWith(runtime, {}, bench.store);
  await bench.adapter.ensureReady();
  expect(await run(id)).toBe(session);
  expect(bench.rows(session).slice(5)).toEqual(['user: Make tea.', 'assistant: More tea.']);
});

const tea = ['user: Make tea.', 'assistant: Tea is ready.'];
const lastRequest = () => JSON.stringify(runtime.model.requests.at(-1)!.body.messages);

test('a run leaves the turn alone that is at work in its conversation, and comes in afterwards', async () => {
  const ran = untilDone();
  // The answers go to the first run, the user's turn, the second run and the question after it.
  // The gate keeps the user's turn open meanwhile.
  await start('Tea is ready.', [{ text: 'One, ' }, ran, { text: 'two.' }], 'Tea is ready.', 'It is.');
  const id = await addJob();
  const session = await run(id);
  const turn = bench.adapter.continueSession(session, 'Count.');
  await bench.row(session, ({ content }) => content === 'One,');
  const { sessionKey } = await runtime.request('cron.run', { id });
  // The third request is that of the second run, so the run is certainly under way while the
  // user's turn is still held.
  await runtime.model.requested(3);
  ran.done();
  await turn;
  await imported(session, sessionKey);
  expect(bench.rows(session)).toEqual([...tea, 'user: Count.', 'assistant: One, two.', ...tea]);

  // The runtime's own record of what the user has said here lacks the runs.
  await bench.adapter.continueSession(session, 'Is it ready?');
  // The request is searched as JSON, where a line break is a backslash and an n; hence the doubled
  // backslash.
  expect(lastRequest()).toContain('User: Make tea.\\nAssistant: Tea is ready.');
  runtime.model.play('Sure.');
  await bench.adapter.continueSession(session, 'Sure?');
  // No run came in between the last two questions, so 'Sure?' must not tell of the runs again.
  expect(lastRequest().match(/\[Context bridge/g)).toHaveLength(2);
});

test('what the user types during a run is answered after it', async () => {
  const typed = untilDone();
  await start([{ text: 'Tea ' }, typed, { text: 'is ready.' }], 'Hot.');
  const id = await addJob();
  await runtime.request('cron.run', { id });
  const session = await until(() => sessionOf(id), 'the session');
  await bench.row(session, ({ content }) => content === 'Tea');
  // Not awaited yet: the answer comes after the run, and the run cannot end before the gate opens.
  const turn = bench.adapter.continueSession(session, 'How is it?');
  typed.done();
  await turn;
  expect(bench.rows(session)).toEqual([...tea, 'user: How is it?', 'assistant: Hot.']);
  expect(lastRequest()).toContain('Assistant: Tea is ready.');
});

test('the next run is seen at work although the user has stopped the last one', async () => {
  await start([{ text: 'Tea ' }, { pause: 60_000 }], 'Tea is ready.');
  const id = await addJob();
  await runtime.request('cron.run', { id });
  const session = await until(() => sessionOf(id), 'the session');
  await bench.row(session, ({ content }) => content === 'Tea');
  bench.adapter.stopSession(session);
  // Asks the gateway's own log, so that the next run starts only when the stopped one is over
  // there too.
  const { entries } = await until(async () => {
    const runs = await runtime.request('cron.runs', { scope: 'job', id });
    return runs.entries.length > 0 && runs;
  }, 'the end of the run');
  expect(entries).toMatchObject([{ status: 'skipped' }]);
  // This run gets a turn of its own because jobRunBegins clears the marks of the earlier stop.
  await run(id);
  expect(bench.rows(session)).toEqual(['user: Make tea.', 'assistant: Tea', ...tea]);
  expect(bench.names()).toContain('complete');
});

test('deleting the conversation ends the run, and the next one begins another', async () => {
  await start([{ text: 'Tea ' }, { pause: 60_000 }], 'Tea is ready.');
  const id = await addJob();
  await runtime.request('cron.run', { id });
  const first = await until(() => sessionOf(id), 'the session');
  await bench.row(first, ({ content }) => content === 'Tea');
  bench.adapter.stopSession(first);
  bench.store.deleteSession(first);
  bench.adapter.onSessionDeleted(first);
  const runs = () => runtime.request('sessions.list', { search: ':cron:', limit: 9 });
  await until(async () => (await runs()).sessions.length === 0, 'the run to be gone');
  // The link from job to session went with the conversation, so the next run has to create one.
  expect(sessionOf(id)).toBeNull();
  const second = await run(id);
  expect(second).not.toBe(first);
  expect(bench.rows(second)).toEqual(tea);
});

test('a task that announces in an IM conversation has none of its own', async () => {
  await start('Tea is ready.');
  // The bench from start knows no scheduled jobs. Its successor reports the delivery, which is
  // what keeps a session from being made.
  bench.adapter.disconnectGatewayClient();
  const delivery = { mode: 'announce', channel: 'feishu' } as const;
  const getScheduledJobs = () => ({ ...noScheduledJobs, getJobDelivery: () => delivery });
  bench = benchWith(runtime, { getScheduledJobs });
  await bench.adapter.ensureReady();
  const id = await addJob({ delivery });
  await runtime.request('cron.run', { id });
  await runtime.heard(({ event, payload }) => event === 'cron' && payload.action === 'finished');
  expect(bench.store.countSessions()).toBe(0);
});

test('a run that cannot begin says why, and a reminder is shown as a notice', async () => {
  // The broken run fails before it asks the model, so the only answer is left for the reminder.
  await start('Drink some water!');
  const broken = await addJob({ agentId: 'gone' });
  await runtime.request('cron.run', { id: broken });
  // sessionOf would not find this one, because the key carries the job's agent.
  const failed = await until(() => bench.store.getSessionIdByClaudeSessionId(`agent:gone:cron:${broken}`), 'it');
  await until(() => bench.status(failed) === 'error', 'the failure');
  expect(bench.rows(failed)).toEqual(['user: Make tea.', `system: ${CronFailure.AgentGone} gone`]);

  const id = await addJob({ payload: { kind: 'systemEvent', text: 'Water' } });
  await runtime.request('cron.run', { id });
  const session = await until(() => sessionOf(id), 'the session');
  await until(() => bench.status(session) === 'completed', 'the end');
  expect(bench.rows(session)).toEqual(['system: Water', 'assistant: Drink some water!']);
});

test('a gateway that crashes in the middle of a run interrupts it', async () => {
  await start([{ text: 'I look.' }, { tool: 'exec', input: { command: 'echo hot' } }], [{ pause: 60_000 }], 'Done.');
  const id = await addJob();
  const { sessionKey } = await runtime.request('cron.run', { id });
  const session = await until(() => sessionOf(id), 'the session');
  await bench.row(session, ({ type }) => type === 'tool_result');
  // Otherwise the next run would get the answer to this request.
  await runtime.model.requested(2);
  await anotherGateway();
  await until(() => bench.status(session) === 'error', 'the interruption');
  await bench.adapter.ensureReady();
  await imported(session, sessionKey);
  // Prompt, text, call, result and the notice of the interruption: the import must not repeat rows
  // that were shown live.
  expect(bench.rows(session)).toHaveLength(5);
  await run(id);
  expect(bench.rows(session).slice(5)).toEqual(['user: Make tea.', 'assistant: Done.']);
});

test('runs that began and ended while the link was down come in once, in order', async () => {
  // One answer for each run: the first is seen live, the next three run unheard, the pause is cut
  // off by the crash, and the last run is live again.
  await start('Tea is ready.', 'Green tea.', 'NO_REPLY', 'Black tea.', [{ pause: 60_000 }], 'Milk tea.');
  const id = await addJob();
  const session = await run(id);
  bench.adapter.disconnectGatewayClient();
  for (const _ of ['green', 'silent', 'black']) {
    // Without this, the finished event of the run before would satisfy the wait below at once.
    runtime.events.length = 0;
    await runtime.request('cron.run', { id });
    await runtime.heard(({ event, payload }) => event === 'cron' && payload.action === 'finished');
  }
  await runtime.request('cron.run', { id });
  await runtime.model.requested(5);
  await anotherGateway();
  await bench.adapter.ensureReady();
  await bench.row(session, ({ type }) => type === 'system');

  // Connecting again looks for missed runs a second time, and must not add those that are already
  // in.
  bench.adapter.disconnectGatewayClient();
  await bench.adapter.ensureReady();
  await run(id);
  const make = 'user: Make tea.';
  // The silent run is missing here on purpose: its log entry has neither a summary nor an error,
  // so adoptMissedRuns passes over it.
  const missed = [make, 'assistant: Green tea.', make, 'assistant: Black tea.'];
  const interrupted = [make, `system: ${CronFailure.Interrupted}`];
  expect(bench.rows(session)).toEqual([...tea, ...missed, ...interrupted, make, 'assistant: Milk tea.']);
});

test('a reminder that a crash interrupts says so once', async () => {
  await start([{ pause: 60_000 }], 'Drink some water!');
  const id = await addJob({ payload: { kind: 'systemEvent', text: 'Water' } });
  await runtime.request('cron.run', { id });
  const session = await until(() => sessionOf(id), 'the session');
  await runtime.model.requested(1);
  await anotherGateway();
  await bench.adapter.ensureReady();
  await bench.row(session, ({ metadata }) => metadata?.openclawCronRunEntryIndex === 0);
  bench.adapter.disconnectGatewayClient();
  await bench.adapter.ensureReady();
  await runtime.request('cron.run', { id });
  // The answer to a reminder is entry 0, so imported does not fit. The type is needed too, as the
  // interrupted run already has a row with that index.
  await bench.row(session, ({ type, metadata }) => type === 'assistant' && metadata?.openclawCronRunEntryIndex === 0);
  const interrupted = ['system: Water', `system: ${CronFailure.Interrupted}`];
  expect(bench.rows(session)).toEqual([...interrupted, 'system: Water', 'assistant: Drink some water!']);
});

test('a run that has nothing to tell leaves no trace in the conversation', async () => {
  const seen = untilDone();
  // The gate holds back NO_REPLY until the tool's result is visible, so there are rows to take
  // away again.
  const silent = [seen, { text: 'NO_REPLY' }];
  await start('Tea is ready.', [{ text: 'I look.' }, { tool: 'exec', input: { command: 'echo hot' } }], silent);
  const id = await addJob();
  const session = await run(id);
  const before = bench.names().filter(name => name === 'complete').length;
  const { updatedAt } = bench.store.getSession(session, 0)!;
  await runtime.request('cron.run', { id });
  await bench.row(session, ({ type }) => type === 'tool_result');
  seen.done();
  await until(() => bench.status(session) === 'completed', 'the end');
  expect(bench.rows(session)).toEqual(tea);
  expect(bench.names().filter(name => name === 'complete')).toHaveLength(before);
  // The old time is put back, so a silent run does not move the conversation up the list.
  expect(bench.store.getSession(session, 0)).toMatchObject({ updatedAt });
  const { entries } = await runtime.request('cron.runs', { scope: 'job', id });
  expect(entries[0]).toMatchObject({ status: 'ok' });
});
