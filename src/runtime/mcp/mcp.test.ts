/*
 * Exercises startMcpServers against real child processes and local HTTP servers, then checks the
 * pure helpers for results, names and schemas directly. A test calls start, which fills the shared
 * servers variable; call looks a tool up there and runs it as an agent would, and afterEach
 * disposes whatever was started. The process ledger and its temporary directory are shared by all
 * tests and removed at the end, so tests also put their own files there.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { SSEServerTransport } from '@modelcontextprotocol/sdk/server/sse.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { McpServerConfig } from '@shared/runtime/config';
import { startToolRun } from '@support/toolRun';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { ProcessLedger } from '../tools/commands/ProcessLedger';
import { type McpServers, startMcpServers } from '.';
import { toolResult } from './toolResult';
import { toolName, toolSchema } from './tools';

/**
 * The script takes its behaviour from the argument `way`, so one script plays good and bad
 * servers.
 */
const server = (way: string, env?: Record<string, string>): McpServerConfig => ({
  command: process.execPath,
  args: [fileURLToPath(new URL('../../../tests/support/mcpServer.mjs', import.meta.url)), way],
  env,
});

let servers: McpServers;
const ledger = new ProcessLedger(mkdtempSync(join(tmpdir(), 'mcp-')));
const start = (configs: Record<string, McpServerConfig>) => {
  servers = startMcpServers(configs, ledger);
};
// The tests of the pure helpers start nothing, so the variable can be empty if they run alone.
// Disposing twice does no harm to a child process, because its transport forgets the child before
// killing it.
afterEach(() => servers?.dispose());
afterAll(() => rmSync(ledger.directory, { recursive: true }));

async function call(name: string, input: object = {}, stopped = new AbortController().signal) {
  // Asking for the tools first waits up to five seconds for the start, and lets a changed list be
  // read, just as a run does.
  const tool = (await servers.tools()).find(candidate => candidate.name === name);
  // Only the stop signal is given. The session key is passed on to the computer use server alone.
  const result = await tool!.run(input, { stopped } as any);
  return { ...result, text: result.content.map(block => (block.type === 'text' ? block.text : block.name)).join('\n') };
}

