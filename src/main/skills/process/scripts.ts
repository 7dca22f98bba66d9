/*
 * Runs the scripts of skills and installs the npm packages they need. Failures of a program come
 * back as results with a text, so callers check `success` instead of catching errors. Installing
 * first tries to restore the packages from the program's own copy and turns to npm after that.
 * Running a script tries `node` first and falls back to the program's own executable.
 */
import fs from 'node:fs';
import path from 'node:path';
import { type ProgramOptions, type ProgramResult, runProgram } from '@main/ground/runProgram';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson } from '@shared/json';

const INSTALL_LIMIT_MS = 120_000;
const NODE_DOWNLOAD_URL = 'https://nodejs.org/';

export interface SkillScriptRunResult {
  /** Whether the script ended in time with exit code 0. */
  success: boolean;
  /**
   * Null if the script did not start or ran out of time.
   */
  exitCode: number | null;
  stdout: string;
  stderr: string;
  durationMs: number;
  timedOut: boolean;
  /**
   * Missing if the script ended by itself, even with another code than 0; what went wrong is then
   * in `stderr` or `stdout`.
   */
  error?: string;
  /** The system's code if the script did not start. */
  spawnErrorCode?: string;
}

export interface ScriptTools {
  buildSkillEnv(): Promise<Record<string, string>>;
  /**
   * `baseArgs` go before the arguments for npm itself.
   */
  resolveNodePackageCliCommand(name: 'npm'): { command: string; baseArgs: string[] };
  /** Restores the packages from the program's copy of the skill. Returns whether that was possible. */
  repairSkill(skillDir: string): Promise<boolean>;
}

/** Never throws. Without packages there is nothing to do. */
export async function ensureSkillDependencies(
  skillDir: string,
  tools: ScriptTools,
): Promise<{ success: true } | { success: false; error: string }> {
  // A function, because the answer can change with the repair and again with the installation.
  const hasPackages = () => fs.existsSync(path.join(skillDir, 'node_modules'));
  if (hasPackages() || !fs.existsSync(path.join(skillDir, 'package.json'))) return { success: true };
  // The word of `repairSkill` is not enough; if the folder is still missing, npm has to run.
  if ((await tools.repairSkill(skillDir)) && hasPackages()) return { success: true };
  const fail = (error: string) => {
    console.error(`[skills] ${error}`);
    return { success: false as const, error };
  };
  const { command, baseArgs } = tools.resolveNodePackageCliCommand('npm');
  let result: ProgramResult;
  try {
    // Built inside the `try`, so that a failure to get the environment also becomes a result.
    const options = { cwd: skillDir, env: await tools.buildSkillEnv(), timeoutMs: INSTALL_LIMIT_MS };
    result = await runProgram(command, [...baseArgs, 'install'], options);
  } catch (error) {
    // `ENOENT` means that npm could not be found, which calls for other advice than an
    // installation that failed or took too long.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      return fail(`Failed to install dependencies: ${errorText(error)}`);
    }
    return fail(
      `npm is not available and skill cannot be repaired from bundled resources. Please install Node.js from ${NODE_DOWNLOAD_URL}`,
    );
  }
  if (result.code !== 0) {
    return fail(`Failed to install dependencies: ${result.stderr || result.stdout || 'npm install failed'}`);
  }
  if (hasPackages()) return { success: true };
  return fail('npm install appeared to succeed but node_modules was not created');
}

/**
 * `skillDir` becomes the working directory, so relative paths in `args` start there.
 */
interface SkillScript {
  skillDir: string;
  /** The script and its arguments. */
  args: string[];
  env: Record<string, string>;
  timeoutMs: number;
}

/** Runs a script with the user's Node.js, else with the one that runs this program. */
export async function runSkillScriptWithEnv(
  { skillDir: cwd, args, env, timeoutMs }: SkillScript,
  { buildSkillEnv }: Pick<ScriptTools, 'buildSkillEnv'>,
): Promise<SkillScriptRunResult> {
  // Variables of the caller win over those of the general environment.
  const options = { cwd, env: { ...(await buildSkillEnv()), ...env }, timeoutMs };
  const result = await runScriptWithTimeout('node', args, options);
  // The second attempt happens just when the first could not start, so a script that failed is not
  // run twice.
  return result.spawnErrorCode === 'ENOENT' ? runScriptWithTimeout(process.execPath, args, options) : result;
}

/** Never throws; the result contains failures. */
export async function runScriptWithTimeout(
  command: string,
  args: string[],
  options: ProgramOptions,
): Promise<SkillScriptRunResult> {
  // Needed for failures, where `runProgram` throws and reports no duration.
  const started = performance.now();
  try {
    const { code, durationMs, ...all } = await runProgram(command, args, options);
    const [stdout, stderr] = [all.stdout.trim(), all.stderr.trim()];
    return { success: code === 0, exitCode: code, stdout, stderr, durationMs, timedOut: false };
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    // Depends on the wording in `runProgram`. If that message changes, a timeout is reported as an
    // ordinary error.
    const timedOut = /^Command timed out/.test(message);
    return {
      success: false,
      exitCode: null,
      stdout: '',
      stderr: '',
      durationMs: Math.round(performance.now() - started),
      timedOut,
      error: timedOut ? `Command timed out after ${options.timeoutMs}ms` : message,
      ...(code && { spawnErrorCode: code }),
    };
  }
}

/** Returns what a script says in its answer, or null. */
export function parseScriptMessage(stdout: string): string | null {
  // Expects the whole output to be one JSON object. Other output, or a `message` that is blank or
  // not a text, gives null.
  const answer = parseJson(stdout);
  const message = isRecord(answer) && typeof answer.message === 'string' ? answer.message.trim() : '';
  return message || null;
}
