/*
 * Drives `OpenClawEngineManager` against real child processes in a temporary directory and checks
 * the reported phases, the ports and the process ids. A test first puts a runtime in place, then
 * calls `createManager`, and then starts, stops or disturbs the gateway. The variables below are
 * shared and set anew for each test, and `createManager` also records the status changes that
 * follow. After each test the gateway is stopped and no process may be left.
 */
import fs from 'node:fs';
import net from 'node:net';
import os from 'node:os';
import path from 'node:path';
import type { OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { listGatewayPids } from '@support/gatewayProcesses';
import { create } from 'tar';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OpenClawEngineManager } from './manager';
import { GatewayStateFiles } from './stateFiles';

let directory: string;
let manager: OpenClawEngineManager;
let statuses: OpenClawEngineStatus[];

const runtimeRoot = () => path.join(directory, 'dravik');

/** The real runtime; a program of one line takes its place where a failure cannot be had from it. */
function installRuntime(program?: string) {
  // Without a program the vendored runtime is linked, not copied. The Windows test relies on this
  // when it removes the link again.
  if (!program) return fs.symlinkSync(path.resolve('vendor/openclaw-runtime/current'), runtimeRoot());
  fs.mkdirSync(runtimeRoot());
  fs.writeFileSync(path.join(runtimeRoot(), 'openclaw.mjs'), program);
}

/**
 * The platform is a parameter so that the Windows branches can run on another system.
 */
function createManager(platform = process.platform) {
  manager = new OpenClawEngineManager({
    place: { platform, packaged: true, app: directory, resources: directory, userData: path.join(directory, 'data') },
    extensions: { prepareRuntime() {} },
    buildGatewayEnv: async () => ({ PATH: process.env.PATH! }),
    disconnectGatewayClient() {},
  });
  // The manager's first status is set in its constructor, before this listener exists, so
  // `statuses` begins with the first change.
  statuses = [];
  manager.onStatus(status => statuses.push(status));
}

const pids = () => listGatewayPids(directory);
/** A start that must succeed; when it does not, the message tells why. */
async function start() {
  const status = await manager.startGateway('test');
  // The log is part of the compared text, so a failed start prints what the gateway wrote.
  expect(`${status.message} ${fs.readFileSync(manager.getGatewayLogPath(), 'utf8')}`).toContain('gateway is running');
  return status;
}

const phase = () => manager.getStatus().phase;

beforeEach(() => {
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'engine-'));
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

afterEach(async () => {
  // The order matters: the processes must be gone before they are counted, and the directory they
  // work in is removed last.
  await manager.stopGateway();
  expect(pids()).toEqual([]);
  fs.rmSync(directory, { recursive: true, force: true });
});

test('starts one gateway for all who ask, says so and stops it again', async () => {
  installRuntime();
  createManager();
  expect(manager.getStatus()).toMatchObject({ phase: 'ready', gatewayPort: null });

  // Both calls are made before either is awaited, so the second meets a start in progress and must
  // share its result.
  const [first, second] = await Promise.all([manager.startGateway('a'), manager.startGateway('b')]);

  expect(first).toEqual(second);
  expect(first).toMatchObject({
    phase: 'running',
    message: `OpenClaw gateway is running (loopback:${first.gatewayPort}).`,
  });
  expect(statuses[0]).toMatchObject({
    phase: 'starting',
    progressPercent: 10,
    message: 'Starting OpenClaw gateway... (0s)',
  });
  expect(pids()).toHaveLength(1);
  const connection = manager.getGatewayConnectionInfo();
  expect(connection).toMatchObject({ version: first.version, port: first.gatewayPort, generation: 1 });
  // 48 hexadecimal digits stand for 24 bytes.
  expect(connection.token).toMatch(/^[0-9a-f]{48}$/);

  const before = pids();
  // Asking for a running gateway returns the same status, and the unchanged process ids show that
  // nothing was restarted.
  expect(await manager.startGateway('again')).toEqual(first);
  expect(pids()).toEqual(before);

  await manager.stopGateway();
  expect(pids()).toEqual([]);
  expect(manager.getStatus()).toMatchObject({
    phase: 'ready',
    message: 'OpenClaw runtime is ready. Gateway is stopped.',
  });
  expect(fs.readFileSync(manager.getGatewayLogPath(), 'utf8')).toMatch(/\[stdout\] \S+ \[gateway\] listening/);
});

