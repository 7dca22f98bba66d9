/*
 * Runs the real turn adapter over a test database and an engine that the test steers by hand. The
 * engine keeps the gateway's phase, address and generation in plain fields; changing them tells
 * nobody until `announce` passes the current status to the listeners. A bench joins engine, store
 * and adapter, and records the events raised and the session ids published. The two functions at
 * the end differ in the gateway behind the engine: a scripted one or the real runtime.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { BrowserAnnotationAssetStore } from '@main/browser';
import { CoworkStore } from '@main/cowork/store/coworkStore';
import type { ScheduledJobs } from '@main/scheduledTasks/types';
import { SubagentMessageStore, SubagentRunStore } from '@main/sync';
import { OpenClawRuntimeAdapter } from '@main/turns/runtimeAdapter';
import type { TurnEngine, TurnServices } from '@main/turns/turns';
import type { CoworkMessage, CoworkRuntimeEvent, CoworkRuntimeEvents } from '@shared/cowork/records';
import type { OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { RUNTIME_CLIENT_MODULE } from '@shared/runtime/files';
import { onTestFinished } from 'vitest';
import { createTestDatabase } from './database';
import type { TestRuntime } from './runtime';
import { ScriptedGateway } from './scriptedGateway';
import { until } from './until';

const root = join(import.meta.dirname, '../..');

/**
 * A union with one tuple for each event, so checking the name at index 0 narrows the arguments
 * after it.
 */
export type HeardEvent = {
  [Name in CoworkRuntimeEvent]: [name: Name, ...args: CoworkRuntimeEvents[Name]];
}[CoworkRuntimeEvent];

/**
 * The compiler doesn't check that this list is complete: an event added to `CoworkRuntimeEvent`
 * goes unheard until it is named here too.
 */
const EVENTS: CoworkRuntimeEvent[] = [
  'message',
  'messageUpdate',
  'sessionStatus',
  'contextUsageUpdate',
  'contextMaintenance',
  'permissionRequest',
  'permissionResolved',
  'complete',
  'error',
  'sessionStopped',
];

/** The gateway as turns find it. The test says what it is and when it changes. */
export class TestEngine implements TurnEngine {
  phase: OpenClawEngineStatus['phase'] = 'running';
  message?: string;
  /**
   * Handed out with the connection info. Nothing in this class raises it; a test that wants
   * another generation sets it before `announce`.
   */
  generation = 1;
  version = '1';
  failure: ReturnType<TurnEngine['getLastGatewayFailure']> = null;
  private readonly listeners = new Set<(status: OpenClawEngineStatus) => void>();

  constructor(
    public url: string,
    public token: string,
    readonly stateDir: string,
    public clientEntryPath: string,
  ) {}

  getStatus(): OpenClawEngineStatus {
    return {
      phase: this.phase,
      message: this.message,
      version: '1',
      canRetry: false,
      gatewayPort: null,
      gatewayHttpUrl: null,
    };
  }

  /**
   * Starts nothing and leaves the phase alone: with `phase` set to something other than `running`,
   * the caller gets just that back.
   */
  async startGateway() {
    return this.getStatus();
  }

  onStatus(listener: (status: OpenClawEngineStatus) => void) {
    // A set, so a listener added twice is called once, and a single call of the returned function
    // removes it.
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** A gateway stands: the first, or another. */
  announce(): void {
    // Listeners run synchronously, each with a fresh status object, so fields have to be set
    // before this call.
    for (const listener of this.listeners) listener(this.getStatus());
  }

  getGatewayConnectionInfo() {
    // Read anew at each call, so a changed `url` or `token` shows up the next time somebody asks.
    const { url, token, clientEntryPath, generation, version } = this;
    return { url, token, clientEntryPath, generation, version, port: 1 };
  }

  getLastGatewayFailure() {
    return this.failure;
  }

  getStateDir(): string {
    return this.stateDir;
  }
}

export const noScheduledJobs: ScheduledJobs = {
  onCronEvent() {},
  onGatewayReady() {},
  getJobDelivery: () => null,
  describeFailure: reason => reason,
};

/** Turns over a real database file, with everything that they tell. */
export class TurnBench {
  readonly heard: HeardEvent[] = [];
  readonly changedSessions: string[] = [];
  readonly adapter: OpenClawRuntimeAdapter;
  readonly store: CoworkStore;

