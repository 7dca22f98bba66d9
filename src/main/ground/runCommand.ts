import { execFile } from 'node:child_process';

/** Runs a program without a shell; answers what it printed. Fails when it fails, cannot start or takes too long. */
export type RunCommand = (
  program: string,
  args: string[],
  timeout: number,
  env?: Record<string, string>,
) => Promise<string>;

export const runCommand: RunCommand = (program, args, timeout, env) =>
  new Promise((resolve, reject) => {
    const options = { timeout, maxBuffer: 32 * 1024 * 1024, windowsHide: true, env: { ...process.env, ...env } };
    execFile(program, args, options, (error, stdout) => (error ? reject(error) : resolve(stdout)));
  });
