/*
 * Runs the agent runtime with real gateway processes against a scripted model, and checks how it
 * treats keys, changed settings, old agents and questions to the user. Each test begins with the
 * agents started, stores a provider that points to the scripted model, and talks to the gateway
 * through its own connection. The requests recorded by the model show what left the program, and
 * the process ids show whether the gateway was restarted.
 */
import fs from 'node:fs';
import path from 'node:path';
import { APP_CONFIG_KEY } from '@shared/app/appConfig';
import { buildManagedSessionKey } from '@shared/cowork/sessionKeys';
import { commandUntilDone } from '@support/commandUntilDone';
import { GatewayConnection } from '@support/gatewayConnection';
import { listGatewayPids } from '@support/gatewayProcesses';
import { createTestMain } from '@support/main';
import { noNotifications } from '@support/noNotifications';
import { type ScriptedModel, startScriptedModel } from '@support/scriptedModel';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startBrowser } from '../browser';
import { openCowork } from '../cowork/start';
import type { SqliteStore } from '../storage/sqliteStore';
import { type Agents, startAgents } from './agents';

const KEY = 'sk-first-key-of-the-user';

let userData: string;
let testMain: Awaited<ReturnType<typeof createTestMain>>;
let store: SqliteStore;
let model: ScriptedModel;
let agents: Agents;
let connections: GatewayConnection[];
/**
 * The adapter reads this variable at each call, so a test starts or ends a turn for the engine by
 * assigning another list.
 */
let activeSessions: string[];
let logged: string;