test('brings a killed gateway back', async () => {
  installRuntime();
  createManager();
  await start();
  // A process ended by a signal has no exit code, hence `code=null` in the message below.
  process.kill(pids()[0]!, 'SIGKILL');
  // The error must be seen before the waiting for `running` begins. Otherwise the second wait
  // could pass on the old status, before the exit was noticed.
  await vi.waitFor(() => expect(phase()).toBe('error'));
  expect(manager.getStatus().message).toBe('OpenClaw gateway exited unexpectedly (code=null).');
  await vi.waitFor(() => expect(phase()).toBe('running'));
  expect(manager.getGatewayConnectionInfo().generation).toBe(2);
});

test('restarts a frozen gateway', async () => {
  installRuntime();
  createManager();
  await start();
  const [frozen] = pids();
  // A stopped process cannot handle a polite request to end, so the restart has to get rid of it
  // by force. The time limit below keeps that from taking too long.
  process.kill(frozen!, 'SIGSTOP');
  const startedAt = Date.now();
  expect((await manager.restartGateway('test')).phase).toBe('running');
  expect(Date.now() - startedAt).toBeLessThan(20_000);
  expect(pids()).not.toContain(frozen);
});

test('a stop during the start leaves nothing behind, and the next start is a whole one', async () => {
  installRuntime();
  createManager();
  // Not awaited, so that the stop arrives while the start is under way. The interrupted start
  // still resolves, with the phase `ready` and not with an error.
  const start = manager.startGateway();
  await manager.stopGateway();
  expect((await start).phase).toBe('ready');
  expect(pids()).toEqual([]);
  expect((await manager.startGateway()).phase).toBe('running');
});

test('whoever asks for the gateway while it is being stopped gets the next one', async () => {
  installRuntime();
  createManager();
  await start();
  // The stop is left pending on purpose. Generation 2 proves that the caller got a new process and
  // not the one that was ending.
  const stopped = manager.stopGateway();
  const status = await manager.startGateway('a turn');
  await stopped;
  expect(status.phase).toBe('running');
  expect(manager.getGatewayConnectionInfo().generation).toBe(2);
});

test('three restarts during a start end in one gateway', async () => {
  installRuntime();
  createManager();
  // The first promise is dropped; the three restarts overlap with it and with each other, yet each
  // must answer `running` and one process must remain.
  void manager.startGateway();
  const answers = await Promise.all([1, 2, 3].map(() => manager.restartGateway('impatient')));
  expect(answers.map(answer => answer.phase)).toEqual(['running', 'running', 'running']);
  expect(pids()).toHaveLength(1);
});

test('does not try again on a configuration that the gateway refuses', async () => {
  installRuntime();
  createManager();
  // The surplus brace makes the file invalid JSON. The last check of this test makes sure that the
  // user's text is left exactly as it was.
  fs.writeFileSync(manager.getConfigPath(), '{ "gateway": {} } }');
  const status = await manager.startGateway();
  expect(status).toMatchObject({ phase: 'error', canRetry: true });
  expect(status.message).toContain('openclaw.json is invalid');
  expect(fs.readFileSync(manager.getConfigPath(), 'utf8')).toBe('{ "gateway": {} } }');
});

