import { type ChildProcess, spawn } from 'node:child_process';
import { constants } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { CommandOutput } from './output';
import { groupLives, killGroup } from './processes';
import { commandShell } from './shell';

/** After the shell has ended, this long without output means that the rest comes from background processes. */
const QUIET_MS = 20;
const MAX_DRAIN_MS = 500;

/** Prevents programs from waiting for input. */
const QUIET_ENVIRONMENT = { PAGER: 'cat', GIT_TERMINAL_PROMPT: '0', TERM: 'dumb' };

/** Runs a shell command in its own process group. */
export class Command {
  readonly startedAt = Date.now();
  readonly output: CommandOutput;
  /** Resolved when the shell has ended and its output is complete. Background processes may continue. */
  readonly ended: Promise<void>;
  exitCode?: number;
  /** How many bytes the model has already seen. */
  reported = 0;
  /** Whether everything has ended, including background processes. */
  gone = false;
  private readonly child: ChildProcess;
  private readonly closed: Promise<void>;
  private readonly begun = performance.now();
  private tookMs?: number;

  constructor(
    readonly id: string,
    public sessionKey: string,
    readonly text: string,
    cwd: string,
    outputPath: string,
    env?: Record<string, string>,
  ) {
    const shell = commandShell();
    this.output = new CommandOutput(outputPath);
    this.child = spawn(shell.file, shell.args(text), {
      cwd,
      env: { ...process.env, ...QUIET_ENVIRONMENT, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
      detached: process.platform !== 'win32',
      windowsHide: true,
    });
    this.child.stdout!.on('data', chunk => this.output.add(chunk));
    this.child.stderr!.on('data', chunk => this.output.add(chunk));
    this.closed = new Promise(resolve =>
      this.child.once('close', () => {
        this.output.close();
        resolve();
      }),
    );
    this.ended = this.waitForEnd();
    // Without this, a failed start that nobody waits for would end the gateway.
    this.ended.catch(() => {});
  }

  /** Undefined if the shell could not be started. Then `ended` rejects. */
  get pid(): number | undefined {
    return this.child.pid;
  }

  get running(): boolean {
    return this.exitCode === undefined;
  }

  kill(signal?: NodeJS.Signals): void {
    if (this.pid && !this.gone) killGroup(this.pid, signal);
  }

  /** Whether background processes are still running. */
  async leftSomething(): Promise<boolean> {
    if (!this.gone) this.gone = !this.running && !(await groupLives(this.pid!));
    return !this.running && !this.gone;
  }

  /** How long it ran, or has run so far. */
  get durationMs(): number {
    return this.tookMs ?? Math.round(performance.now() - this.begun);
  }

  private async waitForEnd(): Promise<void> {
    const exitCode = await new Promise<number>((resolve, reject) => {
      this.child.once('error', reject);
      this.child.once('exit', (code, signal) => resolve(code ?? 128 + constants.signals[signal!]));
    });
    await Promise.race([this.closed, this.quiet()]);
    this.tookMs = this.durationMs;
    this.exitCode = exitCode;
  }

  private async quiet(): Promise<void> {
    const until = performance.now() + MAX_DRAIN_MS;
    for (let seen = -1; seen !== this.output.total && performance.now() < until; ) {
      seen = this.output.total;
      await sleep(QUIET_MS);
    }
  }
}
