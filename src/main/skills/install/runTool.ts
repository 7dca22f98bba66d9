import { runProgram } from '@main/ground/runProgram';
import { t } from '../texts';

const TOOL_LIMIT_MS = 5 * 60_000;

export interface ToolOptions {
  env: Record<string, string>;
  cwd?: string;
}

/** Runs git, npm or the tool of ClawHub and returns what it printed. Fails with what it said. */
export async function runTool(program: string, args: string[], options: ToolOptions): Promise<string> {
  const { code, stdout, stderr } = await runProgram(program, args, { ...options, timeoutMs: TOOL_LIMIT_MS }).catch(
    error => {
      throw error.code === 'ENOENT' ? new Error(t('skillErrProgramMissing', { program })) : error;
    },
  );
  if (code === 0) return stdout;
  throw new Error(stderr.trim() || stdout.trim() || `${program} ended with code ${code}`);
}
