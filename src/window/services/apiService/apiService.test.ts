/*
 * Runs `ApiService` against a test bridge that plays the provider, and checks request formats,
 * stream reading, cancellation, error texts and the renewal of a Copilot token. `use` selects
 * provider and model, and a test queues functions in `turns`, of which the bridge takes one for
 * each request. Such a function either emits stream events, mostly through `say`, or returns a
 * refusal. A table at the end checks `detectProvider` by itself.
 */
import type { ApiRequestOptions } from '@shared/accounts/bridge';
import type { ProviderConfig } from '@shared/app/appConfig';
import { installTestBridge } from '@support/windowBridge';
import { configService } from '@window/services/config';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { beforeEach, describe, expect, test } from 'vitest';
import { detectProvider } from './detectProvider';
import { ApiError, ApiService } from './index';

type Sent = ApiRequestOptions & { requestId: string };

let service: ApiService;
let sent: Sent[];
/** What the provider does with each request, in turn. */
let turns: ((request: Sent) => unknown)[];
let bridge: ReturnType<typeof installTestBridge>;

/**
 * The answer to a turn that returns nothing. It only says that the request was accepted; how the
 * chat ends depends on the stream events.
 */
const OK = { ok: true, status: 200, statusText: '' };
/**
 * Emits everything before the call to `stream` has answered, which works only because the service
 * registers its listeners before that call.
 */
const say = ({ requestId }: Sent, ending: string, ...chunks: string[]) => {
  for (const chunk of chunks) bridge.emit(`api:stream:${requestId}:data`, chunk);
  // The text goes out with every ending, but only the error listener reads it.
  bridge.emit(`api:stream:${requestId}:${ending}`, 'lost');
};
/**
 * A blank line ends an event in a server-sent stream, hence the two line breaks.
 */
const streamed = (...events: object[]) => events.map(event => `data: ${JSON.stringify(event)}\n\n`).join('');

beforeEach(async () => {
  sent = [];
  turns = [];
  bridge = installTestBridge({
    'api:stream': (request: Sent) => {
      sent.push(request);
      return turns.shift()?.(request) ?? OK;
    },
    'api:stream:cancel': (requestId: string) => {
      // Cancelling is answered with an abort event, and it is this event that lets the cancelled
      // chat resolve.
      bridge.emit(`api:stream:${requestId}:abort`);
      return true;
    },
    'github-copilot:refresh-token': () => ({ success: true, token: 'fresh' }),
  });
  // A new service for each test, so no open request or Copilot token carries over.
  service = new ApiService();
  // Empty settings are enough to pass the check that a configuration was set; key and address come
  // from `use`.
  service.setConfig({ apiKey: '', baseUrl: '' });
});

/**
 * `entry` is spread last, so a test can override the key or the address, for example with an empty
 * key.
 */
async function use(providerKey: string, entry: Partial<ProviderConfig> = {}, supportsImage = false) {
  const config: ProviderConfig = { enabled: true, apiKey: 'k', baseUrl: 'https://api.example.com', ...entry };
  await configService.updateConfig({ providers: { [providerKey]: config } });
  const model = { id: 'm', name: 'M', provider: providerKey, providerKey, supportsImage };
  store.dispatch(modelSlice.actions.setDefaultSelectedModel(model));
}

/**
 * Reasoning and content come in separate events, so a test sees whether both are collected.
 */
const completion = streamed(
  { choices: [{ delta: { reasoning_content: 'So' } }] },
  { choices: [{ delta: { content: '你好' } }] },
);

