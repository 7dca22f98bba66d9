/*
 * Starts the gateway as a process of its own with a scripted model, and checks it from outside: by
 * its answers and events, its output and the files in its state directory. The texts and tool
 * calls given to `startRuntime` are the model's turns, used up one for each request to the model.
 * Where two things must overlap, a turn pauses on a promise, the test waits with `model.requested`
 * until that turn is reached, acts, and then resolves the promise. `runtime` is shared so that the
 * helpers and the cleanup can reach the one in use.
 */
import { once } from 'node:events';
import { readdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type RaisedEvent, sessionKey, startRuntime, type TestRuntime } from '@support/runtime';
import type { Turn } from '@support/scriptedModel';
import { until } from '@support/until';
import { afterEach, describe, expect, test } from 'vitest';
import WebSocket from 'ws';

let runtime: TestRuntime;
afterEach(() => runtime?.stop());

/**
 * Sends all frames without waiting for answers and returns only when the gateway closes the
 * connection. With frames that the gateway accepts it would wait until the test times out.
 */
async function talk(...frames: string[]): Promise<{ code: number; said: string[] }> {
  const socket = new WebSocket(`ws://127.0.0.1:${runtime.port}`);
  const said: string[] = [];
  socket.on('message', data => said.push(data.toString()));
  await once(socket, 'open');
  for (const frame of frames) socket.send(frame);
  const [code] = await once(socket, 'close');
  return { code, said };
}

/** Many pages ask for a socket and are closed before they get an answer. */
async function leaveEarly(): Promise<void> {
  const headers = 'Host: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nOrigin: http://localhost';
  for (let page = 0; page < 20; page++) {
    const socket = connect(runtime.port, '127.0.0.1');
    await once(socket, 'connect');
    socket.write(`GET / HTTP/1.1\r\n${headers}\r\n\r\n`);
    // Waits 0, 1, 2 or 3 ms in turn, so that the connections break at different moments of the
    // handshake.
    await sleep(page % 4);
    // A reset, unlike an orderly end, can make the gateway's own writing to the socket fail.
    socket.resetAndDestroy();
  }
}

const hello = (token: string) => JSON.stringify({ id: '1', method: 'hello', params: { token } });

describe('the port', () => {
  test('lets nobody in who breaks the rules, and serves the others on', async () => {
    runtime = await startRuntime(['Still here.']);
    expect(await talk(hello('wrong'))).toEqual({
      code: 1008,
      said: ['{"id":"1","error":{"message":"gateway auth failed"}}'],
    });
    // A first frame other than the hello gets no answer at all, while a wrong token gets an error
    // before the close.
    expect(await talk('{"id":"1","method":"config.get"}')).toMatchObject({ code: 1008, said: [] });
    // Here the hello is accepted and the second frame is at fault. `said` is not compared, since
    // it may hold the answer to the hello.
    expect(await talk(hello(runtime.token), '{"method":1}')).toMatchObject({ code: 1008 });
    expect(await talk(hello(runtime.token), 'no json')).toMatchObject({ code: 1008 });

    const page = new WebSocket(`ws://127.0.0.1:${runtime.port}`, { origin: 'http://localhost' });
    // The origin is refused before the connection becomes a WebSocket, so the client sees an HTTP
    // status and no close code.
    const [error] = await once(page, 'error');
    expect(error.message).toContain('403');
    await leaveEarly();
    // A finished run shows that the gateway has survived all of the above.
    expect(await runtime.run('Are you?')).toMatchObject({ state: 'final' });
  });

  test('answers health checks, and questions about the browser', async () => {
    runtime = await startRuntime();
    const get = (port: number, headers = {}) => fetch(`http://127.0.0.1:${port}/health`, { headers });
    expect(await (await get(runtime.port)).text()).toBe('{"ok":true}');
    // The port two above wants the token even for a path that the main port answers without one.
    expect((await get(runtime.port + 2)).status).toBe(401);
    const ask = (path: string) =>
      fetch(`http://127.0.0.1:${runtime.port + 2}${path}`, { headers: { authorization: `Bearer ${runtime.token}` } });
    expect(await (await ask('/profiles')).json()).toEqual({ profiles: [{ name: 'openclaw', running: false }] });
    expect((await ask('/status?profile=user')).status).toBe(404);
  });

  test('answers a wrong request with an error that names what is wrong', async () => {
    runtime = await startRuntime();
    // Each case is a method, its parameters and a part of the expected message. All go to the same
    // gateway, so an error must also leave it able to answer the next.
    const cases: [string, object, string][] = [
      ['chat.sent', {}, 'unknown method: chat.sent'],
      ['chat.send', { sessionKey, idempotencyKey: 'a', message: ' ' }, 'message must not be empty'],
      ['chat.send', { sessionKey, idempotencyKey: 'a', message: 'a\0' }, 'message must not hold a NUL character'],
      ['chat.send', { sessionKey, message: 'a' }, 'idempotencyKey must be a text that is not empty'],
      [
        'chat.send',
        { sessionKey, idempotencyKey: 'a', message: 'a', cwd: '/no/\0where' },
        'cwd is not a directory: /no/\0where',
      ],
      [
        'chat.history',
        { sessionKey: 'agent:../x:main', limit: 1 },
        'the session key names no valid agent: agent:../x:main',
      ],
      ['sessions.patch', { key: sessionKey, model: 'nobody/knows' }, 'model not found: nobody/knows'],
      ['sessions.goal', { key: sessionKey, action: 'pause', text: '' }, 'no goal is set'],
    ];
    for (const [method, params, message] of cases) {
      await expect(runtime.client.request(method, { ...params })).rejects.toThrow(message);
    }
  });
});

