import type { ChildProcess } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { deserializeMessage, serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { ErrorCode, type JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js';
import { isRecord, parseJson } from '@shared/json';
import type { McpServerConfig } from '@shared/runtime';
import spawn from 'cross-spawn';
import type { ProcessLedger } from '../tools/commands/ProcessLedger';
import { killGroup } from '../tools/commands/processes';
import { ENDLESS_MESSAGE, NO_PROTOCOL, type Reason } from './reasons';

const MAX_MESSAGE_BYTES = 32 * 1024 * 1024;
/** Some servers print a greeting first. After this many lines without a message it is not an MCP server. */
const MAX_NONSENSE_LINES = 1_000;
const LINE_FEED = 10;
/** More than is ever shown, so that no secret is cut in two before it is removed. */
const MAX_LAST_WORDS = 4_000;

/**
 * Runs a server as a child process that exchanges one message per line. It has its own process group, so that its
 * helpers end with it. It is stopped if it sends too much.
 */
export class StdioTransport implements Transport {
  onclose?: () => void;
  onerror?: (error: Error) => void;
  onmessage?: (message: JSONRPCMessage) => void;
  /** The end of its error output, which often explains why it ended. */
  lastWords = '';
  /** Why it was stopped, if it was not usable. */
  fault?: Reason;
  private child?: ChildProcess;
  private pending: Buffer[] = [];
  private pendingBytes = 0;
  private nonsense = 0;

  constructor(
    private readonly config: McpServerConfig,
    private readonly ledger: ProcessLedger,
  ) {}

  start(): Promise<void> {
    const { command = '', args = [], env, cwd } = this.config;
    const child = spawn(command, args, {
      cwd,
      env: { ...process.env, ...env },
      stdio: ['pipe', 'pipe', 'pipe'],
      detached: process.platform !== 'win32',
      windowsHide: true,
    });
    this.child = child;
    child.stdout!.on('data', chunk => this.take(chunk));
    child.stderr!.on('data', chunk => {
      this.lastWords = (this.lastWords + chunk).slice(-MAX_LAST_WORDS);
    });
    // Writing fails if the server has just ended. That is reported elsewhere.
    child.stdin!.on('error', () => {});
    const id = `mcp-${randomUUID()}`;
    if (child.pid) this.ledger.add(id, { pid: child.pid, startedAt: Date.now() });
    child.once('exit', () => {
      // Also ends helper processes that the server has left behind.
      void this.close();
      this.ledger.remove(id);
      this.onclose?.();
    });
    return new Promise((resolve, reject) => {
      child.once('spawn', resolve);
      child.once('error', reject);
    });
  }

  async send(message: JSONRPCMessage): Promise<void> {
    this.child?.stdin?.write(serializeMessage(message));
  }

  async close(): Promise<void> {
    const { child } = this;
    // Only once: after its end, the number can belong to another program.
    this.child = undefined;
    if (child?.pid) killGroup(child.pid);
  }

  private take(chunk: Buffer): void {
    let from = 0;
    for (let end = chunk.indexOf(LINE_FEED); end >= 0; end = chunk.indexOf(LINE_FEED, from)) {
      this.hear(Buffer.concat([...this.pending, chunk.subarray(from, end)]).toString());
      this.pending = [];
      this.pendingBytes = 0;
      from = end + 1;
    }
    if (from === chunk.length) return;
    this.pending.push(chunk.subarray(from));
    this.pendingBytes += chunk.length - from;
    if (this.pendingBytes > MAX_MESSAGE_BYTES) this.giveUp(ENDLESS_MESSAGE);
  }

  private hear(line: string): void {
    if (!line.startsWith('{')) {
      if (++this.nonsense === MAX_NONSENSE_LINES) this.giveUp(NO_PROTOCOL);
      return;
    }
    try {
      this.onmessage?.(deserializeMessage(line));
    } catch (error) {
      this.onerror?.(error as Error);
      const answer = parseJson(line);
      if (!isRecord(answer) || 'method' in answer || typeof answer.id !== 'number') return;
      // The request would wait for another answer until its time is up.
      const fault = { code: ErrorCode.ParseError, message: 'The answer does not keep to the protocol' };
      this.onmessage?.({ jsonrpc: '2.0', id: answer.id, error: fault });
    }
  }

  private giveUp(fault: Reason): void {
    this.fault = fault;
    this.lastWords = '';
    this.pending = [];
    this.child?.stdout?.removeAllListeners('data').destroy();
    // What it says about its broken pipe would take the place of the reason.
    this.child?.stderr?.removeAllListeners('data').resume();
    void this.close();
  }
}
