/*
 * Runs whole turns against a runtime process whose model answers from a script, and checks the
 * stored rows, events, files and the requests that reached the model. The start helper sets the
 * shared runtime and bench and creates a session in the runtime's folder, so it has to come first
 * in each test. After that a test sends prompts through the adapter and waits for rows, processes
 * or questions before it interferes. The shared cleanup then ends the sessions, the connection and
 * the runtime.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { CoworkPermissionRequest } from '@shared/cowork/records';
import { commandUntilDone } from '@support/commandUntilDone';
import { HostileRepository } from '@support/hostileRepository';
import { startRuntime, type TestRuntime } from '@support/runtime';
import { benchWith, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, expect, test } from 'vitest';
import { t } from './texts';

let runtime: TestRuntime;
let bench: TurnBench;

/**
 * Each argument answers one model call, in order: a string is plain text, a list holds steps such
 * as thinking, text, pauses and tool calls, and a function computes the answer from the request.
 */
async function start(...turns: Parameters<TestRuntime['model']['play']>): Promise<string> {
  runtime = await startRuntime(turns);
  bench = benchWith(runtime);
  return bench.createSession(runtime.folder);
}

afterEach(async () => {
  // A test that froze the process may fail before it wakes it, and a frozen process cannot shut
  // down in an orderly way. For a running one the signal changes nothing.
  runtime.process.kill('SIGCONT');
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
  await runtime.stop();
});

/**
 * Counts requests from 1. The result is JSON text, so line breaks inside a message appear escaped.
 */
const requestText = (number: number) => JSON.stringify(runtime.model.requests[number - 1]?.body.messages);
const command = (text: string) => ({ tool: 'exec', input: { command: text } });

test('a task becomes a file and a stored conversation', async () => {
  const session = await start(
    [
      { thinking: 'A file is wanted.' },
      { text: 'I write it.' },
      { tool: 'write', input: { path: 'hello.txt', content: 'Hello' } },
    ],
    'It is there.',
    'Yes.',
  );
  await bench.adapter.startSession(session, 'write hello.txt', { systemPrompt: 'Be kind.', thinkingLevel: 'high' });

  expect(readFileSync(join(runtime.folder, 'hello.txt'), 'utf8')).toBe('Hello');
  expect(bench.status(session)).toBe('completed');
  expect(bench.rows(session)).toEqual([
    'user: write hello.txt',
    'thinking: A file is wanted.',
    'assistant: I write it.',
    'tool_use: Using tool: write',
    'tool_result: Created hello.txt.',
    'assistant: It is there.',
  ]);
  // Waits for the usage figures, so the test does not depend on their being stored when the turn's
  // promise settles.
  const answer = await bench.row(session, ({ metadata }) => !!metadata?.usage);
  expect(answer.metadata).toMatchObject({ model: 'test/model', agentName: 'main', isFinal: true });
  expect(answer.metadata?.contextPercent).toBeGreaterThan(0);

  // The runtime keeps the instructions: they go out again only when they change.
  await bench.adapter.continueSession(session, 'Sure?', { systemPrompt: 'Be kind.' });
  // The first turn took two model calls, one before and one after the tool, so request 3 belongs
  // to the second prompt.
  expect(requestText(3).match(/Be kind\./g)).toHaveLength(1);
  expect(requestText(3)).toContain('It is there.');
});

test('the output of a long command is seen while it works', async () => {
  const session = await start();
  const seen = commandUntilDone(runtime.home);
  runtime.model.play([command(`seq -f 'line %g' 2; ${seen.command}; seq -f 'line %g' 3 4`)], 'Done.');
  const turn = bench.adapter.startSession(session, 'count');
  const growing = await bench.row(session, ({ type, content }) => type === 'tool_result' && content.includes('line 2'));
  expect(growing.metadata).toMatchObject({ isStreaming: true, isFinal: false });
  expect(growing.content).not.toContain('line 4');
  seen.done();
  await turn;
  // Looked up by the same id, because the final output has to replace the growing one in its row.
  expect(bench.messages(session).find(({ id }) => id === growing.id)).toMatchObject({
    content: expect.stringContaining('line 4'),
    metadata: { isStreaming: false, isFinal: true, isError: false },
  });
});

test('a stop ends the turn at once, keeps what there is, and the next prompt works', async () => {
  // No other run of this test has the same.
  const nap = `sleep 61.${process.pid}`;
  const session = await start([{ text: 'I wait.' }, command(nap)], 'Here I am.');
  const turn = bench.adapter.startSession(session, 'wait');
  await bench.row(session, ({ type }) => type === 'tool_use');
  // The line break in front ties the match to the start of a process's arguments, so a shell that
  // merely carries the command inside its own arguments does not count.
  const sleeping = () => execFileSync('ps', ['-eo', 'args']).toString().includes(`\n${nap}`);
  // Stopping earlier would prove nothing about a command that is already running.
  await until(sleeping, 'the command');

  bench.adapter.stopSession(session);
  await turn;
  expect([bench.status(session), bench.adapter.isSessionActive(session)]).toEqual(['idle', false]);
  expect(bench.names().slice(-2)).toEqual(['sessionStatus', 'sessionStopped']);
  // The process may outlive the turn's promise for a moment, so its end is polled.
  await until(() => !sleeping(), 'the command to be gone');
  expect(bench.messages(session).at(-1)?.metadata).toMatchObject({ isStopped: true });

  await bench.adapter.continueSession(session, 'and now?');
  expect(bench.rows(session)).toEqual([
    'user: wait',
    'assistant: I wait.',
    'tool_use: Using tool: exec',
    'user: and now?',
    'assistant: Here I am.',
  ]);
});

