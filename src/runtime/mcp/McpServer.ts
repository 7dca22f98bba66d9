import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { SSEClientTransport, SseError } from '@modelcontextprotocol/sdk/client/sse.js';
import { StreamableHTTPClientTransport, StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import {
  PaginatedResultSchema,
  ResultSchema,
  ToolListChangedNotificationSchema,
} from '@modelcontextprotocol/sdk/types.js';
import { COMPUTER_USE_SERVER_NAME } from '@shared/computerUse/server';
import type { McpServerConfig } from '@shared/runtime';
import { EnvHttpProxyAgent, fetch } from 'undici';
import { z } from 'zod';
import { log, rememberSecrets, withoutSecrets } from '../log';
import { proxyFault } from '../proxy';
import type { ProcessLedger } from '../tools/commands/ProcessLedger';
import type { ToolContext, ToolResult } from '../tools/types';
import { runtimeVersion } from '../version';
import { type OfferedTool, readOffers } from './offers';
import { type Reason, startFailure, withLastWords } from './reasons';
import { StdioTransport } from './StdioTransport';
import { toolResult } from './toolResult';

const START_TIMEOUT_MS = 60_000;
const TRY_AGAIN_MS = 60_000;
const CALL_TIMEOUT_MS = 10 * 60_000;
/** The list of tools can have several pages. Stop at this number, in case it never ends. */
const MAX_PAGES = 50;
/** Some servers announce a changed list after every listing, so it is not read more often. */
const LIST_AGAIN_MS = 10_000;

/** The SDK's own schema refuses the whole list because of a single tool. */
const ToolsPageSchema = PaginatedResultSchema.extend({ tools: z.array(z.unknown()) });

let patient: EnvHttpProxyAgent | undefined;

const patientFetch = (async (url: string, init: object) => {
  const fault = proxyFault();
  if (fault) throw new Error(fault);
  // No timeouts, because a long call may not send anything until it ends.
  patient ??= new EnvHttpProxyAgent({ headersTimeout: 0, bodyTimeout: 0 });
  return fetch(url, { ...init, dispatcher: patient });
}) as unknown as typeof globalThis.fetch;

type CallContext = Pick<ToolContext, 'stopped' | 'taskKey'>;

/** One configured server. It is started at once, and again by the next call if it has died. */
export class McpServer {
  /** The last known tools. They stay available after the server has died, because a call restarts it. */
  tools: readonly OfferedTool[] = [];
  /** Why the last start failed. Contains no secrets. */
  failure?: Reason;
  /** Whether it has started and listed its tools. */
  isUp = false;
  private listedAt = 0;
  private isListOld = false;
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
      const program = this.transport instanceof StdioTransport ? this.transport : undefined;
      const reason = program?.fault ?? startFailure(error, this.config.command, START_TIMEOUT_MS);
      this.failure = withLastWords(reason, program?.lastWords ?? '', withoutSecrets);
      throw new Error(this.failure.en);
    });
    return this.connection;
  }

  /** Reads the list of tools again if the server has announced a change. */
  async refresh(): Promise<void> {
    if (!this.isListOld || !this.connection || performance.now() - this.listedAt < LIST_AGAIN_MS) return;
    await this.list(await this.connection);
  }

  /** `taskKey` is the session in which the user sees the work. */
  async call(tool: string, input: Record<string, unknown>, { stopped, taskKey }: CallContext): Promise<ToolResult> {
    const client = await this.connect();
    // This server asks the user there before it touches an application. Others must not learn of sessions.
    const meta = this.key === COMPUTER_USE_SERVER_NAME && { _meta: { sessionKey: taskKey } };
    const request = { method: 'tools/call' as const, params: { name: tool, arguments: input, ...meta } };
    const options = { signal: stopped, timeout: CALL_TIMEOUT_MS };
    try {
      return toolResult(await client.request(request, ResultSchema, options));
    } catch (error) {
      if (!hasForgottenUs(error)) throw error;
      await client.close();
      const newClient = await this.connect();
      return toolResult(await newClient.request(request, ResultSchema, options));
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
      if (this.transport !== transport) return;
      this.connection = undefined;
      this.isUp = false;
    };
    client.onerror = error => {
      // All answers arrive on this stream. Without it, open calls would never end.
      if (error instanceof SseError) void transport.close();
    };
    client.setNotificationHandler(ToolListChangedNotificationSchema, () => {
      this.isListOld = true;
    });
    await client.connect(transport, { timeout: START_TIMEOUT_MS });
    await this.list(client);
    this.failure = undefined;
    this.isUp = true;
    log('mcp', `${this.key} offers ${this.tools.length} tools`);
    return client;
  }

  private async list(client: Client): Promise<void> {
    this.isListOld = false;
    this.listedAt = performance.now();
    const tools: unknown[] = [];
    let cursor: string | undefined;
    let pages = 0;
    do {
      const request = { method: 'tools/list' as const, params: { cursor } };
      const page = await client.request(request, ToolsPageSchema, { timeout: START_TIMEOUT_MS });
      tools.push(...page.tools);
      cursor = page.nextCursor;
    } while (cursor && ++pages < MAX_PAGES);
    this.tools = readOffers(tools);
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
