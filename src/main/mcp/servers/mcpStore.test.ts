/*
 * Runs McpStore against a new test database in each test, with a protector made from a fixed key.
 * The tests act through the store's public methods but also read or overwrite config_json
 * directly, because dropped fields, sealed values and damaged JSON show up there.
 */
import { createProtector } from '@main/storage/protector';
import type { McpLaunchResolution } from '@shared/mcp/records';
import { createTestDatabase } from '@support/database';
import { beforeEach, expect, test, vi } from 'vitest';
import { McpStore } from './mcpStore';

let db: ReturnType<typeof createTestDatabase>;
let store: McpStore;

beforeEach(() => {
  db = createTestDatabase();
  store = new McpStore(db, createProtector(Buffer.alloc(32, 1)));
});

const local = { name: 'Files', description: '', transportType: 'stdio', command: 'npx', args: [] } as const;
/**
 * Takes whichever row comes first, so it is only meaningful while the table holds a single server.
 */
const config = () => db.prepare('SELECT config_json FROM mcp_servers').pluck().get() as string;

test('keeps only what belongs to the way a server is reached', () => {
  const input = { ...local, args: [], env: {}, url: 'http://x', isBuiltIn: false, githubUrl: '', enabled: false };
  const { id, ...server } = store.createServer(input);
  expect(server).toMatchObject({ enabled: true, isBuiltIn: false, args: [] });
  expect(config()).toBe('{"command":"npx","args":[]}');
  // The change from stdio to http has to drop command and args from the JSON, while the name,
  // which is not given here, stays.
  store.updateServer(id, { transportType: 'http', url: 'http://x', headers: { A: 'b' }, registryId: 'r' });
  expect(store.getServer(id)).toMatchObject({ name: 'Files', url: 'http://x', headers: { A: 'b' }, registryId: 'r' });
  expect(Object.keys(JSON.parse(config()))).toEqual(['url', 'headers', 'registryId']);
  store.updateServer(id, { headers: {}, registryId: '' });
  expect(config()).toBe('{"url":"http://x"}');
});

test('stores credentials sealed, and keeps them through a start without the key', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { id } = store.createServer({ ...local, args: [], env: { TOKEN: 'secret-1', MODE: 'fast' } });
  expect(config()).not.toMatch(/secret-1|fast/);
  // Shares the database but has no key, so the names of the variables are readable and their
  // values come back empty.
  const locked = new McpStore(db);
  expect(locked.getServer(id)?.env).toEqual({ TOKEN: '', MODE: '' });
  // TOKEN goes back exactly as the locked store returned it. The empty text must not overwrite the
  // sealed one, while MODE takes its new value.
  locked.updateServer(id, { env: { TOKEN: '', MODE: 'slow' } });
  expect(store.getServer(id)?.env).toEqual({ TOKEN: 'secret-1', MODE: 'slow' });
});

test('reads a server whose settings are damaged, and the others beside it', () => {
  const { id } = store.createServer({ ...local, args: [] });
  store.createServer({ ...local, args: ['x'] });
  // A lone brace is not valid JSON. The row must still be listed, without a command, and must not
  // stop the second one.
  db.prepare("UPDATE mcp_servers SET config_json = '{' WHERE id = ?").run(id);
  const [damaged, sound] = store.listServers();
  expect([damaged?.command, damaged?.isBuiltIn, sound?.args]).toEqual([undefined, false, ['x']]);
});

test('replaces the state of a launch whole and drops it with its server', () => {
  const { id } = store.createServer({ ...local, args: [] });
  const ready: McpLaunchResolution = {
    serverId: id,
    resolverKind: 'npx',
    sourceFingerprint: 'f',
    status: 'ready',
    command: 'node',
    args: ['entry.js'],
    env: {},
    installedAt: 5,
    updatedAt: 6,
  };
  store.upsertLaunchResolution(ready);
  expect(store.getLaunchResolution(id)).toEqual(ready);
  // Gives no command, args, env or installedAt, so a merge with the earlier row would show up
  // below.
  store.upsertLaunchResolution({
    serverId: id,
    resolverKind: 'npx',
    sourceFingerprint: 'f',
    status: 'failed',
    error: 'no',
  });
  store.setEnabled(id, false);
  expect(store.getEnabledServers()).toEqual([]);
  const { launchResolution } = store.getServer(id)!;
  expect(launchResolution).toMatchObject({
    status: 'failed',
    error: 'no',
    args: [],
    command: undefined,
    env: undefined,
  });
  // The calls run from left to right: the second delete and the late setEnabled find no row.
  expect([store.deleteServer(id), store.deleteServer(id), store.setEnabled(id, true)]).toEqual([true, false, false]);
  expect(store.updateServer(id, {})).toBeNull();
  expect(store.getLaunchResolution(id)).toBeUndefined();
});
