// Turns of sessions: the way of a prompt to the provider, a long answer that streams, many tool calls, many turns.
// Against the same messages without anything kept or shown.
import { fork, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import Database from 'better-sqlite3';
import { engineOf, hideProgramLog, openDatabase } from './support/adapter.mjs';
import { compare, median, timed } from './support/compare.mjs';
import { startRuntime } from './support/runtime.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

/**
 * The measurements reach the program only through this list: whatever is used below as a member of
 * sources has to be exported here.
 */
const sources = await loadSources(`
  export { startScriptedModel } from '@support/scriptedModel';
  export { ScriptedGateway, GatewayClient } from '@support/scriptedGateway';
  export { createMainBridge } from '@main/bridge';
  export { noNotifications } from '@support/noNotifications';
  export { CoworkStore } from '@main/cowork';
  export { registerCoworkHandlers } from '@main/cowork/requests';
  export { bindCoworkRuntimeForwarder } from '@main/cowork/requests/runtimeForwarder';
  export { WaitingPermissions } from '@main/cowork/requests/waitingPermissions';
  export { CoworkEngineRouter } from '@main/turns/engineRouter';
  export { OpenClawRuntimeAdapter } from '@main/turns/runtimeAdapter';
  export { ensureSchema } from '@main/storage';
  export { buildOpenClawLocalTimeContextPrompt, SubagentMessageStore, SubagentRunStore } from '@main/sync';
`);

hideProgramLog();

/** Takes in what a window would get. */
const page = spawn('cat', { stdio: ['pipe', 'ignore', 'ignore'] });
/**
 * Turning the payload into text and writing it to the pipe is work of this process, so cpu()
 * counts it. The bare side of the streaming measurement sends through here too, and so pays the
 * same for its window.
 */
const send = (channel, payload) => page.stdin.write(JSON.stringify({ channel, payload }));

/** Everything between the window's requests and a gateway, over a database file. */
function openWorkbench(connection) {
  // Each workbench opens a database of its own, which its session store and both subagent stores
  // share.
  const db = openDatabase(sources.ensureSchema);
  const store = new sources.CoworkStore(db);
  const engine = engineOf(connection);
  const handlers = new Map();
  const bridge = sources.createMainBridge({
    // Handlers land in a map instead of at a real window, so ask can call them directly. A second
    // handler for the same channel would replace the first.
    handle: (channel, handler) => handlers.set(channel, handler),
    windows: { all: () => [{ destroyed: false, page: { send } }] },
  });
  const runtime = new sources.OpenClawRuntimeAdapter(store, engine, {
    appVersion: '1',
    subagentRuns: new sources.SubagentRunStore(db),
    subagentMessages: new sources.SubagentMessageStore(db),
    normalizeModelRef: reference => reference,
    bridge,
  });
  // The engine is fixed, so every turn goes through the one adapter made above.
  const router = new sources.CoworkEngineRouter({ getCurrentEngine: () => 'openclaw', openclawRuntime: runtime });
  // The forwarder and the handlers get this same object, so both work with one router, one bridge
  // and one set of waiting permissions.
  const deps = {
    bridge,
    router,
    permissions: new sources.WaitingPermissions(bridge, sources.noNotifications),
    notifications: sources.noNotifications,
    getCoworkStore: () => store,
    engine: { ensureOpenClawRunningForCowork: engine.startGateway, getOpenClawEngineManager: () => engine },
    modelRefs: { resolveCoworkRunModelRef: () => 'test/model', shouldRefreshServerQuotaForSession: () => false },
    runGate: { ensureServerModelReadyForRun: async () => ({ allowed: true }) },
    getIMGatewayManager: () => null,
    buildScheduledTaskEnginePrompt: () => '',
  };
  sources.bindCoworkRuntimeForwarder(deps);
  sources.registerCoworkHandlers(deps);
  return {
    runtime,
    store,
    createSession: cwd => store.createSession('Bench', cwd).id,
    // The empty object stands in the place of the event that a handler gets first. A channel
    // nobody registered throws here.
    ask: (channel, request) => handlers.get(channel)({}, request),
    /** Some text of an answer has grown. */
    growing: () => once(router, 'messageUpdate'),
    // Resolves once the router reports this session as complete. Call it before the turn is sent:
    // a completion that came earlier is not heard, and the promise would stay open.
    ended: sessionId =>
      new Promise(done => {
        const hear = id => {
          if (id !== sessionId) return;
          // Without this, each round of a measurement would leave one more listener on the router.
          router.off('complete', hear);
          done();
        };
        router.on('complete', hear);
      }),
  };
}

/**
 * Measures the time until a prompt arrives at the model. Both sides use the same gateway and the
 * same model; ours goes through the request handlers and the store, the bare one straight from a
 * client with chat.send.
 */
async function measurePrompt() {
  const model = await sources.startScriptedModel();
  const gateway = await startRuntime(model.url);
  const workbench = openWorkbench(gateway.connection);
  const sessionId = workbench.createSession(gateway.folder);
  // The bare side has one session for all its rounds, so its conversation grows from round to
  // round like that of the workbench.
  const sessionKey = `agent:main:crubelai:${randomUUID()}`;
  // The second argument is a promise already made by the caller, so listening for the end begins
  // before anything is sent, and even a very quick answer is not missed.
  const reached = async (send, ended) => {
    model.play('Yes.');
    // The number of the awaited request is worked out before send() runs: after 3 requests it is
    // 4. The time covers both the arrival at the model and the reply to the sender.
    const time = await timed(async () => {
      await Promise.all([model.requested(model.requests.length + 1), send()]);
    });
    // Waited for outside the measured time, so the next round does not start while this turn is
    // still running.
    await ended;
    return time;
  };
  await compare({
    name: 'prompt to the provider',
    limit: 1.3,
    rounds: 31,
    ours: () =>
      reached(
        () => workbench.ask('cowork:session:continue', { sessionId, prompt: 'Are you there?' }),
        workbench.ended(sessionId),
      ),
    // The text in front of the question comes from the program's own builder. Each round needs a
    // fresh idempotencyKey, or the gateway could take it for a repeat of the one before.
    bare: () =>
      reached(
        () =>
          gateway.client.request('chat.send', {
            sessionKey,
            message: `${sources.buildOpenClawLocalTimeContextPrompt()}\n\nAre you there?`,
            idempotencyKey: randomUUID(),
            deliver: false,
            cwd: gateway.folder,
          }),
        gateway.heard(frame => frame.event === 'chat' && frame.payload.sessionKey === sessionKey),
      ),
  });
  // Taken down from the client towards the model, so nothing loses what it still talks to.
  workbench.runtime.disconnectGatewayClient();
  await gateway.stop();
  await model.stop();
}

/** From a side question to the provider, while the session's turn streams its answer. */
async function measureSideQuestion() {
  // The answer has to outlast all rounds of both sides. With 25 ms after each of 4,000 pieces, the
  // pauses alone add up to 100 seconds. Flattening makes one list in which text and pause
  // alternate.
  const streaming = Array.from({ length: 4_000 }, () => [{ text: 'Some words. ' }, { pause: 25 }]).flat();
  const model = await sources.startScriptedModel([streaming]);
  const gateway = await startRuntime(model.url);
  const workbench = openWorkbench(gateway.connection);
  const sessionId = workbench.createSession(gateway.folder);
  // Both listeners are in place before the prompt goes out, since the first events may come before
  // ask returns.
  const growing = workbench.growing();
  const running = gateway.heard(({ event }) => event === 'agent');
  await workbench.ask('cowork:session:continue', { sessionId, prompt: 'Go on.' });
  await growing;
  // The bare side asks within the workbench's own session, so both sides interrupt the same
  // streaming turn. The gateway's events tell its key.
  const { sessionKey } = await running;
  const reached = async send => {
    model.play('Red.');
    // Any side result counts, whichever side asked for it, so the rounds must run one at a time.
    const answered = gateway.heard(({ event }) => event === 'chat.side_result');
    const time = await timed(() => Promise.all([model.requested(model.requests.length + 1), send()]));
    await answered;
    await sleep(20);
    return time;
  };
  await compare({
    name: 'side question to the provider',
    limit: 1.3,
    rounds: 31,
    ours: () =>
      reached(() =>
        workbench.ask('cowork:session:submitBtw', { sessionId, runId: randomUUID(), question: 'Which colour?' }),
      ),
    bare: () =>
      reached(() =>
        gateway.client.request('chat.send', {
          sessionKey,
          message: '/btw Which colour?',
          idempotencyKey: randomUUID(),
          deliver: false,
          cwd: gateway.folder,
        }),
      ),
  });
  // The long answer may still be streaming, so the turn is stopped while the client is still
  // connected.
  workbench.runtime.stopAllSessions();
  workbench.runtime.disconnectGatewayClient();
  await gateway.stop();
  await model.stop();
}

/** After a compaction each prompt takes along what was said about it before. */
async function measureAfterCompaction() {
  const model = await sources.startScriptedModel();
  const gateway = await startRuntime(model.url);
  const workbench = openWorkbench(gateway.connection);
  // The sentence has 45 characters; 1,200 of them make 54,000, cut to exactly 50,000.
  const output = 'An error in src/a.ts: the colour is missing. '.repeat(1_200).slice(0, 50_000);
  // Times one prompt up to the model and then waits for the end of its turn. It serves both to
  // fill the sessions and to measure them.
  const ask = async (sessionId, prompt) => {
    model.play('Yes.');
    const ended = workbench.ended(sessionId);
    const time = await timed(() =>
      Promise.all([
        model.requested(model.requests.length + 1),
        workbench.ask('cowork:session:continue', { sessionId, prompt }),
      ]),
    );
    await ended;
    return time;
  };
  const openSession = async () => {
    const sessionId = workbench.createSession(gateway.folder);
    // The rows go round user, assistant and tool result, 100 of each, so a session stores 5
    // million characters of tool output. They are written to the store directly, without a turn.
    for (let row = 0; row < 300; row++) {
      const type = ['user', 'assistant', 'tool_result'][row % 3];
      workbench.store.addMessage(sessionId, { type, content: type === 'tool_result' ? output : `Line ${row}.` });
    }
    // The runtime has a long conversation too.
    for (let part = 0; part < 3; part++) await ask(sessionId, 'and more '.repeat(10_000));
    return sessionId;
  };
  // Opened one after the other, because ask counts requests on the one model they share.
  const [shortened, whole] = [await openSession(), await openSession()];
  // Only the program takes the session for a compacted one, so the runtime has the same work with both.
  const capsule = workbench.store.getContinuityCapsule(shortened);
  // The rest of the capsule is kept; the time of compaction is all that sets the two sessions
  // apart.
  workbench.store.upsertContinuityCapsule(shortened, { ...capsule, lastCompactedAt: Date.now() });
  await compare({
    name: 'prompt to the provider after a compaction',
    limit: 1.2,
    rounds: 31,
    ours: () => ask(shortened, 'Which colour is missing in src/a.ts?'),
    bare: () => ask(whole, 'Which colour is missing in src/a.ts?'),
  });
  workbench.runtime.disconnectGatewayClient();
  await gateway.stop();
  await model.stop();
}

/** A run whose every event the measurement plays itself. */
function openScriptedRun() {
  // No runtime and no model take part here, so what the measurements see is the work of the
  // workbench and of this small gateway.
  const gateway = new sources.ScriptedGateway();
  const workbench = openWorkbench({
    url: gateway.url,
    token: 'token',
    stateDir: temporaryFolder(),
    clientEntryPath: sources.ScriptedGateway.modulePath,
  });
  const sessionId = workbench.createSession(process.cwd());

  return {
    sessionId,
    workbench,
    // Starts a turn through the workbench and returns the means to play its events. End it before
    // the next one begins, as all turns belong to one session.
    async begin() {
      // Counted before asking, so that the loop below waits for the new chat.send and not for one
      // already there.
      const count = gateway.asked('chat.send').length;
      await workbench.ask('cowork:session:continue', { sessionId, prompt: 'Go on.' });
      while (gateway.asked('chat.send').length === count) await sleep(1);
      // The events must carry the ids that the workbench itself sent; its idempotency key serves
      // as the id of the run.
      const { sessionKey, idempotencyKey: runId } = gateway.asked('chat.send').at(-1).params;
      // Emptied after the ids are read. Otherwise the gateway's record would grow with each turn
      // and count in the heap that measureMemory compares.
      gateway.requests.length = 0;
      await sleep(1);
      const agent = (stream, data) => gateway.raise('agent', { runId, sessionKey, stream, data });
      agent('lifecycle', { phase: 'start' });
      return {
        agent,
        // Plays the final message and then the end of the run, and returns only when the router
        // has reported the session complete.
        async end(text) {
          const ended = workbench.ended(sessionId);
          const message = { role: 'assistant', content: [{ type: 'text', text }], timestamp: Date.now() };
          gateway.raise('chat', { runId, sessionKey, state: 'final', message });
          agent('lifecycle', { phase: 'end' });
          await ended;
        },
      };
    },
  };
}

/**
 * Processor time of this whole process in milliseconds, from microseconds: 1,500,000 user and
 * 500,000 system give 2,000. Child processes are not in it.
 */
const cpu = () => {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1_000;
};

async function measureStreaming() {
  const STREAM_MS = 10_000;
  // In a process of its own, so the work of producing the answer does not count for either side.
  const model = fork(join(import.meta.dirname, 'support/streamingModel.mjs'));
  const [modelUrl] = await once(model, 'message');
  // One for each side: every client hears all events of its gateway.
  const gateway = await startRuntime(modelUrl);
  // Only the workbench listens to this gateway. A second client in this process would take in the
  // same events, and its work would count for ours.
  gateway.client.stop();
  const bareGateway = await startRuntime(modelUrl);

  const workbench = openWorkbench(gateway.connection);
  const sessionId = workbench.createSession(gateway.folder);
  const db = new Database(join(temporaryFolder(), 'bare.sqlite'));
  db.exec('CREATE TABLE answers (text TEXT)');
  await compare({
    name: 'processor time for an answer of 100 KB',
    limit: 1.5,
    rounds: 3,
    async ours() {
      // Both promises are made before the prompt is sent, so neither the first text nor the end
      // can slip by.
      const ended = workbench.ended(sessionId);
      const growing = workbench.growing();
      await workbench.ask('cowork:session:continue', { sessionId, prompt: 'Go on.' });
      await growing;
      // The clock starts with the first text and stops after a fixed span, so starting the turn
      // and finishing it stay outside.
      const before = cpu();
      await sleep(STREAM_MS);
      const used = cpu() - before;
      await ended;
      return used;
    },
    async bare() {
      let answer = '';
      const growing = bareGateway.heard(({ payload }) => payload.stream === 'assistant');
      // This test also does the bare side's work: each assistant event brings the text so far,
      // which replaces the last one and goes on to the window.
      const ended = bareGateway.heard(({ event, payload }) => {
        if (payload.stream === 'assistant') {
          answer = payload.data.text;
          send('text', answer);
        }
        return event === 'chat';
      });
      await bareGateway.send('Go on.');
      await growing;
      const before = cpu();
      await sleep(STREAM_MS);
      // One insert of the text, inside the measured span, is all that the bare side keeps.
      db.prepare('INSERT INTO answers VALUES (?)').run(answer);
      const used = cpu() - before;
      await ended;
      return used;
    },
  });
  workbench.runtime.disconnectGatewayClient();
  await gateway.stop();
  await bareGateway.stop();
  model.disconnect();
}

/**
 * Plays 1,000 tool calls in a single turn and holds the last hundred against the first. A cost
 * that grows with the calls already made shows as a ratio above 1.
 */
async function measureToolCalls() {
  const run = openScriptedRun();
  const turn = await run.begin();
  const output = 'x'.repeat(50_000);
  const costs = [];
  for (let call = 0; call < 1_000; call++) {
    const common = { call, toolCallId: `call-${call}`, name: 'read', args: { path: 'a.txt' } };
    const before = cpu();
    turn.agent('tool', { ...common, phase: 'start' });
    turn.agent('tool', { ...common, phase: 'result', result: { content: [{ type: 'text', text: output }] } });
    // Gives the event loop a turn before the clock is read, so work that the events put off can
    // still count for this call.
    await new Promise(setImmediate);
    costs.push(cpu() - before);
  }
  await turn.end('Done.');
  // The first calls also pay for code that is still cold.
  report(
    'processor time per tool call, the last 100 of 1,000',
    median(costs.slice(-100)),
    median(costs.slice(0, 100)),
    1.1,
    'ms',
  );
}

async function measureMemory() {
  // The flag reaches only contexts made after it is set, so the collector's function is fetched
  // from a new one.
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc');
  const run = openScriptedRun();
  // Plays this many more turns in the same session and returns the heap still in use, in millions
  // of bytes.
  const heapAfter = async turns => {
    for (let at = 0; at < turns; at++) {
      const turn = await run.begin();
      turn.agent('assistant', { call: 1, text: `Answer ${at}` });
      await turn.end(`Answer ${at}`);
    }
    // Collected twice with a rest between, so that what is let go only after the first pass does
    // not count either.
    collect();
    await sleep(100);
    collect();
    return process.memoryUsage().heapUsed / 1e6;
  };
  // The first 30 turns load code and fill caches. Then 270 more make 300, and at a limit of 1.05 a
  // heap of 40 MB may grow to 42.
  const early = await heapAfter(30);
  report('heap after 300 turns', await heapAfter(270), early, 1.05, 'MB');
}

/**
 * Compares a late value with an early one of the same run. With 2.00 before and 2.30 now the ratio
 * is 1.15, too much for a limit of 1.1.
 */
function report(name, value, other, limit, unit) {
  const ratio = value / other;
  console.log(
    `${name}: ${value.toFixed(2)} ${unit}, before ${other.toFixed(2)} ${unit}, ${ratio.toFixed(2)} times (at most ${limit}): ${ratio <= limit ? 'ok' : 'TOO MUCH'}`,
  );
  // Only the exit code is set, so the measurements that follow still run.
  if (ratio > limit) process.exitCode = 1;
}

// One after another, since cpu() and the heap belong to the whole process and would mix
// measurements that overlap.
await measurePrompt();
await measureSideQuestion();
await measureAfterCompaction();
await measureToolCalls();
await measureMemory();
await measureStreaming();
// The cat process is still open and would keep this one alive. Without an argument, the exit code
// that was set stays.
process.exit();
