import type { GatewayConnectionInfo } from '@main/engine';
import { OpenClawEnginePhase, OpenClawGatewayFailureKind } from '@shared/openclawEngine/records';
import {
  type EventFrame,
  GATEWAY_NUMBERED_CALLS_CAP,
  type GatewayClientLike,
  GatewayCloseCode,
  type HelloAnswer,
  OPENCLAW_GATEWAY_TOOL_EVENTS_CAP,
  SERVICE_RESTART_REASON,
  SessionsSubscribe,
  TICK_TIMEOUT_MS,
} from '@shared/runtime';
import { withTimeLimit } from '@shared/withTimeLimit';
import { guarded, type TurnEngine } from '../turns';
import { loadGatewayClient } from './loadClient';
import { Reconnects } from './reconnects';

const GATEWAY_READY_TIMEOUT_MS = 10_000;
const GATEWAY_SESSION_SUBSCRIBE_TIMEOUT_MS = 10_000;
const TICK_CHECK_MS = 15_000;

export interface GatewayLinkDeps {
  engine: TurnEngine;
  clientVersion: string;
  onEvent(frame: EventFrame): void;
  /** The gateway that ran the current turns is gone. */
  onLost(reason: string): void;
  /** The link to the same gateway process is back. Events that were sent in between are lost. */
  onResumed(): void;
  /** Called after each handshake. */
  onReady(): void;
  /** The link is down, so everything that was learned through it may be outdated. */
  onStopped(): void;
}

type CompleteConnectionInfo = { [Name in keyof GatewayConnectionInfo]: NonNullable<GatewayConnectionInfo[Name]> };

/** A promise that can be settled from outside, and knows whether it is. */
class Readiness {
  settled = false;
  resolve!: () => void;
  reject!: (error: Error) => void;
  readonly promise = new Promise<void>((resolve, reject) => {
    this.resolve = () => this.settle(resolve);
    this.reject = error => this.settle(() => reject(error));
  });

  constructor() {
    // Without this, a failure that nobody waits for would end the program.
    this.promise.catch(() => {});
  }

  private settle(how: () => void): void {
    this.settled = true;
    how();
  }
}

/** Keeps at most one client connected to the gateway, and the gateway running for it. */
export class GatewayLink {
  /** Whether the connected runtime numbers its model calls. */
  numbersCalls = false;
  private client: GatewayClientLike | null = null;
  /** The client whose handshake is not finished yet. */
  private pendingClient: GatewayClientLike | null = null;
  private madeFor: CompleteConnectionInfo | null = null;
  /** Rises with every new client and every stop, so that callbacks of older clients are recognised and ignored. */
  private clientGeneration = 0;
  private ready: Readiness | null = null;
  private initializing: Promise<void> | null = null;
  /** Number of the gateway process that answered the last handshake. */
  private processGeneration: number | null = null;
  private lastEventAt = 0;
  private tickWatchdog?: NodeJS.Timeout;
  private readonly reconnects = new Reconnects({
    isGatewayRunning: () => this.deps.engine.getStatus().phase === OpenClawEnginePhase.Running,
    connect: () => this.reconnect(),
  });

  constructor(private readonly deps: GatewayLinkDeps) {}

  /** Returns the connected client, or null while a handshake is pending. */
  getGatewayClient(): GatewayClientLike | null {
    return this.client;
  }

  requireGatewayClient(): GatewayClientLike {
    if (!this.client) throw new Error('OpenClaw gateway client is not connected.');
    return this.client;
  }

  /** Connects a client that fits the installed runtime. Callers during a start share the same attempt. */
  ensureGatewayClientReady(): Promise<void> {
    this.initializing ??= this.initialize().finally(() => {
      this.initializing = null;
    });
    return this.initializing;
  }

  async connectGatewayIfNeeded(): Promise<void> {
    this.reconnects.suppressed = false;
    if (this.client) {
      console.log('[ChannelSync] connectGatewayIfNeeded: gateway client already exists, skipping');
      return;
    }
    try {
      await this.ensureGatewayClientReady();
    } catch (error) {
      console.error('[ChannelSync] connectGatewayIfNeeded: failed to initialize gateway client:', error);
      throw error;
    }
  }

