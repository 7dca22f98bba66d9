/*
 * Declares the tables of the database as data and brings a database file in line with them.
 * `ensureSchema` walks through the list in one transaction. For each table `ensureTable` creates
 * it if needed, compares its columns with the declared ones, adds what is missing and then creates
 * the indexes. The columns it reports as added decide whether old messages must be numbered. The
 * main agent is written last, when its table is sure to have the columns that the statement names.
 */
import { AgentId, DefaultAgentProfile } from '@shared/agents/constants';
import type Database from 'better-sqlite3';

/**
 * A new table gets its columns in the declared order. In an existing table SQLite puts an added
 * column at the end, wherever it stands in the list.
 */
interface Table {
  /**
   * Put into the SQL text without quotes, like the names of columns and indexes, so it must be an
   * identifier that SQLite accepts unquoted.
   */
  name: string;
  /** Long texts come last, so that lists don't have to read them. */
  columns: [name: string, declaration: string][];
  /**
   * A table constraint that follows the columns in `CREATE TABLE`, needed for a primary key over
   * several columns. A table that already exists doesn't get it.
   */
  key?: string;
  /** Name and definition of each index. */
  indexes?: Record<string, string>;
}

/**
 * Declared apart from the list because `ensureContinuityCapsuleTable` creates this table too. A
 * session has at most one capsule, since its id is the primary key. While SQLite enforces foreign
 * keys, deleting the session deletes the capsule.
 */
const CAPSULES: Table = {
  name: 'cowork_session_capsules',
  columns: [
    ['session_id', 'TEXT PRIMARY KEY REFERENCES cowork_sessions(id) ON DELETE CASCADE'],
    ['version', 'INTEGER NOT NULL'],
    ['revision', 'INTEGER NOT NULL'],
    ['updated_at', 'INTEGER NOT NULL'],
    ['last_source', 'TEXT NOT NULL'],
    ['last_compacted_at', 'INTEGER'],
    ['capsule_json', 'TEXT NOT NULL'],
  ],
};

/**
 * All tables of the main database. Missing tables, columns and indexes are added when it is opened. Nothing is ever
 * removed.
 */
