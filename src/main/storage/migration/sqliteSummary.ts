/*
 * Condenses a SQLite database into names, counts and checksums, so that two copies can be compared
 * without keeping their content. The full summary runs small readers on one connection and merges
 * their answers; those for particular tables return empty values if their table is missing, as
 * older databases may lack it. The outline takes just a few of these parts. Lists are sorted or
 * follow a fixed order, so the order in which rows are stored has no effect on them.
 */
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import { hasText } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson, recordOf } from '@shared/json';
import type Database from 'better-sqlite3';
import { sha256, sha256OfFile } from '../hashing';
import { readDatabase, runCheck } from '../snapshots/sqliteFile';

/** Describes a database file, so that copies can be compared. Contains no secrets. */
export interface SqliteMigrationSummary {
  /**
   * False if there is no file. A database that can't be read has true here, together with `error`
   * and `sizeBytes` but none of the other fields.
   */
  exists: boolean;
  error?: string;
  sizeBytes?: number;
  checksumSha256?: string;
  /** "ok" for an intact database. */
  quickCheck?: string;
  tableNames?: string[];
  rowCounts?: Record<string, number>;
  /**
   * Has no entry for the tables in TABLES_WITHOUT_CHECKSUM, so a change in their rows shows up
   * here at most through `rowCounts`.
   */
  tableContentChecksums?: Record<string, string>;
  kvKeys?: string[];
  kvValueChecksums?: Record<string, string>;
  agentIds?: string[];
  sessionCountsByAgentId?: Record<string, number>;
  scheduledTaskMetaIds?: string[];
  appConfigChecksumSha256?: string;
  primaryApiKeyPresent?: boolean;
  providerKeys?: string[];
  enabledProviderKeys?: string[];
  providerKeysWithApiKey?: string[];
  customProviderKeys?: string[];
  imConfigKeys?: string[];
  imConfigValueChecksums?: Record<string, string>;
}

/** The settings that a copy must hold if the original does. */
const SQLITE_MIGRATION_KV_KEYS = [
  'app_config',
  'enterprise_config',
  'privacy_agreed',
  'auto_launch_enabled',
  'secure_provider_credentials_v1',
  'installation_uuid',
  'skills_state',
  'kits_installed',
  'keyfrom.attribution.v1',
  'openclaw_session_policy',
  'github_copilot_github_token',
  'providers_export_key',
  'auth_state',
  'conversations',
  'skills',
  'userMemories.migration.v1.completed',
  'agents.workingDirectoryBackfill.v1.completed',
  'openclawMemory.migration.v1.completed',
  'migration.mainAgentWorkspace.v3.completed',
  'scheduled_tasks_migrated_to_openclaw_v1',
  'scheduled_task_runs_migrated_to_openclaw_v1',
];

/** These would not fit into memory. The checksum of the whole file covers them. */
const TABLES_WITHOUT_CHECKSUM = ['cowork_messages', 'subagent_messages'];

/** Reads a database that nobody else uses. */
export function readSqliteMigrationSummarySync(file: string): SqliteMigrationSummary {
  const stat = fs.statSync(file, { throwIfNoEntry: false });
  if (!stat) return { exists: false };
  try {
    const content = readDatabase(file, db => {
      const tableNames = listTables(db);
      return {
        quickCheck: runCheck(db, 'quick_check'),
        tableNames,
        rowCounts: Object.fromEntries(tableNames.map(table => [table, countRows(db, table)])),
        tableContentChecksums: Object.fromEntries(
          tableNames
            .filter(table => !TABLES_WITHOUT_CHECKSUM.includes(table))
            .flatMap(table => {
              const checksum = computeTableContentChecksum(db, table);
              return checksum ? [[table, checksum]] : [];
            }),
        ),
        ...readKv(db),
        agentIds: readIds(db, 'agents'),
        sessionCountsByAgentId: readSessionCountsByAgentId(db),
        scheduledTaskMetaIds: readIds(db, 'scheduled_tasks'),
        ...readAppConfigProviderSummary(db),
        ...readImConfigSummary(db),
      };
    });
    return { exists: true, sizeBytes: stat.size, checksumSha256: sha256OfFile(file), ...content };
  } catch (error) {
    // One failing query is enough to end here, and then the answers of the other readers are
    // dropped too.
    return { exists: true, sizeBytes: stat.size, error: errorText(error) };
  }
}

/**
 * Reads as much of the open main database as doesn't change from one moment to the next. Never reads the file itself:
 * closing it would release the locks of our other connections.
 */
export function readSqliteOutline(file: string) {
  return readDatabase(file, db => ({
    quickCheck: runCheck(db, 'quick_check'),
    tableNames: listTables(db),
    kvKeys: readKv(db).kvKeys,
  }));
}

/**
 * Table and column names can't be bound as parameters, so they are put into the SQL as quoted
 * identifiers. A quote inside is doubled: a"b becomes "a""b".
 */
const quote = (name: string) => `"${name.replaceAll('"', '""')}"`;

function listTables(db: Database.Database): string[] {
  // A bare underscore in LIKE stands for any character, hence the escape: `sqlite_sequence` is
  // left out as SQLite's own, while a table called `sqlitex` is listed.
  const tables = db.prepare(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' ORDER BY name",
  );
  return tables.pluck().all() as string[];
}

/**
 * Gives an empty list for a table that doesn't exist instead of throwing. `hasTable` and the
 * readers below rely on this.
 */
function listColumns(db: Database.Database, table: string): string[] {
  return db.prepare('SELECT name FROM pragma_table_info(?) ORDER BY cid').pluck().all(table) as string[];
}

const hasTable = (db: Database.Database, table: string) => listColumns(db, table).length > 0;

