/*
 * Tests memory through a running runtime: searching notes, repairing the index, embeddings,
 * dreaming, and notes kept when a conversation is shortened. A scripted model gives its turns in
 * order, one per request, so the position of a request tells what it must contain: a run with a
 * search takes two, and the second carries the search result. Files are written straight into the
 * workspace, as a user would do it, and the results are read from there or from the requests. The
 * tests share the variable `runtime`, which is stopped after each.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { sessionKey, startRuntime, type TestRuntime } from '@support/runtime';
import type { ScriptedRequest } from '@support/scriptedModel';
import { until } from '@support/until';
import Database from 'better-sqlite3';
import { afterEach, expect, test } from 'vitest';
import { dayOf } from './files';

let runtime: TestRuntime;
// The optional call covers a test that failed before its runtime had started.
afterEach(() => runtime?.stop());

const workspace = () => join(runtime.home, 'workspace');
const write = (files: Record<string, string>) => {
  mkdirSync(join(workspace(), 'memory'), { recursive: true });
  for (const [name, text] of Object.entries(files)) writeFileSync(join(workspace(), name), text);
};
const read = (name: string) => readFileSync(join(workspace(), name), 'utf8');
/**
 * Notes are dated relative to now, because dreaming looks at their age.
 */
const daysAgo = (days: number) => dayOf(new Date(Date.now() - days * 24 * 3_600_000));
const search = (query: string) => ({ tool: 'memory_search', input: { query } });
const toolsOf = ({ body }: ScriptedRequest) => (body.tools ?? []).map((tool: any) => tool.function.name);
const lastText = ({ body }: ScriptedRequest) => String(body.messages.at(-1).content);

