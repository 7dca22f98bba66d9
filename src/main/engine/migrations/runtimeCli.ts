import fs from 'node:fs';
import path from 'node:path';
import { runProgram } from '@main/ground/runProgram';
import { errorText } from '@shared/errorText';

const TIMEOUT_MS = 180_000;
const LOG_TAIL_LIMIT = 4_000;

export interface RuntimeCliMigrationResult {
  status: 'migrated' | 'skipped' | 'failed';
  reason?: string;
  /** Null if the command did not end by itself. */
  code?: number | null;
  error?: string;
}

export interface RuntimePlace {
  stateDir: string;
  runtimeRoot: string;
  env: Record<string, string>;
  stopped?: AbortSignal;
}

interface RuntimeCommand {
  tool: string;
  words: string[];
  configPath: string;
  /** What the log calls the migration. */
  name: string;
  timeoutText: string;
}

/** Returns the runtime's command line tool, or null if it is missing. */
export function findRuntimeCli(runtimeRoot: string, finding: string): string | null {
  const tool = path.join(runtimeRoot, 'openclaw.mjs');
  if (fs.existsSync(tool)) return tool;
  console.warn(`[OpenClaw] ${finding} but OpenClaw CLI is missing: ${tool}`);
  return null;
}

/** Lets the runtime change its own data, which nobody else knows in all its forms. Never throws. */
export async function runRuntimeCli(place: RuntimePlace, command: RuntimeCommand): Promise<RuntimeCliMigrationResult> {
  const { stateDir, runtimeRoot, env, stopped } = place;
  const { tool, words, configPath, name, timeoutText } = command;
  try {
    const { code, stdout, stderr } = await runProgram(process.execPath, [tool, ...words], {
      cwd: runtimeRoot,
      env: {
        ...env,
        OPENCLAW_HOME: path.dirname(stateDir),
        OPENCLAW_STATE_DIR: stateDir,
        OPENCLAW_CONFIG_PATH: configPath,
      },
      timeoutMs: TIMEOUT_MS,
      timeoutText: `${timeoutText} timed out after ${TIMEOUT_MS}ms`,
      stopped,
    });
    if (code === 0) return { status: 'migrated', code };
    const tails = Object.entries({ stderr, stdout }).filter(([, text]) => text.trim());
    console.warn(
      `[OpenClaw] ${name} failed with exit code ${code}.`,
      ...tails.map(([stream, text]) => `\n${stream} tail:\n${text.slice(-LOG_TAIL_LIMIT)}`),
    );
    return { status: 'failed', code };
  } catch (error) {
    console.warn(`[OpenClaw] ${name} failed before gateway startup:`, error);
    return { status: 'failed', code: null, error: errorText(error) };
  }
}