const TABLES: Table[] = [
  {
    name: 'kv',
    columns: [
      ['key', 'TEXT PRIMARY KEY'],
      ['updated_at', 'INTEGER'],
      ['value', 'TEXT'],
    ],
  },
  {
    name: 'cowork_sessions',
    columns: [
      ['id', 'TEXT PRIMARY KEY'],
      ['title', "TEXT DEFAULT ''"],
      ['claude_session_id', 'TEXT'],
      ['status', "TEXT DEFAULT 'idle'"],
      ['pinned', 'INTEGER DEFAULT 0'],
      ['pin_order', 'INTEGER'],
      ['agent_id', "TEXT DEFAULT 'main'"],
      ['cwd', "TEXT DEFAULT ''"],
      ['model_override', "TEXT DEFAULT ''"],
      ['coding_optimized', 'INTEGER DEFAULT 1'],
      ['execution_mode', "TEXT DEFAULT 'local'"],
      ['parent_session_id', 'TEXT'],
      ['forked_from_message_id', 'TEXT'],
      ['forked_at', 'INTEGER'],
      ['fork_mode', 'TEXT'],
      ['fork_workspace_path', 'TEXT'],
      ['fork_git_branch', 'TEXT'],
      ['fork_git_base_ref', 'TEXT'],
      ['created_at', 'INTEGER DEFAULT 0'],
      ['updated_at', 'INTEGER DEFAULT 0'],
      ['active_skill_ids', 'TEXT'],
      ['goal_json', 'TEXT'],
      ['system_prompt', "TEXT DEFAULT ''"],
    ],
    indexes: {
      idx_cowork_sessions_claude_session_id: '(claude_session_id) WHERE claude_session_id IS NOT NULL',
    },
  },
  {
    name: 'cowork_messages',
    columns: [
      ['id', 'TEXT PRIMARY KEY'],
      ['session_id', 'TEXT'],
      ['type', 'TEXT'],
      ['created_at', 'INTEGER DEFAULT 0'],
      ['sequence', 'INTEGER'],
      ['metadata', 'TEXT'],
      ['content', "TEXT DEFAULT ''"],
    ],
    // Used for the display order, for pages of messages and for the next sequence.
    indexes: { idx_cowork_messages_display_order: '(session_id, COALESCE(sequence, created_at), created_at)' },
  },
  CAPSULES,
  {
    name: 'cowork_config',
    columns: [
      ['key', 'TEXT PRIMARY KEY'],
      ['updated_at', 'INTEGER'],
      ['value', 'TEXT'],
    ],
  },
  {
    name: 'agents',
    columns: [
      ['id', 'TEXT PRIMARY KEY'],
      ['name', "TEXT DEFAULT ''"],
      ['model', "TEXT DEFAULT ''"],
      ['working_directory', "TEXT DEFAULT ''"],
      ['icon', "TEXT DEFAULT ''"],
      ['enabled', 'INTEGER DEFAULT 1'],
      ['is_default', 'INTEGER DEFAULT 0'],
      ['pinned', 'INTEGER DEFAULT 0'],
      ['pin_order', 'INTEGER'],
      ['source', "TEXT DEFAULT 'custom'"],
      ['preset_id', "TEXT DEFAULT ''"],
      ['sort_order', 'INTEGER'],
      ['created_at', 'INTEGER DEFAULT 0'],
      ['updated_at', 'INTEGER DEFAULT 0'],
      ['skill_ids', 'TEXT'],
      ['subagent_allow_agent_ids', 'TEXT'],
      ['description', "TEXT DEFAULT ''"],
      ['identity', "TEXT DEFAULT ''"],
      ['system_prompt', "TEXT DEFAULT ''"],
    ],
  },
  {
    name: 'user_memories',
    columns: [
      ['id', 'TEXT PRIMARY KEY'],
      ['fingerprint', 'TEXT'],
      ['confidence', 'REAL'],
      ['is_explicit', 'INTEGER DEFAULT 0'],
      ['status', "TEXT DEFAULT 'created'"],
      ['created_at', 'INTEGER DEFAULT 0'],
      ['updated_at', 'INTEGER DEFAULT 0'],
      ['last_used_at', 'INTEGER'],
      ['text', "TEXT DEFAULT ''"],
    ],
    indexes: { idx_user_memories_fingerprint: '(fingerprint)' },
  },
  {
    name: 'user_memory_sources',
    columns: [
      ['id', 'TEXT PRIMARY KEY'],
      ['memory_id', 'TEXT'],
      ['session_id', 'TEXT'],
      ['message_id', 'TEXT'],
      ['role', "TEXT DEFAULT 'system'"],
      ['is_active', 'INTEGER DEFAULT 1'],
      ['created_at', 'INTEGER DEFAULT 0'],
    ],
    indexes: {
      idx_user_memory_sources_memory_id: '(memory_id)',
      idx_user_memory_sources_session_id: '(session_id)',
    },
  },
  {
    name: 'user_plugins',
    columns: [
      ['plugin_id', 'TEXT PRIMARY KEY'],
      ['source', 'TEXT'],
      ['spec', 'TEXT'],
      ['registry', 'TEXT'],
      ['version', 'TEXT'],
      ['enabled', 'INTEGER DEFAULT 1'],
      ['installed_at', 'INTEGER DEFAULT 0'],
      ['config', 'TEXT'],
    ],
  },
  {
    name: 'subagent_runs',
    columns: [
      ['id', 'TEXT PRIMARY KEY'],
      ['parent_session_id', 'TEXT'],
      ['session_key', 'TEXT'],
      ['child_cowork_session_id', 'TEXT'],
      ['agent_id', 'TEXT'],
      ['label', 'TEXT'],
      ['status', 'TEXT'],
      ['created_at', 'INTEGER DEFAULT 0'],
      ['ended_at', 'INTEGER'],
      ['messages_persisted', 'INTEGER DEFAULT 0'],
      ['task', 'TEXT'],
    ],
    indexes: { idx_subagent_runs_parent: '(parent_session_id, created_at)' },
  },
  {
    name: 'subagent_messages',
    columns: [
      ['id', 'TEXT PRIMARY KEY'],
      ['run_id', 'TEXT'],
      ['type', 'TEXT'],
      ['created_at', 'INTEGER DEFAULT 0'],
      ['sequence', 'INTEGER'],
      ['metadata', 'TEXT'],
      ['content', "TEXT DEFAULT ''"],
    ],
    indexes: { idx_subagent_messages_run: '(run_id, sequence)' },
  },
  {
    name: 'mcp_servers',
    columns: [
      ['id', 'TEXT PRIMARY KEY'],
      ['name', "TEXT DEFAULT ''"],
      ['description', "TEXT DEFAULT ''"],
      ['enabled', 'INTEGER DEFAULT 1'],
      ['transport_type', "TEXT DEFAULT 'stdio'"],
      ['created_at', 'INTEGER DEFAULT 0'],
      ['updated_at', 'INTEGER DEFAULT 0'],
      ['config_json', "TEXT DEFAULT '{}'"],
    ],
  },
  {
    name: 'mcp_launch_resolutions',
    columns: [
      ['server_id', 'TEXT PRIMARY KEY'],
      ['resolver_kind', 'TEXT'],
      ['source_fingerprint', 'TEXT'],
      ['status', 'TEXT'],
      ['package_name', 'TEXT'],
      ['requested_version', 'TEXT'],
      ['resolved_version', 'TEXT'],
      ['install_dir', 'TEXT'],
      ['command', 'TEXT'],
      ['args_json', 'TEXT'],
      ['env_json', 'TEXT'],
      ['error', 'TEXT'],
      ['installed_at', 'INTEGER'],
      ['resolved_at', 'INTEGER'],
      ['last_probe_at', 'INTEGER'],
      ['last_probe_status', 'TEXT'],
      ['updated_at', 'INTEGER DEFAULT 0'],
    ],
  },
  {
    name: 'im_config',
    columns: [
      ['key', 'TEXT PRIMARY KEY'],
      ['value', 'TEXT NOT NULL'],
      ['updated_at', 'INTEGER NOT NULL'],
    ],
  },
  {
    name: 'im_session_mappings',
    columns: [
      ['im_conversation_id', 'TEXT NOT NULL'],
      ['platform', 'TEXT NOT NULL'],
      ['cowork_session_id', 'TEXT NOT NULL'],
      ['agent_id', "TEXT NOT NULL DEFAULT 'main'"],
      ['openclaw_session_key', 'TEXT'],
      ['created_at', 'INTEGER NOT NULL'],
      ['last_active_at', 'INTEGER NOT NULL'],
    ],
    key: 'PRIMARY KEY (im_conversation_id, platform, agent_id)',
    indexes: {
      idx_im_session_mappings_openclaw_session_key: '(openclaw_session_key) WHERE openclaw_session_key IS NOT NULL',
    },
  },
];

