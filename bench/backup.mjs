// A backup of 1 GB in 20,000 files against `tar czf` of the same files, and how long the main process stands still
// meanwhile.
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { compare, mark } from './support/compare.mjs';
import { longestPause } from './support/pause.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const { DataMigration, SqliteStore } = await loadSources(`
  export { DataMigration } from '@main/storage/migration/dataMigration';
  export { SqliteStore } from '@main/storage/sqliteStore';
`);
const print = console.log;
// Drops lines that begin with `[`, such as `[Store] ready`, and passes the others on. It calls the
// `print` kept above, since calling console.log from here would recurse.
for (const method of ['log', 'info', 'debug']) {
  console[method] = (text, ...more) => String(text).startsWith('[') || print(text, ...more);
}

const FILES = 20_000;
/**
 * 20,000 files of 45,000 bytes make 900 MB; 50,000 messages of 2,000 characters in the database
 * add the other 100 MB.
 */
const FILE_BYTES = 45_000;
const MESSAGES = 50_000;
/**
 * The slice skips the leading `0.` and ends at position 4 to 11, which gives words of two to nine
 * characters. Drawing text from a fixed list repeats words, so gzip finds something to compress.
 */
const WORDS = Array.from({ length: 5_000 }, () =>
  Math.random()
    .toString(36)
    .slice(2, 4 + Math.random() * 8),
);

/**
 * Ends with the word that reaches the length, so a text may be a few characters longer than asked.
 */
function text(length) {
  let words = '';
  while (words.length < length) words += `${WORDS[Math.floor(Math.random() * WORDS.length)]} `;
  return words;
}

const folder = temporaryFolder();
const userData = join(folder, 'data');
const sessions = join(userData, 'openclaw/state/agents/main/sessions');
mkdirSync(sessions, { recursive: true });
for (let index = 0; index < FILES; index++) writeFileSync(join(sessions, `${index}.jsonl`), text(FILE_BYTES));

const store = await SqliteStore.create(userData);
const insert = store.getDatabase().prepare('INSERT INTO cowork_messages (id, session_id, content) VALUES (?, ?, ?)');
// One transaction for all rows, because a commit for each of 50,000 would make the setup very
// slow. `index % 500` spreads them over 500 sessions of 100 messages.
store.getDatabase().transaction(() => {
  for (let index = 0; index < MESSAGES; index++) insert.run(`m${index}`, `s${index % 500}`, text(2_000));
})();

const migration = new DataMigration({ userData, appData: folder, app: process.cwd() });
let longest = 0;
await compare({
  name: 'backup of 1 GB in 20,000 files',
  limit: 2.5,
  rounds: 1,
  async ours() {
    const started = performance.now();
    // The pause is taken during the same run that is timed, and kept outside compare because it is
    // reported as a figure of its own.
    const pause = await longestPause(() => migration.backUp(store, join(folder, 'ours.tar.gz')));
    longest = Math.max(longest, pause);
    return performance.now() - started;
  },
  async bare() {
    const started = performance.now();
    execFileSync('tar', ['czf', join(folder, 'bare.tar.gz'), '-C', folder, 'data']);
    return performance.now() - started;
  },
});
/**
 * Even an idle process shows some pause. Ten seconds of sleep give that base, which is then
 * subtracted: 12 ms during the backup and 4 ms idle are reported as 8 ms.
 */
const idle = await longestPause(() => sleep(10_000));
mark('longest pause of the main process meanwhile, more than idle', longest - idle, { unit: 'ms', most: 50 });
await migration.dispose();
store.close();
