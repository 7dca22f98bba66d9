import fs from 'node:fs';
import { errorText } from '@shared/errorText';
import Database from 'better-sqlite3';
import { restrictToOwner } from '../../snapshots/sqliteFile';
import { assertMigrationSqliteReadySync, assertSqliteCriticalSummaryMatches } from '../comparisons';
import type { SqliteMigrationSummary } from '../sqliteSummary';

/** Moves everything into the database file itself. */
export function checkpointSqliteDatabaseSync(file: string, label: string): void {
  restrictToOwner(file);
  try {
    withDatabase(file, db => db.pragma('wal_checkpoint(TRUNCATE)'));
  } catch (error) {
    throw new Error(`${label} failed to checkpoint crubelai.sqlite: ${errorText(error)}`);
  }
}

/** Forgets how MCP servers are started from packages, because those are installed on each machine anew. */
export function invalidateMcpLaunchResolutionsSync(file: string): void {
  if (!fs.existsSync(file)) return;
  withDatabase(file, db => {
    const columns = db.prepare("SELECT name FROM pragma_table_info('mcp_launch_resolutions')").pluck().all();
    if (columns.length === 0) return;
    const texts = ['command', 'args_json'].filter(column => columns.includes(column));
    const conditions = [
      ...(columns.includes('install_dir') ? ['install_dir IS NOT NULL'] : []),
      ...texts.map(column => `${column} LIKE ?`),
    ];
    const where = conditions.length ? ` WHERE ${conditions.join(' OR ')}` : '';
    db.prepare(`DELETE FROM mcp_launch_resolutions${where}`).run(texts.map(() => '%mcp-packages%'));
  });
}

/** `source` describes the database that was put in place. */
export function assertSqliteRestoredSync(file: string, source: SqliteMigrationSummary): void {
  const restored = assertMigrationSqliteReadySync(file, 'Restored data');
  if (restored.checksumSha256 !== source.checksumSha256) {
    throw new Error('Restored crubelai.sqlite checksum does not match the backup archive.');
  }
  for (const [table, expected] of Object.entries(source.rowCounts ?? {})) {
    const actual = restored.rowCounts?.[table] ?? 0;
    if (actual === expected) continue;
    throw new Error(`Restored crubelai.sqlite row count mismatch for ${table}: expected ${expected}, got ${actual}.`);
  }
  const missing = source.kvKeys?.find(key => !restored.kvKeys?.includes(key));
  if (missing) throw new Error(`Restored crubelai.sqlite is missing required kv key ${missing}.`);
  assertSqliteCriticalSummaryMatches(source, restored, 'Restored crubelai.sqlite');
}

function withDatabase(file: string, work: (db: Database.Database) => void): void {
  const db = new Database(file, { fileMustExist: true });
  try {
    work(db);
  } finally {
    db.close();
  }
}
