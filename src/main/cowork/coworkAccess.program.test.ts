/*
 * Runs the conversation store on database files in a temporary folder, to see what it makes of a
 * killed process, an older schema, missing texts and a database closed to writes. A test that
 * needs damaged or old data prepares it by a child process or by plain SQL, and only then asks for
 * the cowork store and reads through it. The opened database is shared with the cleanup, which
 * closes it before the folder goes.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { createProtector } from '@main/storage/protector';
import { SqliteStore } from '@main/storage/sqliteStore';
import Database from 'better-sqlite3';
import { build } from 'esbuild';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createCoworkAccess } from './coworkAccess';

let folder: string;
/**
 * Kept outside the tests so that the cleanup can close it; it stays `undefined` if a test fails
 * before opening one.
 */
let store: SqliteStore | undefined;

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'cowork-'));
});
afterEach(() => {
  // Closed first, because Windows does not delete a file that is still open. The removal takes a
  // link to `node_modules` as a link and leaves its target alone.
  store?.close();
  store = undefined;
  fs.rmSync(folder, { recursive: true, force: true });
});

/**
 * The temporary folder also serves as home, so the default project directory lies inside it and
 * not in the home of whoever runs the tests.
 */
async function openCowork() {
  const protector = createProtector(null);
  store = await SqliteStore.create(folder, protector, folder);
  return createCoworkAccess(store, protector, { app: process.cwd(), home: folder });
}

/** Writes an answer word by word, as a run does, and tells each word that it has written. */
const STREAMING_RUN = `
  import { createProtector, SqliteStore } from '@main/storage';
  import { createCoworkAccess } from '@main/cowork/coworkAccess';
  const folder = process.argv[2]!;
  const store = await SqliteStore.create(folder, createProtector(null), folder);
  const cowork = createCoworkAccess(store, createProtector(null), { app: folder, home: folder }).getCoworkStore();
  const { id } = cowork.createSession('Talk', folder);
  cowork.updateSession(id, { status: 'running' });
  const answer = cowork.addMessage(id, { type: 'assistant', content: '', metadata: { isStreaming: true, model: 'm' } });
  let content = '';
  setInterval(() => {
    content += 'word ';
    cowork.updateMessage(id, answer.id, { content });
    process.stdout.write('.');
  }, 1);
`;

