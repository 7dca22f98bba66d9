import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { SSEClientTransport, SseError } from '@modelcontextprotocol/sdk/client/sse.js';
import { StreamableHTTPClientTransport, StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import {
  CallToolResultSchema,
  ListToolsResultSchema,
  type Tool as OfferedTool,
  ToolListChangedNotificationSchema,
} from '@modelcontextprotocol/sdk/types.js';
import { errorText } from '@shared/errorText';
import type { McpServerConfig } from '@shared/runtime';
import { Agent, fetch } from 'undici';
import { log, rememberSecrets, withoutSecrets } from '../log';
import type { ProcessLedger } from '../tools/commands/ProcessLedger';
import type { ToolResult } from '../tools/types';
import { runtimeVersion } from '../version';
import { StdioTransport } from './StdioTransport';
import { toolResult } from './toolResult';

const START_TIMEOUT_MS = 60_000;
const TRY_AGAIN_MS = 60_000;
const CALL_TIMEOUT_MS = 10 * 60_000;
/** The list of tools can have several pages. Stop at this number, in case it never ends. */
const MAX_PAGES = 50;

/** No timeouts, because a long call may not send anything until it ends. */
const patient = new Agent({ headersTimeout: 0, bodyTimeout: 0 });
const patientFetch = ((url: string, init: object) =>
  fetch(url, { ...init, dispatcher: patient })) as unknown as typeof globalThis.fetch;

/** One configured server. It is started at once, and again by the next call if it has died. */
export class McpServer {
  /** The last known tools. They stay available after the server has died, because a call restarts it. */
  tools: OfferedTool[] = [];
  private failedAt = Number.NEGATIVE_INFINITY;
  private connection?: Promise<Client>;
  private transport?: Transport;

  constructor(
    readonly key: string,
    private readonly config: McpServerConfig,
    private readonly ledger: ProcessLedger,
  ) {
    // Its last output is logged and could contain these secrets.
    rememberSecrets(Object.values({ ...config.env, ...config.headers }));
  }

  /** Without tools, no call will ever restart the server. */
  get wantsAnotherTry(): boolean {
    return !this.connection && !this.tools.length && performance.now() - this.failedAt > TRY_AGAIN_MS;
  }

  connect(): Promise<Client> {
    this.connection ??= this.open().catch(error => {
      this.connection = undefined;
      this.failedAt = performance.now();
      void this.transport?.close();
      const words = this.transport instanceof StdioTransport ? this.transport.lastWords.trim() : '';
      // Remove secrets: the error is shown to the model and stored in the conversation.
      throw new Error(withoutSecrets([errorText(error), words].filter(Boolean).join(': ')));
    });
    return this.connection;
  }

  async call(tool: string, input: Record<string, unknown>, stopped: AbortSignal): Promise<ToolResult> {
    const client = await this.connect();
    const request = { method: 'tools/call' as const, params: { name: tool, arguments: input } };
    const options = { signal: stopped, timeout: CALL_TIMEOUT_MS };
    try {
      return toolResult(await client.request(request, CallToolResultSchema, options));
    } catch (error) {
      if (!hasForgottenUs(error)) throw error;
      await client.close();
      const newClient = await this.connect();
      return toolResult(await newClient.request(request, CallToolResultSchema, options));
    }
  }

  dispose(): void {
    void this.transport?.close().catch(() => {});
  }

  private async open(): Promise<Client> {
    const transport = transportFor(this.config, this.ledger);
    this.transport = transport;
    const client = new Client({ name: 'openclaw', version: runtimeVersion });
    client.onclose = () => {
      // The next process may already be running when the end of the previous one is reported.
      if (this.transport === transport) this.connection = undefined;
    };
    client.onerror = error => {
      // All answers arrive on this stream. Without it, open calls would never end.
      if (error instanceof SseError) void transport.close();
    };
    client.setNotificationHandler(ToolListChangedNotificationSchema, () => this.list(client));
    await client.connect(transport, { timeout: START_TIMEOUT_MS });
    await this.list(client);
    log('mcp', `${this.key} offers ${this.tools.length} tools`);
    return client;
  }

  private async list(client: Client): Promise<void> {
    const tools: OfferedTool[] = [];
    let cursor: string | undefined;
    let pages = 0;
    do {
      const request = { method: 'tools/list' as const, params: { cursor } };
      const page = await client.request(request, ListToolsResultSchema, { timeout: START_TIMEOUT_MS });
      tools.push(...page.tools);
      cursor = page.nextCursor;
    } while (cursor && ++pages < MAX_PAGES);
    this.tools = tools;
  }
}

/** A restarted server doesn't know our session. It has not executed the call. */
const hasForgottenUs = (error: unknown) =>
  error instanceof StreamableHTTPError && (error.code === 404 || error.code === 400);

function transportFor(config: McpServerConfig, ledger: ProcessLedger): Transport {
  if (!config.url) return new StdioTransport(config, ledger);
  const options = { requestInit: { headers: config.headers }, fetch: patientFetch };
  const url = new URL(config.url);
  return config.transport === 'streamable-http'
    ? new StreamableHTTPClientTransport(url, options)
    : new SSEClientTransport(url, options);
}
