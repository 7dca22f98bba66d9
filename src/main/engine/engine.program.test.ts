/*
 * Runs the engine with a real gateway process in a temporary directory, while settings, sessions
 * and write failures are simulated. Tests change the shared variables and then call the engine,
 * whose callbacks read them at that moment. Whether the gateway was restarted is judged by its
 * generation, and what it took in by its own answers or its environment. After each test, no
 * gateway of that directory may be left.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { McpStore } from '@main/mcp';
import type { GatewayClientConstructor, GatewayClientLike } from '@shared/runtime/client';
import { createTestDatabase } from '@support/database';
import { listGatewayPids } from '@support/gatewayProcesses';
import { createTestBridge } from '@support/mainBridge';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Engine } from './engine';
import { SystemProxy } from './environment/systemProxy';
import { registerEngineRequests } from './requests';
import type { OpenClawConfigSyncResult } from './types';

/**
 * Reaches the engine through collectSecretEnvVars; the written file holds just the placeholder for
 * it.
 */
const KEY = 'sk-not-for-the-file';

let directory: string;
let engine: Engine;
let client: GatewayClientLike | null;
let activeSessions: string[];
/**
 * Read by sync and collectSecretEnvVars on each call, so a test changes a field and then syncs.
 */
let settings: { agentName: string; key: string; hasProvider: boolean };
let failure: string | null;
const { bridge, ask, sent } = createTestBridge();

/** Writes what these tests need of the file. */
function sync(): OpenClawConfigSyncResult {
  if (failure) return { ok: false, changed: false, error: failure };
  const file = engine.getOpenClawEngineManager().getConfigPath();
  // Without the provider, the file names no variable, so the key is not referenced.
  const models = {
    providers: settings.hasProvider && {
      own: {
        baseUrl: 'http://127.0.0.1:9',
        api: 'openai-completions',
        apiKey: `\${CRUBEL_TEST_KEY}`,
        models: [{ id: 'm', name: 'm' }],
      },
    },
  };
  const next = JSON.stringify({
    gateway: { mode: 'local' },
    models,
    agents: { list: [{ id: 'main', name: settings.agentName }] },
  });
  // A new key alone leaves this text the same, because the placeholder doesn't change. The engine
  // has to notice such a change from the collected variables.
  const changed = !fs.existsSync(file) || fs.readFileSync(file, 'utf8') !== next;
  if (changed) fs.writeFileSync(file, next);
  return { ok: true, changed };
}

async function connect(): Promise<GatewayClientLike> {
  // Reused until disconnectGatewayClient or the next test's setup clears it.
  if (client) return client;
  const { clientEntryPath, url, token, version } = engine.getOpenClawEngineManager().getGatewayConnectionInfo();
  // The path is known only at run time, and import needs it as a file URL. The marker keeps Vite
  // from trying to resolve it.
  const { GatewayClient }: { GatewayClient: GatewayClientConstructor } = await import(
    /* @vite-ignore */ pathToFileURL(clientEntryPath!).href
  );
  await new Promise<void>((resolve, reject) => {
    // Stored before the connection is up, so afterEach can stop the client even if connecting
    // fails.
    client = new GatewayClient({
      url: url!,
      token: token!,
      clientDisplayName: 'test',
      clientVersion: version!,
      mode: 'backend',
      role: 'operator',
      scopes: [],
      caps: [],
      onHelloOk: () => resolve(),
      onConnectError: reject,
    });
    client.start();
  });
  return client!;
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // A directory for each test also lets listGatewayPids tell its gateway from others.
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'engine-'));
  // The target is resolved from the working directory, so the runtime has to be present there
  // under vendor.
  fs.symlinkSync(path.resolve('vendor/openclaw-runtime/current'), path.join(directory, 'dravik'));
  client = null;
  activeSessions = [];
  settings = { agentName: 'first', key: KEY, hasProvider: true };
  failure = null;
  // Emptied in place, because the bridge is shared by all tests here.
  sent.length = 0;
  engine = new Engine({
    app: {
      packaged: true,
      paths: {
        app: directory,
        resources: directory,
        userData: directory,
        appData: directory,
        temp: directory,
        downloads: directory,
        home: directory,
      },
    },
    systemProxy: new SystemProxy({ isReady: () => true, resolveProxy: async () => 'DIRECT' }),
    bridge,
    mcpStore: new McpStore(createTestDatabase()),
    computerUse: { resolveServer: async () => null },
    permissions: { ask() {}, dismiss() {} },
    getCurrentApiConfig: () => null,
    waitForPendingTokenRefresh: async () => {},
    resolveDesktopSessionId: () => null,
  });
  registerEngineRequests(bridge, engine, new Map<string, unknown>());
  engine.attachConfigSync({
    sync,
    collectSecretEnvVars: () => ({ CRUBEL_TEST_KEY: settings.key }),
    ensureDefaultIdentity() {},
  });
  engine.attachRuntimeAdapter({
    ensureGatewayRpcClient: connect,
    disconnectGatewayClient() {
      client?.stop();
      // Forgotten so that the next connect builds a client with the connection details of the new
      // gateway.
      client = null;
    },
    // A function, because tests replace the whole array.
    getActiveSessionIds: () => activeSessions,
  });
});

