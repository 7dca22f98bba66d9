import { EventEmitter } from 'node:events';
import Database from 'better-sqlite3';
import { importMemories, parseLegacyMemoryEntries, tryReadLegacyMemoryText } from './legacyMemoryImport';
import { migrateFromLegacySettingsFile } from './legacySettingsImport';
import { createProtector, type Protector } from './protector';
import { ensureSchema } from './schema';
import { openValue, sealValue } from './secretValues';
import { getSqliteMainDbPath } from './snapshots/paths';
import { openSqliteDatabaseWithRecovery, reopenFromSnapshot } from './snapshots/recovery';
import { SqliteBackupManager } from './snapshots/sqliteBackupManager';
import { closeQuietly } from './snapshots/sqliteFile';

const MEMORY_IMPORT_FLAG = 'userMemories.migration.v1.completed';
const WORKING_DIRECTORY_FLAG = 'agents.workingDirectoryBackfill.v1.completed';

interface Change {
  key: string;
  newValue: unknown;
  oldValue: unknown;
}

/** The settings of the whole program, JSON values under text keys, and the owner of the main database's handle. */
export class SqliteStore {
  private readonly changes = new EventEmitter<{ change: [Change]; kept: [string] }>().setMaxListeners(0);
  private readonly selectRow;
  private readonly upsertRow;
  private readonly copyRow;
  private readonly deleteRow;