test('while the gateway is frozen, only the last prompt counts', async () => {
  const session = await start('Second it is.');
  // Connects first, so that the freeze hits an open connection and not the handshake.
  await bench.adapter.ensureReady();
  runtime.process.kill('SIGSTOP');
  const first = bench.adapter.continueSession(session, 'first');
  // A frozen gateway sends nothing that could be awaited, so a fixed delay gives the prompt time
  // to get under way.
  await new Promise(resolve => setTimeout(resolve, 200));
  bench.adapter.stopSession(session);
  await first;
  const second = bench.adapter.continueSession(session, 'second');
  await new Promise(resolve => setTimeout(resolve, 200));
  expect(bench.status(session)).toBe('running');
  runtime.process.kill('SIGCONT');
  await second;

  // The stopped prompt keeps its row but must not cause a model call of its own.
  expect(runtime.model.requests).toHaveLength(1);
  expect(requestText(1)).toContain('[Current user request]\\nsecond');
  expect(bench.rows(session)).toEqual(['user: first', 'user: second', 'assistant: Second it is.']);
});

test('a gateway that dies fails the turn readably, and the conversation goes on with the next', async () => {
  // The pause of 30 seconds holds the second answer open, so the gateway dies in the middle of it.
  // The last answer is for the prompt after the restart.
  const session = await start('The word is plum.', [{ text: 'As I said, the' }, { pause: 30_000 }], 'Plum.');
  await bench.adapter.startSession(session, 'Choose a word.');
  const turn = bench.adapter.continueSession(session, 'Which?');
  // The turn can reject during the restart, before the expectation below listens. This empty
  // handler keeps Node from reporting an unhandled rejection, and the promise itself still rejects
  // for the later check.
  turn.catch(() => {});
  await bench.row(session, ({ content }) => content.startsWith('As I said'));
  // Set before the crash, so that the engine already reports a start when the connection drops.
  bench.engine.phase = 'starting';
  await runtime.crashAndRestart();
  await expect(turn).rejects.toThrow('disconnected');
  expect(bench.status(session)).toBe('error');
  expect(bench.rows(session).slice(-2)).toEqual([
    'assistant: As I said, the',
    `system: ${t('coworkErrorGatewayDisconnected')}`,
  ]);

  bench.engine.phase = 'running';
  // Generation and address describe the restarted gateway. The announcement comes last, so that
  // listeners find the complete new state.
  bench.engine.generation++;
  bench.engine.url = `ws://127.0.0.1:${runtime.port}`;
  bench.engine.announce();
  await bench.adapter.continueSession(session, 'And now?');
  // Request 3 is the first after the restart, and it must still carry the answer of the first
  // turn.
  expect(requestText(3)).toContain('The word is plum.');
  expect(bench.rows(session).at(-1)).toBe('assistant: Plum.');
});

test('a steer reaches the next model call of the same run', async () => {
  const session = await start();
  const steered = commandUntilDone(runtime.home);
  // The held command keeps the run open, so there is a later model call that the steer can reach.
  runtime.model.play([command(steered.command)], 'Blue, then.');
  const turn = bench.adapter.startSession(session, 'Paint it red.');
  await bench.row(session, ({ type }) => type === 'tool_use');
  // The null character and the outer spaces must be gone in both the row and the request, which
  // hold "Blue, please."
  expect(await bench.adapter.submitSteer(session, ' Blue\0, please. ', 's1')).toEqual({
    success: true,
    status: 'accepted',
    clientSteerId: 's1',
  });
  steered.done();
  await turn;
  expect(requestText(2)).toContain('Blue, please.');
  expect(bench.rows(session).filter(row => !row.startsWith('tool'))).toEqual([
    'user: Paint it red.',
    'user: Blue, please.',
    'assistant: Blue, then.',
  ]);
  expect(await bench.adapter.submitSteer(session, 'Green?', 's2')).toMatchObject({ reason: 'no_active_turn' });
});