afterEach(async () => {
  client?.stop();
  // The gateway has to be gone before the check of processes, and the directory it uses is removed
  // last.
  await engine.dispose();
  expect(listGatewayPids(directory)).toEqual([]);
  fs.rmSync(directory, { recursive: true, force: true });
});

/**
 * Is 1 after the first start and goes up by one with each restart, so an unchanged number proves
 * that the gateway kept running.
 */
const generation = () => engine.getOpenClawEngineManager().getGatewayConnectionInfo().generation;

test('a change that the gateway can take in reaches it while it works', async () => {
  const status = await engine.bootstrapOpenClawEngine({ reason: 'startup' });
  expect(status.phase).toBe('running');
  expect(sent.at(-1)).toEqual(['openclaw:engine:onProgress', status]);
  expect(await ask('openclaw:engine:getStatus')).toEqual({ success: true, status });

  // The hash comes from the gateway itself, so a new one shows that it loaded the file and not
  // merely that the file was written.
  const before = await (await connect()).request<{ hash: string }>('config.get');
  settings.agentName = 'second';
  expect(await engine.syncOpenClawConfig({ reason: 'agent' })).toEqual({ success: true, changed: true });
  const after = await (await connect()).request<{ hash: string }>('config.get');
  expect(after.hash).not.toBe(before.hash);
  expect(await engine.syncOpenClawConfig({ reason: 'agent' })).toEqual({ success: true, changed: false });
  expect(generation()).toBe(1);
});

test('a new key restarts an idle gateway at once, a working one after its work', async () => {
  await engine.bootstrapOpenClawEngine({ reason: 'startup' });
  settings.key = 'sk-second';
  // Reports a change although the file's text is the same, because the key behind the placeholder
  // is new.
  expect(await engine.syncOpenClawConfig({ reason: 'key' })).toMatchObject({ success: true, changed: true });
  expect(generation()).toBe(2);

  // With a session active, the restart for the third key is put off. Until it has happened, new
  // work and a repair are both turned away, and the generation stays at 2.
  activeSessions = ['working'];
  settings.key = 'sk-third';
  await engine.syncOpenClawConfig({ reason: 'key' });
  expect((await engine.ensureOpenClawRunningForCowork()).message).toContain('Please try again shortly');
  expect((await engine.repairOpenClawGatewayState()).errorCode).toBe('busy');
  expect(generation()).toBe(2);

  // The next prompt waits for the restart that was waiting for the turn.
  activeSessions = [];
  expect((await engine.ensureOpenClawRunningForCowork()).phase).toBe('running');
  expect(generation()).toBe(3);

  activeSessions = ['endless'];
  // ignoreActiveWork restarts the gateway even though the session never ends.
  await engine.syncOpenClawConfig({ reason: 'waited', restartGatewayIfRunning: true, ignoreActiveWork: true });
  expect(generation()).toBe(4);
});

test('no change restarts the gateway under work that has just begun', async () => {
  await engine.bootstrapOpenClawEngine({ reason: 'startup' });
  const restart = (reason: string) => engine.syncOpenClawConfig({ reason, restartGatewayIfRunning: true });
  const begin = async () => {
    expect((await engine.ensureOpenClawRunningForCowork()).phase).toBe('running');
    activeSessions = ['begun'];
    return generation();
  };
  // The second restart is requested after the work asked to begin, yet the work has to wait for it
  // too. Bootstrap gives generation 1, the first restart 2 and the second 3, which is where the
  // work begins.
  const first = restart('first');
  const waited = begin();
  const second = restart('second');
  expect(await waited).toBe(3);
  await Promise.all([first, second]);

  activeSessions = [];
  // The third restart is requested one microtask after the work asks to begin. It may come before
  // the work or be put off, but the generation in which the work began must still be the current
  // one.
  const [begunIn] = await Promise.all([begin(), Promise.resolve().then(() => restart('third'))]);
  expect(generation()).toBe(begunIn);
});

