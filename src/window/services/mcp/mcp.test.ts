/*
 * Checks the import of server lists, the merging of the two catalogues and the grouping of
 * installed servers. The functions run on literal data without a bridge or a window. The real
 * built-in catalogue is used for merging and grouping, so some expectations depend on its entries
 * and their order.
 */
import type { McpServerRecord } from '@shared/mcp/records';
import { expect, test } from 'vitest';
import { parseMcpServersJson } from './importJson';
import { buildInstalledMcpItems } from './installedItems';
import { convertMarketplaceToRegistry, mergeMarketplaceRegistry } from './marketplace';
import { type McpRegistryEntry, mcpRegistry } from './registry';

// The third column is the expected detail: the trimmed name of the entry that caused the refusal.
test.each([
  ['', 'invalid-json'],
  ['[]', 'no-servers'],
  ['{"mcpServers": {}}', 'no-servers'],
  ['{"command": "npx"}', 'missing-name'],
  ['{"a": {"url": "x"}, " a ": {"url": "x"}}', 'duplicate-name', 'a'],
  ['{"mcpServers": {"a": {"type": "http"}}}', 'entry-invalid', 'a'],
  ['{"mcpServers": {"a": null}}', 'entry-invalid', 'a'],
])('%s is refused as %s', (text, code, detail?: string) => {
  // toEqual treats an undefined detail like an absent one, so rows without a third column pass
  // too.
  expect(parseMcpServersJson(text)).toEqual({ ok: false, code, detail });
});

test('servers are taken as other programs write them', () => {
  // Each server covers one way of settling the transport: a command, a named type that overrules
  // an /sse address, an address alone, and the transport field in place of type.
  const servers = {
    local: { command: ' npx ', args: [1, true, ' ', 'x', {}], env: { ' K ': 5, '': 'a', O: {} }, url: 'ignored' },
    http: { type: 'Streamable-HTTP', url: 'https://a.example/sse' },
    sse: { serverUrl: 'https://a.example/SSE/?a=1', headers: { Authorization: ' Bearer x' }, description: ' Far ' },
    typed: { transport: 'sse', url: 'https://a.example/mcp' },
  };
  const empty = { description: '', headers: {} };
  expect(parseMcpServersJson(JSON.stringify({ servers }))).toEqual({
    ok: true,
    servers: [
      {
        name: 'local',
        description: '',
        transportType: 'stdio',
        command: 'npx',
        args: ['1', 'true', 'x'],
        env: { K: '5' },
      },
      { ...empty, name: 'http', transportType: 'http', url: 'https://a.example/sse' },
      {
        name: 'sse',
        description: 'Far',
        transportType: 'sse',
        url: 'https://a.example/SSE/?a=1',
        headers: { Authorization: ' Bearer x' },
      },
      { ...empty, name: 'typed', transportType: 'sse', url: 'https://a.example/mcp' },
    ],
  });
});

test('the online catalogue leaves out what cannot be added, and gets what only the program can install', () => {
  // Only a, the entry to be replaced, and c get through. The wrong defaultArgs of c do not exclude
  // it, because they are read as an empty list.
  const remote = convertMarketplaceToRegistry([
    { id: 'a', name: 'A', transportType: 'stdio', command: 'a' },
    { id: 'qichacha', name: 'Q', transportType: 'http' },
    { id: 'b', name: 'B', transportType: 'carrier pigeon' },
    null,
    { id: 'c', name: 'C', transportType: 'http', defaultArgs: 'wrong' },
  ]);
  const ids = (position?: number) => {
    // The last built-in entry must be one with an oauthProvider, or the merge would drop it. The
    // first one has none and shows that ordinary local entries stay out.
    const managed = { ...mcpRegistry.at(-1)!, marketplacePosition: position };
    return mergeMarketplaceRegistry(remote, [mcpRegistry[0]!, managed]).map(({ id }) => id);
  };
  // The remote entry with the same id is gone before the position is applied, so the index counts
  // only a and c.
  expect(ids(0)).toEqual(['qichacha', 'a', 'c']);
  expect(ids(2.7)).toEqual(['a', 'qichacha', 'c']);
  expect(ids(99)).toEqual(['a', 'c', 'qichacha']);
  expect(ids()).toEqual(['a', 'c', 'qichacha']);
});

test('servers of one catalogue entry stand together, where the first of them was', () => {
  // Grouping reads just these two fields, so the cast spares the rest of the record.
  const server = (id: string, registryId?: string) => ({ id, registryId }) as McpServerRecord;
  const servers = [
    server('1'),
    server('2', 'github'),
    server('3', 'qichacha'),
    server('4', 'github'),
    server('5', 'notion'),
  ];
  const items = buildInstalledMcpItems(servers, mcpRegistry as McpRegistryEntry[]);
  // Groups show their size: the bundle is a group with one server, while the lone notion server
  // stays single and appears under its own id 5.
  expect(items.map(item => (item.kind === 'server' ? item.id : [item.id, item.servers.length]))).toEqual([
    '1',
    ['github', 2],
    ['qichacha', 1],
    '5',
  ]);
});
