import { once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { startLoopbackServer } from '@support/loopbackServer';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { RecentQuotaError } from './answerScan';
import { passAnswer } from './passAnswer';

const recent = new RecentQuotaError();
const logged = vi.fn();
let answer: Response;
let passed: Promise<void>;
let closed: Promise<unknown>;
let url: string;

beforeEach(async () => {
  logged.mockReset();
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(logged);
  const server = await startLoopbackServer((_request, response) => {
    closed = once(response, 'close');
    passed = passAnswer(answer, response as ServerResponse, recent);
  });
  onTestFinished(server.stop);
  url = server.url;
});

function streamOf(chunks: string[], fail = false) {
  const body = new ReadableStream({
    pull(controller) {
      const chunk = chunks.shift();
      if (chunk !== undefined) controller.enqueue(Buffer.from(chunk));
      else if (fail) controller.error(new Error('reset'));
      else controller.close();
    },
  });
  return new Response(body, { headers: { 'content-type': 'text/event-stream', 'content-encoding': 'gzip' } });
}

test('passes a complete stream on unchanged, without a word', async () => {
  const text = `data: ${'x'.repeat(300_000)}\n\n`;
  answer = streamOf([text, text, 'data: [DONE]']);
  const response = await fetch(url);
  expect(response.headers.get('content-encoding')).toBeNull();
  expect(await response.text()).toBe(`${text}${text}data: [DONE]`);
  await passed;
  expect(logged).not.toHaveBeenCalled();
});

test.each([
  ['ends too early', false, 'unexpected_eof'],
  ['fails', true, 'transport_error'],
])('cuts the connection when the stream %s', async (_name, fails, outcome) => {
  answer = streamOf(['data: {}\n\n'], fails);
  await expect(fetch(url).then(response => response.text())).rejects.toThrow();
  await passed;
  expect(logged.mock.calls[0]![0]).toContain(`outcome=${outcome} terminal=none events=1`);
});

test('reads a stream to its end after the runtime has gone', async () => {
  let goOn = () => {};
  const gone = new Promise<void>(resolve => {
    goOn = resolve;
  });
  const body = new ReadableStream({
    async start(controller) {
      controller.enqueue(Buffer.from('data: {}\n\n'));
      await gone;
      controller.enqueue(Buffer.from('event: error\ndata: code 40202\n\n'));
      controller.close();
    },
  });
  answer = new Response(body, { headers: { 'content-type': 'text/event-stream' } });
  const response = await fetch(url);
  await response.body!.cancel();
  await closed;
  goOn();
  await passed;
  expect(logged.mock.calls[0]![0]).toContain('late_error_after_downstream_close');
  expect(recent.consume()).toEqual({ message: 'code 40202' });
});

test('remembers a quota error of a whole answer', async () => {
  const text = '{"error":{"message":"monthly credits used up","code":40201}}';
  answer = new Response(text, { status: 402 });
  const response = await fetch(url);
  expect([response.status, await response.text()]).toEqual([402, text]);
  expect(recent.consume()).toEqual({ message: 'monthly credits used up', code: 40201 });
});