  /** Replaces the client even if it is connected. */
  async reconnectGateway(): Promise<void> {
    this.reconnects.suppressed = false;
    this.stopGatewayClient();
    try {
      await this.ensureGatewayClientReady();
    } catch (error) {
      console.error('[ChannelSync] reconnectGateway: failed to initialize gateway client:', error);
      throw error;
    }
  }

  /** Called before the gateway is stopped: fails the running turns and suppresses automatic reconnects. */
  disconnectGatewayClient(): void {
    this.reconnects.suppressed = true;
    this.deps.onLost(SERVICE_RESTART_REASON);
    this.stopGatewayClient();
  }

  /** Closes the link. Running turns stay open and continue when it is back. */
  stopGatewayClient(): void {
    this.clientGeneration++;
    this.reconnects.cancel();
    clearInterval(this.tickWatchdog);
    const client = this.client ?? this.pendingClient;
    this.client = null;
    this.pendingClient = null;
    this.madeFor = null;
    this.lastEventAt = 0;
    try {
      client?.stop();
    } catch (error) {
      console.warn('[OpenClawRuntime] Failed to stop gateway client:', error);
    }
    if (this.ready && !this.ready.settled) {
      this.ready.reject(new Error('OpenClaw gateway client stopped before handshake completed.'));
    }
    this.ready = null;
    this.deps.onStopped();
  }

  onSystemResume(): void {
    if (this.reconnects.suppressed) {
      console.log('[GatewayReconnect] skipped system resume reconnect because gateway reconnect is suppressed');
      return;
    }
    console.log('[GatewayReconnect] system resumed from sleep');
    this.reconnects.startOver();
    if (this.client) this.checkTick();
    else void this.reconnects.attempt();
  }

  private async initialize(): Promise<void> {
    const { engine } = this.deps;
    console.debug('[ChannelSync] ensureGatewayClientReady: starting engine gateway...');
    const { phase, message } = await engine.startGateway('channel-sync-ensure-ready');
    if (phase !== OpenClawEnginePhase.Running) throw new Error(message || 'OpenClaw engine is not running.');
    await this.connect();
  }

  /** Never starts the gateway: after a crash that is up to the supervisor, which waits longer each time. */
  private async reconnect(): Promise<void> {
    if (this.client) return;
    await (this.initializing ?? this.connect());
  }

  private async connect(): Promise<void> {
    const info = completeConnectionInfo(this.deps.engine.getGatewayConnectionInfo());
    const fits =
      this.client && this.madeFor?.version === info.version && this.madeFor.clientEntryPath === info.clientEntryPath;
    if (fits) return;
    this.stopGatewayClient();
    const ready = new Readiness();
    this.ready = ready;
    await this.createClient(info, ready);
    const tooLate = `OpenClaw gateway client connect timeout after ${GATEWAY_READY_TIMEOUT_MS}ms.`;
    await withTimeLimit(ready.promise, GATEWAY_READY_TIMEOUT_MS, tooLate);
  }

  private async createClient(info: CompleteConnectionInfo, ready: Readiness): Promise<void> {
    const generation = ++this.clientGeneration;
    const GatewayClient = await loadGatewayClient(info.clientEntryPath, info.version);
    // The link was stopped meanwhile, and `ready` has been rejected.
    if (generation !== this.clientGeneration) return;
    const isCurrent = (what: string) => {
      if (generation === this.clientGeneration) return true;
      console.debug(`[ChannelSync] ignored ${what} from a stale gateway client generation`);
      return false;
    };
    const client = new GatewayClient({
      url: info.url,
      token: info.token,
      clientDisplayName: 'Kelvra Vorlo Code',
      clientVersion: this.deps.clientVersion,
      mode: 'backend',
      caps: [OPENCLAW_GATEWAY_TOOL_EVENTS_CAP],
      role: 'operator',
      scopes: ['operator.admin'],
      onHelloOk: answer => isCurrent('hello') && this.greeted(client, info, ready, answer),
      onConnectError: error => isCurrent('connect error') && this.refused(error, ready),
      onClose: (code, reason) => isCurrent('close') && this.closed(code, reason, info, ready),
      onEvent: frame => {
        if (generation !== this.clientGeneration) return;
        this.lastEventAt = Date.now();
        this.deps.onEvent(frame);
      },
    });
    this.pendingClient = client;
    client.start();
  }

