/*
 * Keeps MCP servers and the state of their launches in two tables, with most settings of a server
 * in one JSON text. Writing goes through serializeConfig, which drops the fields of the other
 * transport and seals credentials; reading goes through toRecord, which opens them again and adds
 * the launch state. An update does both: it reads the record, lays the given fields over it and
 * serializes the result. It also hands over the stored sealed texts, so that a value which could
 * not be opened is not lost.
 */
import { randomUUID } from 'node:crypto';
import { createProtector, createQueries, openAt, type Protector, type Queries } from '@main/storage';
import { isRecord, parseJson, recordOf } from '@shared/json';
import type {
  McpLaunchResolution,
  McpServerConfig,
  McpServerInput,
  McpServerRecord,
  McpTransportType,
} from '@shared/mcp/records';
import type Database from 'better-sqlite3';

interface ServerRow {
  id: string;
  name: string;
  description: string | null;
  /**
   * 1 means enabled; toRecord reads every other number as disabled.
   */
  enabled: number;
  transport_type: McpTransportType;
  /**
   * The fields of CONFIG_FIELDS as one JSON object, in which the values of env and headers are
   * sealed but their names are readable.
   */
  config_json: string;
  created_at: number;
  updated_at: number;
}

type LaunchRow = { [column: string]: string | number | null };
type TextMap = Record<string, string>;

/**
 * toRecord takes over these keys alone. A new setting has to be added here and in serializeConfig,
 * or it is lost on reading or at the next update.
 */
const CONFIG_FIELDS = ['command', 'args', 'env', 'url', 'headers', 'isBuiltIn', 'githubUrl', 'registryId'] as const;

/** These fields often contain credentials, so their values are encrypted. */
const SECRET_FIELDS = ['env', 'headers'] as const;

/** Stores the user's MCP servers and how to start them. */
export class McpStore {
  private readonly queries: Queries;

  /**
   * Without a protector the store still reads and writes, but values sealed with a key read as
   * empty text.
   */
  constructor(
    db: Database.Database,
    private readonly protector: Protector = createProtector(null),
  ) {
    this.queries = createQueries(db);
  }

  listServers(): McpServerRecord[] {
    return this.selectServers('');
  }

  getEnabledServers(): McpServerRecord[] {
    return this.selectServers('WHERE enabled = 1');
  }

  getServer(id: string): McpServerRecord | null {
    const row = this.findRow(id);
    return row ? this.toRecord(row) : null;
  }

  /** New servers are enabled. */
  createServer(input: McpServerInput): McpServerRecord {
    const id = randomUUID();
    const now = Date.now();
    // The literal 1 makes input.enabled irrelevant. The empty object says that there are no
    // earlier sealed values to fall back on.
    this.queries.run(
      `INSERT INTO mcp_servers (id, name, description, enabled, transport_type, config_json, created_at, updated_at)
       VALUES (?, ?, ?, 1, ?, ?, ?, ?)`,
      [id, input.name, input.description ?? '', input.transportType, this.serializeConfig(input, {}), now, now],
    );
    // Reading the row back gives the caller the same normalized record that later reads return.
    return this.getServer(id)!;
  }

  /** Updates the given fields. An empty one is removed. */
  updateServer(id: string, input: Partial<McpServerInput>): McpServerRecord | null {
    const row = this.findRow(id);
    if (!row) return null;
    // A key that is present but undefined would otherwise replace the current value in the spread
    // below.
    const given = Object.fromEntries(Object.entries(input).filter(([, value]) => value !== undefined));
    // Fields are replaced whole: a given env without TOKEN removes TOKEN. An enabled in the input
    // changes nothing, because the statement below does not set that column.
    const merged: McpServerInput = { ...this.toRecord(row), ...given };
    // The stored config goes along still sealed. A value that the record shows as empty because it
    // could not be opened can then keep its old text.
    this.queries.run(
      'UPDATE mcp_servers SET name = ?, description = ?, transport_type = ?, config_json = ?, updated_at = ? WHERE id = ?',
      [
        merged.name,
        merged.description,
        merged.transportType,
        this.serializeConfig(merged, parseConfig(row.config_json)),
        Date.now(),
        id,
      ],
    );
    return this.getServer(id);
  }

