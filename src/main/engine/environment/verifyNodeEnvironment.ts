/*
 * Writes to the log what the agent's commands would find in the given environment: the folders of
 * PATH, the files behind three tools and a few variables. The tools are looked up with that same
 * environment rather than the program's own, so the log reflects what a child process gets.
 */
import fs from 'node:fs';
import path from 'node:path';
import { runCommand } from '@main/ground/runCommand';
import { errorText } from '@shared/errorText';
import type { CoworkLog } from './coworkLog';

const TIMEOUT_MS = 5000;

/** Logs which Node.js tools the agent's commands will find. Never throws. */
export async function verifyNodeEnvironment(env: Record<string, string>, log: CoworkLog): Promise<void> {
  const note = (level: 'INFO' | 'WARN', message: string) => log.coworkLog(level, 'verifyNodeEnv', message);
  const entries = (env.PATH ?? '').split(path.delimiter);
  note('INFO', `PATH has ${entries.length} entries`);
  for (const [index, entry] of entries.entries()) {
    note('INFO', `  [${index}] ${entry} (${fs.existsSync(entry) ? 'exists' : 'missing'})`);
  }
  const options = { env, timeoutMs: TIMEOUT_MS };
  for (const command of ['node', 'npx', 'npm']) {
    // Caught for each command separately, so a missing `npx` becomes one warning and `npm` is
    // still looked up.
    try {
      const found = await runCommand(process.platform === 'win32' ? 'where' : 'which', [command], options);
      const files = found.split(/\r?\n/);
      // Windows also lists scripts that only run in a bash.
      const candidate = files.find(file => /\.(cmd|exe|bat)$/i.test(file)) ?? files[0]!;
      note('INFO', `${command}: ${candidate}`);
      if (command === 'node') {
        // Runs the file that was found instead of the bare name, so the version belongs to the
        // path logged before it.
        const version = await runCommand(candidate, ['--version'], options);
        note('INFO', `node --version: ${version.trim()}`);
      }
    } catch (error) {
      note('WARN', `${command}: ${errorText(error).trim()}`);
    }
  }
  for (const name of ['NODE_PATH', 'CRUBELAI_ELECTRON_PATH', 'CRUBELAI_NPM_BIN_DIR', 'HOME']) {
    note('INFO', `${name}=${env[name] ?? '(not set)'}`);
  }
}
