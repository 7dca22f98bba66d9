// Jobs of the runtime: from their moment to the provider, at rest, after a week of runs each minute, and their history.
import { randomUUID } from 'node:crypto';
import { closeSync, fstatSync, mkdirSync, openSync, readdirSync, readSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { compare, mark, median, timed } from './support/compare.mjs';
import { processorTime } from './support/processorTime.mjs';
import { startRuntime } from './support/runtime.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const { startScriptedModel } = await loadSources("export { startScriptedModel } from '@support/scriptedModel';");

const JOBS = 200;
const HOUR_MS = 3_600_000;
const FULL_LOG_BYTES = 2 * 1024 * 1024;

const input = (name, schedule) => ({
  name,
  enabled: true,
  schedule,
  sessionTarget: 'isolated',
  wakeMode: 'now',
  payload: { kind: 'agentTurn', message: 'Go.' },
});
/**
 * Spreads the jobs over the day: index 75 runs at minute 15 of hour 3, as "job-075".
 */
const jobOf = index => ({
  ...input(`Task ${index}`, { kind: 'cron', expr: `${index % 60} ${index % 24} * * *` }),
  id: `job-${String(index).padStart(3, '0')}`,
  state: {},
  createdAtMs: index,
  updatedAtMs: index,
});
/** A home whose runtime has these jobs. */
function homeWith(jobs) {
  const home = temporaryFolder();
  mkdirSync(join(home, 'state/cron/jobs/runs'), { recursive: true });
  writeFileSync(join(home, 'state/cron/jobs/jobs.json'), JSON.stringify({ version: 1, jobs }));
  return home;
}
/**
 * A run's entry in the log of its job, stamped at the end of the run: `ts` lies 900 ms after
 * `runAtMs`, in line with `durationMs`.
 */
const entryOf = (jobId, ts) => ({
  ...{ ts, jobId, jobName: jobId, action: 'finished', status: 'ok', summary: 'Done. '.repeat(30) },
  ...{ runAtMs: ts - 900, sessionId: randomUUID(), sessionKey: `agent:main:cron:${jobId}:run:x`, durationMs: 900 },
});

/** As `Date.now`, but finer. */
const clock = () => performance.timeOrigin + performance.now();

/**
 * The resolver of the latest `nextRequest`, called by `answer` once the model is asked. There is
 * only one, so a request must be awaited before the next is set up.
 */
let asked;
const model = await startScriptedModel();
const answer = () => {
  asked(clock());
  return 'Done.';
};
/** Resolves with the time when the provider hears of the next prompt. */
const nextRequest = () => {
  model.play(answer);
  return new Promise(resolve => {
    asked = resolve;
  });
};
async function promptDelay(runtime) {
  const request = nextRequest();
  // Set up before the prompt goes out, like `request`, so that neither signal can be missed.
  const final = runtime.heard(frame => frame.event === 'chat' && frame.payload.state === 'final');
  const sent = clock();
  await runtime.send('Go.');
  const delay = (await request) - sent;
  // Outside the delay, but awaited so that this run does not reach into the next measurement.
  await final;
  return delay;
}

const plain = await startRuntime(model.url, homeWith([]));
await plain.client.request('sessions.subscribe');
const fromJobs = [];
const fromPrompts = [];
for (let round = 0; round < 9; round++) {
  const request = nextRequest();
  const finished = plain.heard(frame => frame.event === 'cron' && frame.payload.action === 'finished');
  // The ISO text holds whole milliseconds, so the moment is rounded up to one: 1,000.4 becomes
  // 1,301 with the 300 ms that let the job arrive before it is due.
  const moment = Math.ceil(clock()) + 300;
  await plain.client.request('cron.add', input('Soon', { kind: 'at', at: new Date(moment).toISOString() }));
  fromJobs.push((await request) - moment);
  await finished;
  // A prompt right after each job, so that both series meet the same state of the machine.
  fromPrompts.push(await promptDelay(plain));
}
// The difference leaves out what any run needs before it asks the provider: medians of 62 and 20
// ms give 42 for the schedule itself.
mark('from the moment of a job to the provider, more than a prompt takes', median(fromJobs) - median(fromPrompts), {
  unit: 'ms',
  most: 50,
});
await plain.stop();

const none = await startRuntime(model.url, homeWith([]));
const many = await startRuntime(model.url, homeWith(Array.from({ length: JOBS }, (_, index) => jobOf(index))));
await Promise.all([none, many].map(runtime => runtime.client.request('sessions.subscribe')));
// Each half minute for itself: a new process tidies up its memory once.
const idle = [];
const withJobs = [];
for (let round = 0; round < 5; round++) {
  // Both runtimes rest through the same half minute, so a disturbance from outside tends to touch
  // both. The difference between two readings leaves out what they used earlier.
  const before = [none, many].map(processorTime);
  await wait(30_000);
  idle.push(processorTime(none) - before[0]);
  withJobs.push(processorTime(many) - before[1]);
}
// 33 ms of processor time against 30 gives 1.1, just allowed. The runtime without jobs runs on, as
// the measure for the prompts below.
mark(`a runtime at rest with ${JOBS} jobs, times one without`, median(withJobs) / median(idle), {
  unit: 'times',
  most: 1.1,
});
await many.stop();

const week = homeWith([jobOf(0)]);
const sessions = join(week, 'state/agents/main/sessions');
mkdirSync(sessions, { recursive: true });
const RUNS = 10_000;
const KEPT = 200;
const now = Date.now();
const kept = {};
// 10,000 runs a minute apart span just under seven days. The first 9,800 leave only files marked
// as deleted; the last 200 are in the index too, updated from 200 minutes ago down to one.
for (let run = 0; run < RUNS; run++) {
  const sessionId = randomUUID();
  const isKept = run >= RUNS - KEPT;
  const key = `agent:main:cron:job-000:run:${sessionId}`;
  const head = { type: 'session', version: 1, sessionId, sessionKey: key, createdAt: now };
  writeFileSync(join(sessions, `${sessionId}.jsonl${isKept ? '' : `.deleted.${now}`}`), `${JSON.stringify(head)}\n`);
  if (isKept) kept[key] = { sessionId, updatedAt: now - (RUNS - run) * 60_000, status: 'done' };
}
writeFileSync(join(sessions, 'sessions.json'), JSON.stringify(kept));
const used = await startRuntime(model.url, week);
await compare({
  name: `a prompt to the provider after ${RUNS} runs, after none`,
  limit: 1.1,
  rounds: 31,
  // The same prompt to both runtimes, so a longer delay on this side comes from what the runs left
  // in its home.
  ours: () => promptDelay(used),
  bare: () => promptDelay(none),
});
await Promise.all([used.stop(), none.stop()]);

const full = homeWith(Array.from({ length: JOBS }, (_, index) => jobOf(index)));
const runs = join(full, 'state/cron/jobs/runs');
for (let index = 0; index < JOBS; index++) {
  const { id } = jobOf(index);
  const lines = [];
  // Fills the log until a line reaches 2 MB; that line is dropped on writing, so the file stays
  // just below the size.
  for (let at = 0, bytes = 0; bytes < FULL_LOG_BYTES; at++) {
    // Entries of a job are an hour apart and jobs are shifted by a second, so the logs interleave:
    // the second entry of job 3 is at `now` plus 3,603 seconds. The newest 50 runs are thus the
    // last lines of 50 different logs.
    const line = `${JSON.stringify(entryOf(id, now + at * HOUR_MS + index * 1_000))}\n`;
    bytes += line.length;
    lines.push(line);
  }
  writeFileSync(join(runs, `${id}.jsonl`), lines.slice(0, -1).join(''));
}
const logs = await startRuntime(model.url, full);
const BLOCK_BYTES = 64 * 1024;
await compare({
  name: `the first page of the runs of ${JOBS} jobs, reading the ends of their logs`,
  limit: 1.5,
  rounds: 15,
  ours: () => timed(() => logs.client.request('cron.runs', { scope: 'all', limit: 50 })),
  bare: () =>
    timed(() => {
      for (const name of readdirSync(runs)) {
        const file = openSync(join(runs, name), 'r');
        // Reads the last 64 KB only. The position cannot be negative, since each log is almost 2
        // MB. For 200 logs that makes 12.5 MB, which a runtime reading them whole would exceed
        // about thirtyfold.
        readSync(file, Buffer.alloc(BLOCK_BYTES), 0, BLOCK_BYTES, fstatSync(file).size - BLOCK_BYTES);
        closeSync(file);
      }
    }),
});
await logs.stop();
await model.stop();
