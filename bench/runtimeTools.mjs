// The agent's tools that meet large amounts, against the plain commands.
import { execFileSync, spawn } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { compare, timed } from './support/compare.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const { createToolbox, createApprovals } = await loadSources(`
  export { createToolbox } from '@runtime/tools';
  export { createApprovals } from '@runtime/approvals';
`);

const home = temporaryFolder();
/**
 * Approval requests go nowhere, as nobody is there to answer them.
 */
const toolbox = createToolbox({ home, approvals: createApprovals({ home, raise: () => {} }) });
const tools = await toolbox.toolsFor({ sessionKey: 's', agentId: 'main', config: {}, execSecurity: () => undefined });
const call = (name, input, cwd) =>
  tools
    .find(tool => tool.name === name)
    .run(input, {
      sessionKey: 's',
      agentId: 'main',
      cwd,
      stopped: new AbortController().signal,
      steered: new AbortController().signal,
      update: () => {},
    });

const MEGABYTE = 1024 * 1024;
/**
 * 1,073,741,824 zero bytes, turned into letters so that the output is plain text. The doubled
 * backslash leaves `\0` for `tr`.
 */
const flood = `head -c ${1024 * MEGABYTE} /dev/zero | tr '\\0' 'x'`;
let peak = 0;
const before = process.memoryUsage().rss;
/**
 * Looks every 20 ms during both sides of the comparison. The plain command's output is dropped as
 * it arrives, so growth points to what the tool keeps: from 90 MB to a peak of 130 makes 40,
 * within the 60 allowed.
 */
const watch = setInterval(() => {
  peak = Math.max(peak, process.memoryUsage().rss);
}, 20);
await compare({
  name: '1 GiB of output',
  limit: 1.5,
  rounds: 3,
  ours: () => timed(() => call('exec', { command: flood }, home)),
  bare: () =>
    timed(async () => {
      const child = spawn('bash', ['-c', flood], { stdio: ['ignore', 'pipe', 'inherit'] });
      // Unread output would fill the pipe and block the command for good.
      child.stdout.resume();
      await new Promise(resolve => child.once('close', resolve));
    }),
});
clearInterval(watch);
const grown = (peak - before) / MEGABYTE;
console.log(`memory meanwhile: ${grown.toFixed(0)} MB more (at most 60): ${grown <= 60 ? 'ok' : 'TOO MUCH'}`);
if (grown > 60) process.exitCode = 1;

const folder = temporaryFolder();
const line = 'export const value = compute(first, second); // what it is for\n';
// 300 folders of 100 files with 20 to 79 lines each. Only file 50 of each folder has the word, at
// its end, so a search has to read everything for 300 hits.
for (let directory = 0; directory < 300; directory++) {
  mkdirSync(join(folder, `part${directory}`));
  for (let file = 0; file < 100; file++) {
    const text = line.repeat(20 + (file % 60)) + (file === 50 ? 'needle in here\n' : '');
    writeFileSync(join(folder, `part${directory}`, `file${file}.ts`), text);
  }
}
const grep = pattern => () => timed(() => call('grep', { pattern }, folder));
/**
 * `execFileSync` throws when the command exits with an error, and `grep` does so when nothing
 * matches: the pattern must occur in the files.
 */
const bareGrep = pattern => () =>
  timed(() => execFileSync('grep', ['-rIn', pattern, '.'], { cwd: folder, maxBuffer: 64 * MEGABYTE }));
await compare({ name: 'grep over 30,000 files', limit: 2, ours: grep('needle'), bare: bareGrep('needle') });

toolbox.dispose();
// Called without a code, so it keeps the `process.exitCode` set above.
process.exit();