const alive = (pid: number) => {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

test('offers and calls the tools of a server', async () => {
  start({ mine: server('well', { GIVEN: 'yes' }) });
  const tools = await servers.tools();
  expect(tools[0]).toMatchObject({
    name: 'mine__add',
    description: 'Adds.',
    parameters: { type: 'object', required: ['a', 'b'] },
  });
  // The original name has a dot and is too long, so the agent sees a shortened one of exactly 64
  // characters. The call below still succeeds because the tool keeps the server's own name for the
  // request.
  const long = tools.find(tool => tool.name.startsWith('mine__with_a_dot_and_long'))!.name;
  expect(long).toMatch(/^[A-Za-z0-9_-]{64}$/);
  expect((await call(long)).text).toBe('found');

  expect((await call('mine__add', { a: 2, b: 3 })).text).toBe('5');
  expect(await call('mine__add', { a: 'two' })).toMatchObject({ isError: true });
  const shown = await call('mine__show');
  // The image travels as base64 and must come out as its three bytes.
  expect(shown.content).toEqual([
    { type: 'text', text: 'file:///a\ninside' },
    { type: 'image', name: 'image-1', mimeType: 'image/png', data: Buffer.alloc(3) },
  ]);
  expect((await call('mine__environment')).text).toMatch(/^\d+ yes$/);
});

test('brings a dead server back at the next call, cancels on a stop and ends the process at the end', async () => {
  start({ mine: server('well') });
  // The exit closes the client, which rejects the open call, and the tool turns that into an error
  // result. The known tools stay listed, so the next call finds mine__add and its connect() starts
  // a new process.
  expect(await call('mine__crash')).toMatchObject({ isError: true });
  expect((await call('mine__add', { a: 1, b: 1 })).text).toBe('2');

  const file = join(ledger.directory, 'cancelled');
  const stop = new AbortController();
  const waiting = call('mine__wait', { file }, stop.signal);
  // The delay lets the request reach the server. A signal aborted earlier would make the client
  // refuse to send it, and the server would have nothing to cancel.
  setTimeout(() => stop.abort(), 100);
  // A stopped call rejects, unlike a failed one, which resolves to an error result.
  await expect(waiting).rejects.toThrow();
  // The file shows that the cancellation reached the server, and not only that the client stopped
  // waiting.
  await expect.poll(() => existsSync(file)).toBe(true);

  const pid = Number.parseInt((await call('mine__environment')).text, 10);
  // The crashed process was taken off the ledger when it exited, so only its successor is listed.
  expect(readdirSync(ledger.directory).filter(name => name.endsWith('.json'))).toHaveLength(1);
  servers.dispose();
  await expect.poll(() => alive(pid)).toBe(false);
  // The ledger entry goes only when the exit is reported, so this has to poll. Entries of earlier
  // tests must be gone by then too.
  await expect.poll(() => readdirSync(ledger.directory)).toEqual(['cancelled']);
});

test('loses nothing but the tools of a server that hangs, floods, babbles or dies', async () => {
  const started = Date.now();
  const run = await startToolRun(
    {},
    {
      bad1: server('hangs'),
      bad2: server('floods'),
      bad3: server('babbles'),
      bad4: server('dies'),
      good: server('well'),
    },
  );
  // The hanging server may cost the run no more than the five seconds that tools() waits; the rest
  // is room for slow machines.
  expect(Date.now() - started).toBeLessThan(18_000);
  const names = run.tools.map(tool => tool.name).filter(name => name.includes('__'));
  // This check is needed beside the next one, which would also hold for an empty list.
  expect(names).toContain('good__add');
  expect(names.every(name => name.startsWith('good__'))).toBe(true);
  await run.end();
});

test('offers every usable tool of an odd list, with no more than models need', async () => {
  start({ odd: server('odd') });
  const tools = await servers.tools();
  expect(tools.map(({ name, changes }) => [name, changes])).toEqual([
    ['odd__typeless', undefined],
    ['odd__changes', true],
    ['odd__last', undefined],
  ]);
  // The definitions must survive because the property refers to them, and the missing type is
  // filled in as object.
  const properties = { a: { $ref: '#/$defs/A' } };
  expect(tools[0]!.parameters).toEqual({ type: 'object', properties, $defs: { A: {} } });
  // The very same array comes back while no server has a new list, so the definitions are not
  // built again for each run.
  expect(await servers.tools()).toBe(tools);
});

test('does not wait for an answer that has come, but in no form of the protocol', async () => {
  start({ odd: server('well') });
  // The malformed answer still has a numeric id, so the transport answers that request with a
  // protocol error itself. Otherwise the call would wait for its limit of ten minutes.
  expect(await call('odd__answer_wrongly')).toMatchObject({ isError: true, text: expect.stringContaining('protocol') });
  expect((await call('odd__add', { a: 1, b: 1 })).text).toBe('2');
});

test('reads an announced list with the next run, not at once', async () => {
  start({ eager: server('announces') });
  await servers.tools();
  // Gives the announcement time to arrive. It only marks the list as old, and refresh() leaves it
  // alone until ten seconds after the last listing, so the count is still 1.
  await new Promise(resolve => setTimeout(resolve, 300));
  expect((await call('eager__count')).text).toBe('count 1');
});

test('offers as many whole servers as fit into a request, and says why the others are missing', async () => {
  const secret = randomUUID();
  const missing = { command: 'no-such-program', env: { KEY: secret } };
  const [few, many, wordy, dead, more] = ['odd', 'many', 'wordy', 'dies', 'well'].map(way => server(way));
  // The order matters, because servers are fitted in turn: 3 tools of the first plus 99 of the
  // second make 102, over the limit of 100. A refused server adds nothing to the totals, so the
  // last one still fits.
  start({ few: few!, many: many!, wordy: wordy!, dead: dead!, missing, more: more! });
  const failed = await servers.failures();
  // The dead and the missing server have no tools and so pass the limits; their reasons come from
  // the failed start.
  expect(failed.map(({ key }) => key)).toEqual(['many', 'wordy', 'dead', 'missing']);
  expect(failed.map(({ error }) => error)).toEqual([
    expect.stringMatching(/^It has 99 tools, which are too many\./),
    expect.stringMatching(/^The descriptions of its tools are too long for a request: /),
    'The program ended before it could be used: no key given',
    'The program "no-such-program" was not found',
  ]);
  expect(new Set((await servers.tools()).map(({ name }) => name.split('__')[0]))).toEqual(new Set(['few', 'more']));
});

test('whoever asks for the failures gets a failed server tried again, but not at once', async () => {
  const script = join(ledger.directory, 'late.mjs');
  // The script does not exist yet, so the first start fails. It takes the place of the real script
  // in the arguments, so `way` keeps its position.
  start({ late: { ...server('well'), args: [script, 'well'] } });
  expect(await servers.failures()).toHaveLength(1);
  writeFileSync(script, `await import(${JSON.stringify(pathToFileURL(server('well').args![0]!))});`);
  // The program would work now, but a failed server is left alone for 60 seconds.
  expect(await servers.failures()).toHaveLength(1);
  // 61 seconds ahead is just past that pause. Only performance.now is replaced, so real timers go
  // on as usual.
  const later = performance.now() + 61_000;
  const clock = vi.spyOn(performance, 'now').mockReturnValue(later);
  expect(await servers.failures()).toEqual([]);
  clock.mockRestore();
  rmSync(script);
});

// Without a transport the older SSE client is used, and both clients must lead to the same
// messages.
test.each(['streamable-http', undefined] as const)(
  'says what a wrong address and a broken service answer (%s)',
  async transport => {
    const http = createServer((request, response) =>
      request.url === '/wrong' ? response.writeHead(404).end() : response.writeHead(500).end('out of order'),
    );
    await once(http.listen(0, '127.0.0.1'), 'listening');
    const url = `http://127.0.0.1:${(http.address() as AddressInfo).port}`;
    start({ wrong: { transport, url: `${url}/wrong` }, broken: { transport, url: `${url}/broken` } });
    expect((await servers.failures()).map(({ error }) => error)).toEqual([
      '404: there is no MCP server at this address',
      expect.stringMatching(/^The server reports the error 500/),
    ]);
    http.close();
  },
);

test('speaks to a server over HTTP, and again after its restart', async () => {
  const secret = randomUUID();
  const sessions = new Map<unknown, StreamableHTTPServerTransport>();
  const http = createServer(async (request, response) => {
    if (request.headers['x-key'] !== secret) return void response.writeHead(401).end();
    const id = request.headers['mcp-session-id'];
    if (id) {
      const known = sessions.get(id);
      // An unknown session gets a 404, as from a server that has restarted and lost its sessions.
      return known ? known.handleRequest(request, response) : void response.writeHead(404).end();
    }
    const mcp = new McpServer({ name: 'remote', version: '1' });
    mcp.registerTool('ping', {}, () => ({ content: [{ type: 'text', text: 'pong' }] }));
    const transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      // The id exists only once the client has initialized, so the transport is stored from this
      // callback.
      onsessioninitialized: id => void sessions.set(id, transport),
    });
    await mcp.connect(transport);
    await transport.handleRequest(request, response);
  });
  await once(http.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(http.address() as AddressInfo).port}/mcp`;
  start({ far: { url, headers: { 'x-key': secret }, transport: 'streamable-http' } });
  expect((await call('far__ping')).text).toBe('pong');
  // Plays the restart. The next call sends its old session id, gets the 404, connects anew and
  // repeats the request, so the agent notices nothing.
  sessions.clear();
  expect((await call('far__ping')).text).toBe('pong');
  http.closeAllConnections();
  http.close();
});

test('speaks to an older server that streams its answers, and again after its end', async () => {
  // Shared between requests: the GET opens the stream and creates the transport, and the later
  // POSTs bring their messages to it.
  let transport: SSEServerTransport;
  const http = createServer(async (request, response) => {
    if (request.headers['x-key'] !== 'key') return void response.writeHead(401).end();
    if (request.method === 'POST') return transport.handlePostMessage(request, response);
    const mcp = new McpServer({ name: 'old', version: '1' });
    mcp.registerTool('ping', {}, () => ({ content: [{ type: 'text', text: 'pong' }] }));
    mcp.registerTool('end', {}, () => {
      // Cuts the stream that should carry the answer, and never answers. The call can end only
      // because the client closes the transport when it sees the stream fail.
      response.destroy();
      return new Promise(() => {});
    });
    transport = new SSEServerTransport('/messages', response);
    await mcp.connect(transport);
  });
  await once(http.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(http.address() as AddressInfo).port}/sse`;
  start({ old: { url, headers: { 'x-key': 'key' } } });
  expect((await call('old__ping')).text).toBe('pong');
  expect(await call('old__end')).toMatchObject({ isError: true });
  // The new connection sends another GET, which replaces the transport above.
  expect((await call('old__ping')).text).toBe('pong');
  servers.dispose();
  http.closeAllConnections();
  http.close();
});

