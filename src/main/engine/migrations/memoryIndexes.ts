/*
 * Finds full-text indexes whose metadata doesn't fit the configuration and has the runtime's
 * command line tool rebuild them. The configuration gives the agents with their merged settings,
 * these give the path and tokenizer of each index, and the `meta` table in the database tells how
 * it was made. A mismatch becomes a target with a reason. After the tool has run, the same
 * comparison is made again for each target, because an exit code of 0 alone doesn't prove that an
 * index was rebuilt.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { readJsonFile } from '@main/ground/files';
import { textOrNothing, trimmedText } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { isRecord, recordOf } from '@shared/json';
import { MAIN_AGENT_ID, MEMORY_INDEX_META_KEY, memoryIndexFile } from '@shared/runtime';
import Database from 'better-sqlite3';
import { findRuntimeCli, type RuntimeCliMigrationResult, type RuntimePlace, runRuntimeCli } from './runtimeCli';

/**
 * Names no agent, so the targets serve only for the log and for the check afterwards.
 */
const COMMAND = ['memory', 'index', '--force'];

type Json = Record<string, unknown>;

interface Target {
  agentId: string;
  dbPath: string;
  /** Any is accepted without it. */
  expectedTokenizer?: string;
  reason: string;
}

/**
 * `targets` exists only if `shouldMigrate` is true, and then holds at least one.
 */
export type MemoryIndexMigrationNeed =
  { shouldMigrate: false; reason: string } | { shouldMigrate: true; reason: string; targets: Target[] };

/** Lets the runtime rebuild all indexes if one was made with embeddings that are switched off now. Never throws. */
export async function migrateAllFtsOnlyMemoryIndexes(
  place: RuntimePlace & { configPath: string },
): Promise<RuntimeCliMigrationResult> {
  const { stateDir, runtimeRoot, configPath } = place;
  let need: MemoryIndexMigrationNeed;
  try {
    need = resolveFtsOnlyMemoryIndexMigrationNeed(configPath, stateDir);
  } catch (error) {
    console.warn('[OpenClaw] Failed to inspect memory index metadata before migration:', error);
    // The code is null because no process has run.
    return { status: 'failed', code: null, error: errorText(error) };
  }
  const { reason } = need;
  if (!need.shouldMigrate) return { status: 'skipped', reason };
  // Looked for only after a need is found, so a missing tool goes unmentioned while all indexes
  // are current.
  const tool = findRuntimeCli(runtimeRoot, 'Memory index migration needed');
  if (!tool) return { status: 'skipped', reason: 'missing-openclaw-cli' };
  const agents = JSON.stringify(need.targets.map(({ agentId }) => agentId));
  console.log(
    `[OpenClaw] FTS-only memory index migration needed for agents ${agents}; running official all-agent reindex: ${JSON.stringify(COMMAND)}`,
  );
  const name = 'FTS-only memory index migration';
  const result = await runRuntimeCli(place, {
    tool,
    words: COMMAND,
    configPath,
    name,
    timeoutText: 'OpenClaw memory index migration',
  });
  // A failed or skipped run is passed on as it is; only a run that claims success is verified.
  if (result.status !== 'migrated') return result;
  const stale = need.targets.filter(isStale).map(({ agentId }) => agentId);
  if (stale.length > 0) {
    const error = `post-reindex verification failed for agents ${JSON.stringify(stale)}`;
    console.warn(`[OpenClaw] ${name} failed: ${error}`);
    // Code 0 tells that the tool itself ended well and only the verification failed.
    return { status: 'failed', code: 0, error };
  }
  console.log(`[OpenClaw] ${name} completed: ${reason}`);
  return { ...result, reason };
}

/** Throws if an index can't be read. */
export function resolveFtsOnlyMemoryIndexMigrationNeed(configPath: string, stateDir: string): MemoryIndexMigrationNeed {
  // `as const` keeps `shouldMigrate` as the literal `false`, which the union type needs.
  const none = (reason: string) => ({ shouldMigrate: false, reason }) as const;
  if (!fs.existsSync(configPath)) return none('missing-config');
  const config = readJsonFile(configPath);
  if (!config) return none('invalid-config');
  const agents = listAgents(config);
  // One agent with embeddings rules out the migration for all, since the command isn't limited to
  // single agents.
  if (!agents.every(({ settings }) => isFullTextOnly(settings))) return none('not-fts-only-config');

  // An agent without a database is left out: there is nothing outdated to replace.
  const indexes = agents
    .map(({ agentId, settings }) => ({
      agentId,
      dbPath: resolveMemoryIndexPath(agentId, settings, stateDir),
      expectedTokenizer: textOrNothing(recordOf(recordOf(settings.store).fts).tokenizer),
    }))
    .filter(({ dbPath }) => fs.existsSync(dbPath));
  const targets = indexes.flatMap(index => {
    const reason = findMismatch(index.dbPath, index.expectedTokenizer);
    return reason ? [{ ...index, reason }] : [];
  });
  // Tells apart that no index exists and that all existing ones fit.
  if (targets.length === 0) return none(indexes.length === 0 ? 'no-index-db' : 'index-meta-current');
  const reason = targets.map(target => `${target.agentId}: ${target.reason}`).join('; ');
  return { shouldMigrate: true, reason, targets };
}