function countRows(db: Database.Database, table: string): number {
  return db
    .prepare(`SELECT COUNT(*) FROM ${quote(table)}`)
    .pluck()
    .get() as number;
}

/** Is the same for the same rows in another order. */
function computeTableContentChecksum(db: Database.Database, table: string): string | undefined {
  const columns = listColumns(db, table);
  if (columns.length === 0) return undefined;
  const rows: string[] = [];
  // Raw rows are arrays in the order of `columns`. Without safeIntegers, large integers would be
  // rounded to doubles, and 9007199254740993 would hash like 9007199254740992.
  const select = db
    .prepare(`SELECT ${columns.map(quote).join(', ')} FROM ${quote(table)}`)
    .raw()
    .safeIntegers();
  for (const row of select.iterate() as Iterable<unknown[]>) {
    rows.push(JSON.stringify(row.map(normalizeSqliteValueForHash)));
  }
  // The table's name and its columns go in first, so even an empty table gets another checksum
  // when a column is renamed or moved.
  const hash = createHash('sha256').update(`${table}\0${columns.join('\0')}\0`);
  // Sorting the serialized rows takes away their stored order. Duplicates stay, so two equal rows
  // don't hash like one.
  for (const row of rows.sort()) hash.update(`${row}\n`);
  return hash.digest('hex');
}

/**
 * JSON.stringify throws on a bigint, so 1n becomes 1, while 9007199254740993n, which a number
 * can't hold exactly, becomes {"integer":"9007199254740993"}. The wrapping objects also keep such
 * integers and blobs apart from text columns with the same characters: x'00ff' becomes
 * {"blob":"AP8="}.
 */
function normalizeSqliteValueForHash(value: unknown): unknown {
  if (Buffer.isBuffer(value)) return { blob: value.toString('base64') };
  if (typeof value !== 'bigint') return value;
  const number = Number(value);
  return Number.isSafeInteger(number) ? number : { integer: String(value) };
}

function readKv(db: Database.Database) {
  if (!hasTable(db, 'kv')) return { kvKeys: [], kvValueChecksums: {} };
  const select = db.prepare<[string], string | null>('SELECT value FROM kv WHERE key = ?').pluck();
  const found = SQLITE_MIGRATION_KV_KEYS.flatMap(key => {
    // Undefined means that there is no such row; null is a row whose value is NULL. The latter
    // counts as found and is hashed like an empty text.
    const value = select.get(key);
    return value === undefined ? [] : [[key, sha256(value ?? '')] as const];
  });
  return {
    kvKeys: found.map(([key]) => key),
    kvValueChecksums: Object.fromEntries(found.toSorted(([a], [b]) => (a < b ? -1 : 1))),
  };
}

/**
 * The ids are sorted as text, so 10 comes before 9. A table without an `id` column is treated like
 * a missing one.
 */
function readIds(db: Database.Database, table: string): string[] {
  if (!listColumns(db, table).includes('id')) return [];
  return db
    .prepare(`SELECT CAST(id AS TEXT) FROM ${quote(table)} ORDER BY 1`)
    .pluck()
    .all() as string[];
}

function readSessionCountsByAgentId(db: Database.Database): Record<string, number> {
  const columns = listColumns(db, 'cowork_sessions');
  if (columns.length === 0) return {};
  // Without the column, sessions can't be told apart by agent and all count for `main`, even if
  // there are none: {main: 0}.
  if (!columns.includes('agent_id')) return { main: countRows(db, 'cowork_sessions') };
  // NULL, empty and blank ids are counted for `main` as well: '', NULL, 'main' and ' b ' give {b:
  // 1, main: 3}.
  const groups = db.prepare(
    "SELECT COALESCE(NULLIF(TRIM(agent_id), ''), 'main') AS agent, COUNT(*) FROM cowork_sessions GROUP BY agent ORDER BY agent",
  );
  return Object.fromEntries(groups.raw().all() as [string, number][]);
}

function readAppConfigProviderSummary(db: Database.Database) {
  // False without the table, undefined without the row and possibly null, which is why the type is
  // checked below.
  const text = hasTable(db, 'kv') && db.prepare("SELECT value FROM kv WHERE key = 'app_config'").pluck().get();
  const config = typeof text === 'string' ? parseJson(text) : undefined;
  const { api, providers } = recordOf(config);
  const entries = Object.entries(recordOf(providers)).sort(([a], [b]) => (a < b ? -1 : 1));
  // Returns just the names of the matching providers, so their API keys are tested here but don't
  // get into the summary.
  const keysWhere = (isWanted: (provider: Record<string, unknown>, key: string) => boolean) =>
    entries.filter(([key, provider]) => isWanted(recordOf(provider), key)).map(([key]) => key);
  return {
    ...(typeof text === 'string' && text !== '' && { appConfigChecksumSha256: sha256(text) }),
    primaryApiKeyPresent: isRecord(api) && hasText(api.key),
    providerKeys: keysWhere(() => true),
    enabledProviderKeys: keysWhere(({ enabled }) => enabled === true),
    providerKeysWithApiKey: keysWhere(({ apiKey }) => hasText(apiKey)),
    customProviderKeys: keysWhere((_, key) => key === 'custom' || key.startsWith('custom_')),
  };
}

function readImConfigSummary(db: Database.Database) {
  const rows = hasTable(db, 'im_config')
    ? (db.prepare('SELECT key, value FROM im_config ORDER BY key').raw().all() as [string, string | null][])
    : [];
  return {
    imConfigKeys: rows.map(([key]) => key),
    imConfigValueChecksums: Object.fromEntries(rows.map(([key, value]) => [key, sha256(value ?? '')])),
  };
}
