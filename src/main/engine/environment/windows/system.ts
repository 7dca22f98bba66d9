import type { runProgram } from '@main/ground/runProgram';
import type { CoworkLog } from '../coworkLog';

/** What is asked about the machine. */
export interface WindowsSystem {
  /** The variables of this process. */
  env: NodeJS.ProcessEnv;
  run: typeof runProgram;
  exists(file: string): boolean;
  log: CoworkLog['coworkLog'];
}

/** Returns what a program prints, or nothing if it fails. */
export async function ask({ run }: Pick<WindowsSystem, 'run'>, program: string, args: string[], timeoutMs: number) {
  try {
    const { code, stdout } = await run(program, args, { timeoutMs });
    return code === 0 ? stdout : '';
  } catch {
    return '';
  }
}