  private greeted(
    client: GatewayClientLike,
    info: CompleteConnectionInfo,
    ready: Readiness,
    answer?: Partial<HelloAnswer>,
  ): void {
    const previous = this.processGeneration;
    this.processGeneration = info.generation;
    this.client = client;
    this.numbersCalls = answer?.caps?.includes(GATEWAY_NUMBERED_CALLS_CAP) === true;
    this.madeFor = info;
    this.reconnects.succeeded();
    if (previous !== null && previous !== info.generation) this.deps.onLost(SERVICE_RESTART_REASON);
    this.subscribeToSessions(client);
    ready.resolve();
    guarded('the gateway ready callback', () => this.deps.onReady());
    this.lastEventAt = Date.now();
    clearInterval(this.tickWatchdog);
    this.tickWatchdog = setInterval(() => this.checkTick(), TICK_CHECK_MS);
    if (previous === info.generation) guarded('the look for missed ends of runs', () => this.deps.onResumed());
  }

  private refused(error: Error, ready: Readiness): void {
    console.warn('[ChannelSync] GatewayClient: onConnectError —', error.message);
    if (/auth|denied|forbidden/i.test(error.message)) {
      if (!ready.settled) ready.reject(error);
      return;
    }
    console.log('[ChannelSync] GatewayClient: transient connect error, waiting for auto-reconnect...');
  }

  private closed(code: number, reason: string, info: CompleteConnectionInfo, ready: Readiness): void {
    if (!ready.settled) {
      console.log('[ChannelSync] GatewayClient: connection closed before handshake, waiting for auto-reconnect...');
      return;
    }
    console.warn('[OpenClawRuntime] gateway WS disconnected — code:', code, 'reason:', reason);
    this.deps.onLost(this.lossText(code, reason, info.generation));
    this.stopGatewayClient();
    this.reconnects.schedule();
  }

  private lossText(code: number, reason: string, generation: number): string {
    const failure = this.deps.engine.getLastGatewayFailure();
    if (failure?.kind === OpenClawGatewayFailureKind.HeapOutOfMemory && failure.generation === generation) {
      const exitCode = failure.exitCode ?? code;
      return `OpenClaw gateway failed: gatewayFailureKind=${failure.kind}; generation=${generation}; code=${exitCode}`;
    }
    if (code === GatewayCloseCode.MessageTooBig) return reason || 'gateway closed (1009):';
    return reason || 'OpenClaw gateway client disconnected';
  }

  private subscribeToSessions(client: GatewayClientLike): void {
    client
      .request<{ subscribed?: boolean } | null>(
        SessionsSubscribe,
        {},
        { timeoutMs: GATEWAY_SESSION_SUBSCRIBE_TIMEOUT_MS },
      )
      .then(
        answer => {
          if (answer?.subscribed === true) {
            console.log('[ChannelSync] subscribed to gateway session lifecycle events.');
          } else {
            console.warn('[ChannelSync] gateway session event subscription was not confirmed.');
          }
        },
        error => console.warn('[ChannelSync] failed to subscribe to gateway session lifecycle events:', error),
      );
  }

  /** Every event counts as a sign of life, because ticks can be late under heavy output. */
  private checkTick(): void {
    // Sleep counts, so it goes by the clock on the wall, which may have been set back meanwhile.
    const silence = Math.abs(Date.now() - this.lastEventAt);
    if (this.lastEventAt === 0 || silence <= TICK_TIMEOUT_MS) return;
    console.warn(
      `[TickWatchdog] no tick received for ${Math.round(silence / 1000)}s (threshold: ${TICK_TIMEOUT_MS / 1000}s)` +
        ' — connection is likely dead, triggering reconnect',
    );
    this.stopGatewayClient();
    this.reconnects.startOver();
    this.reconnects.schedule();
  }
}

function completeConnectionInfo(info: GatewayConnectionInfo): CompleteConnectionInfo {
  const missing = (['url', 'token', 'version', 'clientEntryPath'] as const).filter(name => !info[name]);
  if (missing.length === 0) return info as CompleteConnectionInfo;
  throw new Error(`OpenClaw gateway connection info is incomplete (missing: ${missing.join(', ')})`);
}
