// A model's answer through the compatibility proxy and the proxy for the account's models, against the same request
// sent directly; and what goes to the windows of a tool call, against cloning it.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { compare, mark, timed } from './support/compare.mjs';
import { loadSources } from './support/sources.mjs';

const MEGABYTE = 1024 * 1024;
const LARGE_ANSWER_MB = 250;

/**
 * The provider: it answers "/stream" in 400 chunks, one every 2 ms, "/events-5" with 5 MB of them at once, and anything
 * else with a lot that means nothing.
 */
async function provide() {
  // The URL's start picks the answer, and whatever path follows it is ignored, so a proxy may
  // append its own: "/stream/chat/completions" still streams.
  const server = createServer(async (request, response) => {
    request.resume();
    response.setHeader('Content-Type', 'text/event-stream');
    if (request.url.startsWith('/stream')) {
      for (let chunk = 0; chunk < 400; chunk++) {
        response.write(`data: {"choices":[{"delta":{"content":"word ${chunk} "}}]}\n\n`);
        await wait(2);
      }
      response.write('data: [DONE]\n\n');
    } else if (request.url.startsWith('/events-')) {
      // `repeat` cuts 13,107.2 to 13,107, so the content has 65,535 characters and sixteen events
      // make about 1 MB. "/events-5" therefore sends 80 of them.
      const content = 'word '.repeat(MEGABYTE / 80);
      const event = `data: {"choices":[{"delta":{"content":"${content}"}}]}\n\n`;
      const count = Number(/\d+/.exec(request.url)[0]) * 16;
      // Waits whenever the socket's buffer is full, so the reader sets the pace and the answer
      // does not pile up in the provider.
      for (let sent = 0; sent < count; sent++) if (!response.write(event)) await once(response, 'drain');
      response.write('data: [DONE]\n\n');
    } else {
      const chunk = Buffer.alloc(MEGABYTE, 'x');
      for (let sent = 0; sent < LARGE_ANSWER_MB; sent++) if (!response.write(chunk)) await once(response, 'drain');
    }
    response.end();
  });
  // Port 0 lets the system choose a free one. It reaches the parent over the channel of `fork`, so
  // this role works only in a forked process.
  server.listen(0, '127.0.0.1', () => process.send(server.address().port));
}

/**
 * The provider gets a process of its own, which keeps its buffers and its work out of this one.
 * The proxies and the client that reads from them share this process, so the memory measured here
 * covers both.
 */
