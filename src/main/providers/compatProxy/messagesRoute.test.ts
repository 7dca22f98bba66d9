import Anthropic from '@anthropic-ai/sdk';
import { type ScriptedModel, startScriptedModel, type Turn } from '@support/scriptedModel';
import { SIGNED_OUT } from '@support/signedOut';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { CoworkOpenAICompatProxy } from './index';
import { extractLastUserMessageText } from './lastUserMessage';

let model: ScriptedModel;
/** The providers' own hosts lead to the scripted model. */
const toScript = (url: string, init?: RequestInit) => {
  const { pathname } = new URL(url);
  return fetch(model.url + pathname, init);
};
const proxy = new CoworkOpenAICompatProxy(toScript, SIGNED_OUT.copilot);
const KEY = 'sk-of-the-provider';

const PROVIDERS = {
  completions: { provider: 'deepseek', baseURL: 'https://api.deepseek.com/v1' },
  responses: { provider: 'openai', baseURL: 'https://api.openai.com/v1' },
  gemini: { provider: 'gemini', baseURL: 'https://generativelanguage.googleapis.com/v1beta' },
};
const use = (kind: keyof typeof PROVIDERS) =>
  proxy.configureCoworkOpenAICompatProxy({ ...PROVIDERS[kind], apiKey: KEY, model: 'm' });

beforeAll(() => proxy.startCoworkOpenAICompatProxy());
afterAll(() => proxy.stopCoworkOpenAICompatProxy());
beforeEach(async () => {
  model = await startScriptedModel();
  use('completions');
});
afterEach(() => model.stop());

const client = () =>
  new Anthropic({
    baseURL: proxy.getCoworkOpenAICompatProxyBaseURL()!,
    apiKey: proxy.getCoworkOpenAICompatProxyToken()!,
    maxRetries: 0,
  });
const question = {
  model: 'claude-of-the-client',
  max_tokens: 9_000,
  messages: [{ role: 'user' as const, content: 'Compare a and b.' }],
  tools: [{ name: 'read', input_schema: { type: 'object' as const } }],
  tool_choice: { type: 'any' as const },
};
const answer: Turn = [
  { thinking: 'Both, then.' },
  { text: 'I read both.' },
  { tool: 'read', id: 'call_a', input: { path: 'a' } },
  { tool: 'read', id: 'call_b', input: { path: 'b' } },
  { usage: { input: 20, output: 10 } },
];

describe.each(['completions', 'responses', 'gemini'] as const)('a client of the Messages API in front of %s', kind => {
  test.each(['whole', 'streamed'])('gets a %s answer', async form => {
    use(kind);
    model.play(answer);
    const { messages } = client();
    const message = form === 'whole' ? await messages.create(question) : await messages.stream(question).finalMessage();
    expect(message).toMatchObject({
      role: 'assistant',
      stop_reason: 'tool_use',
      content: [
        { type: 'thinking', thinking: 'Both, then.' },
        { type: 'text', text: 'I read both.' },
        { type: 'tool_use', id: 'call_a', name: 'read', input: { path: 'a' } },
        { type: 'tool_use', id: 'call_b', name: 'read', input: { path: 'b' } },
      ],
    });
    const [{ headers, body }] = model.requests as [(typeof model.requests)[number]];
    expect(kind === 'gemini' ? headers['x-goog-api-key'] : headers.authorization).toContain(KEY);
    expect(body).toMatchObject({ model: kind === 'responses' ? question.model : 'm', tool_choice: 'required' });
  });

  test('gets a typed error', async () => {
    use(kind);
    model.play({ status: 429, message: 'slow down', headers: { 'retry-after': '7' } });
    const error = await client()
      .messages.create(question)
      .catch(thrown => thrown);
    expect(error).toBeInstanceOf(Anthropic.RateLimitError);
    expect([error.error.error, error.headers.get('retry-after')]).toEqual([
      { type: 'rate_limit_error', message: 'slow down' },
      '7',
    ]);
    expect(proxy.getCoworkOpenAICompatProxyStatus().lastError).toBe('slow down');
  });
});

test('nobody is shown the key that a provider repeats', async () => {
  model.play({ status: 401, message: `Wrong key ${KEY}` });
  await expect(client().messages.create(question)).rejects.toThrow(/Wrong key \*\*\*/);
  expect(proxy.getCoworkOpenAICompatProxyStatus().lastError).toBe('Wrong key ***');
});

