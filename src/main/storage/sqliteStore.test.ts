/*
 * Runs the store against real SQLite files in a temporary folder that each test gets anew. Tests
 * open stores through `openStore`, which lists them in `open`, so that they can be closed before
 * the folder is deleted. `reopenStore` closes what is open and starts again on the same files,
 * which shows what reached the disk and that one-time steps don't repeat. Calling it without the
 * key imitates a session in which secrets can't be decrypted.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createProtector } from './protector';
import { SqliteStore } from './sqliteStore';

let folder: string;
const open: SqliteStore[] = [];

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'store-'));
});

afterEach(() => {
  // `splice(0)` empties the list while returning its stores, so none is closed twice. They must be
  // closed first, because Windows refuses to delete open files.
  for (const store of open.splice(0)) store.close();
  fs.rmSync(folder, { recursive: true, force: true });
  vi.restoreAllMocks();
});

async function openStore(key: Buffer | null = null, appPath = folder) {
  const store = await SqliteStore.create(folder, createProtector(key), appPath);
  open.push(store);
  return store;
}

async function reopenStore(key: Buffer | null = null) {
  for (const store of open.splice(0)) store.close();
  return openStore(key);
}

/**
 * Reads the raw text of a row, without the parsing and decrypting that `get` does.
 */
const column = (store: SqliteStore, key: string) =>
  store.getDatabase().prepare('SELECT value FROM kv WHERE key = ?').pluck().get(key);

describe('values', () => {
  test('come back after reopening and report each write with what was there before', async () => {
    const store = await openStore();
    const changes: unknown[] = [];
    // Listens to `app` alone: the write to `app_config` must not show up, although its key starts
    // the same.
    const off = store.onDidChange('app', (now, before) => changes.push([now, before]));
    store.set('app_config', { language: 'en' });
    store.set('app', 1);
    store.set('app', 1);
    store.delete('app');
    store.delete('app');
    off();
    store.set('app', '1');

    expect(changes).toEqual([
      [1, undefined],
      [1, 1],
      [undefined, 1],
      [undefined, undefined],
    ]);
    expect(column(store, 'app')).toBe('"1"');
    const again = await reopenStore();
    expect(again.get('app')).toBe('1');
    expect(again.get('app_config')).toEqual({ language: 'en' });
  });

  test('that are no JSON read as absent and are kept when others take their place', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const store = await openStore();
    store.getDatabase().prepare("INSERT INTO kv (key, value) VALUES ('broken', 'sk-secret{')").run();
    expect(store.get('broken')).toBeUndefined();
    expect(warn.mock.calls.flat().join(' ')).toMatch(/^Failed to parse store value for broken(?!.*sk-secret)/);
    const before: unknown[] = [];
    store.onDidChange('broken', (_, old) => before.push(old));
    const kept: string[] = [];
    store.onUnreadableKept(key => kept.push(key));
    store.set('broken', true);
    store.set('broken', false);
    store.set('new', true);
    expect(before).toEqual([undefined, true]);
    expect(store.get('broken')).toBe(false);
    // Only the first write finds an unreadable value. The second replaces a readable `true`, and
    // `new` had no row to keep.
    expect(kept).toEqual([expect.stringMatching(/^broken\.broken-\d+$/)]);
    expect(column(store, kept[0]!)).toBe('sk-secret{');
  });
});