  /** Returns whether the server exists. */
  setEnabled(id: string, enabled: boolean): boolean {
    const changed = this.queries.run('UPDATE mcp_servers SET enabled = ?, updated_at = ? WHERE id = ?', [
      enabled ? 1 : 0,
      Date.now(),
      id,
    ]);
    // SQLite also counts a matched row whose values stay the same, so enabling a server that is
    // already enabled returns true.
    return changed > 0;
  }

  deleteServer(id: string): boolean {
    // The launch state is touched only after a server row was really deleted, so a second call
    // returns false and does nothing more.
    if (this.queries.run('DELETE FROM mcp_servers WHERE id = ?', [id]) === 0) return false;
    this.deleteLaunchResolution(id);
    return true;
  }

  getLaunchResolution(serverId: string): McpLaunchResolution | undefined {
    const row = this.queries.getOne<LaunchRow>('SELECT * FROM mcp_launch_resolutions WHERE server_id = ?', [serverId]);
    return row && toLaunchResolution(row);
  }

  /** Replaces the whole row, so that no field of an earlier state remains. */
  upsertLaunchResolution(resolution: McpLaunchResolution): void {
    // The keys are the column names of the table, and the statement is built from them. An
    // updatedAt of 0 or none becomes the current time.
    const columns = {
      server_id: resolution.serverId,
      resolver_kind: resolution.resolverKind,
      source_fingerprint: resolution.sourceFingerprint,
      status: resolution.status,
      package_name: resolution.packageName,
      requested_version: resolution.requestedVersion,
      resolved_version: resolution.resolvedVersion,
      install_dir: resolution.installDir,
      command: resolution.command,
      args_json: resolution.args && JSON.stringify(resolution.args),
      env_json: resolution.env && JSON.stringify(resolution.env),
      error: resolution.error,
      installed_at: resolution.installedAt,
      resolved_at: resolution.resolvedAt,
      last_probe_at: resolution.lastProbeAt,
      last_probe_status: resolution.lastProbeStatus,
      updated_at: resolution.updatedAt || Date.now(),
    };
    // Object.keys and Object.values use the same order, so the nth placeholder receives the value
    // of the nth name. Values that are undefined are bound as null.
    const names = Object.keys(columns);
    this.queries.run(
      `INSERT OR REPLACE INTO mcp_launch_resolutions (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`,
      Object.values(columns).map(value => value ?? null),
    );
  }

  deleteLaunchResolution(serverId: string): void {
    this.queries.run('DELETE FROM mcp_launch_resolutions WHERE server_id = ?', [serverId]);
  }

  private selectServers(where: string): McpServerRecord[] {
    // The condition becomes part of the SQL text, so it has to be a fixed string, never input. The
    // rowid keeps servers created in the same millisecond in the order of their insertion.
    return this.queries
      .getAll<ServerRow>(`SELECT * FROM mcp_servers ${where} ORDER BY created_at, rowid`)
      .map(row => this.toRecord(row));
  }

  private findRow(id: string): ServerRow | undefined {
    return this.queries.getOne<ServerRow>('SELECT * FROM mcp_servers WHERE id = ?', [id]);
  }

