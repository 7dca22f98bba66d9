/*
 * Runs an MCP server over stdin and stdout that offers the desktop tools to an agent. It loads the
 * MCP SDK, zod and the desktop client at run time from paths in environment variables, then
 * registers what `desktopTools` returns. Each call passes through one wrapper, which times it,
 * logs the outcome and turns an exception into an error result. The desktop connection is shared
 * by the calls and made on demand.
 */
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { McpServer as Server } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { StdioServerTransport as Transport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { ComputerUseVariable } from '@shared/computerUse/server';
import { errorText } from '@shared/errorText';
import type { z as Zod } from 'zod';
import type { Desktop, DesktopModule } from './client';
import { Consent } from './consent';
import { openLog } from './log';
import { desktopTools } from './tools';

/** A server of its own for the agent runtime. It lies alone in the user's data, so it is told where everything is. */
const setting = (name: keyof typeof ComputerUseVariable) => process.env[ComputerUseVariable[name]] ?? '';
/**
 * `import()` needs a file URL here, because an absolute Windows path is not a valid specifier.
 */
const load = <Module>(...path: string[]) => import(pathToFileURL(join(...path)).href) as Promise<Module>;

const [{ McpServer }, { StdioServerTransport }, { z }] = await Promise.all([
  load<{ McpServer: typeof Server }>(setting('McpSdkRoot'), 'dist/esm/server/mcp.js'),
  load<{ StdioServerTransport: typeof Transport }>(setting('McpSdkRoot'), 'dist/esm/server/stdio.js'),
  load<{ z: typeof Zod }>(setting('ZodRoot'), 'index.js'),
]);
const log = openLog(setting('LogDir'), Number(setting('LogRetentionDays')));
const consent = new Consent({
  url: setting('AskUserUrl'),
  secret: setting('BridgeSecret'),
  language: setting('Language'),
});

let desktop: Promise<Desktop> | undefined;
/** Connects with the first call, because most tasks never use the desktop. */
const connect = () => {
  // The promise itself is stored, so calls that arrive during the connection share it instead of
  // starting a second one.
  desktop ??= load<DesktopModule>(setting('ClientModule'))
    .then(client =>
      client.connect({ helper: setting('Helper'), home: setting('Home'), packageRoot: setting('PackageRoot') }),
    )
    .catch(error => {
      // Forgets the failure, so that the next call tries again instead of getting the same
      // rejected promise.
      desktop = undefined;
      throw error;
    });
  return desktop;
};

const server = new McpServer({ name: 'computer-use', version: '1' });
for (const { name, description, input, isReadOnly = false, run } of desktopTools(z, connect, consent)) {
  const options = { description, inputSchema: input, annotations: { readOnlyHint: isReadOnly } };
  server.registerTool(name, options, async (given, { _meta }) => {
    const startedAt = performance.now();
    const note = (outcome: string) => log(`${name} ${outcome} after ${Math.round(performance.now() - startedAt)} ms`);
    try {
      const { sessionKey } = _meta ?? {};
      const content = await run(given, typeof sessionKey === 'string' ? sessionKey : undefined);
      note('done');
      return { content };
    } catch (error) {
      // The error text goes back to the agent but not into the log.
      note('failed');
      return { content: [{ type: 'text' as const, text: errorText(error) }], isError: true };
    }
  });
}

const transport = new StdioServerTransport();
process.stdin.once('end', async () => {
  // Waits for a connection that is still being made, and treats a failed one as none.
  (await desktop?.catch(() => undefined))?.close();
  process.exit(0);
});
await server.connect(transport);
