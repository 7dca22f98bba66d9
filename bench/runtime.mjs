// The runtime's gateway against the least that could take its place: start, idle memory, streaming, long histories.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { build } from 'esbuild';
import { WebSocket } from 'ws';
import { compare, timed } from './support/compare.mjs';
import { startRuntime } from './support/runtime.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const { startScriptedModel } = await loadSources("export { startScriptedModel } from '@support/scriptedModel';");
const model = await startScriptedModel();

const runtimeEntry = resolve('vendor/openclaw-runtime/current/openclaw.mjs');

/** A bundled file that only opens a WebSocket server and answers whatever comes. */
const bareServer = join(temporaryFolder(), 'bare.mjs');
// Takes the port from `process.argv[4]`, because `greet` starts both servers with the same
// arguments: node, file, "gateway", "--port", port. The banner supplies the `require` that bundled
// CommonJS code expects and an ES module lacks.
await build({
  stdin: {
    contents: `import { WebSocketServer } from 'ws';
      const server = new WebSocketServer({ host: '127.0.0.1', port: Number(process.argv[4]) });
      server.on('connection', socket => socket.on('message', () => socket.send('{"id":"1","result":{}}')));`,
    resolveDir: process.cwd(),
  },
  outfile: bareServer,
  bundle: true,
  platform: 'node',
  format: 'esm',
  external: ['bufferutil', 'utf-8-validate'],
  banner: { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" },
});

const home = temporaryFolder();
writeFileSync(join(home, 'openclaw.json'), '{}');
/**
 * The whole environment of the servers, not an addition to the current one, so settings of the
 * user's shell do not reach them and the state stays in the temporary home.
 */
const environment = {
  PATH: process.env.PATH,
  OPENCLAW_HOME: home,
  OPENCLAW_STATE_DIR: home,
  OPENCLAW_CONFIG_PATH: join(home, 'openclaw.json'),
  OPENCLAW_GATEWAY_TOKEN: 'token',
};
/**
 * Derived from the process id, so that two benchmarks at once seldom meet: process 12,345 begins
 * at 23,345, and its first server listens on 23,348.
 */
let port = 21_000 + (process.pid % 10_000);

/** Starts a server and asks until it has answered a hello. */
async function greet(file) {
  // A new port for each start, so a server never has to wait for the one that its predecessor
  // used.
  port += 3;
  const started = performance.now();
  const child = spawn(process.execPath, [file, 'gateway', '--port', String(port)], {
    env: environment,
    stdio: 'ignore',
  });
  // Asks again at once instead of after a fixed pause, which would be added to the measured time.
  // `setImmediate` still lets the event loop turn between two attempts.
  while (!(await answers(port))) await new Promise(setImmediate);
  return { child, time: performance.now() - started };
}

/**
 * Resolves with false when the connection is refused, which is the normal case while the server
 * starts, and with true on any message at all. The socket is closed either way, so failed attempts
 * do not collect.
 */
function answers(port) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  return new Promise(done => {
    socket.on('open', () => socket.send('{"id":"1","method":"hello","params":{"token":"token"}}'));
    socket.on('message', () => done(true));
    socket.on('error', () => done(false));
  }).finally(() => socket.terminate());
}

const ended = async child => {
  child.kill();
  // Waits for the exit, so that a server on its way out does not slow the next measurement.
  await once(child, 'exit');
};
const startTime = file => async () => {
  const { child, time } = await greet(file);
  await ended(child);
  return time;
};
await compare({
  name: 'start to the answered hello',
  limit: 2,
  ours: startTime(runtimeEntry),
  bare: startTime(bareServer),
});

