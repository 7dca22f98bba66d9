/*
 * Checks what clients get when events are raised, with a false socket whose unsent amount the test
 * sets by hand. Fake timers drive the repeated look at whether a crowded socket has room again.
 */
import { PassThrough } from 'node:stream';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { Client, Clients } from './clients';

/** A connection whose reader can fall behind. */
class SlowSocket {
  readonly OPEN = 1;
  readyState = 1;
  bufferedAmount = 0;
  readonly sent: any[] = [];

  send(frame: string) {
    // Only the payload is kept, without the name and number of the event.
    this.sent.push(JSON.parse(frame).payload);
  }
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('keeps only the newest text for a reader that falls behind, and sends it before whatever comes next', () => {
  const socket = new SlowSocket();
  const clients = new Clients();
  clients.add(new Client(socket as unknown as WebSocket, new PassThrough()));
  const say = (text: string, runId = 'a') =>
    clients.raise('agent', { runId, sessionKey: 's', stream: 'assistant', data: { text, call: 1 } });
  const texts = () => socket.sent.map(({ runId, data, phase }) => phase ?? `${runId} ${data.text ?? data.phase}`);

  say('1');
  // Twice the limit, so from here on texts are held back.
  socket.bufferedAmount = 2 * 1024 * 1024;
  for (const text of ['12', '123', '1234']) say(text);
  // Another run has a place of its own and does not replace the text of the first.
  say('x', 'b');
  expect(texts()).toEqual(['a 1']);

  // No growing text, so it is sent at once although the socket is crowded. The held texts must go
  // first.
  clients.raise('agent', { runId: 'a', sessionKey: 's', stream: 'lifecycle', data: { phase: 'end' } });
  expect(texts()).toEqual(['a 1', 'a 1234', 'b x', 'a end']);

  // Still crowded, so each look every 50 ms only leads to the next one.
  say('late', 'b');
  vi.advanceTimersByTime(500);
  expect(texts()).toHaveLength(4);
  socket.bufferedAmount = 0;
  vi.advanceTimersByTime(100);
  expect(texts().at(-1)).toBe('b late');
});

test('tells of changed sessions only who asked for that', () => {
  const socket = new SlowSocket();
  const client = new Client(socket as unknown as WebSocket, new PassThrough());
  const clients = new Clients();
  const leave = clients.add(client);
  const change = () =>
    clients.raise('sessions.changed', { sessionKey: 's', phase: 'start', runId: 'a', status: 'running' });
  change();
  client.subscribed = true;
  change();
  leave();
  change();
  // Only the second change arrives: the first came before the subscription, the third after
  // leaving.
  expect(socket.sent).toHaveLength(1);
});