/** Updates a database from any earlier version and keeps all rows. If anything fails, nothing is changed. */
export function ensureSchema(db: Database.Database): void {
  // SQLite can roll back changes to tables as well as rows, so an error in any step undoes the
  // earlier ones. `immediate` takes the write lock at the start, so no other connection can change
  // the schema between the look at the columns and their addition.
  db.transaction(() => {
    for (const table of TABLES) {
      const added = ensureTable(db, table);
      // A table created just now reports no added columns, so the numbering runs just once, for an
      // older table that lacked `sequence`. Running it at each start would overwrite the numbers
      // that messages have received since.
      if (table.name === 'cowork_messages' && added.includes('sequence')) numberMessages(db);
    }
    // Must follow the loop, which creates the `agents` table and adds columns such as `is_default`
    // that the statement uses.
    ensureMainAgent(db);
  }).immediate();
}

/**
 * Opens no transaction of its own. Unless the caller has one open, each statement takes effect by
 * itself.
 */
export function ensureContinuityCapsuleTable(db: Database.Database): void {
  ensureTable(db, CAPSULES);
}

/** Returns the columns that were missing. */
function ensureTable(db: Database.Database, { name, columns, key, indexes = {} }: Table): string[] {
  // For example, `['version', 'INTEGER NOT NULL']` becomes `version INTEGER NOT NULL`.
  const declared = columns.map(([column, declaration]) => `${column} ${declaration}`);
  // Leaves an existing table as it is, even if its columns differ. That is why they are compared
  // below.
  db.exec(`CREATE TABLE IF NOT EXISTS ${name} (${[...declared, ...(key ? [key] : [])].join(', ')})`);

  // Read after the creation, so a new table already shows every declared column and nothing is
  // missing. SQLite ignores case in column names. Without `lower`, an old column `Session_Id`
  // would look missing, and adding `session_id` would fail as a duplicate. Declared names must
  // therefore be in lower case.
  const present = new Set(db.prepare('SELECT lower(name) FROM pragma_table_info(?)').pluck().all(name));
  const missing = columns.filter(([column]) => !present.has(column));
  for (const [column, declaration] of missing) {
    db.exec(`ALTER TABLE ${name} ADD COLUMN ${column} ${addable(declaration)}`);
  }
  // Indexes come after the columns because they can name one that was just added, such as
  // `sequence`. SQLite checks for an existing index by name alone, so a new definition under an
  // old name has no effect on a database that already has that index.
  for (const [index, target] of Object.entries(indexes)) {
    db.exec(`CREATE INDEX IF NOT EXISTS ${index} ON ${name} ${target}`);
  }
  // The caller uses this to fill a new column for the rows that were there before it.
  return missing.map(([column]) => column);
}