describe('the configuration', () => {
  test('changes for the next run while one goes on, and a broken text changes nothing', async () => {
    // The executor of a promise runs at once, so the real function is in place before anything
    // calls this one. The empty one only satisfies TypeScript.
    let release = () => {};
    const held = new Promise<void>(resolve => {
      release = resolve;
    });
    runtime = await startRuntime([[{ pause: held }, { text: 'Old.' }], 'New.', 'Newest.'], {
      config: { agents: { defaults: { timeoutSeconds: 60 } } },
    });
    const first = await runtime.send('One.');
    // From here on the first run is waiting for the model, so the changes below fall in the middle
    // of it.
    await runtime.model.requested(1);
    const { hash } = await runtime.request('config.get', {});
    const raw = readFileSync(runtime.configPath, 'utf8')
      .replaceAll('"model"}', '"x"}')
      .replace('"id":"model"', '"id":"other"');
    const next = raw.replace('test/model', 'test/other');
    await runtime.request('config.set', { raw: next, baseHash: hash });
    // `hash` belongs to the text that was just replaced. `raw` must differ from `next`, because
    // `LiveConfig.set` returns early for an unchanged text and would not compare the hash.
    await expect(runtime.request('config.set', { raw, baseHash: hash })).rejects.toThrow('changed since last load');
    // The first is no JSON. The second is, but has a number where the list of models belongs. No
    // hash is sent, so a stale one can't be the reason for the refusal.
    for (const raw of ['{', '{"models":{"providers":{"test":{"models":5}}}}']) {
      await expect(runtime.request('config.set', { raw })).rejects.toThrow();
    }
    release();
    // The run keeps the model it began with, although another has been in force since before its
    // answer.
    expect(await runtime.ended(first)).toMatchObject({ message: { model: 'test/model' } });
    expect(await runtime.run('Two.')).toMatchObject({ message: { model: 'test/other' } });

    // The file replaced as the workbench does it, first by nonsense.
    const replace = (text: string) => {
      writeFileSync(`${runtime.configPath}.tmp`, text);
      renameSync(`${runtime.configPath}.tmp`, runtime.configPath);
    };
    replace('{ nonsense');
    await until(() => runtime.output.includes('[config] configuration not taken'), 'the refusal');
    const { hash: before } = await runtime.request('config.get', {});
    replace(next.replaceAll('other', 'third'));
    // The watcher lets the file settle for 100 ms before it reads it, so the new hash has to be
    // waited for.
    await until(async () => (await runtime.request('config.get', {})).hash !== before, 'the new configuration');
    expect(await runtime.run('Three.')).toMatchObject({ message: { model: 'test/third' } });
  });

  test('ends the start with a reason when it cannot be read', async () => {
    runtime = await startRuntime();
    runtime.client.stop();
    runtime.process.kill();
    await once(runtime.process, 'exit');
    writeFileSync(runtime.configPath, '{');
    // The old process has an exit code or signal too, so the wait below must first see that
    // another process has taken its place.
    const before = runtime.process;
    // Not awaited, because this start is expected to fail.
    void runtime.start();
    await until(() => runtime.process !== before && runtime.process.exitCode !== null, 'the end of the start');
    expect(runtime.process.exitCode).toBe(1);
    expect(runtime.output).toContain('config validation failed: ');
  });

  test('leaves out what has no key, and hides every key from the agent', async () => {
    runtime = await startRuntime([{ tool: 'exec', input: { command: 'env' } }, 'Nothing to see.'], {
      config: {
        models: {
          providers: {
            keyless: { baseUrl: 'http://127.0.0.1:1', api: 'openai-completions', apiKey: '${NO_SUCH}', models: [] },
          },
        },
      },
    });
    expect(runtime.output).toContain('provider keyless is off: NO_SUCH is not set');
    await runtime.run('Look around.');
    // The second request carries the output of `env` back to the model, so it shows what a command
    // of the agent can see.
    const seen = JSON.stringify(runtime.model.requests[1]!.body.messages);
    // Proves that the command ran. Without it the next check would also pass on empty output.
    expect(seen).toContain('PATH=');
    expect(seen).not.toMatch(/CRUBEL_|GATEWAY_TOKEN|sk-key-for-tests/);
  });
});