  private constructor(
    private readonly db: Database.Database,
    private readonly dbPath: string,
    private readonly protector: Protector,
  ) {
    ensureSchema(db);
    assertSoundTables(db);
    this.selectRow = db.prepare<[string], string | null>('SELECT value FROM kv WHERE key = ?').pluck();
    this.upsertRow = db.prepare(
      `INSERT INTO kv (key, value, updated_at) VALUES (?, ?, ?)
       ON CONFLICT(key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    );
    this.copyRow = db.prepare(
      'INSERT INTO kv (key, value, updated_at) SELECT ?, value, updated_at FROM kv WHERE key = ? AND value IS NOT NULL',
    );
    this.deleteRow = db.prepare('DELETE FROM kv WHERE key = ?');
  }

  /**
   * Opens the database below `userDataPath`, repairing it from a snapshot when it is damaged. An old `MEMORY.md` is
   * looked for in the working directory and in `appPath`, where the program's own files lie.
   */
  static async create(
    userDataPath: string,
    protector: Protector = createProtector(null),
    appPath = process.cwd(),
  ): Promise<SqliteStore> {
    const dbPath = getSqliteMainDbPath(userDataPath);
    const build = (db: Database.Database) => {
      try {
        const store = new SqliteStore(db, dbPath, protector);
        store.runOneTimeSteps(userDataPath, appPath);
        return store;
      } catch (error) {
        closeQuietly(db);
        throw error;
      }
    };
    const db = openHealthyDatabase(userDataPath, dbPath);
    try {
      return build(db);
    } catch (error) {
      // Damage behind the first page shows only when the tables are read.
      return build(reopenFromSnapshot(error, userDataPath, dbPath));
    }
  }

  /** Whether the user wants snapshots. Anything that cannot be read means no. */
  static readSqliteAutoBackupEnabled(db: Database.Database): boolean {
    try {
      const text = db.prepare("SELECT value FROM kv WHERE key = 'app_config'").pluck().get();
      return JSON.parse(String(text)).sqliteAutoBackupEnabled === true;
    } catch {
      return false;
    }
  }

  /** The stored value, with its secrets in plain; undefined when there is none or it cannot be read. */
  get<T = unknown>(key: string): T | undefined {
    return openValue(key, this.readStored(key), this.protector) as T | undefined;
  }

  set(key: string, newValue: unknown): void {
    const stored = this.readStored(key);
    const oldValue = openValue(key, stored, this.protector);
    const text = this.toStoredText(key, newValue, stored);
    // What cannot be read counts as absent, but it may hold the user's only copy of a key.
    const keptAs = `${key}.broken-${Date.now()}`;
    const hasKept = stored === undefined && this.copyRow.run(keptAs, key).changes > 0;
    this.upsertRow.run(key, text, Date.now());
    this.changes.emit('change', { key, newValue, oldValue });
    if (hasKept) this.changes.emit('kept', keptAs);
  }

  delete(key: string): void {
    const oldValue = this.get(key);
    this.deleteRow.run(key);
    this.changes.emit('change', { key, newValue: undefined, oldValue });
  }

  /** Calls back inside each write of exactly this key, after the row was written; returns what ends it. */
  onDidChange<T = unknown>(key: string, callback: (newValue?: T, oldValue?: T) => void): () => void {
    const listener = (change: Change) => {
      if (change.key === key) callback(change.newValue as T, change.oldValue as T);
    };
    this.changes.on('change', listener);
    return () => this.changes.off('change', listener);
  }

  /** Calls back when a new value has taken the place of one that could not be read, with the key that has it now. */
  onUnreadableKept(callback: (key: string) => void): void {
    this.changes.on('kept', callback);
  }

  /** The handle that the other stores share. Only `close` closes it. */
  getDatabase(): Database.Database {
    return this.db;
  }

  getDbPath(): string {
    return this.dbPath;
  }

  close(): void {
    this.db.close();
  }

  private readStored(key: string): unknown {
    const text = this.selectRow.get(key);
    if (text === undefined || text === null) return undefined;
    try {
      return JSON.parse(text);
    } catch (error) {
      // The parser's message quotes the text, which may hold secrets.
      const reason = error instanceof Error ? error.name : 'unreadable';
      console.warn(`Failed to parse store value for ${key}: ${reason}`);
      return undefined;
    }
  }

  private toStoredText(key: string, value: unknown, stored?: unknown): string {
    return JSON.stringify(sealValue(key, value, stored, this.protector)) ?? 'null';
  }

  // The import of old settings runs first: it only fills an empty table, and the other steps leave their flags there.
  private runOneTimeSteps(baseDir: string, appPath: string): void {
    migrateFromLegacySettingsFile(this.db, baseDir, (key, value) => this.toStoredText(key, value));
    this.backfillAgentWorkingDirectories();
    this.migrateLegacyMemoryFileToUserMemories(appPath);
  }

  private backfillAgentWorkingDirectories(): void {
    if (this.get(WORKING_DIRECTORY_FLAG)) return;
    this.db.exec("UPDATE agents SET working_directory = '' WHERE working_directory IS NULL");
    this.set(WORKING_DIRECTORY_FLAG, '1');
  }

  private migrateLegacyMemoryFileToUserMemories(appPath: string): void {
    if (this.get(MEMORY_IMPORT_FLAG) === '1') return;
    try {
      importMemories(this.db, parseLegacyMemoryEntries(tryReadLegacyMemoryText([process.cwd(), appPath])));
    } catch (error) {
      console.warn('Failed to migrate legacy MEMORY.md entries:', error);
    }
    this.set(MEMORY_IMPORT_FLAG, '1');
  }
}

/**
 * Reads through all tables but the messages, which are too many: damage in their middle would let the program start
 * and then fail at every list. Of the messages, only that they can be read at all.
 */
function assertSoundTables(db: Database.Database): void {
  db.prepare('SELECT * FROM cowork_messages LIMIT 1').get();
  const tables = db
    .prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND name <> 'cowork_messages'")
    .pluck();
  const check = db.prepare('SELECT * FROM pragma_quick_check(?)').pluck();
  for (const table of tables.all()) {
    const answer = String(check.get(table));
    // Other complaints are of values that an older version stored.
    if (answer.startsWith('***')) throw new Database.SqliteError(`${table}: ${answer}`, 'SQLITE_CORRUPT');
  }
}

function openHealthyDatabase(userDataPath: string, dbPath: string): Database.Database {
  const db = openSqliteDatabaseWithRecovery(userDataPath, dbPath);
  if (!SqliteStore.readSqliteAutoBackupEnabled(db)) return db;
  const backups = new SqliteBackupManager(userDataPath);
  const health = backups.verifyDatabaseHealth(db);
  if (health.ok) return db;

  console.warn(`[SqliteBackup] Startup health check failed: ${health.reason || 'unknown reason'}`);
  closeQuietly(db);
  if (!backups.restoreLatestBackup(dbPath).restored) {
    console.warn('[SqliteBackup] No valid snapshot was restored; continuing with database reinitialization');
  }
  return openSqliteDatabaseWithRecovery(userDataPath, dbPath);
}
