/*
 * Runs the whole runtime against a scripted model and checks what the user, the history and the
 * provider get to see when calls fail. Each test lists the model's turns in the order they are
 * served, one per request, then sends a message and compares the end state. The number and the
 * bodies of the recorded requests show whether a call was repeated and what was changed in it.
 * Each test starts its own runtime, so nothing learned about a model carries over.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { sessionKey, startRuntime, type TestRuntime } from '@support/runtime';
import type { ApiKind, Turn } from '@support/scriptedModel';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
// The question mark covers a start that failed, where there is nothing to stop yet.
afterEach(() => runtime?.stop());

/**
 * Makes the retry after a rate limit come at once, which keeps the test short.
 */
const soon = { 'retry-after': '0' };

// Four different failures precede the whole answer: a 429, a lost connection, a line of broken
// JSON and a stream without content.
test('gives one clean answer after a refusal, a broken stream and an empty one', async () => {
  runtime = await startRuntime([
    { status: 429, message: 'slow down', headers: soon },
    [{ text: 'This is bro' }, { cut: true }],
    [{ raw: 'data: {"choices":[{"de\n\n' }],
    [],
    'This is whole.',
  ]);
  const end = await runtime.run('Say it.');
  expect(end).toMatchObject({ state: 'final', message: { content: [{ type: 'text', text: 'This is whole.' }] } });
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
  // Only the question and the whole answer remain. The failed attempts leave no messages behind.
  expect(messages).toHaveLength(2);
  const calls = runtime.events.flatMap(({ event, payload }) =>
    event === 'agent' && payload.stream === 'assistant' ? [payload.data.call] : [],
  );
  // Text from the broken attempt and from the whole one carries the same call number, so
  // repetitions count as one call.
  expect(new Set(calls)).toEqual(new Set([1]));
}, 30_000);

/** Breaks off once the beginning has reached the user. */
const brokenStream: Turn = () => [
  { text: 'Let me l' },
  { pause: runtime.heard(({ event, payload }) => event === 'agent' && payload.stream === 'assistant') },
  { cut: true },
];

// The repetition consists of a tool call without text, so no new text would replace "Let me l". An
// event with empty text has to withdraw it before the next call says "No."
test('takes back what a broken stream has said when the answer says nothing', async () => {
  runtime = await startRuntime([brokenStream, { tool: 'glob', input: { pattern: '*' } }, 'No.']);
  await runtime.run('Look.');
  const texts = runtime.events.flatMap(({ event, payload }) =>
    event === 'agent' && payload.stream === 'assistant' ? [payload.data.text] : [],
  );
  expect(texts.slice(-2)).toEqual(['', 'No.']);
});

// The broken stream is retried, but the 401 is not. With no better answer to come, the partial
// text stays in the history although the run ends in an error.
test('keeps what has come of an answer that no repetition completes', async () => {
  const refused: Turn = { status: 401, message: 'expired' };
  runtime = await startRuntime([brokenStream, refused]);
  expect(await runtime.run('Look.')).toMatchObject({ state: 'error', errorMessage: '401 expired' });
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
  expect(messages.at(-1)).toMatchObject({ role: 'assistant', content: [{ text: 'Let me l' }] });
});

// Here the connection closes without an error, so only the lack of the API's own end signal shows
// that the answer is incomplete.
test.each<ApiKind>(['openai-completions', 'openai-responses', 'anthropic-messages', 'google-generative-ai'])(
  'takes a stream of %s that just ends for a broken one',
  async api => {
    runtime = await startRuntime([[{ text: 'This is bro' }, { cut: 'quietly' }], 'This is whole.'], { api });
    expect(await runtime.run('Say it.')).toMatchObject({ message: { content: [{ text: 'This is whole.' }] } });
  },
);

