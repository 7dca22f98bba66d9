/*
 * Plays scripted model answers to the engine in one shared room and checks what the conversation
 * then holds. A test usually queues the answers with `room.model.play`, starts or continues a
 * session, and waits for a message or for `room.ended` before it looks. The recorded requests show
 * the other side, namely what the engine sent to the model. Because the room is shared, calls are
 * counted as a difference from an earlier number, and tests that bring the engine down wait until
 * it takes prompts again.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import type { CoworkMessage } from '@shared/cowork/records';
import type { ScriptedRequest } from '@support/scriptedModel';
import { untilDone } from '@support/scriptedModel/untilDone';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
});
afterAll(() => room.close());

const exec = (command: string) => ({ tool: 'exec', input: { command } });
/**
 * The flag wins over the type, so a thought is never taken for an answer.
 */
const kindOf = ({ type, metadata }: CoworkMessage) => (metadata?.isThinking ? 'thinking' : type);
const textOf = (request: ScriptedRequest | undefined) => JSON.stringify(request?.body.messages);
/**
 * Splitting at n occurrences gives n + 1 pieces: "line line" split at "line" gives three, so the
 * result is 2.
 */
const timesIn = (text: string, part: string) => text.split(part).length - 1;
const lastRequest = () => room.model.requests.at(-1);

/**
 * Looks through the arguments of all processes, so the command has to be one that nothing else on
 * the machine runs.
 */
function isRunning(command: string): boolean {
  return execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).includes(command);
}

test('a task in a folder is done, and its conversation holds every step', async () => {
  // Each argument is one answer of the model, and an array holds the parts of a single answer. The
  // text is therefore played only after the result of the write has gone back.
  room.model.play(
    [{ thinking: 'One file.' }, { tool: 'write', input: { path: 'hello.txt', content: 'hello' } }],
    'The file is there.',
  );
  const session = await room.ended(await room.start('write hello.txt'));
  expect(fs.readFileSync(path.join(room.folder, 'hello.txt'), 'utf8')).toBe('hello');
  expect(session.status).toBe('completed');
  expect(session.messages.map(kindOf)).toEqual(['user', 'thinking', 'tool_use', 'tool_result', 'assistant']);
  expect(session.messages[0]?.content).toBe('write hello.txt');
  // The usage is waited for, as the session read above need not hold it yet.
  const answer = () => room.message(session.id, ({ metadata }) => !!metadata?.usage, 'the usage of the answer');
  expect(await answer()).toMatchObject({
    content: 'The file is there.',
    metadata: { isStreaming: false, usage: { inputTokens: expect.any(Number), outputTokens: expect.any(Number) } },
  });
});

test('the output of a long command grows while it works', async () => {
  // Builds `echo line; wait; echo line; wait; echo line; wait`, where each wait lasts until the
  // test calls its `done`.
  const pauses = [1, 2, 3].map(() => room.commandUntilDone());
  room.model.play(exec(pauses.map(({ command }) => `echo line; ${command}`).join('; ')), 'Done.');
  const id = await room.start('count slowly');
  for (const [index, { done }] of pauses.entries()) {
    // The command stands still after each line, so in the round with index 1 exactly two lines are
    // there and the row is still streaming. Output that came only at the end would never match.
    const isMeant = ({ type, content, metadata }: CoworkMessage) =>
      type === 'tool_result' && !!metadata?.isStreaming && timesIn(content, 'line') === index + 1;
    await room.message(id, isMeant, `line ${index + 1}`);
    done();
  }
  expect((await room.ended(id)).status).toBe('completed');
});

test('a stop ends a command at once, keeps what was said, and the next prompt works', async () => {
  // No other run of this test has the same.
  const command = `sleep 61.${process.pid}`;
  // The text and the command are one answer. No second one is queued, since the stop comes before
  // the command could return a result.
  room.model.play([{ text: 'I will wait.' }, exec(command)]);
  const id = await room.start('wait a minute');
  await until(() => isRunning(command), 'the command');
  const stoppedAt = performance.now();
  await room.stop(id);
  await until(() => !isRunning(command), 'the end of the command');
  // Left alone, the command sleeps for more than 61 seconds, so an end within 20 can only come
  // from the stop.
  expect(performance.now() - stoppedAt).toBeLessThan(20_000);
  const stopped = await room.session(id);
  expect(stopped.status).toBe('idle');
  expect(stopped.messages.map(({ content }) => content)).toContain('I will wait.');
  // A row that stayed marked as streaming would look unfinished for good.
  expect(stopped.messages.filter(({ metadata }) => metadata?.isStreaming)).toEqual([]);

  room.model.play('Here I am.');
  await room.say(id, 'still there?');
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('Here I am.');
});

