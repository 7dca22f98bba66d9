// Agents with helpers and notes: how soon a helper begins, what following helpers costs, how fast notes are searched.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { engineOf, hideProgramLog, openDatabase } from './support/adapter.mjs';
import { compare, timed } from './support/compare.mjs';
import { startRuntime } from './support/runtime.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

/**
 * Compares three things in turn: the delay from a tool call to the helper's first model request,
 * starting and searching with a folder of notes, and the processor time of a turn that has
 * helpers. Each measurement hands compare the program's way as ours and a baseline as bare. Each
 * also starts its own model and gateways and closes them before it returns, so that none of them
 * runs on into the next.
 */
const sources = await loadSources(`
  export { startScriptedModel } from '@support/scriptedModel';
  export { CoworkStore } from '@main/cowork';
  export { OpenClawRuntimeAdapter } from '@main/turns/runtimeAdapter';
  export { ensureSchema } from '@main/storage';
  export { MemoryIndex } from '@runtime/memory/MemoryIndex';
  export { searchMemory } from '@runtime/memory/search';
  export { SubagentMessageStore, SubagentRunStore } from '@main/sync';
`);

hideProgramLog();

async function measureSpawn() {
  const model = await sources.startScriptedModel();
  const runtime = await startRuntime(model.url);
  await runtime.client.request('sessions.subscribe', {});
  const task = 'Count the words of this sentence.';
  await compare({
    name: 'helper to its first request',
    limit: 1.2,
    rounds: 21,
    async ours() {
      let asked = 0;
      let reached = 0;
      // The helper's first request and the parent's next one may come in either order. The same
      // function is therefore queued for both and tells them apart by the text of the first
      // message; only the helper's request sets the time.
      const answers = ({ body }) => {
        if (!body.messages[0].content.includes('You work as a helper')) return 'I wait.';
        reached = performance.now();
        return 'Six.';
      };
      model.play({ tool: 'sessions_spawn', input: { task } }, answers, answers, 'Done.');
      // Listening begins before the prompt is sent, so the event cannot be missed. The clock
      // starts with the tool call, which leaves the parent's own first request out of the result.
      const begun = runtime.heard(({ payload }) => payload?.stream === 'tool' && payload.data.phase === 'start');
      begun.then(() => {
        asked = performance.now();
      });
      // The helper's session may report a chat event as well. Its key contains ':subagent:', and
      // without this condition it could end the round too early.
      const over = runtime.heard(
        ({ event, payload }) => event === 'chat' && !payload.sessionKey.includes(':subagent:'),
      );
      await runtime.send('Have it counted.');
      await over;
      return reached - asked;
    },
    // The baseline is a plain turn with the same task, timed from sending the prompt until the
    // model is asked.
    async bare() {
      let reached = 0;
      model.play(() => {
        reached = performance.now();
        return 'Six.';
      });
      const over = runtime.heard(({ event }) => event === 'chat');
      const asked = performance.now();
      await runtime.send(task);
      await over;
      return reached - asked;
    },
  });
  await runtime.stop();
  await model.stop();
}

async function measureFollowing() {
  // The model runs in a process of its own because process.cpuUsage counts the whole of this one.
  const model = fork('bench/support/helpersModel.mjs');
  const [url] = await once(model, 'message');
  const gateway = await startRuntime(url);
  const db = openDatabase(sources.ensureSchema);
  const store = new sources.CoworkStore(db);
  const runtime = new sources.OpenClawRuntimeAdapter(store, engineOf(gateway.connection), {
    appVersion: '1',
    subagentRuns: new sources.SubagentRunStore(db),
    subagentMessages: new sources.SubagentMessageStore(db),
    normalizeModelRef: reference => reference,
    bridge: { publish() {} },
  });
  // The other client of this process would count, too.
  gateway.client.stop();
  const cpuOf = async prompt => {
    const { id } = store.createSession('Bench', gateway.folder);
    const before = process.cpuUsage();
    // What comes after four seconds is another answer, which only the turn with helpers has.
    const turn = runtime.startSession(id, prompt);
    await new Promise(done => setTimeout(done, 4_000));
    // Given the earlier reading, cpuUsage returns the difference in microseconds: 250,000 of user
    // and 50,000 of system time become 300 ms.
    const { user, system } = process.cpuUsage(before);
    // The turn is stopped and awaited after the reading, so its end is not counted here and does
    // not reach into the next round.
    runtime.stopSession(id);
    await turn;
    return (user + system) / 1_000;
  };
  await compare({
    name: 'CPU for a turn with four helpers',
    limit: 1.3,
    rounds: 5,
    ours: () => cpuOf('Please hand on your work.'),
    bare: () => cpuOf('Please do your work.'),
  });
  runtime.disconnectGatewayClient();
  await gateway.stop();
  model.disconnect();
}