// The counterpart to the test above: [DONE] is enough of an end signal, and the single request
// proves that nothing was repeated.
test('takes an answer for whole that is marked as done, though no reason is given', async () => {
  runtime = await startRuntime([[{ text: 'This is whole.' }, { raw: 'data: [DONE]\n\n' }, { cut: 'quietly' }]]);
  expect(await runtime.run('Say it.')).toMatchObject({ message: { content: [{ text: 'This is whole.' }] } });
  expect(runtime.model.requests).toHaveLength(1);
});

// The quota row has status 429, which would normally be retried. Its code 40201 matches the
// billing pattern, so the run ends at once, and as it is no HTTP status it appears in the message.
test.each<[string, Turn, object]>([
  [
    'a wrong key',
    { status: 401, message: 'Incorrect API key provided' },
    {
      errorMessage: '401 Incorrect API key provided',
      failoverReason: 'auth',
      httpCode: '401',
      providerRuntimeFailureKind: 'auth_invalid_token',
    },
  ],
  [
    'a used-up quota',
    { status: 429, body: { error: { code: 40201, message: 'monthly credits used up' } } },
    {
      errorMessage: '429 monthly credits used up (40201)',
      failoverReason: 'billing',
      provider: 'test',
      model: 'model',
    },
  ],
  ['an unknown model', { status: 404, message: 'no such model' }, { failoverReason: 'model_not_found' }],
  [
    'a web page',
    { status: 200, headers: { 'content-type': 'text/html' }, body: '<html><script>x</script><h1>Log in</h1></html>' },
    {
      errorMessage: "The provider answered with a page instead of a model's answer: Log in",
      failoverReason: 'web_page',
    },
  ],
  [
    'an error under a good status',
    { status: 200, headers: { 'content-type': 'application/json' }, body: { error: { message: 'not your turn' } } },
    { errorMessage: 'not your turn' },
  ],
  [
    'an error in the stream',
    { raw: 'data: {"error":{"message":"flagged input"}}\n\n' },
    { failoverReason: 'content_filter' },
  ],
  [
    'an answer that is cut by a filter',
    [{ text: 'First you' }, { finish: 'contentFilter' }],
    { failoverReason: 'content_filter' },
  ],
])('ends with one error for %s', async (_case, turn, expected) => {
  runtime = await startRuntime([turn]);
  expect(await runtime.run('Hello.')).toMatchObject({ state: 'error', ...expected });
  // Reasons like these don't pass by waiting, so one request has to be all.
  expect(runtime.model.requests).toHaveLength(1);
  // What the user wrote must not get into the log, even when a call fails.
  expect(runtime.output).not.toContain('Hello.');
});

// The first stream has only an empty data line, the second valid JSON that is no event of this
// API. Neither may end the run or pass for an empty answer.
test('tries again after a stream that makes no sense', async () => {
  const noise = (body: string): Turn => ({ status: 200, headers: { 'content-type': 'text/event-stream' }, body });
  runtime = await startRuntime([noise('data: \n\n'), noise('data: {"id":"x"}\n\n'), 'Sense.'], {
    api: 'anthropic-messages',
  });
  expect(await runtime.run('Hello.')).toMatchObject({ message: { content: [{ text: 'Sense.' }] } });
});

/**
 * Builds a stream with a good status whose only event is the given object, so the error can't be
 * told from the status.
 */
const frame = (data: object) => ({
  status: 200,
  headers: { 'content-type': 'text/event-stream' },
  body: `data: ${JSON.stringify(data)}\n\n`,
});
// The four APIs shape their errors differently: a bare string, fields at the top level, or a
// nested object.
test.each<[ApiKind, object]>([
  ['openai-completions', { error: 'Not for you' }],
  ['openai-responses', { type: 'error', code: 'no', message: 'Not for you', param: null, sequence_number: 1 }],
  ['anthropic-messages', { type: 'error', error: { type: 'invalid_request_error', message: 'Not for you' } }],
  ['google-generative-ai', { error: { code: 400, message: 'Not for you', status: 'INVALID_ARGUMENT' } }],
])("hands on the provider's own words from a stream of %s", async (api, error) => {
  runtime = await startRuntime([frame(error)], { api });
  const { state, errorMessage } = await runtime.run('Hello.');
  // Compares only a part, because a status or code may be added to the words, as in "400 Not for
  // you".
  expect([state, errorMessage]).toEqual(['error', expect.stringContaining('Not for you')]);
  expect(runtime.model.requests).toHaveLength(1);
});

