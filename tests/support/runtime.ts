/*
 * Runs the built runtime against a scripted model and lets a test talk to it over its gateway.
 * `startRuntime` builds the program if needed, starts the model, lays out a home folder with a
 * configuration, and only then spawns the process, which finds its files through environment
 * variables. Events from the client collect in one list, and waiting methods search that list
 * again whenever one arrives. The list, the output and the home folder outlive a crash and
 * restart, while the process, the port and the client are replaced. `stop` must come last, as it
 * deletes the home folder.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chooseGatewayPort, DEFAULT_GATEWAY_PORT } from '@main/engine/gateway/port';
import { GatewayClient } from '@runtime/client/GatewayClient';
import type { OpenClawConfig, OpenClawModelEntry } from '@shared/runtime/config';
import type { ChatEvent, GatewayEvents } from '@shared/runtime/events';
import type { EventFrame } from '@shared/runtime/frames';
import type { AnswerOf, ChatSendParams, GatewayMethod, ParamsOf } from '@shared/runtime/methods';
import { type ScriptedModel, startScriptedModel } from './scriptedModel';
import type { ApiKind, Turn } from './scriptedModel/turns';

/**
 * A union with one member for each event name, so that a check of `event` also narrows the type of
 * `payload`.
 */
export type RaisedEvent = { [Name in keyof GatewayEvents]: EventFrame<Name, GatewayEvents[Name]> }[keyof GatewayEvents];

interface RuntimeOptions {
  api?: ApiKind;
  model?: Partial<OpenClawModelEntry>;
  /** Laid over the configuration, section by section. */
  config?: OpenClawConfig;
  env?: Record<string, string>;
}

/** The built runtime as a child process, with a scripted provider and a client that keeps every event. */
export class TestRuntime {
  readonly token = 'a-token-for-tests';
  readonly events: RaisedEvent[] = [];
  output = '';
  client!: GatewayClient;
  process!: ChildProcess;
  port = 0;
  /**
   * The searches of `heard` that have found nothing yet. Each takes itself out once it succeeds.
   */
  private readonly hearing = new Set<() => void>();

  constructor(
    readonly model: ScriptedModel,
    readonly home: string,
    private readonly env: Record<string, string>,
  ) {}

  get stateDir(): string {
    return join(this.home, 'state');
  }

  /** Where the agent works. */
  get folder(): string {
    return join(this.home, 'project');
  }

  get configPath(): string {
    return join(this.stateDir, 'openclaw.json');
  }

  /** Variables that tell each command of the runtime where its files are. */
  get places(): Record<string, string> {
    return {
      OPENCLAW_HOME: this.home,
      OPENCLAW_STATE_DIR: this.stateDir,
      OPENCLAW_CONFIG_PATH: this.configPath,
    };
  }