const NOTES = 20_000;
const PER_DAY = 50;
const words = 'project deadline customer invoice garden meeting server report family travel budget coffee'.split(' ');

const REST = 'It was said in passing, by somebody who knows the matter, and may be of use once more.';

/** Notes of 400 days. */
function writeNotes(workspace) {
  const folder = join(workspace, 'memory');
  mkdirSync(folder, { recursive: true });
  // Both words follow from the number, so each run writes the same notes. Note 5 takes words 35 %
  // 12 = 11 and 65 % 12 = 5, coffee and meeting.
  const note = at =>
    `- Note ${at} is about ${words[(at * 7) % words.length]} and ${words[(at * 13) % words.length]}. ${REST}\n`;
  for (let day = 0; day < NOTES / PER_DAY; day++) {
    // Date.UTC carries days past the end of a month: day 31 gives 2025-02-01, and the last one,
    // 399, gives 2026-02-04.
    const name = new Date(Date.UTC(2025, 0, 1 + day)).toISOString().slice(0, 10);
    // Numbers run on from file to file. Day 246 holds notes 12300 to 12349, among them the one the
    // query asks for.
    const notes = Array.from({ length: PER_DAY }, (_, index) => note(day * PER_DAY + index));
    writeFileSync(join(folder, `${name}.md`), notes.join(''));
  }
  return folder;
}

async function measureNotes() {
  const model = await sources.startScriptedModel();
  const [withNotes, without] = [temporaryFolder(), temporaryFolder()];
  const folder = writeNotes(join(withNotes, 'workspace'));

  // Stopping the runtime is not part of the time. All rounds of one side use the same home, so a
  // later start finds what an earlier one left there.
  const startTime = home => async () => {
    const started = performance.now();
    const runtime = await startRuntime(model.url, home);
    const time = performance.now() - started;
    await runtime.stop();
    return time;
  };
  await compare({
    name: `start with ${NOTES} notes`,
    limit: 1.02,
    rounds: 15,
    ours: startTime(withNotes),
    bare: startTime(without),
  });

  const workspace = join(withNotes, 'workspace');
  const query = 'Which note 12345 was about the garden?';
  const { signal } = new AbortController();
  await compare({
    name: `search of ${NOTES} notes`,
    limit: 0.5,
    rounds: 15,
    ours: () =>
      timed(async () => {
        const index = await sources.MemoryIndex.open(join(withNotes, 'state'), 'main', workspace);
        await sources.searchMemory(index, query, undefined, signal);
        index.close();
      }),
    bare: () =>
      timed(async () => {
        // The baseline reads each file anew and keeps the lines with at least one word of the
        // query. As 'note' is among these words, every note matches.
        const wanted = query.toLowerCase().match(/\w+/g);
        for (const name of readdirSync(folder)) {
          const lines = readFileSync(join(folder, name), 'utf8').toLowerCase().split('\n');
          lines.filter(line => wanted.some(word => line.includes(word)));
        }
      }),
  });
  await model.stop();
}

// These must not overlap: the last one reads the processor time of the whole process, and the
// others would suffer from shared load.
await measureSpawn();
await measureNotes();
await measureFollowing();