test('a prompt that was taken back while the engine hung never reaches the model', async () => {
  room.model.play('First.');
  const id = await room.start('hello');
  await room.ended(id);
  await room.workbench.restart();
  await room.engineRuns();

  const [gateway] = room.gatewayPids;
  // Taken after the first turn, so that the difference below counts only what the two later
  // prompts cause.
  const before = room.model.requests.length;
  // SIGSTOP freezes the process without ending it. The prompt, the stop and the second prompt are
  // all given while the engine can't act on them, and SIGCONT then lets it go on with whatever has
  // reached it.
  process.kill(gateway!, 'SIGSTOP');
  await room.say(id, 'take this back');
  await room.stop(id);
  await room.say(id, 'and do this instead');
  process.kill(gateway!, 'SIGCONT');
  room.model.play('Instead.');
  const session = await room.ended(id);
  expect(session.messages.at(-1)?.content).toBe('Instead.');
  // One call belongs to the second prompt. A second call would mean that the withdrawn prompt had
  // been run as well.
  expect(room.model.requests.length - before).toBe(1);
  expect(textOf(lastRequest())).toContain('and do this instead');
});

/**
 * Reads the tools offered in the latest model call, so a changed setting shows only once another
 * prompt has been sent. At least one request must have come before.
 */
const fetchesPages = () => JSON.stringify(lastRequest()?.body.tools).includes('"name":"web_fetch"');

test('a task outlives a change of the browser settings, which soon holds for its prompts', async () => {
  const { page } = room.workbench;
  // Holds the command open, so that the settings change in the middle of the task.
  const changed = room.commandUntilDone();
  room.model.play(exec(`${changed.command}; echo slept`), 'I slept.');
  const id = await room.start('Sleep');
  await room.message(id, ({ type }) => type === 'tool_use');
  expect(fetchesPages()).toBe(true);
  await page.evaluate(async () => {
    // All settings lie under one key, so the others are read first and written back together with
    // the change.
    const config = (await window.desktopBridge.store.get('app_config')) as object;
    await window.desktopBridge.store.set('app_config', {
      ...config,
      browserWebAccess: { webFetch: { enabled: false } },
    });
  });
  changed.done();
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('I slept.');
  // Every try is a whole turn with an answer of its own, because only a new request tells which
  // tools are offered. Turns that still have web access are simply followed by another.
  const isGone = async () => {
    room.model.play('Awake.');
    await room.say(id, 'and now?');
    await room.ended(id);
    return !fetchesPages();
  };
  await until(isGone, 'a prompt without access to the web', 10_000);
});

test('after a crash of the engine the next prompt goes on with what was said before', async () => {
  room.model.play('The word is lemon.');
  const id = await room.start('tell me a word');
  await room.ended(id);
  // Nobody calls `done` on this pause, so the answer stays half finished and only the crash can
  // end the turn.
  room.model.play([{ text: 'Half of' }, untilDone()]);
  await room.say(id, 'tell me a story');
  await room.message(id, ({ content }) => content === 'Half of', 'the beginning of the story');
  // SIGKILL can't be caught, so the engine has no chance to report its own end.
  for (const pid of room.gatewayPids) process.kill(pid, 'SIGKILL');
  const failed = await room.ended(id);
  expect(failed.status).toBe('error');
  expect(failed.messages.map(({ content }) => content)).toContain('Half of');
  expect(failed.messages.at(-1)).toMatchObject({ type: 'system', content: expect.stringMatching(/engine/) });

  room.model.play('It was lemon.');
  // A prompt may be rejected while the engine is away. Both outcomes become a boolean, so `until`
  // tries again after a failure and stops at the first prompt that is accepted.
  await until(
    () =>
      room.say(id, 'which word was it?').then(
        () => true,
        () => false,
      ),
    'the engine',
    30_000,
  );
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('It was lemon.');
  // The word was said before the crash, so the new engine must have been given the earlier
  // conversation.
  expect(textOf(lastRequest())).toContain('The word is lemon.');
});

function holds(file: string, text: string): boolean {
  try {
    return fs.readFileSync(file).includes(text);
  } catch {
    // Gone since the directory was read.
    return false;
  }
}

