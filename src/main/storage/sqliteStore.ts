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

/** Stores the program's settings as JSON values. Also owns the connection to the main database. */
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
   * Opens the database in `userDataPath`, and restores a snapshot if it is damaged. An old `MEMORY.md` is searched for
   * in the working directory and in `appPath`, the program's folder.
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
      // Some damage only shows when the tables are read.
      return build(reopenFromSnapshot(error, userDataPath, dbPath));
    }
  }

  /** Whether snapshots are switched on. An unreadable setting counts as off. */
  static readSqliteAutoBackupEnabled(db: Database.Database): boolean {
    try {
      const text = db.prepare("SELECT value FROM kv WHERE key = 'app_config'").pluck().get();
      return JSON.parse(String(text)).sqliteAutoBackupEnabled === true;
    } catch {
      return false;
    }
  }

  /** Returns the value with decrypted secrets, or undefined if it is missing or unreadable. */
  get<T = unknown>(key: string): T | undefined {
    return openValue(key, this.readStored(key), this.protector) as T | undefined;
  }

  set(key: string, newValue: unknown): void {
    const stored = this.readStored(key);
    const oldValue = openValue(key, stored, this.protector);
    const text = this.toStoredText(key, newValue, stored);
    // An unreadable value counts as missing, but keep it: it may be the user's only copy of a key.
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

  /**
   * Calls `callback` during each write of this key, after the row has been written. Returns a function that ends this.
   */
  onDidChange<T = unknown>(key: string, callback: (newValue?: T, oldValue?: T) => void): () => void {
    const listener = (change: Change) => {
      if (change.key === key) callback(change.newValue as T, change.oldValue as T);
    };
    this.changes.on('change', listener);
    return () => this.changes.off('change', listener);
  }

  /** Calls `callback` when an unreadable value has been replaced. It is kept under the given key. */
  onUnreadableKept(callback: (key: string) => void): void {
    this.changes.on('kept', callback);
  }

  /** The connection is shared with the other stores. Only `close` may close it. */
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
      // The parser's message quotes the text, which may contain secrets.
      const reason = error instanceof Error ? error.name : 'unreadable';
      console.warn(`Failed to parse store value for ${key}: ${reason}`);
      return undefined;
    }
  }

  private toStoredText(key: string, value: unknown, stored?: unknown): string {
    return JSON.stringify(sealValue(key, value, stored, this.protector)) ?? 'null';
  }

  // Import old settings first: that requires an empty table, and the other steps add entries.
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
 * Checks all tables except the messages, which are too many. Otherwise the program could start with a damaged table and
 * then fail at every list. For messages it only checks that they can be read at all.
 */
function assertSoundTables(db: Database.Database): void {
  db.prepare('SELECT * FROM cowork_messages LIMIT 1').get();
  const tables = db
    .prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND name <> 'cowork_messages'")
    .pluck();
  const check = db.prepare('SELECT * FROM pragma_quick_check(?)').pluck();
  for (const table of tables.all()) {
    const answer = String(check.get(table));
    // Other messages are about values from older versions.
    if (answer.startsWith('***')) throw new Database.SqliteError(`${table}: ${answer}`, 'SQLITE_CORRUPT');
  }
}

function openHealthyDatabase(userDataPath: string, dbPath: string): Database.Database {
  const db = openSqliteDatabaseWithRecovery(userDataPath, dbPath);
  if (!SqliteStore.readSqliteAutoBackupEnabled(db)) return db;
  const backups = new SqliteBackupManager(userDataPath);
  const health = backups.verifyDatabaseHealth(db);
  if (health.ok) return db;

  console.warn(`[SqliteBackup] Startup health check failed: ${health.reason}`);
  closeQuietly(db);
  if (!backups.restoreLatestBackup(dbPath)) {
    console.warn('[SqliteBackup] No valid snapshot was restored; continuing with database reinitialization');
  }
  return openSqliteDatabaseWithRecovery(userDataPath, dbPath);
}