test('finds the answer of a killed run as it was last written, and its session at rest', async () => {
  const program = path.join(folder, 'run.mjs');
  // The child is a plain Node process that knows nothing of the path aliases, so the program is
  // bundled into one file. Packages stay outside, as the native part of `better-sqlite3` cannot be
  // bundled into it.
  await build({
    stdin: { contents: STREAMING_RUN, resolveDir: process.cwd(), loader: 'ts' },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  // Node searches for packages from the program's own folder upwards, and would not find them from
  // the temporary folder without this link.
  fs.symlinkSync(path.resolve('node_modules'), path.join(folder, 'node_modules'));
  const run = spawn(process.execPath, [program, folder], { stdio: ['ignore', 'pipe', 'inherit'] });
  let written = 0;
  run.stdout.on('data', dots => {
    // Each dot is one byte and stands for one finished update. A chunk can hold several dots, so
    // lengths are added and not events.
    written += dots.length;
    // `SIGKILL` cannot be caught, so the run has no chance to finish its answer or its session.
    if (written > 20) run.kill('SIGKILL');
  });
  // `close` comes after the output has ended, so dots still in the pipe are counted; `exit` could
  // come before them.
  await once(run, 'close');

  const cowork = (await openCowork()).getCoworkStore();
  const [session] = cowork.listSessions();
  const [answer] = cowork.getSessionMessages(session!.id);
  expect(session?.status).toBe('idle');
  expect(answer?.metadata).toEqual({ isStreaming: false, model: 'm', isFinal: true });
  // `'word word '` splits into three parts and so counts as two words. There may be more words
  // than dots, since the kill can fall between an update and its dot.
  expect(answer!.content.split('word ').length - 1).toBeGreaterThanOrEqual(written);
});

test('lists and forks the sessions of a database from before forks and goals', async () => {
  const old = new Database(path.join(folder, 'crubelai.sqlite'));
  // The tables are made before the store opens the file, so it meets them in their old form and
  // has to bring them up to date.
  old.exec(`
    CREATE TABLE cowork_sessions (id TEXT PRIMARY KEY, title TEXT NOT NULL, claude_session_id TEXT, status TEXT NOT NULL,
      pinned INTEGER NOT NULL DEFAULT 0, cwd TEXT NOT NULL, system_prompt TEXT NOT NULL, execution_mode TEXT,
      created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
    CREATE TABLE cowork_messages (id TEXT PRIMARY KEY, session_id TEXT NOT NULL, type TEXT NOT NULL,
      content TEXT NOT NULL, metadata TEXT, created_at INTEGER NOT NULL);
    INSERT INTO cowork_sessions VALUES ('s', 'Old talk', NULL, 'running', 0, '/w', '', NULL, 1, 1);
    INSERT INTO cowork_messages VALUES ('m', 's', 'user', 'hello', NULL, 1);`);
  old.close();
  const cowork = (await openCowork()).getCoworkStore();
  // The interrupted session comes to rest, but its time stays 1: the repair does not count as
  // activity.
  expect(cowork.listSessions()).toMatchObject([{ id: 's', title: 'Old talk', status: 'idle', updatedAt: 1 }]);
  // Shows that the old message table takes new rows, which the fork below then copies in order
  // after the old one.
  cowork.addMessage('s', { type: 'assistant', content: 'welcome back' });
  const fork = cowork.forkSession({ sourceSessionId: 's' });
  expect(fork.title).toBe('Old talk (fork)');
  expect(fork.messages.map(message => message.content)).toEqual(['hello', 'welcome back']);
});

test('works where the agent does, else where the settings say', async () => {
  const access = await openCowork();
  access.getCoworkStore().createAgent({ name: 'Scout', workingDirectory: ' /scout ' });
  // Three cases: an agent with a directory of its own, an id that nobody has, and no id at all.
  // The last two fall back to the directory from the settings.
  const places = ['scout', 'unknown', undefined].map(id => access.resolveAgentDefaultWorkingDirectory(id));
  const project = path.join(folder, 'crubelai', 'project');
  expect(places).toEqual(['/scout', project, project]);
  expect(access.getCoworkStore()).toBe(access.getCoworkStore());
  expect(access.getCoworkStore().getConfig().systemPrompt).toContain('## Working Directory');
});

test('opens conversations whose texts are missing, whatever has become of the memories', async () => {
  const access = await openCowork();
  const db = store!.getDatabase();
  // `u` is added while the table of sources exists and `v` after it has been renamed away, so the
  // memories must be listed without that table.
  db.exec(`
    INSERT INTO cowork_sessions (id, title, status, cwd, system_prompt) VALUES ('s', NULL, NULL, NULL, NULL);
    INSERT INTO cowork_messages (id, session_id, type, content) VALUES ('m', 's', 'user', NULL);
    INSERT INTO user_memories (id, text) VALUES ('u', NULL);
    ALTER TABLE user_memory_sources RENAME TO lost;
    INSERT INTO user_memories (id, text) VALUES ('v', 'run git status');`);
  // Asked for only now, so that the store meets the damaged rows from its first read.
  const cowork = access.getCoworkStore();
  expect(cowork.listSessions()).toMatchObject([{ id: 's', title: '', status: 'idle' }]);
  expect(cowork.getSession('s')).toMatchObject({ title: '', status: 'idle', cwd: '', messages: [{ content: '' }] });
  expect(cowork.listUserMemories().map(memory => memory.text)).toEqual(['run git status', '']);
});

test('reads the conversations of a database that takes no writes', async () => {
  const access = await openCowork();
  // `query_only` makes SQLite refuse writes on this connection, so it has to follow the insert.
  store!.getDatabase().exec(`
    INSERT INTO cowork_sessions (id, title, status) VALUES ('s', 'Cut off', 'running');
    PRAGMA query_only = ON;`);
  // The status is left out of the comparison, because storing a new one would be a write.
  expect(access.getCoworkStore().listSessions()).toMatchObject([{ title: 'Cut off' }]);
});