function listAgents(config: Json): { agentId: string; settings: Json }[] {
  const { defaults, list } = recordOf(config.agents);
  const common = recordOf(recordOf(defaults).memorySearch);
  // Entries without a usable id are dropped. If none is left, as with a missing or empty list, the
  // main agent takes their place with the common settings.
  const listed = (Array.isArray(list) ? list : []).filter(isRecord).filter(({ id }) => trimmedText(id));
  return (listed.length > 0 ? listed : [{ id: MAIN_AGENT_ID }]).map(({ id, memorySearch }: Json) => ({
    agentId: trimmedText(id),
    settings: isRecord(memorySearch) ? mergeSettings(common, memorySearch) : common,
  }));
}

/**
 * An agent's own values win, but `store`, `fts` and `vector` are merged field by field. A plain
 * spread would lose the rest: with `vector.enabled` false in the defaults and only `fts.tokenizer`
 * set by the agent, its `store` would replace the whole common one, and the agent would no longer
 * count as full text only.
 */
function mergeSettings(common: Json, own: Json): Json {
  const [before, after] = [recordOf(common.store), recordOf(own.store)];
  const merge = (field: string) => ({ ...recordOf(before[field]), ...recordOf(after[field]) });
  return { ...common, ...own, store: { ...before, ...after, fts: merge('fts'), vector: merge('vector') } };
}

/**
 * Both must be stated. A missing `enabled` is not false and so doesn't pass.
 */
const isFullTextOnly = ({ provider, store }: Json) =>
  provider === 'none' && recordOf(recordOf(store).vector).enabled === false;

export function resolveMemoryIndexPath(agentId: string, { store }: Json, stateDir: string): string {
  // The replacement is a function, because in a string a `$` in the id could be read as a pattern.
  const named = trimmedText(recordOf(store).path).replaceAll('{agentId}', () => agentId);
  if (!named) return path.join(stateDir, memoryIndexFile(agentId));
  // `~` is the home directory only when alone or before a slash or backslash: `~/mem/work.sqlite`
  // is changed, `~other` isn't. Other relative paths start from the working directory.
  return path.resolve(named.replace(/^~(?=$|[\\/])/, () => os.homedir()));
}

/**
 * A missing file counts as stale too, because each target had one before the run.
 */
const isStale = ({ dbPath, expectedTokenizer }: Target) =>
  !fs.existsSync(dbPath) || findMismatch(dbPath, expectedTokenizer) !== null;

/** Returns null if the index was made without embeddings and by the expected tokenizer. */
function findMismatch(dbPath: string, expectedTokenizer?: string): string | null {
  const meta = readIndexMeta(dbPath);
  if (!meta) return 'index metadata is missing';
  const { model, provider, ftsTokenizer } = meta;
  // For an index with `unicode61` this is false if `trigram` is expected and true if nothing is.
  const isExpected = !expectedTokenizer || ftsTokenizer === expectedTokenizer;
  if (model === 'fts-only' && provider === 'none' && isExpected) return null;
  const found = JSON.stringify({ model, provider, ftsTokenizer });
  return `index meta is ${found}, expected fts-only/${expectedTokenizer ?? 'default'}`;
}

function readIndexMeta(dbPath: string): Json | null {
  // Looking must not change anything: the database is opened for reading, and a missing file is an
  // error, not a reason to create one.
  const db = new Database(dbPath, { readonly: true, fileMustExist: true });
  try {
    // Asked first, because preparing a query on a missing table would throw, while an index
    // without metadata is an expected case.
    if (!db.prepare("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = 'meta'").get()) return null;
    // `pluck` gives the value itself in place of a row, and undefined if the key is missing.
    const value = db.prepare('SELECT value FROM meta WHERE key = ?').pluck().get(MEMORY_INDEX_META_KEY);
    // A blank or missing value means no metadata, but text that isn't JSON throws.
    const meta: unknown = trimmedText(value) ? JSON.parse(trimmedText(value)) : null;
    return isRecord(meta) ? meta : null;
  } finally {
    // Runs on every way out, so the file isn't held open when the runtime rebuilds it.
    db.close();
  }
}
