// The stores on a database file, against statements prepared by hand for the one thing asked.
import { randomUUID } from 'node:crypto';
import { compare } from './support/compare.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

/**
 * Fills one database in a temporary folder, then times methods of the stores against hand-written
 * SQL on the same connection. The order matters: the long sessions are filled first and read
 * before `addMessage` makes them grow, and the 10,000 further sessions come just before the list
 * that needs them. Statements are prepared once, outside the timing, so the bare side pays only
 * for running them.
 */
const { CoworkStore, SqliteStore, createProtector, serializeForLog } = await loadSources(`
  export { CoworkStore } from '@main/cowork';
  export { createProtector, SqliteStore } from '@main/storage';
  export { serializeForLog } from '@main/ground/logSanitizer';
`);

const folder = temporaryFolder();
const settings = await SqliteStore.create(folder, createProtector(Buffer.alloc(32, 1)), folder);
const db = settings.getDatabase();
const store = new CoworkStore(db);

/** Mean time of one run, in microseconds. */
const each = (runs, run) => () => {
  const started = performance.now();
  for (let index = 0; index < runs; index++) run(index);
  // 50 runs in 20 ms give 20 × 1,000 / 50 = 400 µs each.
  return ((performance.now() - started) * 1_000) / runs;
};
const measure = (name, limit, runs, ours, bare) =>
  compare({ name, unit: 'µs', limit, rounds: 15, ours: each(runs, ours), bare: each(runs, bare) });

/**
 * Writes the rows directly instead of through `addMessage`, with `sequence` and `created_at`
 * rising together, so that both orders agree. Returns the session's id.
 */
function fillSession(count) {
  const { id } = store.createSession(`${count} messages`, folder);
  const insert = db.prepare(
    `INSERT INTO cowork_messages (id, session_id, type, content, metadata, created_at, sequence)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  );
  const sentences = 'A sentence about the work that was done and what is left of it. '.repeat(5);
  const texts = {
    user: `${sentences}\n${sentences}`,
    assistant: `## Done\n\n${sentences}\n\n- \`src/main.ts\` is **fixed**\n- see [the notes](notes.md)\n\n${sentences}`,
  };
  // One transaction for all rows; otherwise each insert would be a commit of its own, 100,000 of
  // them for the largest session.
  db.transaction(() => {
    for (let sequence = 1; sequence <= count; sequence++) {
      // Odd numbers are the user's, even ones the assistant's: 1,000 messages make 500 of each.
      const type = sequence % 2 ? 'user' : 'assistant';
      insert.run(
        randomUUID(),
        id,
        type,
        texts[type],
        '{"isFinal":true,"model":"m"}',
        1_700_000_000_000 + sequence,
        sequence,
      );
    }
  })();
  return id;
}

const small = fillSession(1_000);
const rail = fillSession(2_000);
const large = fillSession(100_000);

const readSession = db.prepare('SELECT * FROM cowork_sessions WHERE id = ?');
const count = db.prepare('SELECT COUNT(*) FROM cowork_messages WHERE session_id = ?').pluck();
/**
 * Messages without a sequence are ordered by their creation time instead; `rowid` settles what is
 * still equal.
 */
const all = db.prepare(
  'SELECT * FROM cowork_messages WHERE session_id = ? ORDER BY COALESCE(sequence, created_at), created_at, rowid',
);
/**
 * The same order backwards, so that the limit keeps the 30 newest rows; they come newest first.
 */
const newest = db.prepare(
  `SELECT * FROM cowork_messages WHERE session_id = ?
   ORDER BY COALESCE(sequence, created_at) DESC, created_at DESC, rowid DESC LIMIT 30`,
);
/**
 * Metadata is stored as JSON text, so the bare side parses it too and does not win by leaving rows
 * half read.
 */
const parse = rows => rows.map(row => ({ ...row, metadata: JSON.parse(row.metadata) }));

await measure(
  'getSession, all of 1,000 messages',
  1.25,
  50,
  () => store.getSession(small, 1_000),
  () => [readSession.get(small), count.get(small), parse(all.all(small))],
);
// No limit is passed here. The bare side counts the messages and reads only 30 of them, so a store
// that loaded the whole session would show at once.
await measure(
  'getSession, 100,000 messages',
  1.25,
  50,
  () => store.getSession(large),
  () => [count.get(large), newest.all(large)],
);

