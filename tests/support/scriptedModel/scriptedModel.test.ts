/*
 * Checks the scripted model against real client libraries, so that its formats are judged by the
 * parsers that programs use. The first test plays the same turn to each of the four clients,
 * streamed and whole, and compares what they understood. The second goes through failures: a
 * refusal, a cut, a client that leaves and an empty script. Both put their server into `model`,
 * which `ask` reads and the hook after each test stops.
 */
import { createAnthropic } from '@ai-sdk/anthropic';
import { createGoogleGenerativeAI } from '@ai-sdk/google';
import { createOpenAI } from '@ai-sdk/openai';
import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import { afterEach, expect, test } from 'vitest';
import { type ScriptedModel, startScriptedModel } from '.';
import type { ApiKind, Turn } from './turns';

let model: ScriptedModel;
afterEach(() => model.stop());

const clients: Record<ApiKind, (baseURL: string) => any> = {
  'openai-completions': baseURL =>
    createOpenAICompatible({ name: 'test', baseURL, apiKey: 'k', includeUsage: true }).chatModel('m'),
  'openai-responses': baseURL => createOpenAI({ baseURL, apiKey: 'k' }).responses('m'),
  'anthropic-messages': baseURL => createAnthropic({ baseURL, apiKey: 'k' })('m'),
  'google-generative-ai': baseURL => createGoogleGenerativeAI({ baseURL, apiKey: 'k' })('m'),
};
const prompt = [{ role: 'user', content: [{ type: 'text', text: 'hi' }] }];

/**
 * Streams one answer and sums it up in a form that is equal for all clients. Errors that arrive as
 * parts of the stream are thrown, so a broken answer rejects just like a refused request.
 */
async function ask(api: ApiKind) {
  const heard = { text: '', thinking: '', tools: [] as unknown[], finish: '', tokens: [0, 0, 0] };
  const { stream } = await clients[api](`${model.url}/v1`).doStream({ prompt });
  for await (const part of stream) {
    if (part.type === 'error') throw part.error;
    if (part.type === 'text-delta') heard.text += part.delta;
    if (part.type === 'reasoning-delta') heard.thinking += part.delta;
    if (part.type === 'tool-call') heard.tools.push([part.toolName, JSON.parse(part.input)]);
    if (part.type === 'finish') {
      const { inputTokens, outputTokens } = part.usage;
      heard.finish = part.finishReason.unified;
      heard.tokens = [inputTokens.total, inputTokens.cacheRead, outputTokens.total];
    }
  }
  return heard;
}

test.each(Object.keys(clients) as ApiKind[])('is understood by a client of %s', async api => {
  const turn: Turn = [
    { thinking: 'hm, two files', signature: 'c2ln' },
    { text: 'Reading 📖 both.', pieces: 9 },
    { tool: 'read', input: { path: 'a' } },
    { tool: 'read', input: { path: 'b' } },
    { usage: { input: 50, output: 7, cached: 20 } },
  ];
  // The turn stands twice because it is asked for as a stream first and then whole; the third turn
  // is a function that returns plain text.
  model = await startScriptedModel([turn, turn, request => `${request.api} ${request.model}`]);
  // No part sets the finish, so "tool-calls" follows from the calls alone. The tokens are input,
  // cached and output.
  const expected = {
    text: 'Reading 📖 both.',
    thinking: 'hm, two files',
    tools: [
      ['read', { path: 'a' }],
      ['read', { path: 'b' }],
    ],
    finish: 'tool-calls',
    tokens: [50, 20, 7],
  };
  expect(await ask(api)).toEqual(expected);

  // Asks without the `/v1` that `ask` adds, so both bases have to work.
  const { content, finishReason } = await clients[api](model.url).doGenerate({ prompt });
  expect(content.filter((part: any) => part.type === 'tool-call').map((part: any) => JSON.parse(part.input))).toEqual([
    { path: 'a' },
    { path: 'b' },
  ]);
  expect(finishReason.unified).toBe('tool-calls');

  expect((await ask(api)).text).toBe(`${api} m`);
  expect(model.requests).toHaveLength(3);
});

test('refuses, cuts, waits and says when its script is over', async () => {
  model = await startScriptedModel([
    { status: 429, message: 'slow down', headers: { 'retry-after': '3' } },
    [{ text: 'half an ' }, { cut: true }],
    [{ text: 'first' }, { pause: new Promise(() => {}) }],
  ]);
  await expect(ask('anthropic-messages')).rejects.toMatchObject({
    statusCode: 429,
    message: 'slow down',
    responseHeaders: { 'retry-after': '3' },
  });
  await expect(ask('openai-completions')).rejects.toThrow();

  const left = new AbortController();
  // Two requests have come before, so the next is number 3. Its turn never ends by itself, which
  // leaves the client time to go.
  const third = model.requested(3);
  const { stream } = await clients['openai-completions'](model.url).doStream({ prompt, abortSignal: left.signal });
  expect((await third).abandoned).toBe(false);
  left.abort();
  const read = async () => {
    for await (const _ of stream);
  };
  await expect(read()).rejects.toThrow();
  // Polled, because the server learns of the closed connection only some time after the client has
  // aborted.
  await expect.poll(() => model.requests[2]!.abandoned).toBe(true);

  // The three turns are used up, so the server's own error must reach the client in a form it can
  // read.
  await expect(ask('google-generative-ai')).rejects.toThrow('the script has no turn for request 4');
});