  async start(): Promise<void> {
    // The system gives its own free ports to others too, before the runtime listens. After a crash, it is another port.
    this.port = await chooseGatewayPort(this.port ? this.port + 1 : DEFAULT_GATEWAY_PORT, []);
    // Later entries win: a test's `env` can replace what this process has, but not the places, the
    // token or the provider's key.
    this.process = spawn(process.execPath, [entry, 'gateway', '--port', String(this.port)], {
      env: {
        ...process.env,
        ...this.env,
        ...this.places,
        OPENCLAW_GATEWAY_TOKEN: this.token,
        CRUBEL_APIKEY_TEST: 'sk-key-for-tests',
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    // Both streams go into one text, which keeps growing over restarts. Reading them also matters
    // to the child, which could block on a full pipe.
    const keep = (chunk: Buffer) => {
      this.output += chunk;
    };
    this.process.stdout!.on('data', keep);
    this.process.stderr!.on('data', keep);
    await this.connect();
  }

  /** Ends the process as a crash would, and starts another on the same files, or on what `meanwhile` makes of them. */
  async crashAndRestart(meanwhile = () => {}): Promise<void> {
    this.client.stop();
    this.process.kill('SIGKILL');
    // `meanwhile` may change the files only once the old process is gone, or both could write to
    // them.
    await once(this.process, 'exit');
    meanwhile();
    await this.start();
  }

  request<Method extends GatewayMethod>(method: Method, params: ParamsOf<Method>): Promise<AnswerOf<Method>> {
    return this.client.request(method, params as Record<string, unknown>);
  }

  /**
   * `options` come last, so a test can replace any of these fields, such as the session or the
   * folder. Without that, all messages go to the same session. The fresh key keeps two equal
   * messages apart.
   */
  async send(message: string, options: Partial<ChatSendParams> = {}): Promise<string> {
    const { runId } = await this.request('chat.send', {
      sessionKey: sessionKey,
      message,
      idempotencyKey: randomUUID(),
      deliver: false,
      cwd: this.folder,
      ...options,
    });
    return runId;
  }

  /** Sends a message and waits for the run's end. */
  async run(message: string, options: Partial<ChatSendParams> = {}): Promise<ChatEvent> {
    return this.ended(await this.send(message, options));
  }

  async ended(runId: string): Promise<ChatEvent> {
    const isOfRun = (event: RaisedEvent) => 'runId' in event.payload && event.payload.runId === runId;
    // Looks through past events too, so a run that ended before this call is still found.
    await this.heard(event => isOfRun(event) && event.event === 'agent' && isEnd(event.payload));
    // Gives the earliest chat event of the run that was kept, searched for only after the run's
    // end was heard.
    const chat = this.events.find(event => event.event === 'chat' && isOfRun(event));
    return chat!.payload as ChatEvent;
  }

  /** The first event so far, or still to come, that is meant. */
  heard(isMeant: (event: RaisedEvent) => boolean): Promise<RaisedEvent> {
    return new Promise(resolve => {
      // Searches from the first event each time, so `isMeant` has to be narrow enough not to match
      // an older one. After a restart, events from before it still count. If nothing ever matches,
      // the promise stays open until the test's own time limit.
      const look = () => {
        const event = this.events.find(isMeant);
        if (!event) return;
        this.hearing.delete(look);
        resolve(event);
      };
      this.hearing.add(look);
      look();
    });
  }

  async stop(): Promise<void> {
    this.client.stop();
    // A process that ended by itself has an exit code, and one that was killed has a signal
    // instead. Only when both are null is there still an `exit` to wait for.
    if (this.process.exitCode === null && this.process.signalCode === null) {
      this.process.kill('SIGTERM');
      await once(this.process, 'exit');
    }
    await this.model.stop();
    rmSync(this.home, { recursive: true, force: true });
  }

  private connect(): Promise<void> {
    return new Promise(resolve => {
      this.client = new GatewayClient({
        url: `ws://127.0.0.1:${this.port}`,
        token: this.token,
        clientDisplayName: 'test',
        clientVersion: '1',
        mode: 'backend',
        role: 'operator',
        scopes: ['operator.admin'],
        caps: ['tool-events'],
        // `start` is held until the subscription is answered, so a test cannot send its first
        // message before it.
        onHelloOk: () => this.client.request('sessions.subscribe').then(() => resolve()),
        onEvent: frame => {
          this.events.push(frame as RaisedEvent);
          for (const look of this.hearing) look();
        },
      });
      this.client.start();
    });
  }
}

const isEnd = (payload: GatewayEvents['agent']) => payload.stream === 'lifecycle' && payload.data.phase === 'end';

export const sessionKey = 'agent:main:crubelai:test';

const root = join(import.meta.dirname, '../..');
/** The program of the runtime, built. */
export const entry = join(root, 'vendor/openclaw-runtime/current/openclaw.mjs');
let built = false;

export async function startRuntime(turns: Turn[] = [], options: RuntimeOptions = {}): Promise<TestRuntime> {
  // Built at most once for each load of this module. A failed build throws before `built` is set,
  // so the next call tries again.
  if (!built) execFileSync(process.execPath, [join(root, 'scripts/build.mjs'), 'runtime'], { cwd: root });
  built = true;
  const model = await startScriptedModel(turns);
  // The temporary folder may lie behind a symbolic link. The resolved path is the one to compare
  // with paths that the runtime reports.
  const home = realpathSync(mkdtempSync(join(tmpdir(), 'runtime-')));
  const runtime = new TestRuntime(model, home, options.env ?? {});
  mkdirSync(runtime.stateDir);
  mkdirSync(runtime.folder);
  writeFileSync(runtime.configPath, JSON.stringify(testConfig(runtime, options)));
  await runtime.start();
  return runtime;
}

export function testConfig({ model, home }: TestRuntime, { api, model: entry, config }: RuntimeOptions = {}) {
  // The key is in single quotes, so the placeholder itself is written to the file. `start` gives
  // the process a variable of that name.
  const provider = {
    baseUrl: model.url,
    api: api ?? 'openai-completions',
    apiKey: '${CRUBEL_APIKEY_TEST}',
    models: [{ id: 'model', reasoning: true, contextWindow: 100_000, maxTokens: 8_192, ...entry }],
  };
  // Defaults stand before the test's own values at each level. A `config` that sets only
  // `agents.defaults.workspace` therefore keeps `test/model` as its primary model, and further
  // providers stand beside `test`.
  return {
    ...config,
    models: { providers: { test: provider, ...config?.models?.providers } },
    agents: {
      ...config?.agents,
      defaults: { model: { primary: 'test/model' }, workspace: join(home, 'workspace'), ...config?.agents?.defaults },
    },
  };
}