describe('the sessions', () => {
  test('patches, lists, and records what ran', async () => {
    runtime = await startRuntime(['Hi.'], {
      model: { id: 'a/b' },
      config: { agents: { defaults: { model: { primary: 'a/b' } } } },
    });
    const patched = await runtime.request('sessions.patch', { key: sessionKey, model: 'a/b', thinkingLevel: 'low' });
    expect(patched).toMatchObject({
      entry: { modelOverride: 'test/a/b', providerOverride: 'test', thinkingLevel: 'low' },
      resolved: { model: 'test/a/b', modelProvider: 'test' },
    });
    await runtime.run('Hello.');
    expect(runtime.model.requests[0]!.body).toMatchObject({ model: 'a/b', reasoning_effort: 'low' });
    // An empty model removes the override. The session then shows the same model again, but from
    // the defaults, with `modelOverride` null.
    await runtime.request('sessions.patch', { key: sessionKey, model: '' });
    const { sessions } = await runtime.request('sessions.list', { search: sessionKey });
    expect(sessions).toMatchObject([
      { key: sessionKey, model: 'test/a/b', modelOverride: null, status: 'done', contextTokens: 100_000 },
    ]);
    const models = JSON.parse(readFileSync(join(runtime.stateDir, 'agents/main/agent/models.json'), 'utf8'));
    expect(models.providers.test.models[0]).toMatchObject({ id: 'a/b', contextWindow: 100_000 });
  });

  test('takes over what the workbench writes, and nothing else', async () => {
    runtime = await startRuntime(['Hi.']);
    await runtime.run('Hello.');
    const store = join(runtime.stateDir, 'agents/main/sessions/sessions.json');
    const theirs = JSON.parse(readFileSync(store, 'utf8'));
    // Two of these fields are the workbench's to change. `status` is the gateway's own, and the
    // value written here must not win.
    Object.assign(theirs[sessionKey], { model: 'newer', execSecurity: 'full', status: 'failed' });
    writeFileSync(`${store}.new`, JSON.stringify(theirs));
    renameSync(`${store}.new`, store);
    const row = await until(async () => {
      const { sessions } = await runtime.request('sessions.list', {});
      return sessions.find(({ model }) => model === 'test/newer');
    }, 'the other model');
    expect(row).toMatchObject({ status: 'done' });
    // The gateway has also put its own status back into the file, beside the model it took over.
    expect(JSON.parse(readFileSync(store, 'utf8'))[sessionKey]).toMatchObject({ model: 'newer', status: 'done' });
    const { entry } = await runtime.request('sessions.patch', { key: sessionKey, model: 'test/model' });
    expect(entry).toMatchObject({ model: 'test/model', contextTokens: 100_000 });
    // A field that the patch doesn't mention outlasts the rewriting of the store.
    expect(JSON.parse(readFileSync(store, 'utf8'))[sessionKey]).toMatchObject({ execSecurity: 'full', status: 'done' });
  });

  test('lie untouched while nobody works on them', async () => {
    runtime = await startRuntime(['Hi.']);
    await runtime.run('Hello.');
    // Size and modification time are compared as well as names, so that even writing the same
    // content again would show.
    const state = () =>
      readdirSync(runtime.stateDir, { recursive: true, encoding: 'utf8' }).map(name => {
        const { size, mtimeMs } = statSync(join(runtime.stateDir, name));
        return `${name} ${size} ${mtimeMs}`;
      });
    // Waits for the end of the run to be announced, so that its last writes don't count as
    // changes.
    await runtime.heard(({ event, payload }) => event === 'sessions.changed' && payload.phase === 'end');
    const before = state();
    await runtime.request('chat.history', { sessionKey, limit: 9 });
    // Gives delayed writes time to happen.
    await sleep(1_500);
    expect(state()).toEqual(before);
  });

  test('are found again when their store is broken, and gone when deleted', async () => {
    runtime = await startRuntime(['Hi.', 'Again.']);
    await runtime.run('Remember me.');
    const dir = join(runtime.stateDir, 'agents/main/sessions');
    await runtime.crashAndRestart(() => writeFileSync(join(dir, 'sessions.json'), '{ half'));
    const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
    // The question and its answer are back although the store that listed the session was
    // unreadable. The broken store is kept under another name.
    expect(messages).toHaveLength(2);
    expect(readdirSync(dir).some(name => name.startsWith('sessions.json.broken-'))).toBe(true);
    // The mask leaves only the permission bits: the owner may read and write, others nothing.
    expect(statSync(join(dir, 'sessions.json')).mode & 0o777).toBe(0o600);

    await runtime.request('sessions.delete', { key: sessionKey, deleteTranscript: true });
    expect(readdirSync(dir).filter(name => name.includes('.jsonl'))).toEqual([]);
    await runtime.run('New here.');
    await runtime.request('sessions.delete', { key: sessionKey });
    // Without `deleteTranscript` the transcript stays, renamed with `.deleted.` and a number. The
    // session deleted before left no such file, so there is exactly one.
    expect(readdirSync(dir).filter(name => /\.jsonl\.deleted\.\d+$/.test(name))).toHaveLength(1);
  });
});

