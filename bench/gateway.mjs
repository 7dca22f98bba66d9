// The agent runtime's way to `running`, against spawning the same command and asking until it answers.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { symlinkSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { compare, timed } from './support/compare.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const { OpenClawEngineManager, ConfigApply, AttachedAdapter } = await loadSources(`
  export { OpenClawEngineManager } from '@main/engine/gateway/manager';
  export { ConfigApply } from '@main/engine/apply/configApply';
  export { AttachedAdapter } from '@main/engine/attachedAdapter';
`);

const POLL_PAUSE_MS = 600;
const folder = temporaryFolder();
// The folder serves as both app and resources for the manager, and the bare start runs the same
// runtime through this link.
symlinkSync(resolve('vendor/openclaw-runtime/current'), join(folder, 'dravik'));

const print = console.log;
/**
 * Returns a function that runs `run` without log output, which is why calls outside compare end in
 * `()()`. The log comes back in `finally`, so a failed run doesn't silence what follows.
 */
const quiet = run => async () => {
  console.log = () => {};
  try {
    return await run();
  } finally {
    console.log = print;
  }
};

const adapter = new AttachedAdapter();
const manager = new OpenClawEngineManager({
  place: { platform: process.platform, packaged: true, app: folder, resources: folder, userData: folder },
  extensions: { prepareRuntime() {} },
  buildGatewayEnv: async () => ({ PATH: process.env.PATH }),
  disconnectGatewayClient() {},
});
let key = 0;
/**
 * Reports a change that needs a restart on each sync, and hands out another key each time it is
 * asked: `1`, then `2`, and so on. No round can therefore find the gateway already up to date.
 */
const configSync = {
  sync: () => ({ ok: true, changed: true, restartImpact: 'restart' }),
  collectSecretEnvVars: () => ({ CRUBEL_KEY: String(++key) }),
};
const mcpServers = { refreshResolvedServersCache: async () => [], clearResolvedServersCache() {} };
const configApply = new ConfigApply({ manager, adapter, mcpServers, getConfigSync: () => configSync });

const state = join(folder, 'openclaw', 'state');
const port = 19_789;
async function startBare() {
  const gateway = spawn(
    process.execPath,
    ['--max-old-space-size=4096', join(folder, 'dravik', 'openclaw.mjs'), 'gateway', '--port', String(port)],
    {
      stdio: 'ignore',
      env: {
        PATH: process.env.PATH,
        OPENCLAW_GATEWAY_TOKEN: 'token',
        OPENCLAW_HOME: join(folder, 'openclaw'),
        OPENCLAW_STATE_DIR: state,
        OPENCLAW_CONFIG_PATH: join(state, 'openclaw.json'),
        NODE_COMPILE_CACHE: join(folder, 'openclaw', 'compile-cache'),
      },
    },
  );
  // A refused connection becomes null and is tried again after 5 ms. Any answer ends the loop,
  // even one with an error status, and there is no time limit.
  while (!(await fetch(`http://127.0.0.1:${port}/health`).catch(() => null))) await wait(5);
  return gateway;
}
async function stopBare(gateway) {
  gateway.kill();
  // kill() just sends the signal. Waiting for the exit makes sure the port is free before the next
  // start binds it. The listener is added in the same turn as the signal, so the exit can't be
  // missed.
  await once(gateway, 'exit');
}

await compare({
  name: 'start of the gateway, bare with one poll pause',
  limit: 1,
  ours: quiet(async () => {
    const time = await timed(() => manager.startGateway('bench'));
    // Outside the time, but needed before the next round, which has to start from a stopped
    // gateway.
    await manager.stopGateway();
    return time;
  }),
  bare: async () => {
    let gateway;
    const time = await timed(async () => {
      gateway = await startBare();
    });
    await stopBare(gateway);
    // The bare side asks every 5 ms and so notices the answer almost at once. It is granted one
    // longer pause: 2,000 ms measured count as 2,600.
    return time + POLL_PAUSE_MS;
  },
});

// From here on a managed gateway and a bare one run side by side, because the next comparison
// measures a restart and each side needs something to replace.
await quiet(() => manager.startGateway('bench'))();
let running = await startBare();
await compare({
  name: 'a new key until the gateway runs with it, bare with 0.8 s',
  limit: 1,
  ours: quiet(() => timed(() => configApply.sync({ reason: 'bench' }))),
  bare: async () => {
    const time = await timed(async () => {
      await stopBare(running);
      // Kept in the outer variable, so that the next round, and the clean-up at the end, stop the
      // process that is running now and not one that has already exited.
      running = await startBare();
    });
    return time + 800;
  },
});
// The last round leaves both gateways running as child processes, so each is stopped by its own
// means.
await stopBare(running);
await quiet(() => manager.stopGateway())();