test('remembers that the heap was used up', async () => {
  // Stands in for a real exhausted heap: the text on stderr and exit code 134 are what the manager
  // has to recognise.
  installRuntime(`console.error('FATAL ERROR: Reached heap limit. JavaScript heap out of memory'); process.exit(134);`);
  createManager();
  const status = await manager.startGateway();
  expect(status.message).toBe('OpenClaw gateway ran out of JavaScript heap memory (code=134).');
  expect(manager.getLastGatewayFailure()).toMatchObject({ generation: 1, kind: 'heap_out_of_memory', exitCode: 134 });
  // An age is never negative, so a limit of -1 rules out even a failure that has just happened.
  expect(manager.getLastGatewayFailure(-1)).toBeNull();
});

test('takes another port when the browser service would find its own taken', async () => {
  installRuntime();
  createManager();
  const blocker = net.createServer();
  const { gatewayPort } = await start();
  await manager.stopGateway();
  // The gateway's own port is free again, but the one two above it is not. After a first start on
  // 18789, for example, 18791 is taken, and the pair is refused as a whole.
  await new Promise<void>(resolve => blocker.listen(gatewayPort! + 2, '127.0.0.1', resolve));
  const moved = await manager.startGateway();
  blocker.close();
  expect(moved.phase).toBe('running');
  expect(moved.gatewayPort).not.toBe(gatewayPort);
});

test('starts with another port, and without an error, when a program takes the chosen one first', async () => {
  installRuntime();
  createManager();
  const other = net.createServer();
  // Takes the port at the moment the manager records its choice, which is after the check for a
  // free port and before the gateway can listen. The replacement works once, so the second choice
  // is recorded normally.
  vi.spyOn(GatewayStateFiles.prototype, 'writeGatewayPort').mockImplementationOnce(port => {
    other.listen(port, '127.0.0.1');
  });
  const { gatewayPort } = await start();
  const taken = (other.address() as net.AddressInfo).port;
  other.close();
  expect(gatewayPort).not.toBe(taken);
  // The set drops repeated phases. An `error` in between would show up here, even if the start
  // succeeded in the end.
  expect(new Set(statuses.map(({ phase }) => phase))).toEqual(new Set(['starting', 'running']));
});

test('names what is missing', async () => {
  createManager();
  const missing = await manager.startGateway();
  expect(missing).toMatchObject({ phase: 'not_installed', version: null, canRetry: true });
  expect(missing.message).toContain(runtimeRoot());

  // Creates the runtime directory and then empties it, to tell a missing entry file from the
  // missing directory above.
  installRuntime('// to be removed');
  fs.rmSync(path.join(runtimeRoot(), 'openclaw.mjs'));
  expect((await manager.startGateway()).message).toContain('runtime_entry_missing');
});

test('an error of another part is taken back, its own is not', async () => {
  installRuntime();
  createManager();
  await start();
  // Long messages are cut: 600 characters come back as 500.
  expect(manager.setExternalError('x'.repeat(600)).message).toHaveLength(500);
  manager.clearExternalError();
  expect(phase()).toBe('running');

  process.kill(pids()[0]!, 'SIGKILL');
  await vi.waitFor(() => expect(phase()).toBe('error'));
  // The error now belongs to the gateway itself, so clearing external errors must not touch it.
  manager.clearExternalError();
  expect(phase()).toBe('error');
});

test('on Windows it completes an interrupted installation, and starts from there', async () => {
  installRuntime();
  // `follow` packs the files behind the link. Without it the archive would hold just the link,
  // which is deleted next.
  await create({ file: path.join(directory, 'win-resources.tar'), cwd: directory, follow: true }, ['dravik']);
  fs.unlinkSync(runtimeRoot());
  // An empty directory in place of the runtime imitates an installation that was broken off before
  // unpacking.
  fs.mkdirSync(runtimeRoot());
  createManager('win32');
  await start();
  const messages = statuses.map(({ phase, message }) => `${phase}: ${message}`);
  expect(messages).toContain('installing: Recovering bundled resources from the installer archive...');
  expect(messages).toContain('ready: OpenClaw runtime was recovered from installer resources.');
  expect(fs.readFileSync(manager.getGatewayLogPath(), 'utf8')).toContain('[openclaw-launcher]');
});