test('deletes a session for good although it is being shortened', async () => {
  let finish = () => {};
  const held = new Promise<void>(resolve => {
    finish = resolve;
  });
  runtime = await startRuntime(['Read.', 'Done.', [{ pause: held }, { text: 'Task: none.' }]], {
    model: { contextWindow: 16_000 },
  });
  // Nine characters 1,500 times are 13,500, which gives the session something to shorten in its
  // small context window.
  await runtime.run('and more '.repeat(1_500));
  await runtime.run('That is all.');
  const compacting = runtime.request('sessions.compact', { key: sessionKey });
  // The two runs made the first two requests, so the third is the one for the summary, which is
  // now held.
  await runtime.model.requested(3);
  const deleting = runtime.request('sessions.delete', { key: sessionKey, deleteTranscript: true });
  // Lets the deletion reach the gateway before the summary is released. Otherwise the shortening
  // could be over first, and nothing would overlap.
  await sleep(100);
  finish();
  await Promise.all([compacting, deleting]);
  expect(await runtime.request('sessions.list', {})).toEqual({ sessions: [] });
  const files = readdirSync(join(runtime.stateDir, 'agents/main/sessions'));
  // The shortening ended after the deletion was asked for, and must not have written the
  // transcript again.
  expect(files).toEqual(['sessions.json']);
});

test('takes a message while the session is being shortened, and a stop of it', async () => {
  let finish = () => {};
  const held = new Promise<void>(resolve => {
    finish = resolve;
  });
  runtime = await startRuntime(['Read.', 'Done.', [{ pause: held }, { text: 'Task: none.' }], 'Here again.'], {
    model: { contextWindow: 16_000 },
  });
  await runtime.run('and more '.repeat(1_500));
  await runtime.run('That is all.');
  const compacting = runtime.request('sessions.compact', { key: sessionKey });
  await runtime.model.requested(3);
  await runtime.send('No, wait.', { idempotencyKey: 'stopped' });
  // The idempotency key serves as the id of the run. Only the waiting message is stopped, since
  // the shortening still ends with `compacted: true` below.
  expect(await runtime.request('chat.abort', { sessionKey })).toEqual({ aborted: true, runIds: ['stopped'] });
  const runId = await runtime.send('Go on.');
  // Must come before the wait for the run, because the message is held back until the shortening
  // is over.
  finish();
  expect(await compacting).toEqual({ compacted: true });
  expect(await runtime.ended(runId)).toMatchObject({ state: 'final', message: { content: [{ text: 'Here again.' }] } });
});