  private toRecord(row: ServerRow): McpServerRecord {
    const stored = parseConfig(row.config_json);
    // Fields that are not stored stay absent instead of being set to undefined. Damaged JSON
    // leaves this object empty, and the server still appears with the values of its columns.
    const config: McpServerConfig = Object.fromEntries(
      CONFIG_FIELDS.filter(field => field in stored).map(field => [field, stored[field]]),
    );
    for (const field of SECRET_FIELDS) {
      // Names one value by its field, its key and the server, such as mcp_servers.env.TOKEN
      // followed by the id, without containing the value.
      const place = (name: string) => `mcp_servers.${field}.${name} of ${row.id}`;
      if (config[field]) {
        // A value that can't be opened becomes empty text, so its name stays visible to the user.
        config[field] = mapTexts(config[field], (text, name) => openAt(this.protector, text, place(name)) ?? '');
      }
    }
    // The spread comes first, so that isBuiltIn ends as a boolean even if the JSON has none. The
    // launch state costs one more query for each server.
    return {
      ...config,
      id: row.id,
      name: row.name,
      description: row.description ?? '',
      enabled: row.enabled === 1,
      transportType: row.transport_type,
      isBuiltIn: config.isBuiltIn === true,
      launchResolution: this.getLaunchResolution(row.id),
      createdAt: row.created_at,
      updatedAt: row.updated_at,
    };
  }

  /**
   * JSON.stringify leaves out undefined, and that is how fields are removed: an empty env, a false
   * isBuiltIn and an empty registryId all become undefined first. Empty args are kept, so a plain
   * local server gives {"command":"npx","args":[]}.
   */
  private serializeConfig(input: McpServerInput, stored: McpServerConfig): string {
    const { command, args, env, url, headers, isBuiltIn, githubUrl, registryId } = normalizeTransportConfig(input);
    // The protector gets the sealed text stored under the same name beside the new one. A renamed
    // variable therefore has no earlier text to keep.
    const seal = (values: TextMap | undefined, before: TextMap | undefined) =>
      values && Object.keys(values).length > 0
        ? mapTexts(values, (text, name) => this.protector.seal(text, before?.[name]))
        : undefined;
    return JSON.stringify({
      command,
      args,
      env: seal(env, stored.env),
      url,
      headers: seal(headers, stored.headers),
      isBuiltIn: isBuiltIn || undefined,
      githubUrl: githubUrl || undefined,
      registryId: registryId || undefined,
    });
  }
}

/** Removes fields that belong to the other kind of server, local or remote. */
function normalizeTransportConfig(input: McpServerInput): McpServerConfig {
  // Every transport other than stdio counts as remote. Further input such as the name passes
  // through here, but serializeConfig picks its fields by name.
  if (input.transportType === 'stdio') return { ...input, url: undefined, headers: undefined };
  return { ...input, command: undefined, args: undefined, env: undefined };
}

function toLaunchResolution(row: LaunchRow): McpLaunchResolution {
  // Turns null into undefined, and an empty text or 0 as well.
  const optional = (column: string) => row[column] || undefined;
  // A null column becomes the text "null", which parses to null, so args end as an empty list and
  // env as undefined.
  const args = parseJson(String(row.args_json));
  const env = parseJson(String(row.env_json));
  return {
    serverId: row.server_id,
    resolverKind: row.resolver_kind,
    sourceFingerprint: row.source_fingerprint,
    status: row.status,
    packageName: optional('package_name'),
    requestedVersion: optional('requested_version'),
    resolvedVersion: optional('resolved_version'),
    installDir: optional('install_dir'),
    command: optional('command'),
    args: Array.isArray(args) ? args : [],
    env: isRecord(env) ? env : undefined,
    error: optional('error'),
    installedAt: optional('installed_at'),
    resolvedAt: optional('resolved_at'),
    lastProbeAt: optional('last_probe_at'),
    lastProbeStatus: optional('last_probe_status'),
    updatedAt: row.updated_at,
  } as McpLaunchResolution;
}

/**
 * Gives a record for any text: one that doesn't parse simply lacks all the known fields.
 */
function parseConfig(text: string): McpServerConfig {
  const config = parseJson(text);
  return recordOf(config);
}

/**
 * Keeps the names and changes the texts. The stored JSON is not validated, so a number such as
 * 8080 is turned into text first.
 */
function mapTexts(values: TextMap, change: (text: string, name: string) => string): TextMap {
  return Object.fromEntries(Object.entries(values).map(([name, text]) => [name, change(String(text), name)]));
}
