import { execFile } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import type { CoworkLog } from './coworkLog';

const run = promisify(execFile);
const TIMEOUT_MS = 5000;

/** Writes down which node tools the agent's commands will find. Changes nothing and never fails. */
export async function verifyNodeEnvironment(env: Record<string, string>, log: CoworkLog): Promise<void> {
  const note = (level: 'INFO' | 'WARN', message: string) => log.coworkLog(level, 'verifyNodeEnv', message);
  const entries = (env.PATH ?? '').split(path.delimiter);
  note('INFO', `PATH has ${entries.length} entries`);
  for (const [index, entry] of entries.entries()) {
    note('INFO', `  [${index}] ${entry} (${fs.existsSync(entry) ? 'exists' : 'missing'})`);
  }
  const options = { env, timeout: TIMEOUT_MS, windowsHide: true };
  for (const command of ['node', 'npx', 'npm']) {
    try {
      const found = await run(process.platform === 'win32' ? 'where' : 'which', [command], options);
      const candidate = found.stdout.split(/\r?\n/, 1)[0]!;
      note('INFO', `${command}: ${candidate}`);
      if (command === 'node')
        note('INFO', `node --version: ${(await run(candidate, ['--version'], options)).stdout.trim()}`);
    } catch (error) {
      note('WARN', `${command}: ${error instanceof Error ? error.message.trim() : error}`);
    }
  }
  for (const name of ['NODE_PATH', 'CRUBELAI_ELECTRON_PATH', 'CRUBELAI_NPM_BIN_DIR', 'HOME']) {
    note('INFO', `${name}=${env[name] ?? '(not set)'}`);
  }
}
