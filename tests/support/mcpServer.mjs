// A small MCP server over stdio: `node mcpServer.mjs [well|odd|many|wordy|announces|hangs|floods|babbles|dies]`.
import { writeFileSync } from 'node:fs';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';

const text = words => ({ content: [{ type: 'text', text: words }] });

/** Serves a list of tools as it stands, however wrong. `afterListing` is called after each request for it. */
async function serve(tools, afterListing = () => {}) {
  const server = new Server({ name: 'test', version: '1' }, { capabilities: { tools: { listChanged: true } } });
  // Tool calls answer with this count: "count 2" tells the test that the client has asked for the
  // list twice by then.
  let listings = 0;
  server.setRequestHandler(ListToolsRequestSchema, () => {
    listings++;
    // Deferred by a timer, so that the answer with the list can go out before anything
    // `afterListing` sends.
    setTimeout(afterListing, 0, server);
    return { tools };
  });
  server.setRequestHandler(CallToolRequestSchema, ({ params }) => text(`${params.name} ${listings}`));
  await server.connect(new StdioServerTransport());
}

const ways = {
  // Mixes usable tools with broken entries: a schema without a type, a missing name, a plain
  // string, and a tool with a number as its description and no schema.
  odd: () =>
    serve([
      { name: 'typeless', inputSchema: { properties: { a: { $ref: '#/$defs/A' } }, $defs: { A: {}, B: {} } } },
      { name: 'task', inputSchema: { type: 'object' }, execution: { taskSupport: 'required' } },
      { name: 'changes', inputSchema: { type: 'object' }, annotations: { readOnlyHint: false } },
      { inputSchema: { type: 'object' } },
      'no tool',
      { name: 'last', description: 5 },
    ]),
  // Named tool0 to tool98.
  many: () => serve(Array.from({ length: 99 }, (_, at) => ({ name: `tool${at}`, inputSchema: { type: 'object' } }))),
  // A single description of 500,000 characters, 100,000 times the five of "word ".
  wordy: () => {
    const properties = { a: { type: 'string', description: 'word '.repeat(100_000) } };
    return serve([{ name: 'tell', inputSchema: { type: 'object', properties } }]);
  },
  // Announces a change after each listing, so a client that lists again at once is told of yet
  // another change.
  announces: () =>
    serve([{ name: 'count', inputSchema: { type: 'object' } }], server => void server.sendToolListChanged()),
  async well() {
    const server = new McpServer({ name: 'test', version: '1' });
    server.registerTool('add', { description: 'Adds.', inputSchema: { a: z.number(), b: z.number() } }, ({ a, b }) =>
      text(String(a + b)),
    );
    server.registerTool('show', { inputSchema: {} }, () => ({
      content: [
        { type: 'image', mimeType: 'image/png', data: 'AAAA' },
        { type: 'resource', resource: { uri: 'file:///a', text: 'inside' } },
      ],
    }));
    // The process id shows whether two calls reached the same process, and GIVEN whether a
    // variable was handed over. An unset one reads "undefined".
    server.registerTool('environment', { inputSchema: {} }, () => text(`${process.pid} ${process.env.GIVEN}`));
    // Ends the process in the middle of a call, which therefore gets no answer.
    server.registerTool('crash', { inputSchema: {} }, () => process.exit(1));
    // Writes a response with the right id past the SDK, but with a string where the protocol wants
    // an object. The promise never settles, so the SDK doesn't send a second answer.
    server.registerTool('answer_wrongly', { inputSchema: {} }, (_input, { requestId: id }) => {
      process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', id, result: 'done' })}\n`);
      return new Promise(() => {});
    });
    // Never answers. The file is the trace by which a test can see that the cancellation arrived.
    server.registerTool('wait', { inputSchema: { file: z.string() } }, async ({ file }, { signal }) => {
      signal.addEventListener('abort', () => writeFileSync(file, 'cancelled'));
      return new Promise(() => {});
    });
    // A name of 79 characters with dots: 15, then 12 times 5, then 4.
    server.registerTool(`with.a.dot_and_${'long_'.repeat(12)}name`, { inputSchema: {} }, () => text('found'));
    await server.connect(new StdioServerTransport());
  },
  // Reading keeps the process alive while its input is open, but nothing is ever answered.
  hangs: () => process.stdin.resume(),
  floods: () => {
    // Writes until the buffer is full and `write` returns false, then goes on at the next "drain".
    // The output never contains a line break, so a reader that waits for the end of a line has to
    // hold it all.
    const flood = () => {
      while (process.stdout.write('{'.repeat(65_536)));
    };
    process.stdout.on('drain', flood);
    flood();
  },
  // Complete lines, but no JSON: 500 of them every 10 milliseconds.
  babbles: () => setInterval(() => process.stdout.write('listening on port 8080\n'.repeat(500)), 10),
  // Leaves before any handshake, with its reason on stderr only.
  dies: () => {
    process.stderr.write('no key given\n');
    process.exit(1);
  },
};

await ways[process.argv[2] ?? 'well']();