test('after a crash of the program the conversation is whole, and deleting it leaves no transcript', async () => {
  room.model.play([{ text: 'It begins' }, untilDone()]);
  const id = await room.start('an unmistakable question');
  await room.message(id, ({ content }) => content === 'It begins', 'the beginning of the answer');
  // The answer is still held open here, so the program dies in the middle of a turn.
  await room.workbench.kill();
  await room.workbench.start();
  const session = await room.session(id);
  // The turn that was cut off must not come back as running, and the list below allows neither a
  // lost nor a doubled row.
  expect(session.status).toBe('idle');
  expect(session.messages.map(({ content }) => content)).toEqual(['an unmistakable question', 'It begins']);

  await room.engineRuns();
  room.model.play('It goes on.');
  await room.say(id, 'go on');
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('It goes on.');
  // Two would mean that the history had reached the model twice.
  expect(timesIn(textOf(lastRequest()), 'an unmistakable question')).toBe(1);

  const sessionsDir = path.join(room.stateDir, 'agents/main/sessions');
  // Finds transcripts by a word from the prompt of this test, whatever the files are called.
  const transcripts = () =>
    fs.readdirSync(sessionsDir).filter(file => holds(path.join(sessionsDir, file), 'unmistakable'));
  // Proves that the search finds the transcript, without which the zero at the end would say
  // nothing.
  expect(transcripts()).toHaveLength(1);
  // After the restart the session has had no prompt in the running engine, and deleting it must
  // remove its transcript even so.
  await room.workbench.restart();
  await room.engineRuns();
  await room.workbench.page.evaluate(sessionId => window.desktopBridge.cowork.deleteSession(sessionId), id);
  await until(() => transcripts().length === 0, 'the end of the transcript');
});

/** The request that waits for the user, as a page that has just been opened learns of it. */
function waitingRequest(sessionId: string) {
  // `until` hands back the first truthy value, so callers get the request itself. A failed answer
  // or a request of another session keeps it waiting.
  return until(async () => {
    const answer = await room.workbench.page.evaluate(() => window.desktopBridge.cowork.listPermissions());
    return answer.success && answer.requests.find(waiting => waiting.sessionId === sessionId)?.request;
  }, 'a question to the user');
}

const respond = (requestId: string, result: { behavior: 'allow' | 'deny'; updatedInput?: Record<string, unknown> }) =>
  room.workbench.page.evaluate(value => window.desktopBridge.cowork.respondToPermission(value), { requestId, result });

test('the agent asks, and hears the answer', async () => {
  const questions = [{ question: 'Which colour?', options: [{ label: 'Red' }, { label: 'Blue' }] }];
  room.model.play({ tool: 'AskUserQuestion', input: { questions } }, 'Blue it is.');
  const id = await room.start('paint it');
  const { requestId, toolInput } = await waitingRequest(id);
  expect(toolInput.questions).toMatchObject(questions);
  // The answers are keyed by the full text of the question.
  await respond(requestId, { behavior: 'allow', updatedInput: { answers: { 'Which colour?': 'Blue' } } });
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('Blue it is.');
  expect(textOf(lastRequest())).toContain('Blue');
  const tools = JSON.stringify(lastRequest()?.body.tools);
  expect(tools).toContain('AskUserQuestion');
  // Nobody serves them yet.
  expect(tools).not.toMatch(/image_generate|video_generate|skin_manage/);
});

test('a question goes with the engine that it came from', async () => {
  const questions = [{ question: 'Tea or coffee?', options: [{ label: 'Tea' }, { label: 'Coffee' }] }];
  room.model.play({ tool: 'AskUserQuestion', input: { questions } });
  const id = await room.start('make a drink');
  await waitingRequest(id);
  // Kept from before the kill, so that a pid outside this list can be recognised as a new engine.
  const killed = room.gatewayPids;
  for (const pid of killed) process.kill(pid, 'SIGKILL');
  await until(async () => {
    const answer = await room.workbench.page.evaluate(() => window.desktopBridge.cowork.listPermissions());
    return answer.success && answer.requests.length === 0;
  }, 'the end of the question');
  expect((await room.ended(id)).status).toBe('error');
  await until(() => room.gatewayPids.some(pid => !killed.includes(pid)), 'another engine', 30_000);
  // The room is shared, so the tests that follow need an engine that runs.
  await room.engineRuns();
});

