// A large video through the local-file scheme, against the same file from a bare server.
import { spawn } from 'node:child_process';
import { createReadStream, openSync, truncateSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { compare } from './support/compare.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

/**
 * Sends one file of 1 GB to a reading child process, first to see how far this process's memory
 * grows and then to compare times. The window server and a plain HTTP server both run here and
 * offer the same file. A warm-up read from the plain server comes before the memory baseline, and
 * the timed rounds follow once the sampling has stopped.
 */
const { WindowServer, createLocalFileProtocolResponse } = await loadSources(`
  export { WindowServer } from '@shell/server/server';
  export { createLocalFileProtocolResponse } from '@main/app/files/localFileScheme';
`);
const BYTES = 1 << 30;
const MEMORY_MB = 30;

const folder = temporaryFolder();
const video = join(folder, 'video.mp4');
openSync(video, 'w');
// Extending the empty file sets its length without writing a gigabyte of data.
truncateSync(video, BYTES);

const server = new WindowServer(folder);
await server.claim(join(folder, 'data'), { argv: [], cwd: '' }, () => {});
server.schemes.add('localfile', createLocalFileProtocolResponse);
const route = new URL(server.schemeRoute(`localfile://${video}`));

const bare = createServer((_request, response) => createReadStream(video).pipe(response));
await new Promise(resolve => bare.listen(0, '127.0.0.1', resolve));

/** Reads in a process of its own, so that only the sending is this one's work. */
const READER = `
const [port, host, path] = process.argv.slice(1);
const started = performance.now();
require('node:http').get({ host: '127.0.0.1', port, path, headers: { host } }, answer => {
  let bytes = 0;
  answer.on('data', chunk => { bytes += chunk.length; }).on('end', () => console.log(bytes, performance.now() - started));
});`;

async function read(port, host, path) {
  const child = spawn(process.execPath, ['-e', READER, port, host, path], { stdio: ['ignore', 'pipe', 'inherit'] });
  let output = '';
  for await (const chunk of child.stdout) output += chunk;
  // The child prints the byte count and the milliseconds with a space between them. A short answer
  // throws, as its time would look too good.
  const [bytes, time] = output.split(' ').map(Number);
  if (bytes !== BYTES) throw new Error(`Only ${bytes} bytes came.`);
  return time;
}

// The first large answer makes Node itself grow, whoever sends it.
await read(bare.address().port, 'localhost', '/');
const before = process.memoryUsage().rss;
let most = before;
/**
 * The peak is sampled during the transfer, since memory may be released again before the end.
 * Resident size also covers buffers outside the JavaScript heap.
 */
const watch = setInterval(() => {
  most = Math.max(most, process.memoryUsage().rss);
}, 20);
await read(route.port, route.host, route.pathname);
clearInterval(watch);
const grown = (most - before) / (1 << 20);
console.log(
  `memory while sending 1 GB: ${grown.toFixed(1)} MB (at most ${MEMORY_MB}): ${grown <= MEMORY_MB ? 'ok' : 'TOO MUCH'}`,
);
// Setting the exit code lets the comparison below still run and the servers close.
if (grown > MEMORY_MB) process.exitCode = 1;

await compare({
  name: 'video of 1 GB',
  limit: 1.2,
  rounds: 5,
  ours: () => read(route.port, route.host, route.pathname),
  bare: () => read(bare.address().port, 'localhost', '/'),
});
bare.close();
server.close();
