/*
 * Looks for old cron files in the state directory, has the runtime's command line tool import
 * them, and renames them once the tool has ended with code 0. The renaming is also the record that
 * the work is done: the search matches only the original names, so the next call finds nothing and
 * is skipped. After a failure the files keep their names, and the next call tries again.
 */
import fs from 'node:fs';
import path from 'node:path';
import { OLD_CRON_RUNS_DIR } from '@shared/runtime';
import { findRuntimeCli, type RuntimeCliMigrationResult, type RuntimePlace, runRuntimeCli } from './runtimeCli';

const LEGACY_CRON_ARCHIVE_SUFFIX = '.migrated';
const COMMAND = ['doctor', '--non-interactive', '--fix'];

const resolveLegacyCronStorePath = (stateDir: string) => path.join(stateDir, 'cron', 'jobs.json');

const hasLegacyCronStorage = (stateDir: string) => listLegacyFiles(stateDir).length > 0;

/**
 * Used both to detect old files and to choose what to archive, so the two agree on what counts. A
 * missing runs directory counts as empty, since reading it would throw. Names must end in
 * `.jsonl`, which leaves out `tea.jsonl.migrated`.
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
export async function migrateLegacyCronStorageWithDoctor(place: RuntimePlace): Promise<RuntimeCliMigrationResult> {
  const { stateDir, runtimeRoot } = place;
  if (!hasLegacyCronStorage(stateDir)) return { status: 'skipped', reason: 'no-legacy-cron-files' };
  const tool = findRuntimeCli(runtimeRoot, 'Legacy cron storage detected');
  if (!tool) return { status: 'skipped', reason: 'missing-openclaw-cli' };
  // The live configuration names another store.
  const config = { gateway: { mode: 'local' }, cron: { enabled: true, store: resolveLegacyCronStorePath(stateDir) } };
  // A file of its own, so the live configuration is not overwritten. Writing it can throw, and so
  // can listing the old files; `migrateRuntimeData` catches both.
  const configPath = path.join(stateDir, '.crubelai-cron-doctor-openclaw.json');
  fs.writeFileSync(configPath, `${JSON.stringify(config, null, 2)}\n`);
  console.log(`[OpenClaw] Legacy cron storage detected; running official doctor migration: ${JSON.stringify(COMMAND)}`);
  const result = await runRuntimeCli(place, {
    tool,
    words: COMMAND,
    configPath,
    name: 'Legacy cron doctor migration',
    timeoutText: 'OpenClaw legacy cron migration',
  });
  // A failed or timed-out import must not reach the archiving, or the old jobs would no longer be
  // found by the next attempt.
  if (result.status !== 'migrated') return result;
  const names = archiveLegacyCronStorage(stateDir).map(file => path.basename(file));
  const archived = names.length > 0 ? `; archived: ${names.join(', ')}` : '.';
  console.log(`[OpenClaw] Legacy cron doctor migration completed${archived}`);
  return result;
}

/** Returns the new paths. */
function archiveLegacyCronStorage(stateDir: string): string[] {
  return listLegacyFiles(stateDir).flatMap(file => {
    const usual = file + LEGACY_CRON_ARCHIVE_SUFFIX;
    // On many systems a rename silently replaces an existing target, so a taken name gets the time
    // in milliseconds, as in `jobs.json.migrated-1741943102000`.
    const archive = fs.existsSync(usual) ? `${usual}-${Date.now()}` : usual;
    try {
      fs.renameSync(file, archive);
      return [archive];
    } catch (error) {
      // One file that cannot be moved does not hold up the others. The result stays `migrated`,
      // but the next call will find this file and import again.
      console.warn(`[OpenClaw] Failed to archive legacy cron file: ${file}`, error);
      return [];
    }
  });
}
