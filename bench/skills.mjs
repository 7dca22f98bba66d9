// Skills beside everything else: the main process while they are installed and scanned against an idle one, and the way
// of a prompt to the provider with and without them.
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer, request } from 'node:http';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { hideProgramLog } from './support/adapter.mjs';
import { compare, mark, median, timed } from './support/compare.mjs';
import { longestPause } from './support/pause.mjs';
import { startRuntime } from './support/runtime.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

/**
 * Three measurements run one after the other: two of the pauses that an installation causes in
 * this process, one of the delay that 200 skills add to a prompt. The pauses are read from a timer
 * that should fire every millisecond, and compared with the same timer while nothing happens. For
 * the prompts, two runtimes talk to one scripted model through a small proxy, which notes when a
 * request comes in.
 */
const { createSkillRoom, startScriptedModel } = await loadSources(`
  export { createSkillRoom } from '@support/skillRoom';
  export { startScriptedModel } from '@support/scriptedModel';
`);
hideProgramLog();

/**
 * Each round opens a new room, so that the skill is installed afresh and not found from the round
 * before.
 */
async function measurePauses(name, source) {
  const pauses = { ours: [], idle: [] };
  for (let round = 0; round < 5; round++) {
    const room = createSkillRoom();
    await sleep(200);
    let time = 0;
    pauses.ours.push(
      await longestPause(async () => {
        time = await timed(() => room.skills.downloadSkill(source));
      }),
    );
    // Idles for as long as the installation took, since a longer wait has more chances to meet a
    // pause that is not ours.
    pauses.idle.push(await longestPause(() => sleep(time)));
    await room.close();
  }
  // Medians of 62 ms and 12 ms give 50, which still passes.
  mark(`longest pause while ${name}, more than idle`, median(pauses.ours) - median(pauses.idle), {
    unit: 'ms',
    most: 50,
  });
}

async function measurePrompts() {
  const model = await startScriptedModel();
  const provider = await startDoor(model.url);
  const extra = temporaryFolder();
  for (let skill = 0; skill < 200; skill++) {
    mkdirSync(join(extra, `skill-${skill}`));
    const text = `---\nname: skill-${skill}\ndescription: Does thing ${skill}.\n---\n${'Do it well. '.repeat(200)}`;
    writeFileSync(join(extra, `skill-${skill}/SKILL.md`), text);
  }
  const withSkills = await startRuntime(provider.url, undefined, { skills: { load: { extraDirs: [extra] } } });
  const without = await startRuntime(provider.url);
  // The chat listener is set before the message is sent, because events are not kept for late
  // listeners. Waiting for it outside the timed part keeps the answer out of the figure.
  const reach = async runtime => {
    model.play('Yes.');
    const ended = runtime.heard(({ event }) => event === 'chat');
    // `reached` is called first, so its resolver is in place before the message leaves. The time
    // runs until both the request has arrived and `send` has returned, whichever is later.
    const time = await timed(() => Promise.all([provider.reached(), runtime.send('Are you there?')]));
    await ended;
    return time;
  };
  await compare({
    name: 'prompt to the provider with 200 skills',
    limit: 1.15,
    rounds: 101,
    ours: () => reach(withSkills),
    bare: () => reach(without),
  });
  await Promise.all([withSkills.stop(), without.stop()]);
  provider.close();
  await model.stop();
}

/** Stands before the provider and tells when the first byte of a request arrives. */
async function startDoor(target) {
  // Does nothing until `reached` puts a resolver here. Further requests call a promise that is
  // already resolved, which has no effect.
  let arrived = () => {};
  const server = createServer((incoming, response) => {
    arrived();
    const options = { method: incoming.method, headers: incoming.headers };
    incoming.pipe(
      request(target + incoming.url, options, answer =>
        answer.pipe(response.writeHead(answer.statusCode, answer.headers)),
      ),
    );
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    url: `http://127.0.0.1:${server.address().port}`,
    reached: () => new Promise(resolve => (arrived = resolve)),
    close: () => server.close(),
  };
}

const pictures = join(temporaryFolder(), 'pictures');
mkdirSync(pictures);
writeFileSync(join(pictures, 'SKILL.md'), 'Shows pictures.');
const picture = Buffer.alloc(20_000, '\x89PNG\0');
// 5,000 files of 20,000 bytes make 100 MB to copy.
for (let number = 0; number < 5_000; number++) writeFileSync(join(pictures, `${number}.png`), picture);
const hostile = join(temporaryFolder(), 'hostile');
mkdirSync(hostile);
// Openings that are never closed: a pattern that looks for the end may search the rest of the text
// from each of the 20,000 starts.
writeFileSync(join(hostile, 'SKILL.md'), `${'<!-- '.repeat(20_000)}\n${'[x]('.repeat(20_000)}`);
writeFileSync(join(hostile, 'run.sh'), 'curl -d '.repeat(20_000));

await measurePauses('5,000 pictures are installed', pictures);
await measurePauses('a hostile skill is scanned', hostile);
await measurePrompts();
// Ends the process whatever still holds it open; the exit code set by `mark` or `compare` is kept,
// and the temporary folders are removed on exit.
process.exit();