test('a call can be answered, with the signature that came with it', async () => {
  use('gemini');
  model.play([{ tool: 'read', id: 'call_a', input: {}, signature: 'signed' }], 'Done.');
  const { content } = await client().messages.stream(question).finalMessage();
  const result = { type: 'tool_result' as const, tool_use_id: 'call_a', content: 'A' };
  const withoutExtras = content.map(block =>
    block.type === 'tool_use' ? { type: block.type, id: block.id, name: block.name, input: block.input } : block,
  );
  const messages = [
    ...question.messages,
    { role: 'assistant' as const, content: withoutExtras as Anthropic.ContentBlockParam[] },
    { role: 'user' as const, content: [result] },
  ];
  await client().messages.create({ ...question, messages });
  const [, assistant, tool] = model.requests[1]!.body.messages;
  expect(assistant.tool_calls[0].extra_content).toEqual({ google: { thought_signature: 'signed' } });
  expect(tool).toEqual({ role: 'tool', tool_call_id: 'call_a', content: 'A' });
});

test('counts tokens without asking the provider', async () => {
  const { input_tokens } = await client().messages.countTokens({ ...question, system: '你好' });
  expect(input_tokens).toBe(2 + 6 + 2);
  expect(model.requests).toEqual([]);
});

describe('a refusal that can be helped', () => {
  test.each<[string, Turn, object]>([
    [
      'by the other name of the limit',
      { status: 400, message: "Unsupported parameter: 'max_tokens'. Use 'max_completion_tokens' instead." },
      { max_completion_tokens: 9_000 },
    ],
    ['by a lower limit', { status: 400, message: 'max_tokens must be in [1, 8192]' }, { max_tokens: 8_192 }],
  ])('%s costs one repeated call', async (_, refusal, expected) => {
    model.play(refusal, 'Fine.');
    await client().messages.create(question);
    expect(model.requests[1]!.body).toMatchObject(expected);
    model.play(refusal, refusal);
    await expect(client().messages.create(question)).rejects.toBeInstanceOf(Anthropic.BadRequestError);
    expect(model.requests).toHaveLength(4);
  });

  test('by the second address of Gemini', async () => {
    use('gemini');
    model.play({ status: 404, message: 'no such version' }, 'Fine.');
    await client().messages.create(question);
    expect(model.requests.map(({ path }) => path)).toEqual([
      '/v1beta/openai/chat/completions',
      '/v1/openai/chat/completions',
    ]);
  });

  test('by a new key, which no other provider gets to see', async () => {
    const unauthorized: Turn = { status: 401, message: 'expired' };
    proxy.registerTokenRefresher('deepseek', async () => {
      use('gemini');
      return { accessToken: 'renewed' };
    });
    model.play(unauthorized, 'Fine.', 'Fine.');
    await client().messages.create(question);
    await client().messages.create(question);
    const keys = model.requests.map(({ headers }) => headers.authorization ?? headers['x-goog-api-key']);
    expect(keys).toEqual([`Bearer ${KEY}`, 'Bearer renewed', KEY]);
  });
});

test.each<[string, Turn, string]>([
  ['a web page', { status: 200, body: '<html>' }, 'Failed to parse upstream JSON response'],
  ['an error under a good status', { status: 200, body: { error: { message: 'broken' } } }, 'broken'],
])('%s counts as a failure', async (_, turn, message) => {
  model.play(turn);
  const error = await client()
    .messages.create(question)
    .catch(thrown => thrown);
  expect([error.status, error.error.error.message]).toEqual([502, message]);
});

test('an answer that breaks off is no whole one', async () => {
  model.play([{ text: 'Hal' }, { pause: 20 }, { cut: 'quietly' }]);
  await expect(client().messages.stream(question).finalMessage()).rejects.toThrow('before the answer was complete');
});

test('the provider need not go on for a client that has left', async () => {
  model.play([{ text: 'Hal' }, { pause: 60_000 }]);
  const stream = client().messages.stream(question);
  stream.on('text', () => stream.abort());
  await expect(stream.finalMessage()).rejects.toThrow();
  await expect.poll(() => model.requests[0]!.abandoned).toBe(true);
});

test('only the account’s server hears of session and prompt', async () => {
  proxy.setCoworkProxySessionId('s');
  model.play('Fine.', 'Fine.');
  await client().messages.create(question);
  proxy.configureCoworkOpenAICompatProxy({
    provider: 'crubelai-server',
    baseURL: 'https://account.example',
    model: 'm',
  });
  await client().messages.create(question);
  const told = model.requests.map(({ body }) => [body.session_id, body.user_message]);
  expect(told).toEqual([
    [undefined, undefined],
    ['s', 'Compare a and b.'],
  ]);
});

const instructions = '[Kelvra Vorlo Code system instructions]\nBe kind.\n\n';
const time = '## Local Time Context\n- Noon.\n\n';
test.each([
  [`${instructions}${time}[Current user request]\nCount.`, 'Count.'],
  [`${time}[Current user request]\nCount.`, 'Count.'],
  ['x'.repeat(300), 'x'.repeat(100)],
  [instructions + time, null],
])('finds what the user wrote in %s', (content, expected) => {
  const messages = [
    { role: 'user', content },
    { role: 'assistant', content: 'Yes?' },
    { role: 'user', content: [{ type: 'tool_result' }] },
  ];
  expect(extractLastUserMessageText({ messages })).toBe(expected);
});
