// What it costs to know what the agent made: looking for it at the end of a turn, and keeping a list of large files.
import { randomUUID } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { compare } from './support/compare.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const { collectSessionArtifacts, CoworkStore, startWorkbench, Database } = await loadSources(`
  export { collectSessionArtifacts } from '@window/services/artifacts/detect/collect';
  export { CoworkStore } from '@main/cowork';
  export { startWorkbench } from '@support/workbench';
  export { default as Database } from 'better-sqlite3';
`);

const message = (type, content, metadata = {}) => ({ id: randomUUID(), type, content, timestamp: 1, metadata });
/**
 * Four messages, as a turn with one tool call leaves them. The prose names a document and a source
 * file eight times over, so there are repeated mentions to go through; the number keeps the paths
 * and call ids of turns apart.
 */
function turn(number) {
  const toolUseId = `${number}`;
  const prose = `The report is ready: see [it](file:///w/${number}.docx), run \`npm test\` in /w/app/index.ts. `;
  return [
    message('user', 'Go on'),
    message('tool_use', '', { toolName: 'exec', toolUseId, toolInput: { command: 'ls -la' } }),
    message('tool_result', 'drwxr-xr-x 2 me me 4096 Jan  1 12:00 folder\n'.repeat(40), { toolUseId, isFinal: true }),
    message('assistant', prose.repeat(8), { isFinal: true }),
  ];
}
/**
 * 249 turns of four messages are 996; the turn that `repeated` adds makes 1,000.
 */
const earlier = Array.from({ length: 249 }, (_, number) => turn(number)).flat();
// The result is dropped: this only means that the timed runs are not the first ones.
collectSessionArtifacts(earlier, 's', '/w');

/** A hundred times, since one is over in less than the clock is good for. */
const repeated = run => async () => {
  // Built before the clock starts. All hundred share the same earlier message objects and differ
  // in the last turn, numbered 1,000 to 1,099, as when a conversation grows by one turn.
  const conversations = Array.from({ length: 100 }, (_, number) => [...earlier, ...turn(1_000 + number)]);
  const started = performance.now();
  for (const messages of conversations) run(messages);
  return performance.now() - started;
};
await compare({
  name: 'looking for results after a turn, 1,000 messages as JSON',
  limit: 2,
  ours: repeated(messages => collectSessionArtifacts(messages, 's', '/w')),
  bare: repeated(messages => JSON.stringify(messages)),
});

const workbench = await startWorkbench();
const { page } = workbench;
await page.evaluate(async () => {
  await window.desktopBridge.store.set('privacy_agreed', true);
  const provider = { enabled: true, apiKey: 'key', baseUrl: 'http://127.0.0.1:9', apiFormat: 'openai', models: [] };
  await window.desktopBridge.store.set('app_config', { language: 'en', providers: { openai: provider } });
});
// The app is stopped while the sessions are written straight into its database, and started again
// once that is closed.
await workbench.stop();

const folder = temporaryFolder();
const db = new Database(join(workbench.userData, 'crubelai.sqlite'));
const store = new CoworkStore(db);
for (const [title, size] of [
  ['Large files', 10 << 20],
  ['Small files', 1 << 10],
]) {
  mkdirSync(join(folder, title));
  const { id } = store.createSession(title, folder);
  // Fifty files, the odd numbers as "docx" and the even ones as "md", each linked in the answer.
  // With `10 << 20` bytes apiece the large set takes 500 MB on disk, the small one 50 KB, while
  // both conversations look alike to the page.
  const links = Array.from({ length: 50 }, (_, number) => {
    const file = join(folder, title, `${number}.${number % 2 ? 'docx' : 'md'}`);
    writeFileSync(file, 'x'.repeat(size));
    return `[${number}](<file://${file}>)`;
  });
  store.addMessage(id, { type: 'user', content: 'Make them' });
  store.addMessage(id, { type: 'assistant', content: links.join('\n'), metadata: { isFinal: true } });
}
db.close();
await workbench.start();

/** Megabytes that the page holds once all files are found. */
const heapWith = title => async () => {
  // Taken afresh from the workbench, since the page above belonged to the start before. The reload
  // drops what the previous round left in the page.
  const { page } = workbench;
  await page.reload();
  await page.locator(`nav ::-p-text(${title})`).click();
  // Shows that the list is complete: three files are named and 47 of the 50 are counted.
  await page.locator('::-p-text(47 more)').wait();
  const session = await page.createCDPSession();
  // Without a collection first, garbage from loading would count as memory that the page holds.
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize / 2 ** 20;
};
await compare({
  name: 'the page with 50 found files of 10 MB, of 1 KB',
  unit: 'MB',
  limit: 1.05,
  rounds: 5,
  ours: heapWith('Large files'),
  bare: heapWith('Small files'),
});
await workbench.stop();
