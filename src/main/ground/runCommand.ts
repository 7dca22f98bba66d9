import { execFile } from 'node:child_process';

interface CommandOptions {
  timeoutMs: number;
  cwd?: string;
  /** Added to the variables of this process. */
  env?: Record<string, string>;
  maxBufferBytes?: number;
}

/** Runs a program without a shell and returns what it printed. Fails when it fails, cannot start or takes too long. */
export type RunCommand = (program: string, args: string[], options: CommandOptions) => Promise<string>;

const MAX_OUTPUT_BYTES = 32 * 1024 * 1024;

export const runCommand: RunCommand = (program, args, { timeoutMs, cwd, env, maxBufferBytes = MAX_OUTPUT_BYTES }) =>
  new Promise((resolve, reject) => {
    const options = { cwd, timeout: timeoutMs, maxBuffer: maxBufferBytes, windowsHide: true };
    execFile(program, args, { ...options, env: { ...process.env, ...env } }, (error, stdout) =>
      error ? reject(error) : resolve(stdout),
    );
  });
