// The web console: an upload, against the same to a bare server, and an answer that one browser follows, against one that
// only the window shows.
import { execFile } from 'node:child_process';
import { createWriteStream, openSync, readdirSync, rmSync, truncateSync } from 'node:fs';
import { createServer } from 'node:http';
import { join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { compare, mark, timed } from './support/compare.mjs';
import { processorTime } from './support/processorTime.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const { WebConsoleServer, startServices, TaskRoom } = await loadSources(`
  export { WebConsoleServer } from '@main/bridge/webConsole/server';
  export { startServices } from '@support/services';
  export { TaskRoom } from '@support/taskRoom';
`);
// The server says when it starts and ends.
console.info = () => {};
const run = promisify(execFile);

async function measureUpload() {
  const folder = temporaryFolder();
  const file = join(folder, 'film.mp4');
  openSync(file, 'w');
  // Gives the file its length without writing content: 209,715,199 bytes, one less than 200 times
  // 1,048,576.
  truncateSync(file, 200 * 1024 * 1024 - 1);
  const uploadsRoot = join(folder, 'uploads');
  const server = new WebConsoleServer({ staticRoot: resolve('dist/window'), uploadsRoot, getWorkspaceRoots: () => [] });
  const { url } = await server.start();
  // The pairing token stands in the address's fragment, behind #pair=. It is exchanged below for
  // the cookie that the uploads send.
  const token = new URL(server.createPairingUrl()).hash.slice('#pair='.length);
  const headers = { 'Content-Type': 'application/json' };
  const paired = await fetch(`${url}/api/pair`, { method: 'POST', headers, body: JSON.stringify({ token }) });
  // Only the name and value before the first semicolon go back to the server; the rest are
  // attributes.
  const [cookie] = paired.headers.getSetCookie()[0].split(';');

  const copy = join(folder, 'copy');
  // Answers only when the whole body is in the file, so the time includes the writing. Each round
  // overwrites the same copy.
  const bare = createServer(async (request, response) => {
    await pipeline(request, createWriteStream(copy));
    response.end();
  });
  await new Promise(resolve => bare.listen(0, '127.0.0.1', resolve));

  // curl runs in its own process, so its memory stays out of the figures. The empty Expect header
  // keeps it from waiting for the server's consent before a large body, and --fail turns an error
  // status into a rejection instead of a good time.
  const send = (...options) => timed(() => run('curl', ['--fail', '--silent', '--header', 'Expect:', ...options]));
  const upload = async () => {
    const time = await send('--cookie', cookie, '--form', `file=@${file}`, `${url}/api/workspaces/upload`);
    // Removed after the time is taken, so uploads neither pile up nor slow the measured part.
    for (const name of readdirSync(uploadsRoot)) rmSync(join(uploadsRoot, name), { recursive: true });
    return time;
  };
  const sendBare = () => send('--upload-file', file, `http://127.0.0.1:${bare.address().port}/`);

  // The first large request makes Node itself grow, whoever takes it.
  await sendBare();
  const before = process.memoryUsage().rss;
  let most = before;
  // Looks every 10 ms for the highest memory, since it may have fallen again by the end.
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage().rss);
  }, 10);
  await upload();
  clearInterval(watch);
  // An upload held whole in memory would add about 200 MB, far above the 30 allowed.
  mark('memory for an upload of 200 MB', (most - before) / (1 << 20), { unit: 'MB', most: 30 });
  await compare({ name: 'upload of 200 MB', limit: 1.5, rounds: 9, ours: upload, bare: sendBare });
  await server.stop();
  bare.close();
}

async function measureAnswer() {
  const services = await startServices();
  const room = await TaskRoom.open({ env: services.env });
  await room.workbench.page.evaluate(async () => {
    await window.desktopBridge.store.set('privacy_agreed', true);
    await window.desktopBridge.webConsole.open();
  });
  const page = await services.browser.visit(await services.nextOpenedAddress());
  await page.waitForSelector('textarea');
  const home = page.url();
  // The pauses of 25 ms add up to 10 seconds, longer than the roughly 5 seconds that follow spends
  // watching.
  const answer = Array.from({ length: 400 }, () => [{ text: 'Some words of the answer. ' }, { pause: 25 }]).flat();

  let rounds = 0;
  const follow = async address => {
    // A new title for each round, so the click below finds this round's task and not an earlier
    // one.
    const title = `Round ${++rounds}`;
    room.model.play(answer);
    const sessionId = await room.start(title);
    // On an empty page the browser follows nothing, which leaves the window alone with the answer.
    await page.goto(address);
    if (address === home) await page.locator(`nav ::-p-text(${title})`).click();
    // Loading the page and opening the task fall into this second, before the measured four.
    await wait(1_000);
    const before = processorTime(room.workbench);
    await wait(4_000);
    const time = processorTime(room.workbench) - before;
    // The answer is still streaming, so it is stopped before the next round starts another.
    await room.stop(sessionId);
    return time;
  };
  await compare({
    name: 'work of the main process while an answer streams, one browser paired',
    limit: 1.3,
    rounds: 9,
    ours: () => follow(home),
    bare: () => follow('about:blank'),
  });
  await room.close();
  await services.stop();
}

await measureUpload();
if (process.platform === 'linux') await measureAnswer();