test('a key stored during the start is not lost', async () => {
  const start = engine.bootstrapOpenClawEngine({ reason: 'startup' });
  // Once the process exists, its environment is fixed with the first key, so the second key can
  // only reach it by a restart.
  await vi.waitFor(() => expect(listGatewayPids(directory)).toHaveLength(1));
  settings.key = 'sk-second';
  await engine.syncOpenClawConfig({ reason: 'key' });
  await start;
  // Polled, because neither the sync nor the start promises that the restart is over.
  await vi.waitFor(() => expect(generation()).toBe(2));
  expect((await engine.ensureOpenClawRunningForCowork()).phase).toBe('running');
  // Linux shows a process's initial environment here, which proves what the new gateway was given.
  const environment = fs.readFileSync(`/proc/${listGatewayPids(directory)[0]}/environ`, 'utf8');
  expect(environment).toContain('CRUBEL_TEST_KEY=sk-second');
});

test('a key that the configuration names only later reaches the gateway then', async () => {
  settings.hasProvider = false;
  await engine.bootstrapOpenClawEngine({ reason: 'startup' });
  settings.key = 'sk-second';
  // Nothing in the file refers to the key yet, so no restart is due. Adding the provider names it,
  // and only then is a new environment needed.
  await engine.syncOpenClawConfig({ reason: 'key' });
  expect(generation()).toBe(1);
  settings.hasProvider = true;
  await engine.syncOpenClawConfig({ reason: 'model' });
  expect(generation()).toBe(2);
});

test('the end of the program leaves no gateway that a restart was about to bring', async () => {
  await engine.bootstrapOpenClawEngine({ reason: 'startup' });
  // Not awaited, so that dispose runs while the restart is under way. The restart's promise must
  // still settle, and no process may appear after it.
  const restarted = engine.syncOpenClawConfig({ reason: 'key', restartGatewayIfRunning: true });
  await engine.dispose();
  await restarted;
  expect(listGatewayPids(directory)).toEqual([]);
});

test('a failed write is shown, and taken back by the next that succeeds', async () => {
  await engine.bootstrapOpenClawEngine({ reason: 'startup' });
  failure = 'no space left on device';
  expect(await engine.syncOpenClawConfig({ reason: 'agent' })).toMatchObject({
    success: false,
    changed: false,
    status: { phase: 'error', message: 'OpenClaw config sync failed: no space left on device' },
  });
  failure = null;
  // The settings are the same as at the start, so the successful sync has only the error to clear:
  // the phase returns to running without a restart.
  await engine.syncOpenClawConfig({ reason: 'agent' });
  expect(engine.getOpenClawEngineManager().getStatus().phase).toBe('running');
  expect(generation()).toBe(1);
});

test('a broken configuration is set aside by the repair', async () => {
  await engine.bootstrapOpenClawEngine({ reason: 'startup' });
  const config = engine.getOpenClawEngineManager().getConfigPath();
  // The extra brace makes the file invalid JSON, so the gateway can't start with it.
  fs.appendFileSync(config, '}');
  expect(await ask('openclaw:engine:restartGateway')).toMatchObject({ success: false });

  const [repaired, joined] = await Promise.all([1, 2].map(() => ask('openclaw:engine:repairGatewayState')));
  // The same object for both requests shows that they shared one repair, so the file was not set
  // aside twice.
  expect(joined).toBe(repaired);
  expect(repaired).toMatchObject({ success: true, status: { phase: 'running' }, originalPath: config });
  expect(path.basename(repaired.backupPath)).toBe('openclaw-bak.json');
  // The broken file was moved to the backup, so this one was written afresh.
  expect(JSON.parse(fs.readFileSync(config, 'utf8')).gateway.mode).toBe('local');
});

test('the browser test ends at the first step that fails', async () => {
  expect(await ask('openclaw:browser:test')).toMatchObject({
    success: false,
    steps: [{ step: 'gateway-status', status: 'error' }],
  });
  await engine.bootstrapOpenClawEngine({ reason: 'startup' });
  const result = await ask('openclaw:browser:test', { profile: 'a b' });
  expect(result.success).toBe(false);
  // The records are gateway, profiles, browser status and browser start. The status only warns, so
  // the run goes on; the failed start ends it, and no record for the test page follows.
  expect(result.steps.map((step: { status: string }) => step.status)).toEqual([
    'success',
    'success',
    'warning',
    'error',
  ]);
});
