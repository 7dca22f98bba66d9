// What six MCP servers with 94 tools cost the agent runtime, against one without any.
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { compare, timed } from './support/compare.mjs';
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
  const IDLE_MS = 30_000;
  const processorTime = ({ pid }) => {
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1].split(' ');
    return (Number(fields[11]) + Number(fields[12])) * 10;
  };
  const idle = servers => async () => {
    const runtime = await start(servers);
    await runtime.client.request('mcp.status', {}, { timeoutMs: 70_000 });
    await sleep(5_000);
    const before = processorTime(runtime);
    await sleep(IDLE_MS);
    const used = processorTime(runtime) - before;
    await runtime.stop();
    // The system counts in steps of 10 ms.
    return Math.max(used, 10);
  };
  await compare({
    name: `processor time of ${IDLE_MS / 1_000} idle seconds, with a server that announces changes without end`,
    limit: 1.1,
    rounds: 3,
    ours: idle({ ...six, eager: server('1', 'announces') }),
    bare: idle({}),
  });
}
await model.stop();