test('says which provider cannot be reached, and never shows a key', async () => {
  runtime = await startRuntime([{ status: 400, message: 'bad request for sk-key-for-tests' }]);
  // The provider repeats the key in its refusal, and the mask has to replace it before the message
  // reaches the user.
  expect(await runtime.run('Hello.')).toMatchObject({ errorMessage: '400 bad request for ***' });
});

test('gives up a provider that says nothing', async () => {
  // The pause is longer than the 30 seconds this test may take, so it can pass only if the runtime
  // itself gives up waiting.
  const silent: Turn = { pause: 60_000 };
  // On a busy machine, one second may be too short for the next answer, too.
  runtime = await startRuntime([silent, 'Now.', 'Now.', 'Now.'], {
    config: {
      models: {
        providers: {
          quiet: { baseUrl: 'http://127.0.0.1:1', api: 'openai-completions', timeoutSeconds: 1, models: [{ id: 'm' }] },
        },
      },
    },
  });
  const config = await import('node:fs').then(({ readFileSync }) =>
    JSON.parse(readFileSync(runtime.configPath, 'utf8')),
  );
  // The scripted model's address is known only after the start. The provider therefore begins with
  // a placeholder address and gets the real one through config.set, before the session switches to
  // it.
  config.models.providers.quiet.baseUrl = runtime.model.url;
  await runtime.request('config.set', { raw: JSON.stringify(config) });
  await runtime.request('sessions.patch', { key: sessionKey, model: 'quiet/m' });
  expect(await runtime.run('Anybody there?')).toMatchObject({ state: 'final' });
  expect(runtime.output).toContain('timeout: trying again');
}, 30_000);

test.each<[ApiKind, string, string]>([
  ['openai-completions', 'reasoning_effort', 'Unrecognized request argument supplied: reasoning_effort'],
  ['openai-completions', 'max_tokens', "Unsupported parameter: 'max_tokens' is not supported with this model."],
  ['anthropic-messages', 'thinking', 'thinking: Extra inputs are not permitted'],
])('asks %s again without %s where that is refused, and remembers it', async (api, field, message) => {
  runtime = await startRuntime([{ status: 400, message }, 'One.', 'Two.'], { api });
  expect(await runtime.run('Hello.')).toMatchObject({ state: 'final' });
  await runtime.run('Again.');
  // The first request has the field and is refused, the second is the repetition without it. The
  // third belongs to a new run and shows that the change is kept for the model.
  expect(runtime.model.requests.map(({ body }) => field in body)).toEqual([true, false, false]);
});

// Both messages name reasoning_content but call for opposite changes. The first wants a thought in
// every answer, so a blank is sent where there was none. The second wants none, so the existing
// "Hm." is left out.
test.each<[string, Turn, unknown[]]>([
  [
    'The `reasoning_content` in the thinking mode must be passed back to the API.',
    { tool: 'glob', input: { pattern: '*' } },
    [undefined, ' '],
  ],
  [
    "for 'role:assistant': property 'reasoning_content' is unsupported",
    [{ thinking: 'Hm.' }, { tool: 'glob', input: { pattern: '*' } }],
    ['Hm.', undefined],
  ],
])('gives thoughts back as the endpoint wants them: %s', async (message, look, given) => {
  runtime = await startRuntime([look, { status: 400, message }, 'One.']);
  expect(await runtime.run('Look.')).toMatchObject({ state: 'final' });
  const [, ...requests] = runtime.model.requests;
  // Index 2 is the model's tool call, after the system prompt and the question. The first request
  // is skipped because it has no such message yet.
  expect(requests.map(({ body }) => body.messages[2].reasoning_content)).toEqual(given);
  // Reasoning itself stays on. The general pattern for "reasoning" would match these messages too,
  // so the narrower remedies have to come first.
  expect(requests.map(({ body }) => body.reasoning_effort)).toEqual(['medium', 'medium']);
});

