/*
 * Checks when an index counts as outdated and where it is looked for, without running the tool.
 * `writeIndex` makes small databases that hold at most the metadata, and `findNeed` writes a
 * configuration and asks for the need. Within a test the databases pile up while the configuration
 * is replaced, so the list of agents decides which of them are looked at.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import Database from 'better-sqlite3';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { resolveFtsOnlyMemoryIndexMigrationNeed, resolveMemoryIndexPath } from './memoryIndexes';

const words = { provider: 'none', store: { vector: { enabled: false }, fts: { tokenizer: 'trigram' } } };
/**
 * The metadata of an index that fits the settings in `words`.
 */
const current = { model: 'fts-only', provider: 'none', ftsTokenizer: 'trigram' };

let stateDir: string;
beforeEach(() => {
  stateDir = fs.mkdtempSync(path.join(os.tmpdir(), 'memory-'));
  onTestFinished(() => fs.rmSync(stateDir, { recursive: true }));
});

/**
 * Without `meta` the database has no table at all, as if no index had ever been finished in it.
 */
function writeIndex(agentId: string, meta?: object): void {
  fs.mkdirSync(path.join(stateDir, 'memory'), { recursive: true });
  const db = new Database(path.join(stateDir, `memory/${agentId}.sqlite`));
  if (meta) {
    db.exec('CREATE TABLE meta (key TEXT, value TEXT)');
    db.prepare('INSERT INTO meta VALUES (?, ?)').run('memory_index_meta_v1', JSON.stringify(meta));
  }
  db.close();
}

function findNeed(agents: object) {
  const config = path.join(stateDir, 'openclaw.json');
  fs.writeFileSync(config, JSON.stringify({ agents }));
  return resolveFtsOnlyMemoryIndexMigrationNeed(config, stateDir);
}

test('finds the indexes that were made in another way', () => {
  const defaults = { memorySearch: words };
  // A configuration without a list stands for the main agent alone, which has no database yet.
  expect(findNeed({ defaults })).toEqual({ shouldMigrate: false, reason: 'no-index-db' });
  writeIndex('main', current);
  expect(findNeed({ defaults, list: [] })).toEqual({ shouldMigrate: false, reason: 'index-meta-current' });

  writeIndex('work', { ...current, ftsTokenizer: 'unicode61' });
  writeIndex('bare');
  // `main` is current, `work` has another tokenizer, `bare` has no metadata, `none` has no file
  // and the blank id is dropped. So the reason names two agents, in the order of the list.
  const list = [{ id: 'main' }, { id: 'work' }, { id: 'bare' }, { id: 'none' }, { id: ' ' }];
  const need = findNeed({ defaults, list });
  expect(need.reason).toBe(
    'work: index meta is {"model":"fts-only","provider":"none","ftsTokenizer":"unicode61"}, expected fts-only/trigram; bare: index metadata is missing',
  );
  // The empty tokenizer replaces `trigram` from the defaults, and then any is accepted, even the
  // `unicode61` of this index. Provider and vector settings still come from the defaults.
  const anyTokenizer = { id: 'work', memorySearch: { store: { fts: { tokenizer: '' } } } };
  expect(findNeed({ defaults, list: [anyTokenizer] })).toMatchObject({ reason: 'index-meta-current' });
  // A single agent with embeddings is enough to skip the migration, although `work` and `bare` are
  // still outdated.
  const embedding = { id: 'clever', memorySearch: { provider: 'openai' } };
  expect(findNeed({ defaults, list: [...list, embedding] })).toMatchObject({ reason: 'not-fts-only-config' });
  // Without the defaults no provider is set, and that isn't the same as `none`.
  expect(findNeed({ list })).toMatchObject({ reason: 'not-fts-only-config' });
});

test('an index can lie elsewhere', () => {
  const at = (place: string) => resolveMemoryIndexPath('work', { store: { path: place } }, stateDir);
  // The blanks are cut off, `~` becomes the home directory and the placeholder becomes `work`.
  expect(at(' ~/mem/{agentId}.sqlite ')).toBe(path.join(os.homedir(), 'mem/work.sqlite'));
  // Here `~` is the start of a name and not followed by a separator, so it stays.
  expect(at('~other')).toBe(path.resolve('~other'));
  expect(at(' ')).toBe(path.join(stateDir, 'memory/work.sqlite'));
});