test('bounds an answer however many parts it has', () => {
  const text = { type: 'text' as const, text: 'word '.repeat(5_000) };
  // A hundred parts of 25,000 characters are 2.5 million in all, so a limit for each part alone
  // would not be enough.
  const { content } = toolResult({ content: Array.from({ length: 100 }, () => text) });
  expect(JSON.stringify(content).length).toBeLessThan(51_000);
});

// A block whose text is not a string is shown as JSON, and so is an answer without content.
// Structured content steps in when the list is empty, and a note when there is nothing at all.
test.each([
  [
    {
      content: [
        { type: 'text', text: 42 },
        { type: 'text', text: 'fine' },
      ],
    },
    '{"type":"text","text":42}\nfine',
  ],
  [{ content: 'plain' }, 'plain'],
  [{ output: '42' }, '{"output":"42"}'],
  [{ content: [], structuredContent: { sum: 42 } }, '{"sum":42}'],
  [{ content: [] }, '(no output)'],
])('shows the answer %j as %s', (answer, text) => {
  expect(toolResult(answer)).toEqual({ content: [{ type: 'text', text }] });
});

test('keeps names apart that a model could not tell apart', () => {
  const first = toolName('a', 'b.c', new Set());
  // The dot becomes an underscore, so both names would be a__b_c. The second finds it taken and
  // gets eight hex digits appended.
  const second = toolName('a', 'b_c', new Set([first]));
  expect(first).toBe('a__b_c');
  expect(second).toMatch(/^a__b_c_[0-9a-f]{8}$/);
  // A key made of digits gets a prefix, so the name does not begin with a digit.
  expect(toolName('12306', 'query', new Set())).toBe('mcp_12306__query');
});

// Missing properties are added, and anyOf is dropped at the top level only; the one inside a
// property stays.
test.each([
  [{ type: 'object' }, { type: 'object', properties: {} }],
  [
    { type: 'object', properties: { a: { anyOf: [] } }, required: ['a'], anyOf: [{ required: ['a'] }] },
    { type: 'object', properties: { a: { anyOf: [] } }, required: ['a'] },
  ],
])('gives providers a schema they take for %j', (offered, taken) => {
  expect(toolSchema(offered)).toEqual(taken);
});
