/*
 * Checks how runs end early: by a stop, a time limit, a signal, a crash or the loss of the parent
 * process. The scripted model holds an answer open with a pause, or a shell command sleeps, so
 * that the end falls in the middle of work. The tests first wait for an event or a pid file that
 * proves the work has begun, then interrupt it, and finally check the session row, the history and
 * the processes left over.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { sessionKey, startRuntime, type TestRuntime } from '@support/runtime';
import { until } from '@support/until';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
afterEach(() => runtime?.stop());

const started = (name: string) =>
  runtime.heard(
    ({ event, payload }) =>
      event === 'agent' && payload.stream === 'tool' && payload.data.phase === 'start' && payload.data.name === name,
  );
const history = async () => (await runtime.request('chat.history', { sessionKey, limit: 50 })).messages;
const rowOf = async () => (await runtime.request('sessions.list', { search: sessionKey })).sessions[0]!;

/**
 * Has no limit of its own: if the process stays alive, the test fails by its timeout.
 */
async function gone(pid: number): Promise<void> {
  while (isAlive(pid)) await sleep(20);
}

function isAlive(pid: number): boolean {
  try {
    // Signal 0 delivers nothing and only checks that the process exists; `kill` throws when it
    // does not.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

test('stops in the middle of an answer, keeps what was said, and takes the next message', async () => {
  runtime = await startRuntime([[{ text: 'I begin with' }, { pause: 60_000 }], 'Here again.']);
  const runId = await runtime.send('Tell me a long story.');
  // Stopping before any text has arrived would leave nothing to keep.
  await runtime.heard(({ event, payload }) => event === 'agent' && payload.stream === 'assistant');

  expect(await runtime.request('chat.abort', { sessionKey, runId })).toEqual({ aborted: true, runIds: [runId] });
  expect(await runtime.ended(runId)).toMatchObject({ state: 'aborted', stopReason: 'stopped' });
  expect(await rowOf()).toMatchObject({ status: 'killed', hasActiveRun: false });
  expect((await history()).at(-1)).toMatchObject({ role: 'assistant', content: [{ text: 'I begin with' }] });

  expect(await runtime.run('Are you there?')).toMatchObject({ state: 'final' });
  // The first `chat` event is the one that reports the stop, so this slice holds what came after
  // it, including the whole second run.
  const after = runtime.events.slice(runtime.events.findIndex(({ event }) => event === 'chat'));
  const late = after.filter(({ event, payload }) => event === 'agent' && payload.runId === runId);
  // One agent event may still follow, as `lifecycle end` follows `chat final` in a normal run.
  // Text sent on after the stop would raise the count.
  expect(late).toHaveLength(1);
});

test('stops a command with everything it started', async () => {
  // `$!` is the pid of the background sleep and `$$` that of the shell, which `wait` keeps alive.
  // Both are checked, because killing the shell alone would leave the sleep running.
  const command = 'sleep 600 & echo $! > child.pid; echo $$ > shell.pid; wait';
  runtime = await startRuntime([{ tool: 'exec', input: { command } }, 'Next.']);
  const runId = await runtime.send('Wait long.');
  await started('exec');
  // Both pids must be read before the stop, which may end the shell before it has written them.
  const pids = [await pidIn('child.pid'), await pidIn('shell.pid')];
  await runtime.request('chat.abort', { sessionKey });

  expect(await runtime.ended(runId)).toMatchObject({ state: 'aborted' });
  for (const pid of pids) await gone(pid);
  // The interrupted call still gets a result, so the conversation that the next run sends has no
  // open call.
  expect((await history()).at(-1)).toMatchObject({ role: 'toolResult', isError: true });
  expect(await runtime.run('Go on.')).toMatchObject({ state: 'final' });
});

/** A shell makes the file a moment before it writes the number. */
const pidIn = (name: string) =>
  until(() => {
    const path = join(runtime.folder, name);
    // A file that is still empty gives `Number('')`, which is 0 and so counts as not ready.
    return existsSync(path) && Number(readFileSync(path, 'utf8'));
  }, name);

test('hears a steer while a command runs, and sends it to the model with the next call', async () => {
  runtime = await startRuntime([{ tool: 'exec', input: { command: 'sleep 30' } }, 'Then I stop waiting.']);
  const runId = await runtime.send('Wait.');
  await started('exec');
  const steer = { key: sessionKey, message: 'Never mind the wait.', idempotencyKey: 's1' };
  expect(await runtime.request('sessions.queueSteer', steer)).toEqual({ queued: true });
  // Repeating the key is answered like the first time, but the message must reach the model once,
  // as the count below shows.
  expect(await runtime.request('sessions.queueSteer', steer)).toEqual({ queued: true });

  expect(await runtime.ended(runId)).toMatchObject({ state: 'final' });
  const { messages } = runtime.model.requests[1]!.body;
  expect(messages.filter(({ content }: any) => content === 'Never mind the wait.')).toHaveLength(1);
  // With no run left to steer, even a key that was accepted before is turned down.
  expect(await runtime.request('sessions.queueSteer', steer)).toEqual({ queued: false, reason: 'no_active_run' });
});

test('lets the next message of a session wait, and a stop name it there', async () => {
  // The promise's executor runs at once, so `answerFirst` is the real resolver before anything
  // uses it. The first run thus stays open exactly as long as the test needs, without relying on
  // time.
  let answerFirst = () => {};
  const first = new Promise<void>(resolve => {
    answerFirst = resolve;
  });
  runtime = await startRuntime([[{ pause: first }, { text: 'One.' }], 'Three.']);
  const one = await runtime.send('First.', { idempotencyKey: 'one' });
  await runtime.send('Second.', { idempotencyKey: 'two' });
  const three = await runtime.send('Third.', { idempotencyKey: 'three' });
  // A repeated key returns the run that is already waiting instead of adding a fourth.
  expect(await runtime.send('Third.', { idempotencyKey: 'three' })).toBe(three);
  const stopping = runtime.request('chat.abort', { sessionKey, runId: 'two' });
  // The idempotency key given to `send` serves as the run's id here.
  expect(await stopping).toEqual({ aborted: true, runIds: ['two'] });
  expect(await runtime.ended('two')).toMatchObject({ state: 'aborted' });
  // Stopping a waiting run must not touch the row, which still describes the first one.
  expect(await rowOf()).toMatchObject({ status: 'running', hasActiveRun: true });
  answerFirst();

  expect(await runtime.ended(one)).toMatchObject({ state: 'final' });
  expect(await runtime.ended(three)).toMatchObject({ state: 'final' });
  const said = (await history()).map(({ content }) => (content[0] as { text: string }).text);
  // `Second.` is absent because its run was stopped before its turn; this also explains why the
  // script has only two answers.
  expect(said).toEqual(['First.', 'One.', 'Third.', 'Three.']);
});

test('ends a run at its time limit', async () => {
  // The limit of one second falls well inside the pause of sixty.
  runtime = await startRuntime([[{ text: 'Slow' }, { pause: 60_000 }]], {
    config: { agents: { defaults: { timeoutSeconds: 1 } } },
  });
  expect(await runtime.run('Hurry.')).toMatchObject({ state: 'aborted', stopReason: 'timeout' });
  expect(await rowOf()).toMatchObject({ status: 'timeout' });
});

test('goes on after a crash in the middle of a call', async () => {
  runtime = await startRuntime([
    [{ text: 'I look.' }, { tool: 'exec', input: { command: 'echo $$ > shell.pid; sleep 600' }, id: 'lost' }],
    'It was interrupted; I go on.',
  ]);
  await runtime.send('Do it.');
  // The number proves that the command is running, so the crash hits an open call.
  const pid = await pidIn('shell.pid');
  // What a crash in the middle of writing leaves behind.
  const { sessionId } = await rowOf();
  const transcript = join(runtime.stateDir, 'agents/main/sessions', `${sessionId}.jsonl`);
  // Appends half a record without a line break; the restarted runtime has to read the transcript
  // in spite of it.
  writeFileSync(transcript, '{"type":"message","timest', { flag: 'a' });
  await runtime.crashAndRestart();

  expect(await rowOf()).toMatchObject({ status: 'killed', hasActiveRun: false });
  // Read before the next message is sent, so the restart itself must have closed the call `lost`.
  expect((await history()).at(-1)).toMatchObject({ role: 'toolResult', toolCallId: 'lost', isError: true });
  expect(await runtime.run('And now?')).toMatchObject({ state: 'final' });
  // The command outlived the runtime that started it, and it has to be ended as well.
  await gone(pid);
});

test('ends at once when asked to', async () => {
  runtime = await startRuntime([[{ text: 'Working' }, { pause: 60_000 }]]);
  const runId = await runtime.send('Work.');
  const begun = Date.now();
  runtime.process.kill('SIGTERM');
  // Code 0 with no signal means that the process handled SIGTERM and left by itself; had the
  // signal killed it, this would be `[null, 'SIGTERM']`.
  expect(await once(runtime.process, 'exit')).toEqual([0, null]);
  // Far less than the pause of sixty seconds, so the exit did not wait for the answer.
  expect(Date.now() - begun).toBeLessThan(20_000);
  expect(await runtime.ended(runId)).toMatchObject({ state: 'aborted', stopReason: 'interrupted' });
});

test('ends in order when its parent is gone, with all that it had started', async () => {
  runtime = await startRuntime([{ tool: 'exec', input: { command: 'echo $$ > shell.pid; sleep 600' } }]);
  // Ends the runtime started by the helper, so that the same command line can be run again under a
  // parent the test can kill.
  runtime.process.kill();
  await once(runtime.process, 'exit');
  // The first entry of `spawnargs` is the program itself, which is given separately below.
  const args = runtime.process.spawnargs.slice(1);
  // The parent prints the gateway's pid only when the gateway writes something, so the first
  // output means that it is up.
  const code = `const { spawn } = require('child_process');
    const gateway = spawn(process.execPath, ${JSON.stringify(args)}, { stdio: ['ignore', 'pipe', 'pipe'] });
    gateway.stdout.on('data', () => console.log(gateway.pid));`;
  const parent = spawn(process.execPath, ['-e', code], { env: runtimeEnv(), stdio: ['ignore', 'pipe', 'inherit'] });
  const [gateway] = await once(parent.stdout, 'data');
  // Sending fails until the client has connected to the new process; `false` makes `until` try
  // again.
  await until(() => runtime.send('Wait long.').catch(() => false), 'the client to come back');
  const shell = await pidIn('shell.pid');

  // SIGKILL cannot be handled, so the parent has no chance to end its child and the gateway must
  // notice the loss itself.
  parent.kill('SIGKILL');
  await gone(Number.parseInt(gateway, 10));
  await gone(shell);
  // Read from disk, because no gateway is left to ask.
  const store = readFileSync(join(runtime.stateDir, 'agents/main/sessions/sessions.json'), 'utf8');
  expect(JSON.parse(store)[sessionKey]).toMatchObject({ status: 'killed' });
});

test('ends when its parent was gone before it could look', async () => {
  runtime = await startRuntime();
  runtime.process.kill();
  await once(runtime.process, 'exit');
  // spawnSync returns only after `true` has exited, so this pid belongs to a process that is
  // already gone when the gateway starts.
  const env = { ...runtimeEnv(), OPENCLAW_PARENT_PID: String(spawnSync('true').pid) };
  const gateway = spawn(process.execPath, runtime.process.spawnargs.slice(1), { env, stdio: 'ignore' });
  expect(await once(gateway, 'exit')).toEqual([0, null]);
});

/**
 * Reads `runtime` when called, so a process started by hand gets the same home, state,
 * configuration and token as the current test's runtime.
 */
const runtimeEnv = () => ({
  ...process.env,
  OPENCLAW_HOME: runtime.home,
  OPENCLAW_STATE_DIR: runtime.stateDir,
  OPENCLAW_CONFIG_PATH: runtime.configPath,
  OPENCLAW_GATEWAY_TOKEN: runtime.token,
  CRUBEL_APIKEY_TEST: 'sk-key-for-tests',
});
