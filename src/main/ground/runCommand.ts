import { runProgram } from './runProgram';

interface CommandOptions {
  timeoutMs: number;
  cwd?: string;
  /** Added to the variables of this process. */
  env?: Record<string, string>;
  maxBufferBytes?: number;
}

/** Runs a program without a shell and returns what it printed. Fails when it fails, cannot start or takes too long. */
export type RunCommand = (program: string, args: string[], options: CommandOptions) => Promise<string>;

export const runCommand: RunCommand = async (program, args, { env, maxBufferBytes, ...options }) => {
  const { code, stdout, stderr } = await runProgram(program, args, {
    ...options,
    env: { ...process.env, ...env },
    maxOutputBytes: maxBufferBytes,
  });
  if (code !== 0) throw new Error(stderr.trim() || `${program} ended with code ${code}`);
  return stdout;
};