const message = { type: 'assistant', content: 'An answer.', metadata: { isStreaming: true } };
const insert = db.prepare(
  `INSERT INTO cowork_messages (id, session_id, type, content, metadata, created_at, sequence)
   VALUES (?, ?, 'assistant', 'An answer.', ?, ?, ?)`,
);
/**
 * Starts far above the 100,000 filled messages and rises with each insert, so the bare side never
 * repeats a number.
 */
let sequence = 10_000_000;
await measure(
  'addMessage to 100,000',
  1.3,
  1_000,
  () => store.addMessage(large, message),
  () => insert.run(randomUUID(), large, JSON.stringify(message.metadata), Date.now(), sequence++),
);

/**
 * Added only after the measurement of all 1,000 messages, which therefore still meets exactly that
 * many.
 */
const { id: streamed } = store.addMessage(small, message);
/**
 * Each text is padded to exactly 20,000 characters and begins with its own number, so two updates
 * in a row never write the same content.
 */
const texts = Array.from({ length: 500 }, (_, index) => `${index} `.padEnd(20_000, 'word '));
const update = db.prepare('UPDATE cowork_messages SET content = ? WHERE id = ? AND session_id = ?');
await measure(
  'updateMessage with 20 KB',
  1.2,
  // Many, so that each measurement meets as many checkpoints of the database as the next.
  5_000,
  index => store.updateMessage(small, streamed, { content: texts[index % texts.length] }),
  index => update.run(texts[index % texts.length], streamed, small),
);

/**
 * 17 characters × 250 make a prompt of 4,250 in each session. The bare query below does not select
 * it, so a list that loads prompts pays for them here.
 */
const prompt = 'Standing orders. '.repeat(250);
db.transaction(() => {
  for (let index = 0; index < 10_000; index++) store.createSession(`Session ${index}`, folder, prompt);
})();
/**
 * Pinned sessions come first, by pin order or, lacking one, by time. For the others the CASE gives
 * NULL, so the latest update decides.
 */
const page = db.prepare(
  `SELECT id, title, status, pinned, pin_order, agent_id, parent_session_id, forked_at, fork_mode, goal_json,
     created_at, updated_at
   FROM cowork_sessions ORDER BY COALESCE(pinned, 0) DESC,
     CASE WHEN pinned = 1 THEN COALESCE(pin_order, updated_at, created_at) END, updated_at DESC LIMIT 50`,
);
await measure(
  'first page of 10,000 sessions',
  1.2,
  10,
  () => store.listSessions(),
  () => page.all(),
);

/**
 * Takes at most 2,000 characters of each message, but the length of the whole.
 */
const railRows = db.prepare(
  `SELECT id, type, sequence, created_at, substr(content, 1, 2000), length(content) FROM cowork_messages
   WHERE session_id = ? ORDER BY COALESCE(sequence, created_at), created_at, rowid`,
);
await measure(
  'rail index of 2,000 messages',
  2.5,
  20,
  () => store.getSessionMessageRailIndex(rail),
  () => railRows.all(rail),
);

const provider = index => ({
  enabled: true,
  apiKey: `sk-${'k'.repeat(45)}${index}`,
  baseUrl: 'https://api.example.test/v1',
  apiFormat: 'openai',
  models: Array.from({ length: 6 }, (_, model) => ({
    id: `model-${model}`,
    name: `Model ${model}`,
    supportsImage: true,
  })),
});
/**
 * 28 providers with a key each and the one under `api` make the 29 keys of the measurement.
 */
const config = {
  language: 'en',
  api: { key: `sk-${'k'.repeat(48)}`, baseUrl: '' },
  providers: Object.fromEntries(Array.from({ length: 28 }, (_, index) => [`provider-${index}`, provider(index)])),
};
settings.set('app_config', config);
// The same value under a second name, which the bare side reads straight from the table and parses
// as plain JSON.
settings.set('plain_config', config);
const readValue = db.prepare('SELECT value FROM kv WHERE key = ?').pluck();
await measure(
  'settings with 29 sealed keys',
  2.5,
  500,
  () => settings.get('app_config'),
  () => JSON.parse(readValue.get('plain_config')),
);

/**
 * Five characters × 6,000,000 are the 30 MB. With a limit of 0.01, `serializeForLog` may take a
 * hundredth of the time of `JSON.stringify`, which leaves no room for walking through the whole
 * text.
 */
const record = { session: 'x', text: 'word '.repeat(6_000_000) };
await measure(
  'serializeForLog of 30 MB',
  0.01,
  3,
  () => serializeForLog(record),
  () => JSON.stringify(record),
);
settings.close();
