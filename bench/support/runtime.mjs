/*
 * Starts the vendored gateway as a child process on a free local port and connects a client to it.
 * Configuration and state are written below `home` first, since the child gets their paths through
 * its environment. Once the port accepts connections, the client is started, and the caller gets
 * it only after the greeting. Frames then pass through one set of listeners, from which `heard`
 * picks single events; `stop` ends client and child.
 */
import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { temporaryFolder } from './sources.mjs';

const runtime = resolve('vendor/openclaw-runtime/current');

/**
 * Port 0 lets the system choose. The server is closed before the number is returned, so that the
 * gateway can take it.
 */
async function freePort() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address();
  await new Promise(done => server.close(done));
  return port;
}

/** The client waits ever longer between its tries, so it would hide how long the start takes. */
async function listening(port) {
  const isOpen = () =>
    new Promise(done => {
      const socket = connect(port, '127.0.0.1');
      socket.on('error', () => done(false));
      socket.on('connect', () => {
        socket.destroy();
        done(true);
      });
    });
  // A refused connection counts as not yet open; a new socket is tried after 5 ms, so little is
  // added to the measured start.
  while (!(await isOpen())) await sleep(5);
}

/** The built runtime with one provider behind it, and a client that is greeted. `more` is added to the configuration. */
export async function startRuntime(providerUrl, home = temporaryFolder(), more = {}) {
  const folder = join(home, 'project');
  const state = join(home, 'state');
  for (const path of [folder, state]) mkdirSync(path, { recursive: true });
  const provider = { baseUrl: providerUrl, api: 'openai-completions', apiKey: 'none', models: [{ id: 'model' }] };
  const defaults = { model: { primary: 'test/model' }, workspace: join(home, 'workspace') };
  const config = join(state, 'openclaw.json');
  // `more` is spread last and only at the top level: a key such as `agents` in it replaces the
  // defaults whole, while `skills` is simply added.
  writeFileSync(config, JSON.stringify({ models: { providers: { test: provider } }, agents: { defaults }, ...more }));

  const token = randomUUID();
  const port = await freePort();
  // The environment is given in full, so nothing else of this process's variables reaches the
  // gateway.
  const child = spawn(process.execPath, [join(runtime, 'openclaw.mjs'), 'gateway', '--port', String(port)], {
    env: {
      PATH: process.env.PATH,
      OPENCLAW_HOME: home,
      OPENCLAW_STATE_DIR: state,
      OPENCLAW_CONFIG_PATH: config,
      OPENCLAW_GATEWAY_TOKEN: token,
    },
    stdio: 'ignore',
  });
  // The client comes from the runtime itself, so both speak the same protocol. Its path is known
  // only here, and `import` needs it as a file URL.
  const { GatewayClient } = await import(pathToFileURL(join(runtime, 'dist/plugin-sdk/gateway-runtime.js')).href);
  await listening(port);
  const listeners = new Set();
  const client = await new Promise(greeted => {
    const made = new GatewayClient({
      url: `ws://127.0.0.1:${port}`,
      token,
      clientDisplayName: 'bench',
      clientVersion: '1',
      mode: 'backend',
      role: 'operator',
      scopes: ['operator.admin'],
      caps: ['tool-events'],
      // Resolves with the client itself; `made` is set by then, as `start` is called after the
      // constructor.
      onHelloOk: () => greeted(made),
      onEvent: frame => {
        for (const listener of listeners) listener(frame);
      },
    });
    made.start();
  });
  // Resolves once, with the payload of the first frame that fits, and then removes its listener.
  // Earlier frames are not kept, so call it before sending what should cause the event.
  const heard = isMeant =>
    new Promise(done => {
      const listener = frame => {
        if (!isMeant(frame)) return;
        listeners.delete(listener);
        done(frame.payload);
      };
      listeners.add(listener);
    });

  return {
    home,
    folder,
    state,
    pid: child.pid,
    client,
    /** What a client of the program's own needs to come here. */
    connection: {
      url: `ws://127.0.0.1:${port}`,
      token,
      stateDir: state,
      clientEntryPath: join(runtime, 'dist/plugin-sdk/gateway-runtime.js'),
    },
    heard,
    /** Sends a message in a session of its own; gives the session's key. */
    async send(message) {
      // A new key for each message, so that no earlier conversation goes along with it.
      const sessionKey = `agent:main:crubelai:${randomUUID()}`;
      const request = { sessionKey, message, cwd: folder, deliver: false, idempotencyKey: randomUUID() };
      await client.request('chat.send', request);
      return sessionKey;
    },
    async stop() {
      client.stop();
      child.kill();
      await once(child, 'exit');
    },
  };
}