test('finds what was noted weeks ago by a word of two characters, and nothing while memory is off', async () => {
  runtime = await startRuntime([search('周报发给谁？'), 'To Wang.', search('deploy window'), 'Friday.', 'I cannot.']);
  write({
    'MEMORY.md': '- 用户喜欢喝茶\n',
    [`memory/${daysAgo(21)}.md`]: '## 工作\n\n- 周报每周五发给王经理\n- 午饭吃了面\n',
    [`memory/${daysAgo(2)}.md`]: 'Deploys happen\non Fridays only.\n\n```\nthe deploy window opens at nine\n```\n',
  });
  await runtime.run('周报？');
  const found = lastText(runtime.model.requests[1]!);
  expect(found).toMatch(/memory\/[\d-]+\.md:3-3 \(工作\)\n- 周报每周五发给王经理/);
  expect(found).not.toContain('午饭');
  await runtime.run('When?');
  // The code block holds both words of the query, the paragraph just the first, so the block must
  // be ranked higher although it stands later in the file.
  expect(lastText(runtime.model.requests[3]!)).toMatch(/:4-6\n```\nthe deploy window[\s\S]*:1-2\nDeploys happen/);

  // Written while the runtime is running: the switch has to work from the next run, without a
  // restart.
  writeFileSync(join(runtime.stateDir, 'memory/off'), '');
  await runtime.run('And now?');
  const last = runtime.model.requests.at(-1)!;
  expect(toolsOf(last)).not.toContain('memory_search');
  expect(last.body.messages[0].content).not.toContain('喜欢喝茶');
  expect(last.body.messages[0].content).toContain('switched memory off');
});

/**
 * Opened read-only, so that looking at the index cannot create or change it.
 */
const metaOf = (file: string) => {
  const db = new Database(file, { readonly: true });
  const value = db.prepare("SELECT value FROM meta WHERE key = 'memory_index_meta_v1'").pluck().get() as string;
  db.close();
  return JSON.parse(value);
};

test('makes a damaged index anew, and all of them on command', async () => {
  runtime = await startRuntime([search('tea'), 'Yes.']);
  write({ [`memory/${daysAgo(1)}.md`]: '- Likes tea\n' });
  const index = join(runtime.stateDir, 'memory/main.sqlite');
  mkdirSync(join(runtime.stateDir, 'memory'));
  // SQLite does not accept this as a database. The search must still answer, from an index made
  // anew out of the notes.
  writeFileSync(index, 'this is no database, but long enough to be taken for one'.repeat(100));
  await runtime.run('Tea?');
  expect(lastText(runtime.model.requests[1]!)).toContain('Likes tea');

  // With the file gone, the metadata read below can only come from the command.
  rmSync(index);
  const env = { ...process.env, OPENCLAW_HOME: runtime.home, OPENCLAW_STATE_DIR: runtime.stateDir };
  const tool = join(import.meta.dirname, '../../../vendor/openclaw-runtime/current/openclaw.mjs');
  // Throws if the command exits with an error, which fails the test.
  execFileSync(process.execPath, [tool, 'memory', 'index', '--force'], {
    env: { ...env, OPENCLAW_CONFIG_PATH: runtime.configPath },
  });
  // No embeddings are configured here, so the index must say that it holds words alone.
  expect(metaOf(index)).toEqual({ model: 'fts-only', provider: 'none', ftsTokenizer: 'trigram' });
});

/** Vectors that only know whether a text is about drinks. */
async function startEmbeddings() {
  // Shared with the test, which switches `working` off and reads `asked` while the server runs.
  const service = { asked: 0, working: true };
  const server = createServer(async (request, response) => {
    service.asked++;
    let body = '';
    for await (const chunk of request) body += chunk;
    const { input } = JSON.parse(body) as { input: string[] };
    if (!service.working) return void response.writeHead(401).end('{}');
    // Texts about drinks and all others get vectors at right angles, so their similarity is either
    // 1 or 0.
    const data = input.map(text => ({ embedding: /tea|drink|coffee/i.test(text) ? [1, 0] : [0, 1] }));
    response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify({ data }));
  });
  // Port 0 lets the system pick a free one.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  return { service, server, baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1` };
}

test('finds by meaning with embeddings, and by words alone once their service is gone', async () => {
  const { service, server, baseUrl } = await startEmbeddings();
  const memorySearch = {
    provider: 'openai',
    model: 'small',
    remote: { baseUrl },
    query: { hybrid: { vectorWeight: 0.7 } },
  };
  runtime = await startRuntime([search('drink'), 'Tea.', search('drink'), 'No idea.', search('walks'), 'Walks.'], {
    config: { agents: { defaults: { memorySearch } } },
  });
  write({ [`memory/${daysAgo(1)}.md`]: '- Likes tea\n- Walks to work\n' });
  await runtime.run('What?');
  // "drink" shares no word with the note, so the vectors alone can find it. The end of the pattern
  // makes sure that the walks are not listed after it.
  expect(lastText(runtime.model.requests[1]!)).toMatch(/Likes tea$/);
  service.working = false;
  await runtime.run('What?');
  // The 401 makes the search fall back to words, and no note contains "drink".
  expect(lastText(runtime.model.requests[3]!)).toBe('Nothing of that is written down.');
  const { asked } = service;
  await runtime.run('What?');
  expect(lastText(runtime.model.requests[5]!)).toContain('Walks to work');
  // After a failure the service is left alone for ten minutes, so this search must not have asked
  // it again.
  expect(service.asked).toBe(asked);
  expect(runtime.output).toContain('searching by words alone: status 401');
  server.close();
});

test('settles notes into lasting memory once, and never brings back what was deleted', async () => {
  // The words before the JSON must be tolerated. The sentence is inserted as it stands, so `\\n`
  // in a call below is parsed as a line break.
  const answer = (notes: number[], sentence: string) =>
    `Here:\n{"remember": [{"notes": ${JSON.stringify(notes)}, "sentence": "${sentence}"}], "diary": "Quiet days."}`;
  const config = {
    plugins: {
      entries: { 'memory-core': { enabled: true, config: { dreaming: { enabled: true, frequency: '* * * * *' } } } },
    },
  };
  runtime = await startRuntime([answer([1], '- Drinks tea\\n# every day'), answer([1, 2], 'Lives in Ulm')], { config });
  write({
    'MEMORY.md': '# Memory\n\n- Is called Ada\n\n## Later\n\n- Buy a house\n',
    [`memory/${daysAgo(2)}.md`]: '- Drinks tea every day.\n- Saw a film\n',
    [`memory/${daysAgo(1)}.md`]: '- drinks tea every day\n',
  });
  // Sets the last sweep back by a day, so that a moment of the schedule, which has one every
  // minute, has passed since then.
  const sweepAgain = () =>
    runtime.crashAndRestart(() => {
      const file = join(runtime.stateDir, 'memory/main.dreams.json');
      const record = JSON.parse(readFileSync(file, 'utf8'));
      writeFileSync(file, JSON.stringify({ ...record, lastSweepAt: Date.now() - 24 * 3_600_000 }));
    });
  // The notes must be older than the last moment.
  const twoDaysAgo = new Date(Date.now() - 2 * 24 * 3_600_000);
  await runtime.crashAndRestart(() => utimesSync(join(workspace(), `memory/${daysAgo(2)}.md`), twoDaysAgo, twoDaysAgo));
  await until(() => runtime.output.includes('are settled'), 'the sweep');
  // The list marker, the line break and the `#` of the answer must not create a second item or a
  // heading.
  expect(read('MEMORY.md')).toBe(
    '# Memory\n\n- Is called Ada\n\n## Later\n\n- Buy a house\n\n## Learnt from notes\n\n- Drinks tea # every day\n',
  );
  expect(read('DREAMS.md')).toMatch(
    /<!-- dreams:start -->\n\*[\d-]+\*\n\nQuiet days\.\n\n- Drinks tea[\s\S]*<!-- dreams:end -->/,
  );
  const { dreaming } = await runtime.request('doctor.memory.status', {});
  // Both tea notes have the same key, because case and punctuation do not count, and are settled
  // together. The film is what still waits.
  expect(dreaming).toMatchObject({ enabled: true, shortTermCount: 1, promotedToday: 1, promotedTotal: 1 });
  // `dailyCount` is the number of days beyond the first, so two days give 1.
  expect(dreaming.promotedEntries[0]).toMatchObject({ groundedCount: 2, dailyCount: 1 });
  expect((await runtime.request('doctor.memory.dreamDiary', {})).content).toBe(read('DREAMS.md'));

  // Removes the learnt entry as a user would, while the tea notes stay on disk. The note about Ulm
  // is new, without which the model would not be asked again.
  write({ 'MEMORY.md': '- Is called Ada\n', [`memory/${daysAgo(0)}.md`]: '- Moved to Ulm\n' });
  // Otherwise the message of the first sweep would end the wait below at once.
  runtime.output = '';
  await sweepAgain();
  await until(() => runtime.output.includes('are settled'), 'the sweep');
  expect(runtime.model.requests).toHaveLength(2);
  // Tea may appear neither among the notes, where it is settled, nor in the memory, where it was
  // deleted.
  expect(lastText(runtime.model.requests[1]!)).not.toMatch(/tea/i);
  expect(read('MEMORY.md')).toBe('- Is called Ada\n\n## Learnt from notes\n\n- Lives in Ulm\n');
}, 60_000);

test('keeps what should outlast a conversation when that is shortened', async () => {
  // Each time the model refuses with this error, the next turn is the summary and the one after it
  // answers the repeated request.
  const full = { status: 400, message: 'prompt is too long' };
  // What follows the `===` goes to today's notes, without its list markers, and not into the
  // summary.
  const summary = 'Task: greet.\n\n===\n- Prefers tea to coffee\n\n2. Works in Ulm';
  runtime = await startRuntime(['One.', full, summary, 'Two.', 'Long.', full, 'Task: greet.', 'Three.'], {
    model: { contextWindow: 20_000 },
  });
  await runtime.run(`Remember this: ${'x'.repeat(12_000)}`);
  await runtime.run('Go on.');
  const today = `memory/${daysAgo(0)}.md`;
  expect(read(today)).toBe('- Prefers tea to coffee\n- Works in Ulm\n');
  const { checkpoints } = await runtime.request('sessions.compaction.list', { key: sessionKey });
  // The checkpoint keeps just the part before the `===`.
  expect(checkpoints.map(each => each.summary)).toEqual(['Task: greet.']);

  mkdirSync(join(runtime.stateDir, 'memory'), { recursive: true });
  writeFileSync(join(runtime.stateDir, 'memory/off'), '');
  await runtime.run('x'.repeat(12_000));
  await runtime.run('Go on.');
  const asked = runtime.model.requests.filter(request => lastText(request).includes('Write the hand-over'));
  // Both conversations are shortened, but with memory off the model is not asked for anything that
  // should last.
  expect(asked.map(request => lastText(request).includes('outlast this task'))).toEqual([true, false]);
});
