// An MCP server with as many tools as are asked for: `node toolServer.mjs <count> [announces]`.
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';

/**
 * Offers `count` made-up tools over standard input and output, each with a long description and
 * three text fields, to give a client lists of any size. They are only listed; no handler for
 * calling them is set.
 */
const [, , count, announces] = process.argv;
const text = { type: 'string', description: 'One of the things that a tool of its kind usually wants to know' };
const tools = Array.from({ length: Number(count) }, (_, number) => ({
  name: `tool_${number}`,
  description: 'Does what such a tool does, with a description as long as they usually are. '.repeat(3),
  inputSchema: { type: 'object', properties: { first: text, second: text, third: text }, required: ['first'] },
}));
const server = new Server({ name: 'tools', version: '1' }, { capabilities: { tools: { listChanged: true } } });
server.setRequestHandler(ListToolsRequestSchema, () => {
  // Sent after the handler has returned its list. Any non-empty second argument turns this on, and
  // a client that lists again on each notice gets another one.
  if (announces) setImmediate(() => server.sendToolListChanged());
  return { tools };
});
await server.connect(new StdioServerTransport());