async function measure() {
  const provider = fork(fileURLToPath(import.meta.url), ['provide']);
  const [port] = await once(provider, 'message');
  const sources = await loadSources(`
    export { OpenClawTokenProxy } from '@main/engine/tokenProxy/tokenProxy';
    export { CoworkOpenAICompatProxy } from '@main/providers/compatProxy';
    export { sanitizeIpcPayload } from '@main/bridge';
    export { createFetch } from '@shell/net/fetch';
    export { Proxies } from '@shell/net/proxies';
  `);
  const { sanitizeIpcPayload } = sources;
  console.info = () => {};
  const fetchAsProgram = sources.createFetch(new sources.Proxies());
  const proxy = new sources.CoworkOpenAICompatProxy(fetchAsProgram);
  await proxy.startCoworkOpenAICompatProxy();
  let accountUrl;
  const tokenProxy = new sources.OpenClawTokenProxy({
    fetch: fetchAsProgram,
    getProxyToken: () => 'key',
    getAccessToken: () => 'token',
    // Asked through a function, so `fromAccount` can point the running proxy at another answer by
    // setting `accountUrl` before it sends.
    getServerBaseUrl: () => accountUrl,
    getClientVersion: () => '1',
  });
  await tokenProxy.start();

  // Reads the answer to its end and drops each chunk: the time covers the whole stream, and the
  // client does not hold the answer in the memory being measured.
  async function read(url, headers, body = '{}') {
    const response = await fetch(url, { method: 'POST', body, headers });
    for await (const _ of response.body);
  }
  const direct = kind => read(`http://127.0.0.1:${port}/${kind}/chat/completions`);
  // Sets the target anew for each request. The configuration belongs to the one shared proxy, so
  // requests of different kinds must not overlap.
  const proxied = (kind, path = '/chat/completions') => {
    proxy.configureCoworkOpenAICompatProxy({ baseURL: `http://127.0.0.1:${port}/${kind}`, model: 'm' });
    const authorization = `Bearer ${proxy.getCoworkOpenAICompatProxyToken()}`;
    return read(`${proxy.getCoworkOpenAICompatProxyBaseURL()}${path}`, { authorization }, '{"stream":true}');
  };
  const fromAccount = kind => {
    accountUrl = `http://127.0.0.1:${port}/${kind}`;
    const address = `http://127.0.0.1:${tokenProxy.getOpenClawTokenProxyPort()}/v1/chat/completions`;
    return read(address, { authorization: 'Bearer key' });
  };
  const translated = kind => proxied(kind, '/v1/messages');
  /** The most memory that this process holds while it runs. */
  async function peakOf(run) {
    // A sample every 5 ms: a shorter spike can be missed, and a run that ends before the first
    // sample yields 0.
    let peak = 0;
    const look = setInterval(() => {
      peak = Math.max(peak, process.memoryUsage().rss);
    }, 5);
    await run();
    clearInterval(look);
    return peak / MEGABYTE;
  }

  await compare({
    name: 'a streamed answer of 400 chunks through the proxy',
    limit: 1.03,
    rounds: 5,
    ours: () => timed(() => proxied('stream')),
    bare: () => timed(() => direct('stream')),
  });
  await compare({
    name: 'the same answer, translated for a client of the Messages API',
    limit: 1.03,
    rounds: 5,
    ours: () => timed(() => translated('stream')),
    bare: () => timed(() => direct('stream')),
  });
  await compare({
    name: "the same answer, from a model of the user's account",
    limit: 1.03,
    rounds: 5,
    ours: () => timed(() => fromAccount('stream')),
    bare: () => timed(() => direct('stream')),
  });
  for (const [kind, run] of [
    ['translated', translated],
    ['from the account', fromAccount],
  ]) {
    // A tenth already fills the space that is cleared from time to time.
    await run('events-25');
    const small = await peakOf(() => run('events-25'));
    // Ten times the data after the same warm-up: a proxy that streams stays near `small`, one that
    // collects the answer grows with it. Peaks of 180 and 195 MB give 15, within the 30 allowed; a
    // smaller second peak counts as 0.
    const large = await peakOf(() => run(`events-${LARGE_ANSWER_MB}`));
    const name = `more memory for ${LARGE_ANSWER_MB} MB than for 25 MB, ${kind}`;
    mark(name, Math.max(0, large - small), { unit: 'MB', most: 30 });
  }
  await compare({
    name: `memory while ${LARGE_ANSWER_MB} MB pass through the proxy`,
    unit: 'MB',
    limit: 1.2,
    rounds: 3,
    ours: () => peakOf(() => proxied('large')),
    bare: () => peakOf(() => direct('large')),
  });

  const line = 'const value = compute(input, options);\n';
  // Each edit holds 390 old and 468 new characters, so one call carries about 17,000 characters of
  // text in twenty small objects.
  const edits = Array.from({ length: 20 }, (_, index) => ({ old: line.repeat(10), new: line.repeat(12), index }));
  const call = { toolName: 'Edit', toolInput: { file: '/project/src/index.ts', edits } };
  // One call is too short to time, so the clock spans 20,000 of them, with the same object each
  // time.
  const often = run => () =>
    timed(() => {
      for (let round = 0; round < 20_000; round++) run(call);
    });
  await compare({
    name: '20,000 edit calls on their way to the windows',
    limit: 0.5,
    ours: often(sanitizeIpcPayload),
    bare: often(structuredClone),
  });
  provider.kill();
  await proxy.stopCoworkOpenAICompatProxy();
  await tokenProxy.stop();
  // Ends the process even if a timer or connection is still open.
  process.exit();
}

// The file plays both roles: `measure` forks it again with "provide" as the argument.
await (process.argv[2] === 'provide' ? provide() : measure());
