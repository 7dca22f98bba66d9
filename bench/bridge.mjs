// Calls, events and a large answer over the window's bridge, against the same over a bare socket, in one page.
import { WebSocketServer } from 'ws';
import { compare } from './support/compare.mjs';
import { loadSources } from './support/sources.mjs';

const { startTestShell } = await loadSources(`export { startTestShell } from '@support/shell';`);
const started = await startTestShell('<!doctype html><title>Bench</title>');
const { shell } = started;

const KILOBYTE = { text: 'x'.repeat(1000) };
const EVENTS = 20_000;
/**
 * 40,000 entries with 1,000 characters each: about 40 MB once written as JSON.
 */
const large = Array.from({ length: 40_000 }, (_, id) => ({ id, text: 'y'.repeat(1000) }));

shell.handle('echo', (_event, value) => value);
shell.handle('large', () => large);
// Sends all 20,000 events to the calling window before the call itself is answered.
shell.handle('events', ({ sender }) => {
  for (let i = 0; i < EVENTS; i++) sender.send('tick', KILOBYTE);
});

/**
 * Compression is off, so the bare side carries plain JSON frames.
 */
const bare = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
bare.on('connection', socket =>
  socket.on('message', data => {
    // A call carries an id and its answer repeats it. `events` is the exception: it sends payload
    // frames and no answer, so bare.invoke('events') never settles and must not be awaited.
    const { id, name, value } = JSON.parse(data);
    if (name === 'events') for (let i = 0; i < EVENTS; i++) socket.send(JSON.stringify({ payload: KILOBYTE }));
    else socket.send(JSON.stringify({ id, value: name === 'large' ? large : value }));
  }),
);
await new Promise(resolve => bare.once('listening', resolve));

const window = await started.open();
// Puts the bare client and two helpers into the page. It waits for the socket to open, since
// sending earlier would throw. `count` starts at 20,000 and resolves when the last event brings it
// to 0; it calls `start` without awaiting it, because the bare side never answers that call.
await window.page.run(`(async () => {
  const socket = new WebSocket('ws://127.0.0.1:${bare.address().port}');
  await new Promise(resolve => { socket.onopen = resolve; });
  const calls = new Map();
  let lastId = 0;
  let heard = () => {};
  socket.onmessage = ({ data }) => {
    const message = JSON.parse(data);
    if (message.payload) heard();
    else calls.get(message.id)(message.value);
  };
  globalThis.bare = {
    invoke: (name, value) => new Promise(resolve => {
      calls.set(++lastId, resolve);
      socket.send(JSON.stringify({ id: lastId, name, value }));
    }),
    on: callback => { heard = callback; },
  };
  globalThis.timed = async run => {
    const started = performance.now();
    await run();
    return performance.now() - started;
  };
  globalThis.count = (listen, start) => new Promise(resolve => {
    let left = ${EVENTS};
    listen(() => --left || resolve());
    start();
  });
})()`);
/**
 * Both sides are passed as source text and run inside the page. The clock is there too, so the
 * trip that brings the code to the page isn't counted.
 */
const measure = (name, ours, bare) =>
  compare({
    name,
    limit: 1.2,
    ours: () => window.page.run(`timed(${ours})`),
    bare: () => window.page.run(`timed(${bare})`),
  });

/**
 * Each call waits for the one before, so this measures 2,000 round trips in a row and not how many
 * fit side by side.
 */
const calls = link => `async () => { for (let i = 0; i < 2000; i++) await ${link}.invoke('echo', { i }); }`;
await measure('2,000 calls', calls('link'), calls('bare'));
// The bridge's listener is taken off after each run; left on, it would still be called for every
// event of later rounds. The bare side needs no such step, as `on` replaces its one callback.
await measure(
  '20,000 events of 1 KB',
  `async () => { let off; await count(hear => { off = link.on('tick', hear); }, () => link.invoke('events')); off(); }`,
  `() => count(bare.on, () => bare.invoke('events'))`,
);
await measure('answer of 40 MB', `() => link.invoke('large')`, `() => bare.invoke('large')`);
await started.close();
// The bare socket server is still listening and would keep the process alive.
process.exit();