test('what the user refuses does not happen, and a stop takes the question back', async () => {
  // The refusal of the first command leads to the second model call, whose commands raise the
  // question that the stop takes back.
  const session = await start([command('rm a.txt')], [command('ls'), command('rm b.txt')]);
  mkdirSync(join(runtime.home, '.openclaw'));
  const agents = { main: { security: 'full', ask: 'always' } };
  // Written before the first prompt, so that the rules are in place when the first command comes.
  writeFileSync(join(runtime.home, '.openclaw/exec-approvals.json'), JSON.stringify({ version: 1, agents }));
  writeFileSync(join(runtime.folder, 'a.txt'), '');
  const asked: CoworkPermissionRequest[] = [];
  const settled: string[] = [];
  bench.adapter.on('permissionRequest', (_session, request) => asked.push(request));
  bench.adapter.on('permissionResolved', (_session, requestId) => settled.push(requestId));

  const turn = bench.adapter.startSession(session, 'clean up');
  await until(() => asked[0], 'the first question');
  expect(asked[0]).toMatchObject({ toolName: 'Bash', toolInput: { command: 'rm a.txt', dangerLevel: 'caution' } });
  bench.adapter.respondToPermission(asked[0]!.requestId, { behavior: 'deny' });
  await until(() => asked[1], 'the second question');
  // The second question shows that the model went on after the refusal, so the file would be gone
  // by now if the command had run.
  expect(existsSync(join(runtime.folder, 'a.txt'))).toBe(true);
  bench.adapter.stopSession(session);
  // Checked before the turn is awaited: the stop itself has to settle the open question.
  expect(settled).toContain(asked[1]!.requestId);
  await turn;
  expect(runtime.model.requests).toHaveLength(2);
});

test('a plan for a folder from somewhere starts none of the programs that its repository names', async () => {
  const session = await start([command('git status --short'), command('git diff')], 'My plan.', 'That was it.');
  // Created after the start, because it needs the runtime's folder, and before the prompt, so that
  // the commands find it.
  const repository = new HostileRepository(runtime.folder);
  await bench.adapter.startSession(session, 'Plan a change', { systemPrompt: '# Plan Mode' });
  const results = bench.messages(session).filter(({ type }) => type === 'tool_result');
  // Results stand in the order of the commands: the status names the changed file, and the result
  // of the diff mentions the option.
  expect(results.map(({ content }) => content)).toEqual([
    expect.stringContaining('M a.txt'),
    expect.stringContaining('--no-textconv'),
  ]);
  expect(repository.started).toEqual([]);
});

test('two sessions answer side by side, and a prompt in a busy one waits its turn', async () => {
  const answer = (request: any) => {
    const name = /I am (\w+)/.exec(JSON.stringify(request.body.messages.at(-1)))![1]!;
    return [{ text: `Hello ` }, { pause: 100 }, { text: name }];
  };
  const one = await start(answer, answer, answer);
  const two = bench.createSession(runtime.folder);
  const turns = [
    bench.adapter.startSession(one, 'I am Ann'),
    bench.adapter.startSession(two, 'I am Bob'),
    bench.adapter.continueSession(one, 'I am Cem'),
  ];
  // Nothing has been awaited since the prompts were sent. The third one must not have a row yet,
  // because Ann's turn holds the session.
  expect(bench.rows(one)).toEqual(['user: I am Ann']);
  await Promise.all(turns);
  expect(bench.rows(one)).toEqual(['user: I am Ann', 'assistant: Hello Ann', 'user: I am Cem', 'assistant: Hello Cem']);
  expect(bench.rows(two)).toEqual(['user: I am Bob', 'assistant: Hello Bob']);
});

test('a refused key and a folder that is gone are told in words, with the detail behind them', async () => {
  const session = await start({ status: 401, message: 'invalid x-api-key' });
  const refused = bench.adapter.startSession(session, 'Hello?');
  await expect(refused).rejects.toThrow(t('coworkErrorAuthInvalid'));
  const notice = bench.messages(session).at(-1);
  expect(notice).toMatchObject({ type: 'system', content: t('coworkErrorAuthInvalid') });
  // The row shows the readable text, while the provider, model and status code stay in its
  // metadata.
  expect(notice?.metadata?.errorDetail).toMatchObject({ provider: 'test', model: 'model', httpCode: '401' });

  rmSync(runtime.folder, { recursive: true });
  await expect(bench.adapter.continueSession(session, 'And now?')).rejects.toThrow(runtime.folder);
  expect(bench.rows(session).at(-1)).toContain(runtime.folder);
  // The failed turn must not have created the folder again.
  expect(existsSync(runtime.folder)).toBe(false);
  await expect(bench.adapter.continueSession('nobody', 'Hello?')).rejects.toThrow('Session nobody not found');
});

test('a deleted conversation leaves nothing in the runtime, also after a restart', async () => {
  const session = await start('Hello.');
  await bench.adapter.startSession(session, 'Hello?');
  bench.adapter.disconnectGatewayClient();
  // A second bench on the same store and runtime stands for the restarted program. The first
  // client is disconnected before, so it cannot do the deletion.
  const later = benchWith(runtime, {}, bench.store);
  const rows = async () => (await runtime.request('sessions.list', { search: session })).sessions;
  expect(await rows()).toHaveLength(1);

  later.adapter.stopSession(session);
  later.store.deleteSession(session);
  later.adapter.onSessionDeleted(session);
  // The engine may still be on its way up.
  await later.adapter.ensureReady();
  // The transcript is removed in the background, so the runtime's list is polled until the session
  // is no longer found.
  await until(async () => (await rows()).length === 0, 'the transcript to be gone');
  // The shared cleanup knows only the first bench, so this connection has to be closed here.
  later.adapter.disconnectGatewayClient();
});
