/*
 * Checks the database and runtime summaries, the order of file names, and the removal of stored
 * launch commands that point into package directories. Each test works with real files in a
 * temporary folder of its own, which is deleted afterwards. Databases are built from SQL, closed
 * and then read back by the code under test.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { writeFiles } from '@support/userData';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { assertSqliteCriticalSummaryMatches } from './comparisons';
import { invalidateMcpLaunchResolutionsSync } from './restore/database';
import { readSqliteMigrationSummarySync } from './sqliteSummary';
import { compareNames, readOpenClawStateMigrationSummarySync } from './stateSummary';

let folder: string;

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'summaries-'));
});
afterEach(() => fs.rmSync(folder, { recursive: true, force: true }));

function createDatabase(name: string, sql: string): string {
  const file = path.join(folder, name);
  const db = new Database(file);
  db.exec(sql);
  db.close();
  return file;
}

/**
 * Random names let one test create several databases in the same folder.
 */
const summarize = (sql: string) => readSqliteMigrationSummarySync(createDatabase(`${Math.random()}.sqlite`, sql));

test('databases with the same rows are the same, whatever their order, and others are not', () => {
  const create = 'CREATE TABLE notes (id INTEGER, text TEXT, data BLOB);';
  // 9007199254740993 is 2^53 + 1, the first positive integer that a double can't hold.
  const first = summarize(`${create} INSERT INTO notes VALUES (1, 'a', x'00ff'), (9007199254740993, 'b', NULL)`);
  const turned = summarize(`${create} INSERT INTO notes VALUES (9007199254740993, 'b', NULL), (1, 'a', x'00ff')`);
  // One less than above: read as doubles, the two ids would be equal and this difference would go
  // unnoticed.
  const other = summarize(`${create} INSERT INTO notes VALUES (9007199254740992, 'b', NULL), (1, 'a', x'00ff')`);
  expect(() => assertSqliteCriticalSummaryMatches(first, turned, 'Copy')).not.toThrow();
  expect(() => assertSqliteCriticalSummaryMatches(first, other, 'Copy')).toThrow(
    'Copy tableContentChecksums mismatch.',
  );
  // The content checksums differ here too, but the row counts are expected to be reported first.
  const less = summarize(`${create} INSERT INTO notes VALUES (1, 'a', x'00ff')`);
  expect(() => assertSqliteCriticalSummaryMatches(first, less, 'Copy')).toThrow(
    'Copy rowCounts mismatch: expected {"notes":2}, got {"notes":1}.',
  );
});

test('the summary counts sessions and names providers, but holds no key', () => {
  // Near misses: `customer` starts with "custom" but lacks the underscore, 'true' is a text and
  // not a boolean, and a blank key counts as none.
  const config = {
    api: { key: ' ' },
    providers: {
      customer: { enabled: 'true', apiKey: ' ' },
      custom_0: { enabled: true, apiKey: 'sk-secret' },
      custom: {},
    },
  };
  // The empty, the NULL and the `main` agent add up to 3 sessions for `main`.
  const summary = summarize(`
    CREATE TABLE kv (key TEXT, value TEXT); INSERT INTO kv VALUES ('app_config', '${JSON.stringify(config)}');
    CREATE TABLE cowork_sessions (agent_id TEXT); INSERT INTO cowork_sessions VALUES (''), (NULL), ('main'), ('b');`);
  expect(summary).toMatchObject({
    kvKeys: ['app_config'],
    primaryApiKeyPresent: false,
    providerKeys: ['custom', 'custom_0', 'customer'],
    enabledProviderKeys: ['custom_0'],
    providerKeysWithApiKey: ['custom_0'],
    customProviderKeys: ['custom', 'custom_0'],
    sessionCountsByAgentId: { main: 3, b: 1 },
  });
  // toMatchObject ignores additional fields, so the whole summary is searched for the key.
  expect(JSON.stringify(summary)).not.toContain('sk-secret');
  // This table has no `agent_id` column, so its one session goes to `main`.
  expect(summarize('CREATE TABLE cowork_sessions (id TEXT); INSERT INTO cowork_sessions VALUES (1)')).toMatchObject({
    sessionCountsByAgentId: { main: 1 },
  });
});

test('the files of the runtime are counted by their place, and what is made anew is not', () => {
  // Of these six files, `gateway-token` and `bin/claw` are expected to be excluded, which leaves
  // 4. `sessions/x` is not an agent's session, because nothing precedes its directory.
  writeFiles(path.join(folder, 'openclaw/state'), {
    'openclaw.json': '{}',
    'cron/runs/a.jsonl': 'a',
    'agents/main/sessions/s.jsonl': 's',
    'sessions/x': 'x',
    'gateway-token': 'secret',
    'bin/claw': 'claw',
  });
  // If links were followed or listed, the file count and the sampled paths would no longer match.
  fs.symlinkSync('/etc', path.join(folder, 'openclaw/state/link'));
  expect(readOpenClawStateMigrationSummarySync(folder)).toMatchObject({
    ...{ fileCount: 4, cronFileCount: 1, cronRunFileCount: 1, agentSessionFileCount: 1, openclawConfigExists: true },
    sampledRelativePaths: ['agents/main/sessions/s.jsonl', 'cron/runs/a.jsonl', 'openclaw.json', 'sessions/x'],
  });
});

test('names are sorted the same on a Chinese system', () => {
  // The last two look the same but are composed differently. Sorting is stable, so if they
  // compared as equal, the reversed list would end up in another order.
  const names = ['说明.md', '状态.md', 'b.md', 'A.md', 'a.md', '\u0061\u0301', '\u00e1'];
  // In Chinese, these two would change places.
  expect(new Intl.Collator('zh').compare('说明.md', '状态.md')).toBeLessThan(0);
  expect(compareNames('说明.md', '状态.md')).toBeGreaterThan(0);
  expect(names.toSorted(compareNames)).toEqual(names.toReversed().sort(compareNames));
});

// Rows a, b and c each point to a package in another column: `install_dir`, `command` and
// `args_json`. Row d does so in none and must stay.
test('packages of the old machine are forgotten, other ways to start a server are not', () => {
  const columns = 'server_id TEXT, install_dir TEXT, command TEXT, args_json TEXT';
  const file = createDatabase(
    'mcp.sqlite',
    `CREATE TABLE mcp_launch_resolutions (${columns}); INSERT INTO mcp_launch_resolutions VALUES
      ('a', '/x', 'node', '[]'), ('b', NULL, '/x/mcp-packages/b', '[]'), ('c', NULL, 'node', '["/mcp-packages/c"]'),
      ('d', NULL, 'node', '[]');`,
  );
  invalidateMcpLaunchResolutionsSync(file);
  const db = new Database(file);
  expect(db.prepare('SELECT server_id FROM mcp_launch_resolutions').pluck().all()).toEqual(['d']);
  db.close();
});