// Existing rows have no value for a new column, so `NOT NULL` is only possible with a default.
function addable(declaration: string): string {
  // `TEXT NOT NULL DEFAULT 'main'` can be added as it stands, since old rows take the default.
  if (declaration.includes('DEFAULT')) return declaration;
  // Keeps the type alone: `INTEGER NOT NULL` becomes `INTEGER`. This also drops `PRIMARY KEY`,
  // which SQLite can't add to an existing table, so an upgraded table can have looser rules than a
  // new one.
  return declaration.split(' ', 1)[0]!;
}

// Without a sequence, old messages would be sorted behind new ones.
function numberMessages(db: Database.Database): void {
  // Numbers each session from 1. Messages created at 10, 10 and 20 get 1, 2 and 3, and `rowid`
  // decides between the two with equal times.
  db.exec(`
    UPDATE cowork_messages SET sequence = numbered.place FROM (
      SELECT id, ROW_NUMBER() OVER (PARTITION BY session_id ORDER BY created_at, rowid) AS place FROM cowork_messages
    ) AS numbered WHERE numbered.id = cowork_messages.id`);
}

/**
 * Makes sure that the main agent exists and is marked as default. It runs with each
 * `ensureSchema`, so it must not undo what was changed in the row since.
 */
function ensureMainAgent(db: Database.Database): void {
  const now = Date.now();
  // On a conflict just `is_default` changes, while the name, the enabled state and the times stay.
  // `IS NOT 1` also matches NULL, which `<> 1` would not. A row that is already marked isn't
  // written.
  db.prepare(
    `INSERT INTO agents (id, name, enabled, is_default, source, sort_order, created_at, updated_at)
     VALUES (?, ?, 1, 1, 'custom', 1, ?, ?)
     ON CONFLICT(id) DO UPDATE SET is_default = 1 WHERE is_default IS NOT 1`,
  ).run(AgentId.Main, DefaultAgentProfile.Name, now, now);
}