test('a command that the user refuses is not run, one that the user allows is', async () => {
  const agent = await room.workbench.page.evaluate(() => window.desktopBridge.agents.create({ name: 'Careful' }));
  // The rule is set for an agent made here, and only the task below is started with its id.
  room.askBeforeCommands(agent!.id);
  for (const name of ['kept.txt', 'gone.txt']) fs.writeFileSync(path.join(room.folder, name), '');

  room.model.play(exec('rm kept.txt'), exec('rm gone.txt'), 'One is gone.');
  const id = await room.start('tidy up', { agentId: agent!.id });
  const first = await waitingRequest(id);
  expect(JSON.stringify(first.toolInput)).toContain('rm kept.txt');
  await respond(first.requestId, { behavior: 'deny' });
  // The first request may still be listed just after its answer, so another id is waited for.
  // Otherwise the permission could go to the command that was refused.
  const second = await until(async () => {
    const request = await waitingRequest(id);
    return request.requestId !== first.requestId && request;
  }, 'the second question');
  await respond(second.requestId, { behavior: 'allow' });
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('One is gone.');
  expect(fs.readdirSync(room.folder)).toContain('kept.txt');
  expect(fs.readdirSync(room.folder)).not.toContain('gone.txt');
});

test('what the user adds to a running turn reaches the next model call of the same run', async () => {
  // While this command is held, the turn stays between its first and its second model call, which
  // is where the added text has to arrive.
  const added = room.commandUntilDone();
  room.model.play(exec(added.command), 'With sugar, then.');
  const before = room.model.requests.length;
  const id = await room.start('make tea');
  await room.message(id, ({ type }) => type === 'tool_use', 'the command');
  const steer = { sessionId: id, text: 'with sugar please', clientSteerId: 'steer-1' };
  const answer = await room.workbench.page.evaluate(value => window.desktopBridge.cowork.submitSteer(value), steer);
  expect(answer).toMatchObject({ success: true, status: 'accepted' });
  added.done();
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('With sugar, then.');
  // One call asked for the command and one followed its result. A third would mean that the added
  // text had begun a run of its own.
  expect(room.model.requests.length - before).toBe(2);
  expect(textOf(lastRequest())).toContain('with sugar please');
});

test('two sessions that answer at the same time keep their rows apart', async () => {
  // Both answers pause on this after their long text, so neither session can finish before the
  // other has asked too.
  const bothAsked = room.model.requested(room.model.requests.length + 2);
  // Which session asks first is not fixed, so the answer is chosen by the prompt in the request
  // and not by its place in the queue.
  const answer = (request: ScriptedRequest) => {
    const colour = textOf(request).includes('say red') ? 'red' : 'blue';
    return [{ text: `${colour} `.repeat(200), pieces: 40 }, { pause: bothAsked }, { text: `${colour}.` }];
  };
  room.model.play(answer, answer);
  const ids = await Promise.all(['red', 'blue'].map(colour => room.start(`say ${colour}`)));
  for (const [index, colour] of ['red', 'blue'].entries()) {
    const { messages } = await room.ended(ids[index]!);
    // The whole text is compared, so a single word from the other session would show.
    expect(messages.map(({ content }) => content)).toEqual([`say ${colour}`, `${`${colour} `.repeat(200)}${colour}.`]);
  }
});

test('each failure of the provider has a text of its own, in the language of the user', async () => {
  // The limit has to be longer than the half minute that the engine spends on the last failure.
  const fail = async () => (await room.ended(await room.start('hello'), 50_000)).messages.at(-1)!;
  const texts: string[] = [];
  for (const language of ['zh', 'en'] as const) {
    await room.connectModel(room.model.url, language);
    for (const refusal of [{ status: 401 }, { status: 429, message: 'insufficient_quota' }]) {
      room.model.play(refusal);
      const { content, metadata } = await fail();
      expect(metadata?.errorDetail?.httpCode).toBe(String(refusal.status));
      texts.push(content);
    }
  }
  // The engine tries for half a minute before it gives this one up.
  await room.connectModel('http://127.0.0.1:9', 'en');
  // The room stays connected to this address, so a test that needs a model has to stand before
  // this one.
  texts.push((await fail()).content);
  // Two languages with two refusals each give four texts, and the unreachable address gives the
  // fifth.
  expect(new Set(texts).size).toBe(5);
  // In the order of the loop, the first two texts are the Chinese ones.
  expect(texts.map(text => /\p{Script=Han}/u.test(text))).toEqual([true, true, false, false, false]);
});
