/*
 * Detects old cron files under the state directory, runs the runtime's `doctor` command on them in
 * a child process, and renames them once it has succeeded. The files themselves are the record of
 * pending work: `listLegacyFiles` finds them both for the check and for the archiving, and a
 * renamed file no longer matches. A failed command is logged and returned as a result, so callers
 * have to read `status`.
 */
import fs from 'node:fs';
import path from 'node:path';
import { runProgram } from '@main/ground/runProgram';
import { errorText } from '@shared/errorText';
import { OLD_CRON_RUNS_DIR } from '@shared/runtime';

const LEGACY_CRON_DOCTOR_TIMEOUT_MS = 180_000;
const LOG_TAIL_LIMIT = 4_000;
const LEGACY_CRON_ARCHIVE_SUFFIX = '.migrated';
const COMMAND = ['doctor', '--non-interactive', '--fix'];

export interface RuntimeCliMigrationResult {
  status: 'migrated' | 'skipped' | 'failed';
  reason?: string;
  /** Null if the command did not end by itself. */
  code?: number | null;
  error?: string;
}

interface Place {
  stateDir: string;
  runtimeRoot: string;
  env: Record<string, string>;
  stopped?: AbortSignal;
}

const resolveLegacyCronStorePath = (stateDir: string) => path.join(stateDir, 'cron', 'jobs.json');

export const hasLegacyCronStorage = (stateDir: string) => listLegacyFiles(stateDir).length > 0;

/**
 * Missing files and directories are left out. Run logs must end in `.jsonl`, so `a.jsonl.migrated`
 * is not found again.
 */
function listLegacyFiles(stateDir: string): string[] {
  const runs = path.join(stateDir, OLD_CRON_RUNS_DIR);
  const logs = fs.existsSync(runs) ? fs.readdirSync(runs, { withFileTypes: true }) : [];
  return [
    ...[resolveLegacyCronStorePath(stateDir), path.join(stateDir, 'cron', 'jobs-state.json')].filter(fs.existsSync),
    ...logs.filter(entry => entry.isFile() && entry.name.endsWith('.jsonl')).map(({ name }) => path.join(runs, name)),
  ];
}

/** Lets the runtime import the scheduled jobs and runs of earlier versions, and then moves their files away. */
export async function migrateLegacyCronStorageWithDoctor(place: Place): Promise<RuntimeCliMigrationResult> {
  const { stateDir, runtimeRoot, env, stopped } = place;
  if (!hasLegacyCronStorage(stateDir)) return { status: 'skipped', reason: 'no-legacy-cron-files' };
  const tool = path.join(runtimeRoot, 'openclaw.mjs');
  if (!fs.existsSync(tool)) {
    console.warn(`[OpenClaw] Legacy cron storage detected but OpenClaw CLI is missing: ${tool}`);
    return { status: 'skipped', reason: 'missing-openclaw-cli' };
  }
  // The live configuration names another store.
  const config = { gateway: { mode: 'local' }, cron: { enabled: true, store: resolveLegacyCronStorePath(stateDir) } };
  const configPath = path.join(stateDir, '.crubelai-cron-doctor-openclaw.json');
  // Written anew for each run and named in `OPENCLAW_CONFIG_PATH`, which points the command to
  // this file.
  fs.writeFileSync(configPath, `${JSON.stringify(config, null, 2)}\n`);
  console.log(`[OpenClaw] Legacy cron storage detected; running official doctor migration: ${JSON.stringify(COMMAND)}`);
  try {
    // The three variables come after `...env` and so win over entries of the same name. For the
    // state directory `/data/state`, `OPENCLAW_HOME` is `/data`.
    const { code, stdout, stderr } = await runProgram(process.execPath, [tool, ...COMMAND], {
      cwd: runtimeRoot,
      env: {
        ...env,
        OPENCLAW_HOME: path.dirname(stateDir),
        OPENCLAW_STATE_DIR: stateDir,
        OPENCLAW_CONFIG_PATH: configPath,
      },
      timeoutMs: LEGACY_CRON_DOCTOR_TIMEOUT_MS,
      stopped,
    });
    // Nothing is archived on this path, so old files that are still there lead to another attempt
    // at the next call.
    if (code !== 0) {
      const tails = Object.entries({ stderr, stdout }).filter(([, text]) => text.trim());
      console.warn(
        `[OpenClaw] Legacy cron doctor migration failed with exit code ${code}.`,
        ...tails.map(([name, text]) => `\n${name} tail:\n${text.slice(-LOG_TAIL_LIMIT)}`),
      );
      return { status: 'failed', code };
    }
  } catch (error) {
    console.warn('[OpenClaw] Legacy cron doctor migration failed before gateway startup:', error);
    return { status: 'failed', code: null, error: errorText(error) };
  }
  // Archiving must wait for exit code 0, since it hides the files from later checks.
  const names = archiveLegacyCronStorage(stateDir).map(file => path.basename(file));
  const archived = names.length > 0 ? `; archived: ${names.join(', ')}` : '.';
  console.log(`[OpenClaw] Legacy cron doctor migration completed${archived}`);
  return { status: 'migrated', code: 0 };
}

/** Returns the new paths. */
export function archiveLegacyCronStorage(stateDir: string): string[] {
  return listLegacyFiles(stateDir).flatMap(file => {
    const usual = file + LEGACY_CRON_ARCHIVE_SUFFIX;
    // Renaming onto an existing name could replace an earlier archive, so a second `jobs.json`
    // becomes something like `jobs.json.migrated-1700000000000`.
    const archive = fs.existsSync(usual) ? `${usual}-${Date.now()}` : usual;
    try {
      // A file that cannot be moved is left out of the result and stays where it is, so
      // `hasLegacyCronStorage` still reports it.
      fs.renameSync(file, archive);
      return [archive];
    } catch (error) {
      console.warn(`[OpenClaw] Failed to archive legacy cron file: ${file}`, error);
      return [];
    }
  });
}
