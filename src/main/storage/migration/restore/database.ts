import { errorText } from '@shared/errorText';
import Database from 'better-sqlite3';
import { restrictToOwner } from '../../snapshots/sqliteFile';
import { assertMigrationSqliteReadySync, assertSqliteCriticalSummaryMatches } from '../comparisons';
import type { SqliteMigrationSummary } from '../sqliteSummary';

/** Moves everything into the database file itself. */
export function checkpointSqliteDatabaseSync(file: string): void {
  restrictToOwner(file);
  try {
    withDatabase(file, db => db.pragma('wal_checkpoint(TRUNCATE)'));
  } catch (error) {
    throw new Error(`Backup archive failed to checkpoint crubelai.sqlite: ${errorText(error)}`);
  }
}

/**
 * Forgets how MCP servers are started from packages, because those are installed on each machine anew. Unpacking has
 * brought the tables up to date.
 */
export function invalidateMcpLaunchResolutionsSync(file: string): void {
  withDatabase(file, db =>
    db.exec(`DELETE FROM mcp_launch_resolutions
      WHERE install_dir IS NOT NULL OR command LIKE '%mcp-packages%' OR args_json LIKE '%mcp-packages%'`),
  );
}

/** `source` describes the database that was put in place. */
export function assertSqliteRestoredSync(file: string, source: SqliteMigrationSummary): void {
  const restored = assertMigrationSqliteReadySync(file, 'Restored data');
  if (restored.checksumSha256 !== source.checksumSha256) {
    throw new Error('Restored crubelai.sqlite checksum does not match the backup archive.');
  }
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
