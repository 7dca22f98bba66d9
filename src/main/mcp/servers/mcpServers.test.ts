/*
 * Runs McpServers against a real store and a local npm registry, so that packages are truly
 * installed into a temporary folder. Resolving is what drives most tests: it returns the servers
 * that can start now and sets off the preparation of the others, whose end shows as a call of
 * `syncOpenClawConfig`. Store, folder and servers are new for each test, while the registry and
 * the two mocks are shared. The last test replaces the runtime by an object that reports failed
 * servers.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { NodeRuntime } from '@main/ground/nodeRuntime';
import type { McpServerInput } from '@shared/mcp/records';
import { createTestDatabase } from '@support/database';
import { startNpmRegistry } from '@support/npmRegistry';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createMcpLaunchSourceFingerprint } from '../launch/launchSource';
import { McpServers } from './mcpServers';
import { McpStore } from './mcpStore';

let registry: Awaited<ReturnType<typeof startNpmRegistry>>;
let folder: string;
let store: McpStore;
let servers: McpServers;
const publishChange = vi.fn();
const syncOpenClawConfig = vi.fn(async () => {});

// Started once for all tests, so a version that one test publishes is still there for the next.
beforeAll(async () => {
  registry = await startNpmRegistry();
  // Of the two commands, the one named like the package without its scope must be chosen, hence
  // `a.js`. The other file is not in the package at all.
  await registry.publish(
    { name: '@team/server', version: '1.0.0', bin: { other: 'b.js', server: 'a.js' } },
    { 'a.js': '' },
  );
  // Has no `bin`, so it can be installed but not run.
  await registry.publish({ name: 'lib', version: '1.0.0' }, {});
});
afterAll(() => registry.stop());

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'mcp-servers-'));
  store = new McpStore(createTestDatabase());
  const { execPath: executable, platform } = process;
  servers = new McpServers({
    store,
    node: new NodeRuntime({ packaged: false, app: folder, userData: folder, executable, platform }),
    installRoot: path.join(folder, 'packages'),
    // A cache of its own keeps tests from finding each other's downloads, and without retries a
    // missing package fails at once.
    getToolEnv: async () => ({
      ...(process.env as Record<string, string>),
      npm_config_registry: registry.url,
      npm_config_cache: path.join(folder, 'cache'),
      npm_config_fetch_retries: '0',
    }),
    shimEnv: { CRUBELAI_ELECTRON_PATH: 'node', SHARED: 'ours' },
    // No built-in server, so the results hold only what a test has created.
    resolveBuiltIn: async () => null,
    publishChange,
    syncOpenClawConfig,
  });
  publishChange.mockClear();
  syncOpenClawConfig.mockClear();
});
afterEach(() => fs.rmSync(folder, { recursive: true }));

const npx = (name: string, ...args: string[]): McpServerInput => ({
  name,
  description: '',
  transportType: 'stdio',
  command: 'npx',
  args,
});
/**
 * Waits for the sync that follows a finished installation. The limit is generous because npm
 * really runs.
 */
const applied = (reason: string) =>
  vi.waitFor(() => expect(syncOpenClawConfig).toHaveBeenCalledWith({ reason, expectedImpact: 'restart' }), 30_000);
const resolve = async () => servers.refreshResolvedServersCache();

test('a package is installed in the background and then started without npx', async () => {
  // `-y` is meant for npx and must disappear, while `--port 8` is the server's own and must
  // remain. `SHARED` is also in `shimEnv`, where the server's value has to win.
  const { id } = store.createServer({ ...npx('Team', '-y', '@team/server', '--port', '8'), env: { SHARED: 'theirs' } });
  // The package is not there yet, so the server is left out; this same call starts the
  // installation.
  expect(await resolve()).toEqual([]);
  expect(store.getServer(id)!.launchResolution).toMatchObject({ status: 'installing', packageName: '@team/server' });
  await applied('mcp-launch-ready:Team');
  const [server] = await resolve();
  expect(server).toMatchObject({
    command: expect.stringContaining('node'),
    args: [expect.stringMatching(/@team[\\/]server[\\/]a\.js$/), '--port', '8'],
    env: { CRUBELAI_ELECTRON_PATH: 'node', SHARED: 'theirs' },
  });
  // The window hears of more steps than the runtime, which is synced only once the package is
  // ready.
  expect(publishChange).toHaveBeenCalledTimes(2);
  expect(syncOpenClawConfig).toHaveBeenCalledTimes(1);

  // The server may keep its data beside its code.
  const memory = path.join(path.dirname((server as { args: string[] }).args[0]!), 'memory.json');
  // A reinstallation would remove this file. Neither the newer version in the registry nor the
  // changed `env` may cause one, so the server is ready again immediately and the file is still
  // there.
  fs.writeFileSync(memory, 'a fact');
  await registry.publish({ name: '@team/server', version: '2.0.0', bin: 'a.js' }, { 'a.js': '' });
  store.updateServer(id, { env: { SHARED: 'changed' } });
  servers.launches.ensureResolved(id, 'mcp-server-updated');
  expect(await resolve()).toMatchObject([{ env: { SHARED: 'changed' } }]);
  expect(fs.readFileSync(memory, 'utf8')).toBe('a fact');
});

