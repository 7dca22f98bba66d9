import { execFile } from 'node:child_process';
import spawn from 'cross-spawn';

export interface ProgramOptions {
  /** Afterwards the program is ended, with everything that it has started. */
  timeoutMs: number;
  /** The error after that time. */
  timeoutText?: string;
  cwd?: string;
  /** All its variables. Without them it gets those of this process. */
  env?: NodeJS.ProcessEnv;
  /** Ends the program like the time limit. */
  stopped?: AbortSignal;
  /** Called with each piece of output as it arrives, from both streams. */
  onOutput?(text: string): void;
  /** More output than this ends the program. */
  maxOutputBytes?: number;
}

export interface ProgramResult {
  /** Null if a signal ended the program. */
  code: number | null;
  stdout: string;
  stderr: string;
  durationMs: number;
}

/** After the end of the program, its last output arrives within this time. */
const LAST_OUTPUT_MS = 1_000;
const MAX_OUTPUT_BYTES = 32 * 1024 * 1024;

const running = new Set<number>();
// Programs in groups of their own do not notice the end of this one.
process.once('exit', () => {
  for (const pid of running) killTree(pid);
});

/**
 * Runs an outside program without a shell and without input. Its exit code is part of the result; it only throws if the
 * program cannot start, takes too long or is stopped.
 */
export function runProgram(program: string, args: string[], options: ProgramOptions): Promise<ProgramResult> {
  const { timeoutMs, cwd, env, stopped, onOutput, maxOutputBytes = MAX_OUTPUT_BYTES } = options;
  const { timeoutText = `Command timed out after ${timeoutMs}ms: ${program}` } = options;
  const startedAt = performance.now();
  return new Promise((resolve, reject) => {
    stopped?.throwIfAborted();
    const child = spawn(program, args, {
      cwd,
      env,
      stdio: ['ignore', 'pipe', 'pipe'],
      // A group of its own, so that its helpers end with it.
      detached: process.platform !== 'win32',
      windowsHide: true,
    });
    const { pid } = child;
    if (pid) running.add(pid);
    const output = { stdout: '', stderr: '' };
    let bytes = 0;
    const end = (error?: Error) => {
      clearTimeout(limit);
      stopped?.removeEventListener('abort', onStop);
      if (error && pid) killTree(pid);
      if (pid) running.delete(pid);
      if (error) reject(error);
    };
    const onStop = () => end(stopped!.reason as Error);
    const limit = setTimeout(() => end(new Error(timeoutText)), timeoutMs);
    stopped?.addEventListener('abort', onStop);

    for (const name of ['stdout', 'stderr'] as const) {
      child[name]!.setEncoding('utf8').on('data', (text: string) => {
        bytes += Buffer.byteLength(text);
        if (bytes > maxOutputBytes) return end(new Error(`Command printed too much: ${program}`));
        output[name] += text;
        onOutput?.(text);
      });
    }
    child.once('error', end);
    const finish = () => {
      end();
      resolve({ code: child.exitCode, ...output, durationMs: Math.round(performance.now() - startedAt) });
    };
    child.once('close', finish);
    // An application that the program has opened holds the output for as long as it runs.
    child.once('exit', () => setTimeout(finish, LAST_OUTPUT_MS).unref());
  });
}

/** Ends a program that leads a group of its own, and everything that it has started. */
export function killTree(pid: number): void {
  if (process.platform === 'win32') {
    execFile('taskkill', ['/pid', String(pid), '/T', '/F'], () => {});
    return;
  }
  try {
    process.kill(-pid, 'SIGKILL');
  } catch {
    // Already ended.
  }
}
