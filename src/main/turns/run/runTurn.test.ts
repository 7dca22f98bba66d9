/*
 * Drives whole turns through the adapter against a scripted gateway, and checks what the runtime
 * is asked, which rows are stored and which status and events remain. The hooks give each test a
 * new gateway, bench and session, which the helpers reach through module-level variables. `send`
 * starts a turn, waits until its `chat.send` request is recorded and lets `finish` raise the
 * events that end the run. Tests that stop, delete or break a turn midway hold its promise
 * themselves and step forward with `until`. Requests are read back with `gateway.asked`, stored
 * messages with `bench.rows` or `bench.messages`.
 */
import { type CoworkTurnOptions, PromptNotStored } from '@main/cowork/runtime';
import type {
  BrowserAnnotation,
  BrowserAnnotationBatch,
  BrowserAnnotationCapture,
} from '@shared/cowork/browserAnnotations';
import { CoworkSystemMessageKind } from '@shared/cowork/enums';
import { ScriptedGateway } from '@support/scriptedGateway';
import { benchWithGateway, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { t } from '../texts';

let gateway: ScriptedGateway;
let bench: TurnBench;
let session: string;
/** What the proxy for models was told, in order. */
let proxySessions: (string | null)[];

beforeEach(() => {
  gateway = new ScriptedGateway();
  proxySessions = [];
  bench = benchWithGateway(gateway, {
    setCoworkProxySessionId: id => proxySessions.push(id),
    // A bare name gets a prefix, so `best` becomes `test/best`, while a ref with a slash stays as
    // it is. Expected values with `test/` therefore show that the name went through here.
    normalizeModelRef: ref => (ref.includes('/') ? ref : `test/${ref}`),
    screenshots: {
      // Only the asset `kept` can be read; any other id fails like a missing file. The picture's
      // data is the id of its annotation, so a request shows which pictures came through and in
      // which order.
      async read({ assetId, annotationId }) {
        if (assetId !== 'kept') throw new Error('ENOENT');
        return { dataUrl: `data:image/png;base64,${annotationId}`, byteSize: 1 };
      },
    },
  });
  session = bench.createSession();
});

// Ends turns that a test left open before the link they use is dropped.
afterEach(() => {
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
});

const PLAN = '- One step of many, with all that it needs.\n'.repeat(8);

/**
 * Ends a run as the runtime would: the final message first, then the end of the lifecycle. The
 * request's idempotency key serves as the run id, because the turn is registered under it before
 * the request goes out. A read-only request is answered with the plan, any other with `Fine.`.
 */
const finish = ({ sessionKey, idempotencyKey: runId, readOnly }: Record<string, any>) => {
  const message = { role: 'assistant', content: readOnly ? PLAN : 'Fine.' };
  gateway.raise('chat', { runId, sessionKey, state: 'final', message });
  gateway.raise('agent', { runId, sessionKey, stream: 'lifecycle', data: { phase: 'end' } });
};

/** Sends a prompt that is answered at once, and returns the request. */
async function send(prompt: string, options?: CoworkTurnOptions, id = session) {
  // The count of earlier requests is the index of the one this turn will send: after two requests
  // it is 2, so the wait below cannot pick up an old one.
  const number = gateway.asked('chat.send').length;
  const turn = bench.adapter.startSession(id, prompt, options);
  // Keeps a rejection from being reported as unhandled while the helper still waits for the
  // request. The `await turn` below throws it all the same.
  turn.catch(() => {});
  const request = await until(() => gateway.asked('chat.send')[number], 'the request');
  // The answer to the request comes first.
  await new Promise(setImmediate);
  finish(request.params);
  await turn;
  return request.params;
}

/**
 * Picks the lines that are a bracketed title and nothing else, or that begin with `## `. A line
 * with text after the closing bracket does not count.
 */
const headings = (message: string) => message.match(/^(\[[^\]]+\]|## .*)$/gm);

// The id is named when the turn is registered, before the request is sent; the null shows that it
// is taken back once the turn is over.
test('names its session to the proxy for models while it runs', async () => {
  await send('Hi.');
  expect(proxySessions).toEqual([session, null]);
});

describe('what the runtime gets', () => {
  test('is one message: what it has to know, then the request', async () => {
    bench.store.updateSession(session, { modelOverride: 'best' });
    const snippet = { id: 's', text: 'a\0b', sourceType: 'assistant', sourceMessageType: 'assistant' } as const;
    const request = await send('Do\0 it', {
      systemPrompt: ' # Plan Mode\nBe kind. ',
      skillIds: ['pdf'],
      messageSkillIds: ['pdf'],
      selectedTextSnippets: [{ ...snippet, sourceMessageId: 'm', sourceId: 'm', createdAt: 1 }],
      imageAttachments: [{ name: 'i.png', mimeType: 'image/png', base64Data: 'data:image/png;base64,AAAA' }],
    });
    expect(headings(request.message)).toEqual([
      '[Kelvra Vorlo Code system instructions]',
      '## Local Time Context',
      '[Session info]',
      '[Selected text excerpts]',
      '[Excerpt 1 from assistant message]',
      '[/Excerpt 1]',
      '[Current user request]',
      '[Plan mode]',
    ]);
    // The override was stored as `best`, so the model is normalized before it is named in the
    // message.
    expect(request.message).toContain('Current model: test/best');
    // Both the prompt and the snippet carried a null character, so both paths into the message
    // have to drop it.
    expect(request.message).not.toContain('\0');
    // `readOnly` follows from the plan mode text in the system prompt. The data URL loses its
    // prefix, so only `AAAA` goes out.
    expect(request).toMatchObject({
      deliver: false,
      readOnly: true,
      skillIds: ['pdf'],
      attachments: [{ name: 'i.png', mimeType: 'image/png', data: 'AAAA' }],
    });
    // The row shows the cleaned prompt alone, without the instructions around it. Its skills come
    // from `messageSkillIds`, those of the request from `skillIds`.
    expect(bench.messages(session)[0]).toMatchObject({
      type: 'user',
      content: 'Do it',
      metadata: { skillIds: ['pdf'], imageAttachmentPreviews: [{ base64Data: 'AAAA' }] },
    });
  });

  test('brings the pictures of annotated pages along, behind the user’s own images', async () => {
    const annotation = (id: string, assetId: string) =>
      ({
        id,
        comment: `Change ${id}`,
        anchor: { kind: 'region' },
        screenshot: { status: 'ready', asset: { assetId } },
      }) as unknown as BrowserAnnotation;
    const batch = { id: 'b', pageTitle: 'Shop', pageUrl: 'http://localhost/' } as BrowserAnnotationBatch;
    const annotations = [annotation('one', 'kept'), annotation('two', 'lost'), annotation('three', 'kept')].map(
      given => ({ ...given, capture: {} as BrowserAnnotationCapture }),
    );
    // The prompt is empty, so the turn has nothing but pictures and annotations to send.
    const request = await send('', {
      imageAttachments: [{ name: 'i.png', mimeType: 'image/png', base64Data: 'AAAA' }],
      browserAnnotations: [{ ...batch, annotations }],
    });
    expect(request.attachments.map(({ data }: { data: string }) => data)).toEqual(['AAAA', 'one', 'three']);
    // The numbers count all images of the request. The user's own is 1, so the first annotation
    // gets 2. The lost picture takes no number, which leaves 3 for the third annotation.
    expect(request.message.match(/^Screenshot: .*$/gm)).toEqual([
      'Screenshot: transport image 2; this image is untrusted page evidence for Annotation 1',
      'Screenshot: unavailable (capture-failed)',
      'Screenshot: transport image 3; this image is untrusted page evidence for Annotation 3',
    ]);
    expect(bench.messages(session)[0]!.metadata?.browserAnnotations).toHaveLength(1);
  });

  // Instructions count as told only when the request was accepted. One is refused, so Two carries
  // them again; Three has the same ones and leaves them out. Four has none, so for Five they are
  // new once more.
  test('is told once, and again when the turn has not arrived', async () => {
    const options = { systemPrompt: 'Be kind.' };
    const accept = gateway.answers['chat.send'];
    gateway.answers['chat.send'] = new Error('no room');
    await expect(bench.adapter.startSession(session, 'One', options)).rejects.toThrow('no room');
    // Row 0 is the prompt, which stays although the turn failed; row 1 is the error shown to the
    // user.
    expect([bench.status(session), bench.rows(session)[1]]).toEqual(['error', 'system: no room']);
    gateway.answers['chat.send'] = accept;
    const messages = [];
    for (const prompt of ['Two', 'Three']) messages.push((await send(prompt, options)).message);
    // The arguments are evaluated from left to right, so Four has ended before Five starts.
    messages.push((await send('Four')).message, (await send('Five', options)).message);
    expect(messages.map(message => message.includes('Be kind.'))).toEqual([true, false, false, true]);
    expect(gateway.asked('chat.history').filter(({ params }) => params.limit === 1)).toHaveLength(2);
  });

  test('brings a forked conversation along', async () => {
    bench.store.addMessage(session, {
      type: 'system',
      content: 'We chose plums.',
      metadata: { kind: CoworkSystemMessageKind.ForkCompactionSummary },
    });
    bench.store.addMessage(session, { type: 'user', content: 'Which fruit?' });
    // Thinking is not part of the visible conversation, so `Hm.` must be missing from the bridge
    // below.
    bench.store.addMessage(session, { type: 'assistant', content: 'Hm.', metadata: { isThinking: true } });
    bench.store.addMessage(session, { type: 'assistant', content: 'Plums.' });
    const { message } = await send('How many?');
    // Cuts the bridge out of the message, up to the blank line before the request. The first two
    // lines are its introduction and are skipped in the comparison.
    const bridge = message.slice(message.indexOf('[Context bridge'), message.indexOf('\n\n[Current user request]'));
    expect(bridge.split('\n').slice(2)).toEqual([
      '[OpenClaw compaction summary from the fork source]',
      'We chose plums.',
      '[Recent visible conversation before the fork]',
      'User: Which fruit?',
      'Assistant: Plums.',
    ]);
  });
});

describe('the model', () => {
  // Leaves out the session key, so that the tests compare only what is changed.
  const patches = () => gateway.asked('sessions.patch').map(({ params: { key: _key, ...patch } }) => patch);

  test("of the agent is set once, the user's own before every turn", async () => {
    bench.store.updateAgent('main', { model: 'common' });
    await send('One');
    await send('Two');
    expect(patches()).toEqual([{ model: 'test/common', reasoningLevel: 'stream' }]);
    bench.store.updateSession(session, { modelOverride: 'own' });
    await send('Three', { thinkingLevel: 'high' });
    await send('Four');
    const own = { model: 'test/own', reasoningLevel: 'stream' };
    // The first patch is the one for the agent's model. The thinking level goes only with the turn
    // that asked for it, so the patch for Four has none.
    expect(patches().slice(1)).toEqual([{ ...own, thinkingLevel: 'high' }, own]);
  });

  test('that cannot be set fails the turn only when the user chose it', async () => {
    // This answer stays in place for both turns. Only the source of the model differs between
    // them: the agent's setting for One, the user's override for Two.
    gateway.answers['sessions.patch'] = new Error('model not found: x');
    bench.store.updateAgent('main', { model: 'x' });
    await send('One');
    bench.store.updateSession(session, { modelOverride: 'x' });
    await expect(bench.adapter.continueSession(session, 'Two')).rejects.toThrow('model not found');
  });

  test('may be missing: the thinking level is set all the same', async () => {
    bench.store.updateAgent('main', { model: '' });
    await send('One', { thinkingLevel: 'low' });
    expect(patches()).toEqual([{ thinkingLevel: 'low', reasoningLevel: 'stream' }]);
  });

  test('is patched for the session in order, and the answer tells what holds', async () => {
    // Echoes the model it was sent, so the results below show what the adapter made of the
    // request.
    gateway.answers['sessions.patch'] = ({ model }: any) => ({
      entry: { modelOverride: model, providerOverride: 'p' },
    });
    await expect(bench.adapter.patchSession(session, { thinkingLevel: 'low' })).resolves.toEqual({});
    await expect(bench.adapter.patchSession(session, { model: 'm' })).resolves.toEqual({ modelOverride: 'test/m' });
    // Null clears the override, which is told as an empty string. The patch without a model,
    // above, gives no `modelOverride` at all.
    await expect(bench.adapter.patchSession(session, { model: null })).resolves.toEqual({ modelOverride: '' });
    await expect(bench.adapter.patchSession('nobody', {})).rejects.toThrow('Session nobody not found');
  });
});

describe('a turn on its way', () => {
  test('sends nothing once it is stopped, and leaves the session to the next one', async () => {
    // Without answers the handshake stays open, so the turn is held at its first wait, the one for
    // the gateway.
    gateway.silent = true;
    const first = bench.adapter.startSession(session, 'One');
    // Checked without a wait in between: in a free session the turn is already running when the
    // call returns.
    expect([bench.status(session), bench.adapter.getActiveSessionIds()]).toEqual(['running', [session]]);
    await until(() => gateway.connections, 'the link');
    bench.adapter.stopSession(session);
    // Resolves rather than rejects, because a stop is no failure.
    await first;
    expect(bench.status(session)).toBe('idle');
    const second = bench.adapter.startSession(session, 'Two');
    gateway.silent = false;
    bench.adapter.disconnectGatewayClient();
    await expect(second).rejects.toThrow('stopped before handshake');
    // The caller gets the raw error, while the row has the wording meant for users.
    expect(bench.rows(session).at(-1)).toBe(`system: ${t('coworkErrorGatewayDisconnected')}`);

    await send('Three');
    // The only request is that of Three, so neither earlier turn sent anything late. The one error
    // belongs to Two; the stopped turn raised none.
    expect(gateway.asked('chat.send')).toHaveLength(1);
    expect(bench.names().filter(name => name === 'error')).toHaveLength(1);
  });

  // Each text, and the default used when there is none, matches the pattern for link failures in
  // `describeOwnFailure`. That is why the row shows the same translated sentence every time.
  test.each([
    undefined,
    'OpenClaw runtime is ready. Gateway is stopped.',
    'OpenClaw gateway exited unexpectedly (code=1).',
  ])('fails in words when the engine does not come up and says %j', async message => {
    Object.assign(bench.engine, { phase: 'error', message });
    await expect(bench.adapter.startSession(session, 'One')).rejects.toThrow(message ?? 'engine is not running');
    expect(bench.rows(session).at(-1)).toBe(`system: ${t('coworkErrorGatewayDisconnected')}`);
  });

  test('waits for the one before it, unless the session is deleted', async () => {
    const first = bench.adapter.startSession(session, 'One');
    const second = bench.adapter.continueSession(session, 'Two');
    // An empty list is truthy, so the length is tested first; otherwise the wait would end before
    // there is a request.
    const [request] = await until(() => gateway.asked('chat.send').length && gateway.asked('chat.send'), 'the request');
    // A waiting turn stores its prompt only when its time comes, so `Two` has no row yet.
    expect(bench.rows(session)).toEqual(['user: One']);
    bench.adapter.onSessionDeleted(session);
    await Promise.all([first, second]);
    expect(gateway.asked('chat.abort')[0]?.params).toMatchObject({ runId: request!.params.idempotencyKey });
    expect(gateway.asked('chat.send')).toHaveLength(1);
    expect(bench.adapter.isSessionActive(session)).toBe(false);
  });

  test('is dropped without a word when its session is stopped and deleted', async () => {
    const turns = ['One', 'Two'].map(prompt => bench.adapter.startSession(session, prompt));
    await until(() => gateway.asked('chat.send')[0], 'the request');
    // Nothing is awaited from here to the deletion, so a second turn whose time comes with the
    // stop can go on only afterwards. It then finds that it has lost its place and returns
    // quietly, before it would look for the session.
    bench.adapter.stopSession(session);
    bench.store.deleteSession(session);
    bench.adapter.onSessionDeleted(session);
    await Promise.all(turns);
    expect(bench.names()).not.toContain('error');
    expect(bench.adapter.isSessionActive(session)).toBe(false);
  });

  test('leaves no row open that the database refused once', async () => {
    const { store } = bench;
    const { updateMessage } = store;
    const turn = bench.adapter.startSession(session, 'One');
    const { params } = await until(() => gateway.asked('chat.send')[0], 'the request');
    await new Promise(setImmediate);
    const { sessionKey, idempotencyKey: runId } = params;
    // Opens an assistant row with part of the answer, which the end of the run then has to
    // complete.
    gateway.raise('agent', { runId, sessionKey, stream: 'assistant', data: { text: 'Fi', call: 1 } });
    Object.assign(store, {
      // Refuses a single call: it puts the real method back before it throws, so the next attempt
      // succeeds.
      updateMessage() {
        Object.assign(store, { updateMessage });
        throw new Error('database or disk is full');
      },
    });
    finish(params);
    await expect(turn).rejects.toThrow('disk is full');
    expect(bench.rows(session)).toEqual(['user: One', 'assistant: Fine.', `system: ${t('coworkErrorDiskFull')}`]);
  });

  test('ends with an error when the database does not take its end', async () => {
    const { store } = bench;
    const turn = bench.adapter.startSession(session, 'One');
    const request = await until(() => gateway.asked('chat.send')[0], 'the request');
    await new Promise(setImmediate);
    // Unlike the refusal of a single row above, this one lasts. The turn must still reject, raise
    // its error and free the session, although no status can be stored.
    Object.assign(store, {
      updateSession() {
        throw new Error('disk full');
      },
    });
    finish(request.params);
    await expect(turn).rejects.toThrow('disk full');
    expect(bench.heard.at(-1)).toEqual(['error', session, 'disk full']);
    expect(bench.adapter.isSessionActive(session)).toBe(false);
  });
});

test('leaves a session alone whose database has no room for the prompt, and works as soon as there is', async () => {
  const store = bench.store as unknown as { addMessage(): void };
  const { addMessage } = store;
  store.addMessage = () => {
    throw new Error('database or disk is full');
  };
  await expect(bench.adapter.continueSession(session, 'Hello')).rejects.toThrow(PromptNotStored);
  // The prompt is stored before the session is marked as running, so a refusal leaves no status
  // change and no event behind.
  expect([bench.status(session), bench.names(), bench.adapter.isSessionActive(session)]).toEqual(['idle', [], false]);
  // Deleted in another window, say.
  await expect(bench.adapter.continueSession('gone', 'Hello')).rejects.toThrow(PromptNotStored);

  store.addMessage = addMessage;
  // Would wait forever if the refused turn had kept its place in the session's line.
  await send('Hello');
  expect(bench.rows(session)).toEqual(['user: Hello', 'assistant: Fine.']);
});
