/*
 * Starts a whole runtime and drives it by requests, so that configured servers, status, tool calls
 * and history are exercised together. Each test hands startRuntime a tool call and a closing text,
 * then reads the tool's result back from the chat history. The runtime is kept in one shared
 * variable, which afterEach stops.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { sessionKey, startRuntime, type TestRuntime } from '@support/runtime';
import { startTunnelProxy } from '@support/tunnelProxy';
import { until } from '@support/until';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
afterEach(() => runtime.stop());

const resultOf = async () => {
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 10 });
  // Takes the first tool result, which is enough because each test makes a single tool call.
  const result = messages.find(message => message.role === 'toolResult');
  return JSON.stringify(result?.content);
};

test('reaches a remote server through the proxy of the environment, and says what another one wants', async () => {
  const server = createServer(async (request, response) => {
    if (request.url === '/locked') return void response.writeHead(401).end();
    const mcp = new McpServer({ name: 'remote', version: '1' });
    mcp.registerTool('ping', {}, () => ({ content: [{ type: 'text', text: 'pong' }] }));
    // Without a session generator the server is stateless, so each request can get a fresh server
    // and transport.
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
    await mcp.connect(transport);
    await transport.handleRequest(request, response);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const proxy = await startTunnelProxy(() => (server.address() as AddressInfo).port);
  // Names under .invalid never resolve, so a request can arrive only through the proxy.
  const remote = (path: string) => ({ url: `http://mcp.invalid/${path}`, transport: 'streamable-http' }) as const;
  runtime = await startRuntime([{ tool: 'far__ping', input: {} }, 'Done.'], {
    env: { http_proxy: proxy.url, HTTP_PROXY: proxy.url, no_proxy: '', NO_PROXY: '' },
    config: { mcp: { servers: { far: remote('mcp'), locked: remote('locked') } } },
  });
  // The status waits for both servers to start or fail, so the run below already finds far__ping.
  const { failed } = await runtime.request('mcp.status', {});
  expect(failed).toEqual([
    {
      key: 'locked',
      error: expect.stringMatching(/^401: .* add that as a header$/),
      errorZh: expect.stringMatching(/^401：/),
    },
  ]);
  await runtime.run('Ping it.');
  expect(await resultOf()).toContain('pong');
  // The set drops repeated tunnels to the same host. Port 80 follows from the http address without
  // a port.
  expect(new Set(proxy.asked)).toEqual(new Set(['mcp.invalid:80']));
  proxy.stop();
  server.close().closeAllConnections();
});

test('a killed gateway leaves no server behind once another one has started', async () => {
  const server = join(import.meta.dirname, '../../../tests/support/mcpServer.mjs');
  const mine = { command: process.execPath, args: [server], env: { GIVEN: 'yes' } };
  runtime = await startRuntime([{ tool: 'mine__environment', input: {} }, 'Done.'], {
    config: { mcp: { servers: { mine } } },
  });
  await runtime.run('Look.');
  // The result reads like "4711 yes": the process number, then GIVEN, which shows that the
  // configured environment arrived.
  const pid = Number(/(\d+) yes/.exec(await resultOf())![1]);
  expect(isAlive(pid)).toBe(true);
  await runtime.crashAndRestart();
  // The old process may outlive the restart for a moment, hence the polling.
  await until(() => !isAlive(pid), 'the end of the old server');
});

function isAlive(pid: number): boolean {
  try {
    // Signal 0 only checks that the process exists, and throws if it does not.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}