describe('a question', () => {
  // Each row holds the provider, its settings, the stream it sends, the expected path and a part
  // of the expected body.
  test.each<[string, Partial<ProviderConfig>, string, string, object]>([
    [
      'custom_0',
      { apiFormat: 'openai' },
      completion,
      '/v1/chat/completions',
      { messages: [{ role: 'user', content: 'Hi' }] },
    ],
    [
      'openai',
      { apiFormat: 'openai' },
      streamed(
        { type: 'response.reasoning_summary_text.delta', delta: 'So' },
        { type: 'response.completed', response: { output: [{ content: [{ text: '你好' }] }] } },
      ),
      '/v1/responses',
      { input: [{ role: 'user', content: [{ type: 'input_text', text: 'Hi' }] }] },
    ],
    [
      'anthropic',
      {},
      streamed(
        { type: 'content_block_delta', delta: { type: 'thinking_delta', thinking: 'So' } },
        { type: 'content_block_delta', delta: { type: 'text_delta', text: '你好' } },
      ),
      '/v1/messages',
      { max_tokens: 8_192, messages: [{ role: 'user', content: 'Hi' }] },
    ],
    [
      'gemini',
      { apiFormat: 'gemini' },
      streamed({ candidates: [{ content: { parts: [{ text: 'So', thought: true }, { text: '你好' }] } }] }),
      '/models/m:streamGenerateContent?alt=sse',
      { contents: [{ role: 'user', parts: [{ text: 'Hi' }] }] },
    ],
  ])('reaches %s in its own format, and no piece of the answer is lost', async (key, entry, wire, path, body) => {
    await use(key, entry);
    // Pieces of nine characters cut through the middle of events, so the parser has to join them.
    // Without the `s` flag the dot would not match line breaks, and the ends of events would be
    // lost.
    turns.push(request => say(request, 'done', ...wire.match(/.{1,9}/gs)!));
    const progress: string[] = [];
    expect(await service.chat('Hi', content => progress.push(content))).toEqual({ content: '你好', reasoning: 'So' });
    // Progress reports carry the whole text so far, so the last one equals the full answer.
    expect(progress.at(-1)).toBe('你好');
    expect(sent[0]!.url).toBe(`https://api.example.com${path}`);
    expect(JSON.parse(sent[0]!.body!)).toMatchObject(body);
  });

  test('takes history and pictures along, as far as the model sees them', async () => {
    const picture = { dataUrl: 'data:image/png;base64,AAAA' };
    const history = [{ role: 'system' as const, content: 'Be kind.' }];
    for (const seesImages of [true, false]) {
      await use('anthropic', {}, seesImages);
      // An abort resolves even without content, whereas `done` would reject here because nothing
      // was received.
      turns.push(request => say(request, 'abort'));
      await service.chat({ content: 'Look', images: [picture] }, undefined, history);
    }
    const source = { type: 'base64', media_type: 'image/png', data: 'AAAA' };
    // The system text has left the list, so the first message is the user's. Without image
    // support, one picture turns into the note `[images: 1]` after the text.
    expect(
      sent.map(({ body }) => JSON.parse(body!)).map(({ system, messages }) => [system, messages[0].content]),
    ).toEqual([
      [
        'Be kind.',
        [
          { type: 'text', text: 'Look' },
          { type: 'image', source },
        ],
      ],
      ['Be kind.', 'Look\n\n[images: 1]'],
    ]);
  });

  test('ends the one before it, which keeps what has come', async () => {
    await use('custom_0', { apiFormat: 'openai' });
    // Sends data but no ending, so the first chat stays open until the second cancels it.
    turns.push(request => void bridge.emit(`api:stream:${request.requestId}:data`, completion));
    const first = service.chat('One');
    // Makes sure that the first request is under way before the second begins.
    await expect.poll(() => sent.length).toBe(1);
    turns.push(request => say(request, 'done', completion));
    await service.chat('Two');
    expect(await first).toEqual({ content: '你好', reasoning: 'So' });
    // False shows that no request id is left over once both chats have ended.
    expect(service.cancelOngoingRequest()).toBe(false);
  });

  // An error that is not JSON is shown as it is, JSON without a message gives the general text,
  // and an error can also arrive inside a stream that was accepted.
  test.each<[(request: Sent) => unknown, object]>([
    [() => ({ ok: false, status: 429, error: '{"error":{"message":"slow"}}' }), { message: 'slow', statusCode: 429 }],
    [() => ({ ok: false, status: 502, error: 'Bad gateway' }), { message: 'Bad gateway' }],
    [() => ({ ok: false, status: 500, error: '{}' }), { message: 'API request failed' }],
    [request => say(request, 'done'), { message: 'No content received from the API. Please try again.' }],
    [request => say(request, 'error'), { message: 'lost' }],
    [request => say(request, 'done', streamed({ error: { message: 'busy' } })), { message: 'busy' }],
  ])('fails in clear words: %#', async (turn, expected) => {
    await use('custom_0', { apiFormat: 'openai' });
    turns.push(turn);
    // Turns the rejection into a value. If the chat succeeded, its result would fail the
    // `ApiError` check below.
    const error = await service.chat('Hi').catch(thrown => thrown);
    expect(error).toBeInstanceOf(ApiError);
    expect(error).toMatchObject(expected);
  });

  test('gets a new Copilot token once', async () => {
    await use('github-copilot', { apiKey: '', apiFormat: 'openai' });
    // The settings hold no key, so the first request can only carry this token.
    service.setProviderRuntimeCredential('github-copilot', { apiKey: 'old' });
    turns.push(
      () => ({ ok: false, status: 401, error: 'expired' }),
      request => say(request, 'done', completion),
    );
    await service.chat('Hi');
    // Comparing the full list also proves that there was just one retry.
    expect(sent.map(({ headers }) => headers.Authorization)).toEqual(['Bearer old', 'Bearer fresh']);
  });

  test('needs a key', async () => {
    await use('custom_0', { apiKey: '' });
    await expect(service.chat('Hi')).rejects.toThrow('API key is not configured.');
    // This service never got `setConfig`, so it fails before any provider settings are looked at.
    await expect(new ApiService().chat('Hi')).rejects.toThrow('API configuration not set.');
  });
});

// `XAI` is not accepted as a hint and no pattern fits `grok-4`, which leaves the fallback.
// `sleep-model` contains `ep-`, and that pattern may match anywhere in the id.
test.each([
  ['grok-4', 'XAI', 'openai'],
  ['m', 'Custom_2', 'custom_2'],
  ['sleep-model', undefined, 'volcengine'],
  ['step-2', undefined, 'stepfun'],
  ['claude-x', 'A relay', 'anthropic'],
])('takes %s of %s for a model of %s', (model, hint, provider) => expect(detectProvider(model, hint)).toBe(provider));
