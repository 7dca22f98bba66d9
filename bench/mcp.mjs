// What six MCP servers with 94 tools cost the agent runtime, against one without any.
import { resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { compare, timed } from './support/compare.mjs';
import { processorTime } from './support/processorTime.mjs';
import { startRuntime } from './support/runtime.mjs';
import { loadSources } from './support/sources.mjs';

const { startScriptedModel } = await loadSources("export { startScriptedModel } from '@support/scriptedModel';");
const model = await startScriptedModel();

const server = (...args) => ({ command: process.execPath, args: [resolve('bench/support/toolServer.mjs'), ...args] });
const six = Object.fromEntries([16, 16, 16, 16, 15, 15].map((tools, at) => [`server${at}`, server(`${tools}`)]));
const start = servers => startRuntime(model.url, undefined, { mcp: { servers } });

const startTime = servers => async () => {
  let runtime;
  const time = await timed(async () => {
    runtime = await start(servers);
  });
  await runtime.stop();
  return time;
};
await compare({ name: 'start of the gateway', limit: 1.3, ours: startTime(six), bare: startTime({}) });

const [full, empty] = [await start(six), await start({})];
await full.client.request('mcp.status', {}, { timeoutMs: 70_000 });
const firstByte = runtime => async () => {
  model.play('Done.');
  const asked = model.requested(model.requests.length + 1);
  const final = runtime.heard(frame => frame.event === 'chat' && frame.payload.state === 'final');
  const time = await timed(async () => {
    await runtime.send('Hello');
    await asked;
  });
  await final;
  return time;
};
await compare({ name: 'prompt to the request', limit: 1.5, rounds: 15, ours: firstByte(full), bare: firstByte(empty) });
await Promise.all([full.stop(), empty.stop()]);

if (process.platform === 'linux') {
  const [eager, bare] = [await start({ ...six, eager: server('1', 'announces') }), await start({})];
  await eager.client.request('mcp.status', {}, { timeoutMs: 70_000 });
  // Some time after its start, each runtime tidies its memory once. The median of short spans leaves that out. Both are
  // measured over the same spans, because they do so little that the rest of the machine matters.
  let bareTime;
  const idle = async () => {
    const before = [eager, bare].map(processorTime);
    await sleep(5_000);
    const [time, other] = [eager, bare].map((runtime, at) => processorTime(runtime) - before[at]);
    bareTime = other;
    return time;
  };
  await compare({
    name: 'processor time of 5 idle seconds, with a server that announces changes without end',
    limit: 1.1,
    rounds: 12,
    ours: idle,
    bare: () => bareTime,
  });
  await Promise.all([eager.stop(), bare.stop()]);
}
await model.stop();
