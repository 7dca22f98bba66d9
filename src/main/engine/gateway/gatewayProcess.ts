import { type ChildProcess, spawn } from 'node:child_process';
import { killTree } from '@main/ground/runProgram';
import type { OpenClawGatewayFailure } from './failures';

const RECENT_OUTPUT_LINE_LIMIT = 80;
const GRACEFUL_STOP_MS = 1200;
const FORCED_STOP_MS = 2000;
const LAST_OUTPUT_MS = 500;

export interface GatewayLaunch {
  generation: number;
  command: string;
  args: string[];
  cwd: string;
  env: Record<string, string>;
  onOutput(process: GatewayProcess, source: 'stdout' | 'stderr', chunk: string): void;
  onError(process: GatewayProcess, error: Error): void;
  /** Called once, after all output has been read, because it may contain the reason. */
  onExit(process: GatewayProcess, code: number | null, signal: string | null): void;
}

/** A single gateway process. */
export class GatewayProcess {
  readonly generation: number;
  readonly spawnedAt = Date.now();
  readonly recentOutput: string[] = [];
  /** Resolved after `onExit`. */
  readonly ended: Promise<void>;
  /** Aborted when the gateway reports that it is listening, or when it has ended. Used to stop waiting for it. */
  readonly announced: AbortSignal;
  failure: OpenClawGatewayFailure | null = null;
  healthySince: number | null = null;
  /** Set when we stop it, so that it doesn't count as a crash. */
  exitExpected = false;
  /** Set when it has ended because another program took its port first. */
  hasLostPort = false;

  private readonly child: ChildProcess;

  constructor(launch: GatewayLaunch) {
    this.generation = launch.generation;
    this.child = spawn(launch.command, launch.args, {
      cwd: launch.cwd,
      env: launch.env,
      stdio: ['ignore', 'pipe', 'pipe'],
      // In its own process group, because Ctrl+C would otherwise kill it before we have stopped it in order.
      detached: process.platform !== 'win32',
      windowsHide: true,
    });
    const announcement = new AbortController();
    this.announced = announcement.signal;
    this.child.once('exit', () => announcement.abort());
    for (const source of ['stdout', 'stderr'] as const) {
      this.child[source]!.setEncoding('utf8').on('data', (chunk: string) => {
        this.remember(source, chunk);
        if (chunk.includes('[gateway]')) announcement.abort();
        launch.onOutput(this, source, chunk);
      });
    }
    this.child.once('error', error => launch.onError(this, error));
    this.ended = this.watchEnd().then(() => launch.onExit(this, this.child.exitCode, this.child.signalCode));
  }

  get pid(): number | undefined {
    return this.child.pid;
  }

  get alive(): boolean {
    return this.pid !== undefined && this.child.exitCode === null && this.child.signalCode === null;
  }

  /** Never throws. Takes at most 3.2 s. */
  async stop(): Promise<void> {
    this.exitExpected = true;
    if (!this.alive) return;
    // Windows can't ask a program to end, and killing it alone would leave the agent's commands running.
    if (process.platform === 'win32') killTree(this.pid!);
    else this.child.kill();
    if (await this.exitsWithin(GRACEFUL_STOP_MS)) return;
    console.warn(`[OpenClaw] graceful stop timed out after 1.2s, force-killing gateway (pid=${this.pid})`);
    killTree(this.pid!);
    await this.exitsWithin(FORCED_STOP_MS);
  }

  private remember(source: string, chunk: string): void {
    const lines = chunk.split(/\r?\n/).map(line => line.trimEnd());
    this.recentOutput.push(...lines.filter(Boolean).map(line => `[${source}] ${line}`));
    this.recentOutput.splice(0, this.recentOutput.length - RECENT_OUTPUT_LINE_LIMIT);
  }

  /** Limits the wait, because commands left by the gateway can keep its output open. */
  private watchEnd(): Promise<void> {
    return new Promise(resolve => {
      this.child.once('close', () => resolve());
      this.child.once('exit', () => setTimeout(resolve, LAST_OUTPUT_MS).unref());
    });
  }

  private exitsWithin(milliseconds: number): Promise<boolean> {
    if (!this.alive) return Promise.resolve(true);
    return new Promise(resolve => {
      const answer = (exited: boolean) => {
        clearTimeout(timer);
        this.child.off('exit', onExit);
        resolve(exited);
      };
      const onExit = () => answer(true);
      const timer = setTimeout(answer, milliseconds, false);
      this.child.once('exit', onExit);
    });
  }
}
