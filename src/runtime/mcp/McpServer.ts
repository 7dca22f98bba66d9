import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { SSEClientTransport } from '@modelcontextprotocol/sdk/client/sse.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import {
  CallToolResultSchema,
  ListToolsResultSchema,
  type Tool as OfferedTool,
  ToolListChangedNotificationSchema,
} from '@modelcontextprotocol/sdk/types.js';
import type { McpServerConfig } from '@shared/runtime';
import { Agent, fetch } from 'undici';
import { log, reasonOf, rememberSecrets } from '../log';
import type { ProcessLedger } from '../tools/commands/ProcessLedger';
import type { ToolResult } from '../tools/types';
import { runtimeVersion } from '../version';
import { StdioTransport } from './StdioTransport';
import { toolResult } from './toolResult';

const START_TIMEOUT_MS = 60_000;
const TRY_AGAIN_MS = 60_000;
const CALL_TIMEOUT_MS = 10 * 60_000;

/** A long call may be silent for all of its time. */
const patient = new Agent({ headersTimeout: 0, bodyTimeout: 0 });
const patientFetch = ((url: string, init: object) =>
  fetch(url, { ...init, dispatcher: patient })) as unknown as typeof globalThis.fetch;

/** One configured server: started at once, and again at the next call after it has died. */
export class McpServer {
  /** The latest known; kept when the server dies, since a call brings it back. */
  tools: OfferedTool[] = [];
  private failedAt = 0;
  private connection?: Promise<Client>;
  private transport?: Transport;

  constructor(
    readonly key: string,
    private readonly config: McpServerConfig,
    private readonly ledger: ProcessLedger,
  ) {
    // What a server says at its end is logged, and it may say them.
    rememberSecrets(Object.values({ ...config.env, ...config.headers }));
  }

  /** Nobody can call a server that never came up: it has no tools yet. */
  get wantsAnotherTry(): boolean {
    return !this.connection && !this.tools.length && Date.now() - this.failedAt > TRY_AGAIN_MS;
  }

  connect(): Promise<Client> {
    this.connection ??= this.open().catch(error => {
      this.connection = undefined;
      this.failedAt = Date.now();
      void this.transport?.close();
      const words = this.transport instanceof StdioTransport ? this.transport.lastWords.trim() : '';
      throw new Error([reasonOf(error), words].filter(Boolean).join(': '));
    });
    return this.connection;
  }

  async call(tool: string, input: Record<string, unknown>, stopped: AbortSignal): Promise<ToolResult> {
    const client = await this.connect();
    const request = { method: 'tools/call' as const, params: { name: tool, arguments: input } };
    const options = { signal: stopped, timeout: CALL_TIMEOUT_MS };
    return toolResult(await client.request(request, CallToolResultSchema, options));
  }

  dispose(): void {
    void this.transport?.close().catch(() => {});
  }

  private async open(): Promise<Client> {
    this.transport = transportFor(this.config, this.ledger);
    const client = new Client({ name: 'openclaw', version: runtimeVersion });
    client.onclose = () => {
      this.connection = undefined;
    };
    client.setNotificationHandler(ToolListChangedNotificationSchema, () => this.list(client));
    await client.connect(this.transport, { timeout: START_TIMEOUT_MS });
    await this.list(client);
    log('mcp', `${this.key} offers ${this.tools.length} tools`);
    return client;
  }

  private async list(client: Client): Promise<void> {
    const tools: OfferedTool[] = [];
    let cursor: string | undefined;
    do {
      const request = { method: 'tools/list' as const, params: { cursor } };
      const page = await client.request(request, ListToolsResultSchema, { timeout: START_TIMEOUT_MS });
      tools.push(...page.tools);
      cursor = page.nextCursor;
    } while (cursor);
    this.tools = tools;
  }
}

function transportFor(config: McpServerConfig, ledger: ProcessLedger): Transport {
  if (!config.url) return new StdioTransport(config, ledger);
  const options = { requestInit: { headers: config.headers }, fetch: patientFetch };
  const url = new URL(config.url);
  return config.transport === 'streamable-http'
    ? new StreamableHTTPClientTransport(url, options)
    : new SSEClientTransport(url, options);
}