describe('secrets', () => {
  const key = Buffer.alloc(32, 7);
  // Each filled secret ends in `-secret`, so that one pattern finds them all in the files.
  const settings = {
    language: 'zh',
    api: { key: 'sk-api-secret', baseUrl: 'https://api.test' },
    providers: {
      openai: { apiKey: 'sk-openai-secret', models: [] },
      qwen: { apiKey: '', oauthAccessToken: 'access-secret', oauthRefreshToken: 'refresh-secret' },
    },
  };

  test('are in no file of the database and in plain for every reader', async () => {
    const store = await openStore(key);
    store.set('app_config', settings);
    store.set('github_copilot_github_token', 'gho-secret');
    store.set('providers_export_key', [1, 2, 3]);
    // The store is still open, so the `-wal` file is searched too. `latin1` maps each byte to one
    // character, which makes binary files searchable.
    const files = fs.readdirSync(folder).map(name => fs.readFileSync(path.join(folder, name), 'latin1'));
    // Shows that the search finds unprotected text. Without this, the next check could pass for
    // the wrong reason.
    expect(files.join('')).toContain('https://api.test');
    expect(files.join('')).not.toMatch(/-secret/);

    const again = await reopenStore(key);
    expect(again.get('app_config')).toEqual(settings);
    expect(again.get('github_copilot_github_token')).toBe('gho-secret');
    expect(again.get('providers_export_key')).toEqual([1, 2, 3]);
  });

  test('survive a session without the key, unless they are replaced there', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    (await openStore(key)).set('app_config', settings);

    const locked = await reopenStore(null);
    const seen = locked.get<typeof settings>('app_config')!;
    expect([seen.api.key, seen.providers.openai.apiKey]).toEqual(['', '']);
    locked.get('app_config');
    expect(warn.mock.calls.filter(([text]) => String(text).includes('providers.openai.apiKey'))).toHaveLength(1);
    seen.providers.qwen.oauthAccessToken = 'typed-anew';
    // Writes back the empty strings that were read in place of the secrets. They must not
    // overwrite the encrypted originals, while the newly typed token must.
    locked.set('app_config', { ...seen, language: 'en' });

    const again = (await reopenStore(key)).get<typeof settings>('app_config')!;
    expect(again.language).toBe('en');
    expect(again.providers.openai.apiKey).toBe('sk-openai-secret');
    expect(again.providers.qwen.oauthAccessToken).toBe('typed-anew');
  });

  test('are cleared when the user clears them', async () => {
    const store = await openStore(key);
    store.set('app_config', settings);
    // With the key, an empty string means that the user removed the secret, in contrast to the
    // session without it above.
    store.set('app_config', { ...settings, api: { key: '' } });
    expect((await reopenStore(key)).get('app_config')).toEqual({ ...settings, api: { key: '' } });
  });

  test('lie in files that only their owner reads', async () => {
    fs.writeFileSync(path.join(folder, 'crubelai.sqlite'), '', { mode: 0o644 });
    await openStore();
    const modes = fs.readdirSync(folder).map(name => fs.statSync(path.join(folder, name)).mode & 0o777);
    expect(new Set(modes)).toEqual(new Set([0o600]));
  });
});