test('a server that was changed during its installation is prepared again', async () => {
  const { id } = store.createServer(npx('Team', '@team/server@1.0.0'));
  await resolve();
  // The installation under way now belongs to arguments that are no longer current.
  store.updateServer(id, { args: ['@team/server@1.0.0', 'more'] });
  // The first sync resolves the servers again, so that the changed one is looked at anew. The
  // second sync then tells that it is ready with `more`.
  syncOpenClawConfig.mockImplementationOnce(async () => void resolve());
  await vi.waitFor(() => expect(syncOpenClawConfig).toHaveBeenCalledTimes(2), 15_000);
  expect(await resolve()).toMatchObject([{ args: [expect.stringMatching(/a\.js$/), 'more'] }]);
});

test('an installation that was cut off with an earlier run of the program starts anew', async () => {
  const server = store.createServer(npx('Team', '@team/server'));
  const sourceFingerprint = createMcpLaunchSourceFingerprint(server);
  const interrupted = { serverId: server.id, resolverKind: 'npx', sourceFingerprint, status: 'installing' } as const;
  // The record fits the server and is only a second old, yet no installation is running in this
  // process. Waiting for it would leave the server out forever.
  store.upsertLaunchResolution({ ...interrupted, updatedAt: Date.now() - 1_000 });
  const half = path.join(folder, 'packages/.new-x');
  fs.mkdirSync(half, { recursive: true });
  // Set back to the start of the epoch, so that the half-made folder counts as old. Only the
  // finished package may be left in the end.
  fs.utimesSync(half, 0, 0);
  await resolve();
  await applied('mcp-launch-ready:Team');
  expect(fs.readdirSync(path.join(folder, 'packages'))).toEqual([`${server.id}-team-server`]);
});

// Three ways to fail: a spec that is not supported, a package the registry doesn't have, and one
// that has nothing to run.
test.each([
  ['none/such', 'unsupported', 'not supported'],
  ['none-such', 'failed', 'Not Found - GET'],
  ['lib', 'failed', 'Package "lib" does not declare a runnable bin entry.'],
])('%s is %s, says why, and runs as it was typed', async (spec, status, error) => {
  const { id } = store.createServer(npx('Bad', spec));
  // Waits for the outcome, so the record can be read straight away. Resolving afterwards must fall
  // back to the typed command rather than skip the server.
  await servers.launches.retry(id);
  expect(store.getServer(id)!.launchResolution).toMatchObject({ status, error: expect.stringContaining(error) });
  expect(await resolve()).toMatchObject([{ command: 'npx', args: [spec] }]);
});

test('the runtime says what is wrong with a server, also with one of two of the same name', async () => {
  const remote = { name: 'Far', description: '', transportType: 'http', url: 'https://a.example/' } as const;
  const [first, second, other] = [remote, remote, { ...remote, name: 'Other' }].map(input => store.createServer(input));
  // Resolving also assigns the keys by which `list` finds a server's problem, so it has to come
  // before the check.
  const names = (await resolve()).map(({ name }) => name);
  expect(names).toEqual(['Far', 'Far-2', 'Other']);
  // The gateway below returns this same array each time, so removing the entry later changes its
  // next answer.
  const failed = [{ key: 'Far-2', error: 'Key missing', errorZh: '缺少密钥' }];
  await servers.checkServers({ request: async () => ({ failed }) as never });
  const problems = () => servers.list().map(({ id, problem }) => [id, problem]);
  expect(problems()).toEqual([
    [first!.id, undefined],
    [second!.id, { en: 'Key missing', zh: '缺少密钥' }],
    [other!.id, undefined],
  ]);
  // The failure is only hidden while the server is off. Going through the store directly keeps it,
  // and `checkFailedServers` needs it, since it asks nothing when no failure is known.
  store.setEnabled(second!.id, false);
  expect(problems()[1]).toEqual([second!.id, undefined]);

  store.setEnabled(second!.id, true);
  // Same gateway and same answer, so nothing is published and the count stays at the 1 of the
  // first check. Once the entry is gone, the answer differs and the count becomes 2.
  await servers.checkFailedServers();
  expect(publishChange).toHaveBeenCalledTimes(1);
  failed.pop();
  await servers.checkFailedServers();
  expect(publishChange).toHaveBeenCalledTimes(2);
  expect(problems()[1]).toEqual([second!.id, undefined]);
});
