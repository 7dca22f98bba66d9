// Whole runs of the built runtime: 50 calls of a tool against 50 plain posts, a stop against a plain kill.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { compare, median, timed } from './support/compare.mjs';
import { startRuntime } from './support/runtime.mjs';
import { loadSources } from './support/sources.mjs';

const { startScriptedModel } = await loadSources("export { startScriptedModel } from '@support/scriptedModel';");
const model = await startScriptedModel();
const runtime = await startRuntime(model.url);
writeFileSync(join(runtime.folder, 'file.txt'), 'some text\n'.repeat(50));

const READS = 50;
/**
 * Offsets 1 to 50 match the 50 lines of the file, so each call differs from the one before and
 * still finds text.
 */
const reads = Array.from({ length: READS }, (_, at) => ({ tool: 'read', input: { path: 'file.txt', offset: at + 1 } }));
let bodies = [];
await compare({
  name: `${READS} reads in one run`,
  limit: 2,
  async ours() {
    // Emptied in place, so that `bodies` holds the requests of this run alone.
    model.requests.length = 0;
    model.play(...reads, 'Done.');
    const final = runtime.heard(frame => frame.event === 'chat');
    const time = await timed(async () => {
      await runtime.send('Read them.');
      await final;
    });
    // What the runtime sent is kept as text, for `bare` to post again. `bare` therefore depends on
    // a run of `ours` before it: until then there is nothing to post.
    bodies = model.requests.map(request => JSON.stringify(request.body));
    return time;
  },
  async bare() {
    // The same script again, so each post meets the answer that the runtime got for it.
    model.play(...reads, 'Done.');
    return timed(async () => {
      for (const body of bodies) {
        const headers = { 'content-type': 'application/json' };
        await (await fetch(`${model.url}/chat/completions`, { method: 'POST', headers, body })).text();
      }
    });
  },
});

const MORE_MS = 20;
const stops = [];
const kills = [];
for (let round = 0; round < 7; round++) {
  model.play({ tool: 'exec', input: { command: 'echo begun; sleep 600' } });
  // The first update shows that the command is running; a stop sent earlier would measure
  // something else.
  const begun = runtime.heard(frame => frame.payload?.data?.phase === 'update');
  const sessionKey = await runtime.send('Wait.');
  await begun;
  const aborted = runtime.heard(frame => frame.payload?.state === 'aborted');
  stops.push(
    await timed(async () => {
      // Not awaited: the clock stops at the event that reports the run as aborted, not at the
      // reply to this request.
      runtime.client.request('chat.abort', { sessionKey });
      await aborted;
    }),
  );

  // `detached` makes bash the leader of a process group. The negative id below then reaches its
  // `sleep` too, which would otherwise hold the pipe open and delay "close" for ten minutes.
  const child = spawn('bash', ['-c', 'echo begun; sleep 600'], { detached: true, stdio: ['ignore', 'pipe', 'ignore'] });
  await once(child.stdout, 'data');
  kills.push(
    await timed(async () => {
      process.kill(-child.pid, 'SIGKILL');
      await once(child, 'close');
    }),
  );
}
/**
 * Medians, so one slow round among the seven does not decide. 31 ms against 14 gives 17, within
 * the 20 allowed.
 */
const more = median(stops) - median(kills);
console.log(
  `stop of a command: ${more.toFixed(1)} ms more than a kill (at most ${MORE_MS}): ${more <= MORE_MS ? 'ok' : 'TOO MUCH'}`,
);
// Sets the code without exiting, so the runtime and the model are still stopped below.
if (more > MORE_MS) process.exitCode = 1;

await runtime.stop();
await model.stop();