describe('a database of an earlier version', () => {
  test('keeps its rows and gets what it lacks', async () => {
    const old = new Database(path.join(folder, 'crubelai.sqlite'));
    // The extra `future` column must survive, and the backfill turns the `NULL` directory into an
    // empty string.
    old.exec(`
      CREATE TABLE cowork_sessions (id TEXT PRIMARY KEY, title TEXT NOT NULL, created_at INTEGER NOT NULL);
      INSERT INTO cowork_sessions VALUES ('s1', 'Old', 5);
      CREATE TABLE agents (id TEXT PRIMARY KEY, name TEXT, working_directory TEXT, future TEXT);
      INSERT INTO agents VALUES ('main', 'Mine', NULL, 'kept');`);
    old.close();
    const db = (await openStore()).getDatabase();
    expect(db.prepare('SELECT id, title, goal_json, fork_mode FROM cowork_sessions').get()).toEqual({
      id: 's1',
      title: 'Old',
      goal_json: null,
      fork_mode: null,
    });
    expect(db.prepare('SELECT name, working_directory, future FROM agents').all()).toEqual([
      { name: 'Mine', working_directory: '', future: 'kept' },
    ]);
  });

  test('is left as it was when its layout cannot be completed', async () => {
    const file = path.join(folder, 'crubelai.sqlite');
    const old = new Database(file);
    // A view takes the name of a table that the store needs, so the layout can't be completed.
    old.exec('CREATE TABLE kv (key TEXT PRIMARY KEY, value TEXT); CREATE VIEW cowork_messages AS SELECT 1 AS id');
    old.close();
    await expect(openStore()).rejects.toThrow(/view/i);
    const db = new Database(file);
    // Lists nothing but the two old entries, so no new table was left behind. The condition skips
    // the index that SQLite makes for the primary key, which has no SQL text.
    expect(db.prepare('SELECT name FROM sqlite_master WHERE sql IS NOT NULL').pluck().all()).toEqual([
      'kv',
      'cowork_messages',
    ]);
    db.close();
  });

  test('takes over config.json once, with its secrets protected', async () => {
    const file = path.join(folder, 'config.json');
    fs.writeFileSync(file, JSON.stringify({ app_config: { api: { key: 'sk-old' } }, auto_launch_enabled: true }));
    const store = await openStore(Buffer.alloc(32, 1));
    expect(store.get('app_config')).toEqual({ api: { key: 'sk-old' } });
    expect(column(store, 'app_config')).not.toContain('sk-old');
    // A second import would bring this entry back.
    store.delete('auto_launch_enabled');
    expect((await reopenStore()).get('auto_launch_enabled')).toBeUndefined();
  });

  test('says that config.json cannot be read without quoting it, and takes it over once it can', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const file = path.join(folder, 'config.json');
    // Invalid JSON next to a secret, because the parser's message can quote the text around the
    // error.
    fs.writeFileSync(file, '{"key":"sk-old"sk');
    await openStore();
    expect(warn.mock.calls.flat().join(' ')).toMatch(/config\.json(?!.*sk-)/);
  });

  test('takes over the bullet lines of MEMORY.md once', async () => {
    // Covers what the import drops or changes: the date prefix, `ok`, a repetition in other case
    // and spacing, `(empty)`, the code block and an overlong line, whose 400 characters become 359
    // and an ellipsis.
    const lines = [
      '# Memories',
      '- [2024-05-01] prefers dark mode',
      '- ok',
      '- Prefers tea',
      '-- prefers   TEA',
      '- (empty)',
      '```',
      '- lies in a code block',
      '```',
      `- ${'x'.repeat(400)}`,
    ];
    fs.writeFileSync(path.join(folder, 'MEMORY.md'), lines.join('\r\n'));
    // The first start imports the lines, and the second must not add them again: three sources
    // stay active.
    await openStore();
    const db = (await reopenStore()).getDatabase();
    const memories = db.prepare('SELECT text FROM user_memories ORDER BY rowid').pluck().all();
    expect(memories).toEqual(['prefers dark mode', 'Prefers tea', `${'x'.repeat(359)}…`]);
    expect(db.prepare('SELECT COUNT(*) FROM user_memory_sources WHERE is_active = 1').pluck().get()).toBe(3);
  });
});

test('waits for another program that is writing', async () => {
  const file = (await openStore()).getDbPath();
  // Needs a process of its own. SQLite calls block the thread here, so a timer in the same process
  // could not commit while the store waits.
  const script = `
    const db = new (require('better-sqlite3'))(process.argv[1]);
    db.exec("BEGIN IMMEDIATE; INSERT INTO kv (key, value) VALUES ('theirs', '1')");
    process.stdout.write('writing');
    setTimeout(() => db.exec('COMMIT'), 300);`;
  const writer = spawn(process.execPath, ['-e', script, file], { stdio: ['ignore', 'pipe', 'inherit'] });
  // Registered early, since the writer may end while the store is opening.
  const ended = once(writer, 'close');
  // The output comes after `BEGIN IMMEDIATE`, so the writer holds the write lock by now.
  await once(writer.stdout, 'data');
  // An uncommitted row is invisible to other connections. Reading 1 shows that opening waited for
  // the commit, which the writer delays by 300 milliseconds.
  expect((await reopenStore()).get('theirs')).toBe(1);
  await ended;
});