test('continues a task with another account, which cannot read the thoughts of the first', async () => {
  const look: Turn = [
    { thinking: 'Hm.', signature: 'SIGNED' },
    { tool: 'glob', input: { pattern: '*' } },
  ];
  const refusal: Turn = { status: 400, message: 'The encrypted content for item rs_1 could not be verified.' };
  runtime = await startRuntime([look, 'One.', refusal, 'Two.'], { api: 'openai-responses' });
  await runtime.run('Look.');
  expect(await runtime.run('Go on.')).toMatchObject({ state: 'final' });
  const sent = runtime.model.requests.map(({ body }) => JSON.stringify(body.input).includes('SIGNED'));
  // The signed thought goes along after the tool call and at the start of the second run. That
  // request is refused, and its repetition leaves the thought out.
  expect(sent).toEqual([false, true, true, false]);
});

test('lets a model that takes no thinking budget think as it likes', async () => {
  // The text also matches the general pattern for "thinking", which would turn reasoning off. The
  // remedy for the budget is listed earlier and keeps it on.
  const message = '"thinking.type.enabled" is not supported for this model. Use "thinking.type.adaptive".';
  runtime = await startRuntime([{ status: 400, message }, 'One.'], { api: 'anthropic-messages' });
  await runtime.request('sessions.patch', { key: sessionKey, thinkingLevel: 'high' });
  expect(await runtime.run('Hello.')).toMatchObject({ state: 'final' });
  expect(runtime.model.requests[1]!.body).toMatchObject({
    thinking: { type: 'adaptive', display: 'summarized' },
    output_config: { effort: 'high' },
  });
});

const pixel = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
const attachments = [{ name: 'dot.png', mimeType: 'image/png', data: pixel }];

// After the refusal the same run goes on without the image and still ends well.
test('never sends an image again that the provider could not take', async () => {
  runtime = await startRuntime([{ status: 400, message: 'Could not process image' }, 'No image.', 'Fine.'], {
    model: { input: ['text', 'image'] },
  });
  expect(await runtime.run('What is this?', { attachments })).toMatchObject({ state: 'final' });
  // What is only held in memory is lost here, so the third request shows that the image's
  // exclusion has been stored.
  await runtime.crashAndRestart();
  await runtime.run('Go on.');
  const sent = runtime.model.requests.map(({ body }) => JSON.stringify(body).includes(pixel));
  expect(sent).toEqual([true, false, false]);
});

// Without `input` the model counts as one that sees no images. It gets a line with the name and
// path instead, while the history keeps the image for the user.
test('names an image to a model that cannot see', async () => {
  runtime = await startRuntime(['I cannot see it.']);
  await runtime.run('', { attachments });
  const [, user] = runtime.model.requests[0]!.body.messages;
  expect(user.content).toMatch(/^\[Image dot\.png at .*\.png: this model cannot look at images\]$/);
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
  expect(messages[0]!.content).toEqual([expect.objectContaining({ type: 'image', name: 'dot.png' })]);
});

test('continues an answer that was cut at the output limit', async () => {
  runtime = await startRuntime([[{ text: 'One, two,' }, { finish: 'length' }], 'three.']);
  // The final message holds only the continuation. The first part stays in the history as an
  // answer of its own, hence two assistant messages in a row.
  expect(await runtime.run('Count.')).toMatchObject({ state: 'final', message: { content: [{ text: 'three.' }] } });
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
  expect(messages.map(({ role }) => role)).toEqual(['user', 'assistant', 'assistant']);
});

/**
 * Gives undefined for a request that sets no limit.
 */
