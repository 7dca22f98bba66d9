// A model's answer through the compatibility proxy, against the same request sent directly; and what goes to the
// windows of a tool call, against cloning it.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { compare, timed } from './support/compare.mjs';
import { loadSources } from './support/sources.mjs';

const MEGABYTE = 1024 * 1024;
const LARGE_ANSWER_MB = 250;

/** The provider: it answers "/stream" in 400 chunks, one every 2 ms, and anything else with a lot at once. */
async function provide() {
  const server = createServer(async (request, response) => {
    request.resume();
    response.setHeader('Content-Type', 'text/event-stream');
    if (request.url.startsWith('/stream')) {
      for (let chunk = 0; chunk < 400; chunk++) {
        response.write(`data: {"choices":[{"delta":{"content":"word ${chunk} "}}]}\n\n`);
        await wait(2);
      }
    } else {
      const chunk = Buffer.alloc(MEGABYTE, 'x');
      for (let sent = 0; sent < LARGE_ANSWER_MB; sent++) if (!response.write(chunk)) await once(response, 'drain');
    }
    response.end();
  });
  server.listen(0, '127.0.0.1', () => process.send(server.address().port));
}

async function measure() {
  const provider = fork(fileURLToPath(import.meta.url), ['provide']);
  const [port] = await once(provider, 'message');
  const { CoworkOpenAICompatProxy, createFetch, Proxies, sanitizeIpcPayload } = await loadSources(`
    export { CoworkOpenAICompatProxy } from '@main/providers/compatProxy';
    export { sanitizeIpcPayload } from '@main/bridge';
    export { createFetch } from '@shell/net/fetch';
    export { Proxies } from '@shell/net/proxies';
  `);
  console.info = () => {};
  const proxy = new CoworkOpenAICompatProxy(createFetch(new Proxies()));
  await proxy.startCoworkOpenAICompatProxy();

  async function read(url, headers) {
    const response = await fetch(url, { method: 'POST', body: '{}', headers });
    for await (const _ of response.body);
  }
  const direct = kind => read(`http://127.0.0.1:${port}/${kind}/chat/completions`);
  const proxied = kind => {
    proxy.configureCoworkOpenAICompatProxy({ baseURL: `http://127.0.0.1:${port}/${kind}`, model: 'm' });
    const authorization = `Bearer ${proxy.getCoworkOpenAICompatProxyToken()}`;
    return read(`${proxy.getCoworkOpenAICompatProxyBaseURL()}/chat/completions`, { authorization });
  };
  /** The most memory that this process holds while it runs. */
  async function peakOf(run) {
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
    name: `memory while ${LARGE_ANSWER_MB} MB pass through the proxy`,
    unit: 'MB',
    limit: 1.2,
    rounds: 3,
    ours: () => peakOf(() => proxied('large')),
    bare: () => peakOf(() => direct('large')),
  });

  const line = 'const value = compute(input, options);\n';
  const edits = Array.from({ length: 20 }, (_, index) => ({ old: line.repeat(10), new: line.repeat(12), index }));
  const call = { toolName: 'Edit', toolInput: { file: '/project/src/index.ts', edits } };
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
  process.exit();
}

await (process.argv[2] === 'provide' ? provide() : measure());