const idleMemory = file => async () => {
  const { child } = await greet(file);
  // Gives the work that follows a start time to settle before the memory is read.
  await new Promise(done => setTimeout(done, 1_500));
  // The kernel reports kilobytes: "VmRSS: 153600 kB" becomes 150 MB.
  const [, kilobytes] = /VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${child.pid}/status`, 'utf8'));
  await ended(child);
  return Number(kilobytes) / 1024;
};
// `/proc` with this status file is there on Linux only.
if (process.platform === 'linux') {
  await compare({
    name: 'memory, idle',
    unit: 'MB',
    limit: 2,
    rounds: 3,
    ours: idleMemory(runtimeEntry),
    bare: idleMemory(bareServer),
  });
}

const runtime = await startRuntime(model.url);
const DELTAS = 10_000;
/**
 * 10,000 pieces for 100,000 characters, ten characters to a delta.
 */
const long = { text: 'ten chars '.repeat(DELTAS), pieces: DELTAS };
await compare({
  name: `${DELTAS} deltas to the final answer`,
  limit: 5,
  async ours() {
    model.play(long);
    // Listens before the prompt is sent, so the event cannot pass unheard.
    const final = runtime.heard(frame => frame.event === 'chat');
    return timed(async () => {
      await runtime.send('Tell me all.');
      await final;
    });
  },
  async bare() {
    model.play(long);
    return timed(async () => {
      const body = JSON.stringify({ model: 'model', stream: true, messages: [] });
      const response = await fetch(`${model.url}/chat/completions`, { method: 'POST', body });
      const decoder = new TextDecoder();
      let rest = '';
      let text = '';
      for await (const bytes of response.body) {
        // A chunk may end within a line or a character. The decoder keeps the bytes of an
        // unfinished character, and `rest` keeps the unfinished line for the next chunk.
        const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n');
        rest = lines.pop();
        for (const line of lines) {
          // The brace in the prefix leaves out the closing "data: [DONE]", which is not JSON.
          if (line.startsWith('data: {')) text += JSON.parse(line.slice(6)).choices[0]?.delta.content ?? '';
        }
      }
      // Guards the comparison: a stream cut short would look fast.
      if (text.length !== long.text.length) throw new Error('the stream was not whole');
    });
  },
});
await runtime.stop();

const MEGABYTES = 30;
const message = { role: 'toolResult', toolCallId: 'a', toolName: 'read', isError: false, timestamp: 1 };
/**
 * One line of the session file, a tool result of 9,600 characters that escaping brings to just
 * under 11,000. About 2,900 copies make the 30 MB.
 */
const line = `${JSON.stringify({
  type: 'message',
  timestamp: new Date(1).toISOString(),
  message: { ...message, content: [{ type: 'text', text: 'some "output" of a tool\n'.repeat(400) }] },
})}\n`;
/**
 * A short real run lets the runtime create the session and its file by itself. It is stopped
 * before the file is enlarged, so no running process has an older state of it.
 */
const before = await startRuntime(model.url);
model.play('Hello.');
const end = before.heard(frame => frame.event === 'chat');
const sessionKey = await before.send('Hello.');
await end;
await before.stop();
const sessions = join(before.state, 'agents/main/sessions');
const path = join(
  sessions,
  readdirSync(sessions).find(name => name.endsWith('.jsonl')),
);
appendFileSync(path, line.repeat(Math.ceil((MEGABYTES * 1024 * 1024) / line.length)));
await compare({
  name: `first history of a ${MEGABYTES} MB conversation`,
  limit: 1.3,
  async ours() {
    // Each round starts a new process on the same home, since only its first request meets the
    // file unread. The start itself is not timed.
    const after = await startRuntime(model.url, before.home);
    const history = () => after.client.request('chat.history', { sessionKey, limit: 50 });
    const time = await timed(history);
    const second = await timed(history);
    // The second request has to take at most half as long: after 400 ms for the first, 150 ms
    // passes and 250 ms ends the benchmark with an error.
    if (second > time / 2) throw new Error(`the second history took ${second.toFixed(0)} ms, the first ${time} ms`);
    await after.stop();
    return time;
  },
  bare: () =>
    timed(async () => {
      // The least that reading the history can cost: the whole file, parsed line by line. The
      // empty string after the last line break is skipped.
      for (const line of readFileSync(path, 'utf8').split('\n')) if (line) JSON.parse(line);
    }),
});
await model.stop();