test('answers a question aside while the work goes on, and writes nothing of it', async () => {
  let release = () => {};
  const held = new Promise<void>(resolve => {
    release = resolve;
  });
  // The first turn stays open after its text, so the second one goes to the question aside.
  runtime = await startRuntime([[{ text: 'Working.' }, { pause: held }], 'Half past nine.']);
  const runId = await runtime.send('Work.');
  await runtime.model.requested(1);
  await runtime.send('/btw What time is it?', { idempotencyKey: 'aside' });
  const { payload } = await runtime.heard(({ event }) => event === 'chat.side_result');
  expect(payload).toMatchObject({ kind: 'btw', runId: 'aside', question: 'What time is it?', text: 'Half past nine.' });
  // The model is told not to call tools for an answer aside.
  expect(runtime.model.requests[1]!.body.tool_choice).toBe('none');

  // Some models call a tool all the same.
  runtime.model.play({ tool: 'read', input: { path: '.' } });
  await runtime.send('/btw And now?', { idempotencyKey: 'again' });
  const isAgain = ({ event, payload }: RaisedEvent) => event === 'chat.side_result' && payload.runId === 'again';
  // A tool call brings no text, so the question ends with an error instead of running the tool.
  expect((await runtime.heard(isAgain)).payload).toMatchObject({
    isError: true,
    text: 'The model gave an empty answer.',
  });
  release();
  await runtime.ended(runId);
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
  // Only `Work.` and its answer are there. Neither question aside has left a trace.
  expect(messages).toHaveLength(2);
});

test('pursues a goal until the agent says that it is reached', async () => {
  // The first turn stops without reporting the goal as reached, so the gateway has to ask the
  // model to go on. That is the one continuation counted below.
  runtime = await startRuntime([
    'Half done.',
    { tool: 'goal', input: { action: 'complete', note: 'All there.' } },
    'Done.',
  ]);
  const { goal } = await runtime.request('sessions.goal', { key: sessionKey, action: 'start', text: 'Finish it' });
  expect(goal).toMatchObject({ objective: 'Finish it', status: 'active' });
  // One run spans all three turns, so its final text is the last of them.
  expect(await runtime.run('Begin.')).toMatchObject({ message: { content: [{ text: 'Done.' }] } });
  expect(JSON.stringify(runtime.model.requests[0]!.body.tools)).toContain('The goal: Finish it');
  const [row] = (await runtime.request('sessions.list', {})).sessions;
  expect(row!.goal).toMatchObject({ status: 'complete', continuationTurns: 1, lastStatusNote: 'All there.' });
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
  // The request to go on is not shown as a message of the user.
  expect(messages.filter(({ role }) => role === 'user')).toHaveLength(1);
});

test('does not take the goal that the user has set meanwhile for the one that was reached', async () => {
  // A turn given as a function runs when the model is asked. The goal thus changes after the
  // request was sent, and the model reports the old one as complete.
  const setAnother: Turn = async () => {
    await runtime.request('sessions.goal', { key: sessionKey, action: 'set', text: 'Polish it' });
    return { tool: 'goal', input: { action: 'complete', note: 'Finished.' } };
  };
  runtime = await startRuntime([
    setAnother,
    'Then that.',
    { tool: 'goal', input: { action: 'blocked', note: '' } },
    'Ask.',
  ]);
  await runtime.request('sessions.goal', { key: sessionKey, action: 'start', text: 'Finish it' });
  await runtime.run('Begin.');
  expect(JSON.stringify(runtime.model.requests[1]!.body.messages)).toContain('the goal is now: Polish it');
  // The report did not count for the new goal, so after `Then that.` the model is asked to go on
  // with it.
  expect(JSON.stringify(runtime.model.requests[2]!.body.messages)).toContain('not reached yet: Polish it');
  // Reporting `blocked` does count, as it comes after the model has been told of the new goal, and
  // it ends the pursuit.
  expect((await runtime.request('sessions.list', {})).sessions[0]!.goal).toMatchObject({ status: 'blocked' });
});