const limitsOf = ({ model }: TestRuntime) => model.requests.map(({ body }) => body.max_tokens);

// By their words and status these would be a context overflow and a lack of credit, neither of
// which is normally answered by changing fields. Since both name max_tokens, a smaller output is
// tried first: 32,000 becomes 8,192.
test.each([
  [400, 'input length and `max_tokens` exceed context limit: 10000 + 32000 > 40000'],
  [402, 'This request requires more credits, or fewer max_tokens. You requested up to 32000 tokens.'],
])('asks for less output after a refusal with %s that names the limit, and remembers it', async (status, message) => {
  runtime = await startRuntime([{ status, message }, 'One.', 'Two.'], {
    api: 'anthropic-messages',
    model: { maxTokens: 32_000 },
  });
  expect(await runtime.run('Hello.')).toMatchObject({ state: 'final' });
  await runtime.run('Again.');
  expect(limitsOf(runtime)).toEqual([32_000, 8_192, 8_192]);
});

// The smaller output can be tried only once. The second 402 is therefore taken at its word and
// ends the run as a billing error.
test('believes a refusal that stays with less output', async () => {
  const message = 'This request requires more credits, or fewer max_tokens.';
  runtime = await startRuntime(
    [
      { status: 402, message },
      { status: 402, message },
    ],
    { model: { maxTokens: 32_000 } },
  );
  expect(await runtime.run('Hello.')).toMatchObject({ state: 'error', failoverReason: 'billing' });
  expect(limitsOf(runtime)).toEqual([32_000, 8_192]);
});

test('asks for no more output than the context window has left', async () => {
  // The first call reports 60,000 + 10,000 = 70,000 used tokens, so the next one can't ask for the
  // full 64,000.
  runtime = await startRuntime([[{ text: 'One.' }, { usage: { input: 60_000, output: 10_000 } }], 'Two.'], {
    api: 'anthropic-messages',
    model: { maxTokens: 64_000 },
  });
  await runtime.run('Hello.');
  await runtime.run('Again.');
  const [first, second] = limitsOf(runtime);
  expect(first).toBe(64_000);
  expect(second).toBeGreaterThan(29_000);
  // The upper bound leaves room for the new message, which also takes some of the window.
  expect(second).toBeLessThan(30_000);
});

// An answer of nothing but thoughts has used up its output. The limit is dropped for the
// repetition and for later runs, so that thinking can't consume it again.
test('lets a model think on without our limit after it has thought until it was cut', async () => {
  runtime = await startRuntime([[{ thinking: 'Hm, hm.' }, { finish: 'length' }], 'Done.', 'Again.']);
  expect(await runtime.run('Think.')).toMatchObject({ state: 'final', message: { content: [{ text: 'Done.' }] } });
  await runtime.run('Again.');
  expect(limitsOf(runtime)).toEqual([8_192, undefined, undefined]);
});

test('lets a model with a high limit write a long file in one call', async () => {
  // 25 characters times 4,000 lines make 100,000 characters in a single tool call.
  const content = 'A line of the long file.\n'.repeat(4_000);
  runtime = await startRuntime([{ tool: 'write', input: { path: 'long.txt', content } }, 'Written.'], {
    api: 'anthropic-messages',
    model: { id: 'claude-opus-4-7', contextWindow: 1_000_000, maxTokens: 128_000 },
    config: { agents: { defaults: { model: { primary: 'test/claude-opus-4-7' } } } },
  });
  await runtime.request('sessions.patch', { key: sessionKey, thinkingLevel: 'high' });
  expect(await runtime.run('Write it.')).toMatchObject({ state: 'final' });
  expect(readFileSync(join(runtime.folder, 'long.txt'), 'utf8')).toBe(content);
  // The model's full limit is sent both times: a high limit is not lowered unless a refusal or the
  // context window demands it.
  expect(limitsOf(runtime)).toEqual([128_000, 128_000]);
});