  /**
   * With a `store` of its own a bench works on sessions that already exist, for instance those of
   * an earlier bench. The subagent stores use the new database even then.
   */
  constructor(
    readonly engine: TestEngine,
    services: Partial<TurnServices> = {},
    store?: CoworkStore,
  ) {
    const db = createTestDatabase();
    this.store = store ?? new CoworkStore(db);
    // `services` is spread last and may replace any default. A test that brings its own `bridge`
    // gets nothing in `changedSessions`.
    this.adapter = new OpenClawRuntimeAdapter(this.store, engine, {
      appVersion: '1',
      screenshots: new BrowserAnnotationAssetStore(join(tmpdir(), 'no-screenshots')),
      subagentRuns: new SubagentRunStore(db),
      subagentMessages: new SubagentMessageStore(db),
      normalizeModelRef: reference => reference,
      getScheduledJobs: () => noScheduledJobs,
      getDefaultCwd: () => '',
      bridge: { publish: (_event, ...[payload]) => this.changedSessions.push(...(payload as any).sessionIds) },
      ...services,
    });
    // Listening begins in the constructor, before a test can start a turn, so `heard` holds the
    // listed events from the first one on, in the order raised.
    for (const name of EVENTS) {
      this.adapter.on(name, ((...args: unknown[]) => this.heard.push([name, ...args] as unknown as HeardEvent)) as any);
    }
  }

  /** A session that works in a folder. */
  createSession(cwd = '', modelOverride = ''): string {
    return this.store.createSession('Test', cwd, '', 'local', [], 'main', modelOverride).id;
  }

  messages(sessionId: string): CoworkMessage[] {
    return this.store.getSessionMessages(sessionId);
  }

  /** The conversation in short: kind and text of each row. */
  rows(sessionId: string): string[] {
    // A streaming row of type `assistant` with the content `Hi` gives `assistant: Hi …`. Thinking
    // is marked in the metadata, not in the type, so it replaces the type here.
    return this.messages(sessionId).map(({ type, content, metadata }) => {
      const state = metadata?.isStreaming ? ' …' : '';
      return `${metadata?.isThinking ? 'thinking' : type}: ${content}${state}`;
    });
  }

  status(sessionId: string) {
    // Gives undefined where the store finds no session, instead of throwing.
    return this.store.getSession(sessionId, 0)?.status;
  }

  names(): string[] {
    return this.heard.map(([name]) => name);
  }

  /** Waits for a row. */
  row(sessionId: string, isMeant: (message: CoworkMessage) => boolean): Promise<CoworkMessage> {
    // Reads the stored messages again on each attempt, so a row also counts once a later change
    // makes it fit.
    return until(() => this.messages(sessionId).find(isMeant), 'a row of the conversation');
  }
}

/** Turns that work with a gateway of the test's making. */
export function benchWithGateway(gateway: ScriptedGateway, services?: Partial<TurnServices>): TurnBench {
  const stateDir = mkdtempSync(join(tmpdir(), 'state-'));
  // Bound to the running test, so this function has to be called inside one, not while the file
  // loads.
  onTestFinished(() => rmSync(stateDir, { recursive: true, force: true }));
  return new TurnBench(new TestEngine(gateway.url, 'token', stateDir, ScriptedGateway.modulePath), services);
}

/** Turns that work with the real runtime. */
export function benchWith(runtime: TestRuntime, services?: Partial<TurnServices>, store?: CoworkStore): TurnBench {
  // The client module comes from the runtime folder in the repository, so that has to be in place.
  // The state directory belongs to `runtime`, and nothing here deletes it.
  const client = join(root, 'vendor/openclaw-runtime/current', RUNTIME_CLIENT_MODULE);
  const url = `ws://127.0.0.1:${runtime.port}`;
  return new TurnBench(new TestEngine(url, runtime.token, runtime.stateDir, client), services, store);
}