beforeEach(async () => {
  logged = '';
  activeSessions = [];
  // Replaced before the program starts, so that output from its start is also searched for the
  // key.
  for (const method of ['log', 'info', 'debug', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation((...values) => {
      logged += `${values.join(' ')}\n`;
    });
  }
  connections = [];
  model = await startScriptedModel();
  testMain = await createTestMain();
  ({ store } = testMain.main);
  ({ userData } = testMain.main.shell.app.paths);
  agents = startAgents(testMain.main, startBrowser(testMain.main).screenshots, noNotifications);
  await agents.run();
});

afterEach(async () => {
  for (const connection of connections) connection.close();
  await testMain.stop();
  await model.stop();
  // After the stop no gateway process may be left; one that outlives its program fails the test
  // here.
  expect(listGatewayPids(userData)).toEqual([]);
});

const manager = () => agents.engine.getOpenClawEngineManager();

/** Connects to the gateway and gives the engine this link to it. */
async function connect(): Promise<GatewayConnection> {
  // The connection details are read anew, so after a restart of the gateway a test calls this
  // again.
  const connection = await GatewayConnection.open(manager().getGatewayConnectionInfo());
  connections.push(connection);
  agents.engine.attachRuntimeAdapter({
    ensureGatewayRpcClient: async () => connection.client,
    disconnectGatewayClient: () => connection.close(),
    getActiveSessionIds: () => activeSessions,
  });
  return connection;
}

/** Stores a provider as the settings do, and brings it to the agent runtime. */
function storeProvider(apiKey: string, ...models: string[]) {
  const provider = {
    enabled: true,
    apiKey,
    baseUrl: model.url,
    apiFormat: 'openai',
    models: models.map(id => ({ id, name: id })),
  };
  // The last model named becomes the default, so storing 'first' and 'second' switches the next
  // turn to 'second'.
  store.set(APP_CONFIG_KEY, {
    model: { defaultModel: models.at(-1), defaultModelProvider: 'custom_0' },
    providers: { custom_0: provider },
  });
  return agents.engine.syncOpenClawConfig({ reason: 'app-config-change' });
}

function findInFiles(text: string): string[] {
  // Directories are dropped because they cannot be read as files.
  const files = fs.readdirSync(userData, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile());
  // Searches the bytes without decoding them, so databases and other binary files are covered too.
  return files.map(file => path.join(file.parentPath, file.name)).filter(file => fs.readFileSync(file).includes(text));
}

test('a stored key answers a moment later, and stands nowhere in the clear', async () => {
  expect(manager().getStatus().phase).toBe('running');
  expect(Object.keys(JSON.parse(fs.readFileSync(manager().getConfigPath(), 'utf8')))).toEqual(['gateway', 'meta']);

  expect(await storeProvider(KEY, 'first')).toMatchObject({ success: true, status: { phase: 'running' } });
  // The first reply makes the agent print its environment, and the second ends the turn. The
  // output therefore comes back in the model's second request, `requests[1]`.
  model.play([{ tool: 'exec', input: { command: 'env' } }], 'done');
  const connection = await connect();
  expect(await connection.run('look around', userData)).toMatchObject({ state: 'final' });
  expect(model.requests[0]!.headers.authorization).toBe(`Bearer ${KEY}`);

  const seenByTheAgent = JSON.stringify(model.requests[1]!.body);
  // Proves that the output of `env` did arrive; without it the two checks below would pass on an
  // empty result.
  expect(seenByTheAgent).toContain('SKILLS_ROOT=');
  expect(seenByTheAgent).not.toContain(KEY);
  expect(seenByTheAgent).not.toContain(manager().getGatewayToken());
  expect(findInFiles(KEY)).toEqual([]);
  expect(logged).not.toContain(KEY);

  // Another model is a change of settings alone: the next turn must use it while the same
  // processes go on running.
  const pids = listGatewayPids(userData);
  await storeProvider(KEY, 'first', 'second');
  model.play('hello');
  expect(await connection.run('and now', userData)).toMatchObject({ state: 'final' });
  expect(model.requests.at(-1)!.body.model).toBe('second');
  expect(listGatewayPids(userData)).toEqual(pids);
});

test('an agent’s model from before there were several providers gets its full name at the next start', async () => {
  await storeProvider(KEY, 'first');
  const cowork = openCowork(testMain.main, noNotifications).getCoworkStore();
  const { id } = cowork.createAgent({ name: 'Old', model: 'first' });
  // Stands for the next start. It has to turn the bare 'first' into a name with its provider,
  // 'custom_0/first'.
  await agents.run();
  expect(cowork.getAgent(id)?.model).toBe('custom_0/first');
});

test('a key changed during a turn waits for its end', async () => {
  await storeProvider(KEY, 'first');
  const connection = await connect();
  // Tells the engine that a turn is under way, which is what makes it put off the restart for the
  // new key.
  activeSessions = ['session'];
  const changed = commandUntilDone(userData);
  model.play([{ tool: 'exec', input: { command: changed.command } }], 'done');
  const turn = connection.run('take your time', userData);
  // The key may change only once the turn has reached the model, or the test would not cover a
  // running turn.
  await model.requested(1);
  const pids = listGatewayPids(userData);
  await storeProvider('sk-second-key', 'first');
  changed.done();
  expect(await turn).toMatchObject({ state: 'final' });
  // The turn has ended on the old processes, although the new key was stored in the middle of it.
  expect(listGatewayPids(userData)).toEqual(pids);

  activeSessions = [];
  // With no active session left, this call carries out the restart that was put off, so the
  // process ids differ afterwards and a new connection is needed.
  expect((await agents.engine.ensureOpenClawRunningForCowork()).phase).toBe('running');
  expect(listGatewayPids(userData)).not.toEqual(pids);
  model.play('hello');
  const next = await connect();
  expect(await next.run('go on', userData)).toMatchObject({ state: 'final' });
  expect(model.requests.at(-1)!.headers.authorization).toBe('Bearer sk-second-key');
});

test('the agent asks the user in the window of its session', async () => {
  await storeProvider(KEY, 'first');
  const cowork = openCowork(testMain.main, noNotifications).getCoworkStore();
  const session = cowork.createSession('Choose', userData);
  const questions = [{ question: 'Which colour?', options: [{ label: 'red' }, { label: 'blue' }] }];
  model.play([{ tool: 'AskUserQuestion', input: { questions } }], 'done');
  const connection = await connect();
  // Not awaited yet, because the turn cannot end before the question is answered. The session key
  // ties it to the stored session, whose id the window's message must carry.
  const turn = connection.run('paint it', userData, buildManagedSessionKey(session.id));

  const shown = () => testMain.sent.find(([channel]) => channel === 'cowork:stream:permission')?.[1];
  await vi.waitFor(() => expect(shown()).toMatchObject({ sessionId: session.id }));
  const answers = { 'Which colour?': 'blue' };
  // The request id from the window's message leads the answer back to the waiting tool call, and
  // 'blue' then appears in the model's second request.
  agents.engine.getMcpRuntime().resolveAskUser(shown().request.requestId, { behavior: 'allow', answers });
  expect(await turn).toMatchObject({ state: 'final' });
  expect(JSON.stringify(model.requests[1]!.body)).toContain('blue');
  expect(shown().request.toolInput.questions).toMatchObject(questions);
});
